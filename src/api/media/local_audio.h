// This machine's side of all talks: who has the loudspeaker, and where the microphone goes.
//
// It knows talks by their handles and looks them up when it needs them, so one that has ended, in whatever way, is
// simply not there any more.
#pragma once

#include <cstdint>
#include <mutex>
#include <set>
#include <span>

#include "qvnet/talk_formats.h"

class CTalkEncoder;

class CLocalAudio {
  public:
    static CLocalAudio& GetInstance();

    // Gives the loudspeaker to a talk. Returns the handle of the one that had it, or 0.
    int32_t ExchangeLocalTalk(int32_t lTalkHandle);
    int32_t GetLocalTalk() const;

    // What the microphone is encoded in from now on.
    void SetTalkFormat(const QVNET_TALK_TYPE& format);
    void SetBroadcast(int32_t lLoginID, bool bListed);

    // kSuccess, or QVNET_ERROR_NOT_SUPPORTED without a player or a microphone.
    uint32_t RecordStart();

    // At clean-up, when the capture has been stopped.
    void Reset();

  private:
    CLocalAudio() = default;
    void TalkAudioEncode(CTalkEncoder& encoder, std::span<const uint8_t> block);

    mutable std::mutex m_mutex;
    int32_t m_localTalkHandle = 0;
    QVNET_TALK_TYPE m_talkFormat{};
    std::set<int32_t> m_broadcastLogins;
};
