#include "media/sessions/playback_mdl.h"

#include <algorithm>
#include <string>
#include <utility>

#include "media/render/video_render.h"
#include "message/inner_messages.h"
#include "protocol/playback_messages.h"
#include "runtime/data_center_ex.h"
#include "runtime/error_codes.h"

using CoreFrame::CPduRef;

namespace {

constexpr int32_t kQueue = 0;
// Messages in the queue at which the device is paused, and below which it goes on.
constexpr int32_t kHighLevel = 180;
constexpr int32_t kLowLevel = 61;

uint32_t GetSerialNumber(const CPduRef& pdu) {
    return static_cast<uint32_t>(std::stoll(pdu->GetSerial()));
}

// Serial numbers wrap around.
bool IsEarlier(uint32_t nSerial, uint32_t nOther) {
    return static_cast<int32_t>(nSerial - nOther) < 0;
}

}  // namespace

CPlaybackMdl::CPlaybackMdl(int32_t nHandle, int32_t nLoginId)
    : CMediaCommMdl(nHandle, nLoginId, 1),
      m_work(AX_OS::MakeRef<CDeviceWork>(this, [this](uint32_t, EEventKind) { return OnWork(); })) {}

// --- What the application does

uint32_t CPlaybackMdl::StartPlay(CPlaybackPlan plan, const PlaybackOptions* pOptions,
                                 std::optional<std::string_view> path) {
    std::lock_guard control(m_controlMutex);
    m_plan = std::move(plan);
    m_media = GetMediaParam();
    m_stream.emplace(
        [this](const CPduRef& request, bool bWait) { return SendToDevice(request, bWait); },
        CRecordStream::CKind{m_plan.bDownload, m_plan.records.IsByTime(), m_media.nStreamType, m_media.bF6});
    m_bStarted = true;
    SetBusy(true);
    SetStreamKey(std::to_string(m_media.bF6 ? uint32_t{kInterF6PlaybackData} : CPlaybackData::kCommand), kQueue);
    uint32_t nError = m_stream->Start(m_plan.records[0], pOptions);
    if (nError == kSuccess && path && !SaveRealData(std::string(*path).c_str(), m_plan.bSavesMp4)) {
        nError = QVNET_ERROR_FILE;
    }
    if (nError == kSuccess) {
        SetBusy(false);
    } else {
        Abandon();
        m_stream->Stop();  // a start whose time has run out may still be on its way
    }
    return nError;
}

int32_t CPlaybackMdl::SeekPlay(uint32_t nSeconds, uint32_t nKiB) {
    CSeekTarget target;
    uint32_t nError = QVNET_ERROR_INVALID_HANDLE;
    if (m_bStarted) {
        nError =
            nSeconds != kNoOffset ? m_plan.records.FindTime(nSeconds, target) : m_plan.records.FindSize(nKiB, target);
    }
    if (nError == kSuccess) nError = MoveTo(target);
    if (nError != kSuccess) CSDKDataCenterEx::SetLastError(nError);
    return nError == kSuccess ? 1 : 0;
}

uint32_t CPlaybackMdl::MoveTo(const CSeekTarget& target) {
    std::lock_guard control(m_controlMutex);
    // A device that has sent the end of a record has nothing left in which to seek.
    const bool bEndArrived = TakeArrivedEnd();
    std::unique_lock lock(m_mutex);
    if (m_bStopped) return QVNET_ERROR_INVALID_HANDLE;
    const EPhase eBefore = std::exchange(m_ePhase, kRuns);
    const bool bHadEnded = eBefore == kFailed || eBefore == kComplete;
    const bool bRestart = eBefore != kRuns || bEndArrived || target.nRecord != m_nRecord;
    ++m_nEpoch;
    m_task.reset();
    m_nRecord = target.nRecord;
    m_nReceived = 0;
    m_nRecordBegin = UINT64_MAX;
    m_nPositionBase = target.nPosition;
    m_bBusy = true;
    UpdateHold();
    lock.unlock();

    // Not before the new epoch: a task that waits for the last picture would take the empty render for the end.
    if (const auto pRender = FindVideoRender()) pRender->ResetBuffer();
    if (bRestart && !bHadEnded) m_stream->Stop();
    CPduRef fence;
    const uint32_t nError = MoveStream(target, bRestart, fence);
    if (nError != kSuccess && !bHadEnded) Fail();

    lock.lock();
    if (fence) m_nFence = GetSerialNumber(fence);
    if (nError != kSuccess && bHadEnded) m_ePhase = eBefore;
    m_bBusy = false;
    UpdateHold();
    return nError;
}

