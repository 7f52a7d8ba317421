// Talks: sound to and from a channel of the device, over the main link.
//
//            start              the device accepts
//   kIdle ─────────> kRequested ──────────────────> kRunning
//     ^                  │ stop                        │ stop
//     └──────────────────┴─────────────────────────────┘
//
// A channel belongs to the module that has asked for it last; while its talk runs nobody else gets it. The device's
// answer says little of what it answers, so the starts of a login go out one at a time. Some devices answer stops as
// well: behind a stop the next start waits until that answer has come, or a fence shows that none will.
#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <mutex>
#include <string>

#include "device/connection/live_queue.h"
#include "device/features/device_feature.h"
#include "protocol/media_messages.h"

class CTalks final : public CDeviceFeature {
  public:
    using CDeviceFeature::CDeviceFeature;

    void Stop() override { m_pQueue->Close(); }
    bool OnRequest(const Request& request) override;
    bool OnFrame(const Answer& frame, uint32_t nSlot) override;
    void Poll() override;
    void OnSessionDropped() override;

  private:
    using Clock = std::chrono::steady_clock;
    using Talk = AX_OS::CRefPtr<CTalkData>;

    enum EState { kIdle = 0, kRunning = 1, kRequested = 2 };
    struct CTalkChannel {
        EState eState = kIdle;
        uint8_t nTalkValue = 0;  // the encode type of its start
        std::string strOwner;
        CWatchers owner;
    };
    struct TalkStart {
        Talk request;
        CWatchers owner;
        Clock::time_point end;  // when its sender gives up
    };

    void OnFencePassed(uint32_t nStops);

    // All with the lock held.
    void SendNextStart();
    bool AreStopsSettled();
    void NoteStop(Clock::time_point time);
    void StopTalk(const Talk& request);
    void SendSound(const CTalkData& request);
    void SendTalkPlay(uint8_t nChannel, bool bStart);
    CTalkChannel* FindOwnChannel(const CTalkData& request);  // null unless its sender has it
    void OnTalkAck(const CTalkPlayAck& answer);
    CWatchers FindListener(uint8_t nChannel) const;

    const std::shared_ptr<CLiveQueue> m_pQueue = std::make_shared<CLiveQueue>();

    // Held while frames are sent and senders are woken, neither of which waits: so nothing comes between the two frames
    // of a start or a stop, and no sound behind a stop.
    std::mutex m_mutex;
    std::map<uint8_t, CTalkChannel> m_channels;
    std::deque<TalkStart> m_waiting;
    TalkStart m_asked;  // has no request while none is on its way
    // Stops, and starts that were given up: how many there were, and how many of them can't be answered any more.
    uint32_t m_nStops = 0;
    uint32_t m_nSettled = 0;
    Clock::time_point m_lastStop;
    bool m_bFenced = false;  // a fence is set behind them
};
