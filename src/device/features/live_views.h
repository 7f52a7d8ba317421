// Live views: starts and stops the streams of a device, and hands their data to those who watch.
//
// Views of one stream share it: the device hears of the first start and of the last stop. Starts and stops run as jobs,
// one after the other and off the pipes: they may have to wait for a link, and the request that they send tells the
// state of all channels, so that two at once would switch each other off. A job that waits returns its thread
// meanwhile: the threads are those of all logins, and many devices may be gone. One that takes long to open its link
// lets the others go first.
//
// An F6 stream is set up first. No job waits for that: the answer is a job of its own.
//
// The channel whose number is the device's channel count is the combined view of several pictures.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <vector>

#include "device/features/device_feature.h"
#include "device/features/stream_slots.h"
#include "protocol/media_messages.h"

class CLiveViews final : public CDeviceFeature {
  public:
    explicit CLiveViews(IDeviceConnection& connection);

    bool Start() override { return m_work->Begin(1); }
    void Stop() override;
    bool OnRequest(const Request& request) override;
    bool OnFrame(const Answer& frame, uint32_t nSlot) override;
    bool OnF6Message(const CF6ProtocolAck& frame, const InnerMessage& message, const CoreFrame::CPduRef& call) override;
    void OnSessionDropped() override;

  private:
    using Clock = std::chrono::steady_clock;
    using Play = AX_OS::CRefPtr<CRealPlay>;

    enum EStatus : uint8_t { kPlaying = 0, kRefused = 3, kNoResource = 80 };

    // A start or a stop.
    struct Order {
        Play request;
        CStreamSlots::Key key;
        uint32_t nEra = 0;      // of the slots when it came
        Clock::time_point end;  // when its sender gives up
    };
    // An F6 stream that the device has been asked to set up, and the starts that wait for it.
    struct Setup {
        std::vector<Order> orders;  // never empty
        bool bAnswered = false;
    };

    using Job = std::function<bool()>;  // false when it isn't done, and is to be called again

    void AddJob(Job job);
    int32_t RunJobs();
    void AnswerOrder(const Order& order, EStatus eStatus);

    // --- Jobs (live_views.cpp)

    bool StartRealPlay(const Order& order);
    bool StartStream(const Order& order, const CoreFrame::CCommMdlRef& view, const CDeviceCommInfo& info,
                     const Channel& channel);
    bool FinishStart(const Order& order, const CStreamSlot& before, const Channel& channel);
    int32_t OpenLink(const Order& order, const CDeviceCommInfo& info, CVideoChannel& channel);
    void TakeBack(const Order& start, const CDeviceCommInfo& info, const CVideoChannel& channel);
    void StopRealPlay(const Order& order);
    bool SendRealPlayCommand(const Order& order, const CDeviceCommInfo& info, const CVideoChannel& channel);
    void ReleaseLink(const Order& order);
    static CoreFrame::CCommMdlRef FindView(const Order& order);
    static Clock::time_point GetLinkEnd(const Order& order);
    static uint8_t GetTransport(const CDeviceCommInfo& info);

    // --- Jobs of F6 devices (live_views_f6.cpp)

    bool JoinSetup(const Order& order);
    bool SendSetup(const Order& order, const CDeviceCommInfo& info);
    bool AddSetup(uint32_t nCallId, const Order& order);
    bool TakeSetupAnswer(uint32_t nCallId, const InnerMessage& answer);
    void OnF6RealPlaySetupAck(uint32_t nCallId, const InnerMessage& answer);
    void PlaySession(const Setup& setup, int32_t nSessionId);
    void SendSessionCall(const char* szMethod, int32_t nSessionId);
    void EndSession(int32_t nSessionId);

    // --- Data, on the threads that receive

    void OnMediaData(const AX_OS::CRefPtr<CRealMedia>& piece, uint32_t nSlot);
    void OnRealStream(const AX_OS::CRefPtr<CRealMedia>& piece, uint32_t nChannel, uint8_t nStreamType);
    void OnF6RealData(const AX_OS::CRefPtr<CInterF6RealVideo>& piece);

    const AX_OS::CRefPtr<CDeviceWork> m_work;
    const std::shared_ptr<CLiveQueue> m_pQueue = std::make_shared<CLiveQueue>();
    CStreamSlots m_slots;                      // changed by the jobs only
    std::atomic<uint32_t> m_nChannelCount{0};  // as of the last start
    // Since when the job that isn't done has been opening its link; for the jobs only.
    Clock::time_point m_openingTime = Clock::time_point::max();

    std::mutex m_mutex;  // guards all that follows
    std::deque<Job> m_jobs;
    int32_t m_nPauseMs = 0;              // while jobs wait
    bool m_bOver = false;                // the last session has ended
    std::map<uint32_t, Setup> m_setups;  // by the id of the call
};