// Gives the message that parts the old place from the new one; none when no stream could be started.
uint32_t CPlaybackMdl::MoveStream(const CSeekTarget& target, bool bRestart, CPduRef& fence) {
    const RecordFileInfo& record = m_plan.records[target.nRecord];
    DropQueued();
    if (const uint32_t nError = bRestart ? m_stream->Start(record) : kSuccess) return nError;
    fence = m_stream->Seek(target);
    if (!fence || !HasMissedSeek(fence)) return kSuccess;
    m_stream->Stop();
    DropQueued();
    TakeArrivedEnd();
    return m_stream->StartAt(record, target);
}

// The end of the record may have crossed the seek, and is dropped with the old place. Some devices take such a stream
// up again; from the others nothing would ever come.
bool CPlaybackMdl::HasMissedSeek(const CPduRef& fence) {
    constexpr std::chrono::milliseconds kTakeUp(500);
    const uint32_t nFence = GetSerialNumber(fence);
    std::unique_lock lock(m_pushMutex);
    return !m_afterEnd.wait_for(lock, kTakeUp,
                                [&] { return m_bStopped || !m_nArrivedEnd || !IsEarlier(*m_nArrivedEnd, nFence); });
}

int32_t CPlaybackMdl::PausePlay(bool bPause) {
    if (!m_bStarted) return 0;
    {
        std::lock_guard lock(m_mutex);
        m_bPaused = bPause;
        UpdateHold();
    }
    if (const auto pRender = FindVideoRender()) pRender->Pause(bPause);
    {
        // Of two calls at once the device follows the one that the queue follows.
        std::lock_guard control(m_controlMutex);
        std::unique_lock lock(m_mutex);
        const bool bPaused = m_bPaused;
        lock.unlock();
        m_stream->Pause(bPaused);
    }
    if (!bPause) WakeWork();
    return 1;
}

void CPlaybackMdl::StopPlay() {
    Abandon();
    if (m_bStarted) {
        m_stream->CancelStarts();  // of a seek, which would hold up the stop
        std::lock_guard control(m_controlMutex);
        m_stream->Stop();
    }
    WaitStreamIdle();
    StopSaveRealData();
}

void CPlaybackMdl::Stop() {
    Abandon();
    m_work->End();
    CMediaCommMdl::Stop();
}

PlaybackTimes CPlaybackMdl::GetPlayTimes() {
    PlaybackTimes times;
    if (!m_bStarted) return times;
    times.start = m_plan.records.GetStart();
    times.end = m_plan.records.GetEnd();
    if (const auto pRender = FindVideoRender()) times.picture = pRender->GetOsdTime().value_or(DateTime());
    return times;
}

void CPlaybackMdl::GetDownloadPos(uint32_t& nTotalKiB, uint32_t& nKiB) const {
    // At least 1, so that the position can stay below it: not every device tells the lengths of its recordings.
    nTotalKiB = m_bStarted ? std::max(m_plan.records.GetTotalKiB(), 1U) : 0;
    std::lock_guard lock(m_mutex);
    nKiB = nTotalKiB;
    if (m_ePhase == kComplete || nTotalKiB == 0) return;
    // An application that polls stops the download at the total.
    nKiB = static_cast<uint32_t>(std::min<uint64_t>(m_nReceived / 1024, nTotalKiB - 1));
}

