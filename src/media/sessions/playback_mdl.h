// A playback or a download: one walk through a list of records, whose data goes to callbacks, a render and files.
//
// --- Who works
//
// The device's data waits in the stream queue. A stream thread makes each message a task and does it at once, as far as
// that goes without waiting. A task that has to wait (for the render, for a callback that refuses, for the device's
// next record) is put aside and holds the queue; the module's timed work takes it up. So there is one task at a time,
// and all callbacks but those of the render come in order.
//
// --- Jumps
//
// A seek, a failure and the stop begin a new epoch. A task of an earlier one does nothing more, wherever it stands.
//
// --- Locks
//
// m_controlMutex keeps the operations on the device's stream apart: start, next record, seek, pause, end and stop. It
// is held while they wait for the device. No lock is held while the application is called.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <optional>
#include <string_view>

#include "device/connection/device_work.h"
#include "media/sessions/media_comm_mdl.h"
#include "media/sessions/playback_control.h"
#include "media/sessions/record_list.h"
#include "media/sessions/record_stream.h"
#include "qvnet/download.h"
#include "qvnet/remote_playback.h"
#include "runtime/callback_pair.h"

// What a playback or download is, beside its MediaParam.
struct CPlaybackPlan {
    CRecordList records{};
    bool bLacksRecords = false;  // of what the application has asked for
    bool bDownload = false;
    bool bSavesMp4 = false;  // a download that does gives its callback no raw data
    CCallbackPair<PlayBackDataCallBack> onData{};
    // One of these two.
    CCallbackPair<PlayBackPosCallBack> onPosition{};
    CCallbackPair<TimeDownloadPosCallBack> onTimePosition{};
};

class CPlaybackMdl final : public CMediaCommMdl, public IPlaybackControl {
  public:
    CPlaybackMdl(int32_t nHandle, int32_t nLoginId);

    bool Start() override { return m_work->Begin(1); }
    void Stop() override;

    // Once, after the MediaParam has been set and before the application has the handle. Returns 0 or the reason of
    // the failure. A download's file is made only when the device has agreed: one of that name may be there.
    uint32_t StartPlay(CPlaybackPlan plan, const PlaybackOptions* pOptions, std::optional<std::string_view> path);

    int32_t SeekPlay(uint32_t nSeconds, uint32_t nKiB) override;
    int32_t PausePlay(bool bPause) override;
    void StopPlay() override;
    PlaybackTimes GetPlayTimes() override;
    void GetDownloadPos(uint32_t& nTotalKiB, uint32_t& nKiB) const;

    int32_t PushStreamPdu(const CoreFrame::CPduRef& pdu) override;
    void DealPdu(const CoreFrame::CPduRef& pdu) override;

  private:
    using Clock = std::chrono::steady_clock;
    enum EStep {
        // Of a playback's piece.
        kOfferPiece,
        kFeedRender,
        // Of a download's piece.
        kStorePiece,
        // After a record.
        kLeaveRecord,
        kDrainRender,
        kFail,
    };
    struct CTask {
        EStep eStep = kOfferPiece;
        uint32_t nEpoch = 0;
        CoreFrame::CPduRef pdu{};
        int32_t nRefusals = 0;
        Clock::time_point due{};  // not to be tried before
    };
    enum EOutcome { kDone, kWaits };
    // No data is taken from kEnding on, until a seek.
    enum EPhase {
        kRuns,
        kEnding,
        // The device's stream has been stopped, and the files are closed.
        kFailed,
        kComplete,  // all has come and is saved
    };

    // --- The walk (playback_mdl.cpp)

    void OnStreamPushed(int32_t nKey, int32_t nLevel) override;
    void OnStreamPopped(int32_t nKey, int32_t nLevel) override;
    void OnStreamOverflow(int32_t nKey) override;
    void OnRenderRoom() override { WakeWork(); }

    std::optional<CTask> BeginTask(const CoreFrame::CPduRef& pdu);
    int32_t OnWork();
    EOutcome Advance(CTask& task);
    bool EndTurn(CTask& task, EOutcome eOutcome);
    EOutcome LeaveRecord(CTask& task);
    EOutcome DrainRender(const CTask& task);
    EOutcome End(const CTask& task);

    uint32_t MoveTo(const CSeekTarget& target);
    uint32_t MoveStream(const CSeekTarget& target, bool bRestart, CoreFrame::CPduRef& fence);
    bool HasMissedSeek(const CoreFrame::CPduRef& fence);
    bool TakeArrivedEnd();
    void DropQueued();
    void Fail();
    void Abandon();
    void SetBusy(bool bBusy);
    void UpdateHold();
    void WakeWork() { m_work->UpdateEvent(CDeviceWork::kFirstEvent, 0); }
    bool IsCurrent(const CTask& task) const { return task.nEpoch == m_nEpoch; }

    // --- To the application (playback_delivery.cpp)

    static bool IsEndOfRecord(const CoreFrame::CInnerProtocolStack& pdu);
    EOutcome OnPlaybackData(CTask& task);
    void OnDownloadData(const CTask& task);
    bool OfferPiece(CTask& task, std::span<const uint8_t> piece);
    void DeliverFrames(const CTask& task, std::span<const uint8_t> piece);
    void ForgetOldPlace(const CTask& task);
    void ReportProgress(const CTask& task, size_t nBytes, bool bStored);
    void ReportPosition(uint32_t nPosition);
    void ReportEnd(bool bFailed);
    template <class Record>
    void DeliverRecord(uint32_t nDataType, const Record& record);

    void OnDecodedVideo(std::span<const uint8_t> picture, int32_t nWidth, int32_t nHeight, int32_t nTimeMs) override;
    void OnDecodedAudio(std::span<const uint8_t> samples, const DecodedSoundInfo& info) override;

    const AX_OS::CRefPtr<CDeviceWork> m_work;

    // Set by the start, and only read once m_bStarted is. But what the plan lacks may show later, under m_mutex.
    CPlaybackPlan m_plan;
    MediaParam m_media;
    std::optional<CRecordStream> m_stream;
    std::atomic<bool> m_bStarted{false};

    std::mutex m_controlMutex;
    uint32_t m_nDeliveredEpoch = 0;  // of whoever has the task

    std::mutex m_pushMutex;  // guards these two; a level is never told after the queue that had it has been emptied
    // The serial number of the last message, if that was the end of the current record.
    std::optional<uint32_t> m_nArrivedEnd;
    std::condition_variable m_afterEnd;  // another message has followed it

    mutable std::mutex m_mutex;  // guards all that follows; the atomic ones are changed under it
    std::atomic<uint32_t> m_nEpoch{0};
    std::atomic<bool> m_bStopped{false};
    std::atomic<size_t> m_nRecord{0};
    uint64_t m_nReceived = 0;      // bytes since the last seek
    uint64_t m_nRecordBegin = 0;   // what they were when the record began; none after a seek into it
    uint64_t m_nPositionBase = 0;  // where that has led, in KiB
    EPhase m_ePhase = kRuns;
    bool m_bPaused = false;  // by the application
    bool m_bBusy = false;    // a start or a seek is under way
    bool m_bHeld = false;    // the queue is
    // The serial number of a message: what was made before it belongs to the place before the seek.
    std::optional<uint32_t> m_nFence;
    std::optional<CTask> m_task;  // that has been put aside
    enum { kNobody, kStreamThread, kWork } m_eWorker = kNobody;
};
