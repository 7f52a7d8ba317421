#include "media/sessions/record_stream.h"

#include <algorithm>
#include <utility>

#include "device/requests/f6_message_calls.h"
#include "f6/file_stream.h"
#include "protocol/playback_messages.h"
#include "runtime/public_time.h"

using CoreFrame::CPduRef;

// --- What differs between the protocols

uint32_t CRecordStream::Start(const RecordFileInfo& record, const PlaybackOptions* pOptions) {
    Withdraw();
    m_lastRecord = record;
    CName name{record};
    const auto pRequest = m_kind.bDownload ? DownloadRecordRequest : PlaybackRequest;
    const CRecordStart start{m_kind.bByTime, pOptions, m_kind.nStreamType, m_kind.bF6};
    const auto gateway = [this](const CPduRef& request) { return SendStart(request); };
    const uint32_t nError = pRequest(gateway, record, start, &name.nStreamId);
    if (nError == kSuccess) Publish(name, false);
    return nError;
}

CPduRef CRecordStream::SendStart(const CPduRef& request) {
    {
        std::lock_guard lock(m_mutex);
        if (m_bStartsCancelled) return nullptr;
        m_start = request;
    }
    const CPduRef answer = m_send(request, true);
    std::lock_guard lock(m_mutex);
    m_start.Reset();
    return answer;
}

// The connection holds a start back as long as data of a stopped stream may come.
void CRecordStream::CancelStarts() {
    std::unique_lock lock(m_mutex);
    m_bStartsCancelled = true;
    const CPduRef start = m_start;
    lock.unlock();
    if (const auto request = start.Cast<IDvripRequst>()) request->CreateAck(-2)->SetRequestPdu(start);
}

// Only an F6 start can name the place itself.
uint32_t CRecordStream::StartAt(RecordFileInfo record, const CSeekTarget& target) {
    if (m_kind.bF6) {
        const int64_t nTime = std::min(target.nTime, ToDeviceSeconds(record.stEndTime) - 1);
        if (nTime > ToDeviceSeconds(record.stStartTime)) record.stStartTime = FromDeviceSeconds(nTime);
    }
    const uint32_t nError = Start(record);
    if (!m_kind.bF6) Seek(target);
    return nError;
}

// A slot is the session's for as long as it lives, and can be stopped any number of times. An id is not.
void CRecordStream::Stop() {
    const std::optional<CName> name = Withdraw();
    if (!m_kind.bF6 && m_lastRecord) {
        StopPlaybackRequest(GetGateway(), *m_lastRecord);
    } else if (name) {
        CF6JsonFileStreamDestroy destroy;
        destroy.m_pInput = &name->nStreamId;
        const auto call = MakeF6Call(destroy, "fileStream.factory.destroy").Cast<CInterF6StopPlayback>();
        call->m_nStreamObject = static_cast<uint32_t>(name->nStreamId);
        m_send(call, false);
    }
}

CPduRef CRecordStream::MakePause(const CName& name, bool bPause) const {
    if (m_kind.bF6) {
        CF6JsonFileStreamCall call;
        call.m_pInput = &name.nStreamId;
        return MakeF6Call(call, bPause ? "fileStream.pause" : "fileStream.play");
    }
    const auto request = CDevPausePlayback::Create();
    request->m_nResume = bPause ? 0 : 1;
    request->m_nChannel = static_cast<uint8_t>(name.record.nChannel + 1);
    request->m_nSlot = name.record.bySlot;
    return request;
}

CPduRef CRecordStream::MakeSeek(const CName& name, const CSeekTarget& target) const {
    if (m_kind.bF6) {
        const FILE_STREAM_SEEK place{name.nStreamId, FromDeviceSeconds(target.nTime)};
        CF6JsonFileStreamSeek call;
        call.m_pInput = &place;
        return MakeF6Call(call, "fileStream.seekByTime");
    }
    const auto request = CRecordTimeControl::Create();
    request->m_nChannel = static_cast<uint8_t>(name.record.nChannel + 1);
    request->m_nSeconds = target.nSeconds;
    request->m_nPosition = target.nKiB;
    request->m_nSlot = name.record.bySlot;
    return request;
}

// An F6 device answers between the data of the two places. Of the others only the library's own confirmation comes,
// which data of the new place may have overtaken.
CPduRef CRecordStream::Seek(const CSeekTarget& target) {
    const std::optional<CName> name = Withdraw();
    if (!name) return nullptr;
    const CPduRef request = MakeSeek(*name, target);
    const CPduRef answer = m_send(request, true);
    std::unique_lock lock(m_mutex);
    // A seek may set a paused stream going: one that is to stay paused is told again.
    const bool bPaused = m_bDevicePaused && !m_bUserPaused && !m_bCongested;
    lock.unlock();
    Publish(*name, bPaused);
    return m_kind.bF6 && answer ? answer : request;
}

// --- What doesn't

void CRecordStream::Pause(bool bPause) {
    const std::optional<CName> name = Withdraw();
    {
        std::lock_guard lock(m_mutex);
        m_bUserPaused = bPause;
    }
    if (!name) return;
    m_send(MakePause(*name, bPause), true);
    Publish(*name, bPause);
}

void CRecordStream::SetCongested(bool bCongested) {
    std::lock_guard lock(m_mutex);
    m_bCongested = bCongested;
    TellDevice();
}

void CRecordStream::ForgetCongestion() {
    std::lock_guard lock(m_mutex);
    m_bCongested = false;
}

RequestGateway CRecordStream::GetGateway() const {
    return [this](const CPduRef& request) { return m_send(request, true); };
}

// Takes the stream away from the flow control, which sends nothing until it is published again.
std::optional<CRecordStream::CName> CRecordStream::Withdraw() {
    std::lock_guard lock(m_mutex);
    return std::exchange(m_name, std::nullopt);
}

void CRecordStream::Publish(const CName& name, bool bPaused) {
    std::lock_guard lock(m_mutex);
    m_name = name;
    m_bDevicePaused = bPaused;
    TellDevice();
}

// With the lock held.
void CRecordStream::TellDevice() {
    const bool bPause = m_bUserPaused || m_bCongested;
    if (!m_name || bPause == m_bDevicePaused) return;
    m_bDevicePaused = bPause;
    m_send(MakePause(*m_name, bPause), false);
}