// --- The queue

int32_t CPlaybackMdl::PushStreamPdu(const CPduRef& pdu) {
    std::lock_guard lock(m_pushMutex);
    if (m_nArrivedEnd) m_afterEnd.notify_all();
    m_nArrivedEnd = IsEndOfRecord(*pdu) ? std::optional(GetSerialNumber(pdu)) : std::nullopt;
    return CMediaCommMdl::PushStreamPdu(pdu);
}

bool CPlaybackMdl::TakeArrivedEnd() {
    std::lock_guard lock(m_pushMutex);
    return std::exchange(m_nArrivedEnd, std::nullopt).has_value();
}

void CPlaybackMdl::OnStreamPushed(int32_t, int32_t nLevel) {
    if (nLevel >= kHighLevel) m_stream->SetCongested(true);
}

void CPlaybackMdl::OnStreamPopped(int32_t, int32_t nLevel) {
    if (nLevel < kLowLevel) m_stream->SetCongested(false);
}

void CPlaybackMdl::OnStreamOverflow(int32_t) {
    MissPiece();
    Fail();
}

void CPlaybackMdl::DropQueued() {
    std::lock_guard lock(m_pushMutex);
    ClearStreamQueue(kQueue);
    m_stream->ForgetCongestion();
}

void CPlaybackMdl::SetBusy(bool bBusy) {
    std::lock_guard lock(m_mutex);
    m_bBusy = bBusy;
    UpdateHold();
}

// With the lock held.
void CPlaybackMdl::UpdateHold() {
    const bool bHold = m_bPaused || m_bBusy || m_task || m_eWorker == kWork;
    if (bHold == std::exchange(m_bHeld, bHold)) return;
    if (bHold) {
        HoldStream(kQueue);
    } else {
        ReleaseStream(kQueue);
    }
}

// --- Tasks

// Answers that nobody has waited for come here too.
void CPlaybackMdl::DealPdu(const CPduRef& pdu) {
    std::optional<CTask> task = pdu->IsStream() ? BeginTask(pdu) : std::nullopt;
    if (!task) return;
    if (!m_plan.bDownload) AddFlux(GetPayload(*pdu).size() + kFrameHeaderSize);
    // What follows the end of a record may wait for the device.
    const EOutcome eOutcome = task->eStep == kLeaveRecord ? kWaits : Advance(*task);
    if (EndTurn(*task, eOutcome)) WakeWork();
}

std::optional<CPlaybackMdl::CTask> CPlaybackMdl::BeginTask(const CPduRef& pdu) {
    const EStep eFirst = m_plan.bDownload ? kStorePiece : IsEndOfRecord(*pdu) ? kLeaveRecord : kOfferPiece;
    std::lock_guard lock(m_mutex);
    if (m_bStopped || m_ePhase != kRuns || m_bBusy) return {};
    if (m_nFence && IsEarlier(GetSerialNumber(pdu), *m_nFence)) return {};
    m_nFence.reset();
    m_eWorker = kStreamThread;
    return CTask{eFirst, m_nEpoch, pdu};
}

// Takes up the task that has been put aside. Whoever gives it a reason to go on wakes the work.
int32_t CPlaybackMdl::OnWork() {
    for (;;) {
        std::unique_lock lock(m_mutex);
        if (!m_task || m_eWorker != kNobody || (m_bPaused && m_task->eStep != kFail)) return kWhenRequested;
        const auto wait = std::chrono::ceil<std::chrono::milliseconds>(m_task->due - Clock::now());
        if (wait.count() > 0) return static_cast<int32_t>(wait.count());
        CTask task = *std::exchange(m_task, std::nullopt);
        m_eWorker = kWork;
        lock.unlock();
        const EOutcome eOutcome = Advance(task);
        const bool bForTime = task.eStep == kOfferPiece;
        if (!EndTurn(task, eOutcome) || !bForTime) return kWhenRequested;
    }
}

