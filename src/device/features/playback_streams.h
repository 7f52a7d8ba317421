// The streams of recordings: which module has asked for each, so that its data goes there.
//
// A device without F6 labels the data with the channel and slot of the request. An F6 device gives each stream an id,
// in two steps of which the requester only sees the end:
//
//   "fileStream.factory.create" ──> the id ──> "fileStream.play" ──> the requester is answered with the id
//
// A stream that has been made but whose id the requester doesn't get is destroyed here: nobody else could.
#pragma once

#include <chrono>
#include <compare>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <string>

#include "device/features/device_feature.h"
#include "device/features/stream_keys.h"

class CPlaybackStreams final : public CDeviceFeature {
  public:
    explicit CPlaybackStreams(IDeviceConnection& connection);

    bool Start() override { return m_keys.Begin(); }
    void Stop() override { m_keys.End(); }
    bool OnRequest(const Request& request) override;
    bool OnInnerMessage(const InnerMessage& message) override;
    bool OnFrame(const Answer& frame, uint32_t nSlot) override;
    bool OnF6Message(const CF6ProtocolAck& frame, const InnerMessage& message, const CoreFrame::CPduRef& call) override;
    void Poll() override;
    void OnSessionDropped() override;

  private:
    using Clock = std::chrono::steady_clock;
    struct Key {
        bool bF6 = false;
        int32_t nStream = 0;  // the id, or the slot and the channel

        uint32_t GetNumber() const { return static_cast<uint32_t>(nStream); }
        auto operator<=>(const Key&) const = default;
    };
    // An F6 start that waits for one of its two answers.
    struct F6Start {
        AX_OS::CRefPtr<CInterF6Playback> request;
        Clock::time_point since;
    };
    static Key KeyOf(uint8_t nChannel, uint8_t nSlot) { return {false, nSlot << 16 | nChannel}; }
    static std::optional<Key> KeyOfStart(const Request& request);  // none for any other request

    void SendStart(const Request& request);
    void OnF6PlaybackReq(const AX_OS::CRefPtr<CInterF6Playback>& request);
    void OnF6StopPlaybackReq(const AX_OS::CRefPtr<CInterF6StopPlayback>& request);
    void OnF6PlaybackSetupResponse(const AX_OS::CRefPtr<CInterF6Playback>& request, const InnerMessage& answer);
    void OnF6PlaybackPlayResponse(const AX_OS::CRefPtr<CInterF6Playback>& request, const InnerMessage& answer);
    void OnPlaybackData(const CoreFrame::CPduRef& data, size_t nBytes, Key key);

    void Confirm(const Request& request);
    void SendForStart(const InnerMessage& call, const AX_OS::CRefPtr<CInterF6Playback>& request);
    AX_OS::CRefPtr<CInterF6Playback> TakeStart(uint32_t nCallId);
    void Destroy(const CInterF6Playback& request);
    void SetOwner(Key key, std::string strOwner);
    bool Release(Key key, const std::string& strOwner);  // false when the stream is another module's

    CStreamKeys m_keys;  // of the devices without F6

    std::mutex m_mutex;  // guards all that follows
    std::map<Key, std::string> m_owners;
    std::map<uint32_t, F6Start> m_starts;  // by the id of the call that is under way
};