CPlaybackMdl::EOutcome CPlaybackMdl::Advance(CTask& task) {
    switch (task.eStep) {
        case kOfferPiece:
        case kFeedRender:
            return OnPlaybackData(task);
        case kStorePiece:
            OnDownloadData(task);
            task.eStep = kLeaveRecord;
            return IsEndOfRecord(*task.pdu) ? kWaits : kDone;
        case kLeaveRecord:
            return LeaveRecord(task);
        case kDrainRender:
            return DrainRender(task);
        case kFail:
            return End(task);
    }
    return kDone;
}

// True when a task waits: this one, or a failure that has come meanwhile.
bool CPlaybackMdl::EndTurn(CTask& task, EOutcome eOutcome) {
    std::lock_guard lock(m_mutex);
    m_eWorker = kNobody;
    if (eOutcome == kWaits && IsCurrent(task)) m_task = std::move(task);
    UpdateHold();
    return m_task.has_value();
}

// --- From record to record

CPlaybackMdl::EOutcome CPlaybackMdl::LeaveRecord(CTask& task) {
    {
        std::lock_guard control(m_controlMutex);
        std::unique_lock lock(m_mutex);
        if (!IsCurrent(task)) return kDone;
        // A DVRIP start has no answer: of a recording that is gone only the end comes. A single KiB is in doubt, since
        // lengths are rounded: behind an offset there may be nothing.
        if (m_nReceived == m_nRecordBegin && m_plan.records[m_nRecord].nLength > 1) m_plan.bLacksRecords = true;
        m_nRecordBegin = m_nReceived;
        if (m_nRecord + 1 < m_plan.records.GetCount()) {
            ++m_nRecord;
            lock.unlock();
            TakeArrivedEnd();
            if (m_stream->Start(m_plan.records[m_nRecord]) != kSuccess) Fail();
            return kDone;
        }
        m_ePhase = kEnding;
    }
    task.eStep = kDrainRender;
    if (const auto pRender = FindVideoRender()) pRender->FinishInput();
    return DrainRender(task);
}

CPlaybackMdl::EOutcome CPlaybackMdl::DrainRender(const CTask& task) {
    if (const auto pRender = FindVideoRender(); pRender && pRender->IsOpen()) {
        if (pRender->GetBufferedCount() == 0) return kWaits;
        pRender->ResetBuffer();
    }
    return End(task);
}

CPlaybackMdl::EOutcome CPlaybackMdl::End(const CTask& task) {
    bool bFailed = task.eStep == kFail;
    {
        std::lock_guard control(m_controlMutex);
        if (!IsCurrent(task)) return kDone;
        m_stream->Stop();
        DropQueued();
        // The files are whole before anybody can learn of the end.
        bFailed = !FinishSaving(m_plan.bDownload) || bFailed;
        std::lock_guard lock(m_mutex);
        bFailed = bFailed || (m_plan.bDownload && m_plan.bLacksRecords);
        m_ePhase = bFailed ? kFailed : kComplete;
    }
    ReportEnd(bFailed);
    return kDone;
}

// The stream can't go on. The session ends as soon as the task in hand has been given up.
void CPlaybackMdl::Fail() {
    {
        std::lock_guard lock(m_mutex);
        if (m_bStopped || m_ePhase != kRuns) return;
        m_ePhase = kEnding;
        m_task = CTask{kFail, ++m_nEpoch};
        UpdateHold();
    }
    WakeWork();
}

// Nothing more reaches the application, not even an end.
void CPlaybackMdl::Abandon() {
    std::lock_guard lock(m_mutex);
    m_bStopped = true;
    ++m_nEpoch;
    m_task.reset();
    PauseStream(kQueue);
    ClearStreamQueue(kQueue);
}
