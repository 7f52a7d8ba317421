#include "media/jobs/alarm_download_job.h"

#include <map>
#include <utility>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/device_requests.h"
#include "device/requests/playback_requests.h"
#include "runtime/byte_reader.h"
#include "runtime/log_writer.h"
#include "runtime/public_time.h"

using CoreFrame::CPduRef;

namespace {

constexpr size_t kEntrySize = 12;

// The files that a device names for an alarm.
std::vector<RecordFileInfo> ReadEntries(std::span<const uint8_t> entries, int32_t nFilter) {
    constexpr uint8_t kRecordingEntry = 1;
    constexpr uint8_t kPictureEntry = 3;
    std::vector<RecordFileInfo> records;
    for (CByteReader list(entries); list.GetLeft() >= kEntrySize;) {
        CByteReader entry(list.Bytes(kEntrySize));
        const uint8_t nKind = entry.U8At(9);
        const bool bRecording = nKind == kRecordingEntry;
        if (nFilter == (bRecording ? QVNET_ALARM_FILES_PICTURES : QVNET_ALARM_FILES_RECORDINGS)) continue;

        RecordFileInfo& record = records.emplace_back();
        record.nChannel = entry.U8At(8);
        record.stStartTime = ToPublicTime(UnpackDateTime(entry.U32At(4)));
        record.nDisk = entry.U8At(10);
        record.byRecordType = QVNET_ALARM_FILE_SECOND_PICTURE;
        if (bRecording) record.byRecordType = QVNET_ALARM_FILE_RECORDING;
        if (nKind == kPictureEntry) record.byRecordType = QVNET_ALARM_FILE_PICTURE;
    }
    return records;
}

}  // namespace

CAlarmDownloadJob::CAlarmDownloadJob(CFileCommMdl& module, FileParam param, const CAlarmDownloadParam& download)
    : CFileJob(module, std::move(param)), m_download(download), m_files(m_param.strFilePath) {
    m_bRunning = true;
}

bool CAlarmDownloadJob::Start() {
    const auto device = CSDKDeviceInfo::Find(GetLoginId());
    if (!device) return Fail(QVNET_ERROR_INVALID_HANDLE);
    const auto log = [&](const char* szStart) {
        WriteLog("IVA_DownloadFileEx %s, dev = %d, ip = %s, alarmid = %d.", szStart, GetLoginId(),
                 device->GetTarget().strAddress.c_str(), static_cast<int32_t>(m_download.nAlarmId));
    };
    uint32_t nError = kSuccess;
    if (device->GetInfo(kInfoNewFileSystem) == 1) {
        constexpr uint8_t kDownloadType = 2;
        log("Start");
        nError = IDVRDownloadRequest(kDownloadType, true);
    } else {
        nError = StartPlayback();
        if (GetRecord()) log("Start 2");
    }
    return nError == kSuccess || Fail(nError);
}

void CAlarmDownloadJob::OnMessage(const CPduRef& pdu) {
    if (!m_bRunning) return;  // more data would empty a file that has just been saved
    if (const auto frame = pdu.Cast<CIDVRDownloadAck>()) {
        OnIDVRDownloadData(*frame);
    } else if (const auto data = pdu.Cast<CPlaybackData>()) {
        OnRecordDownloadData(*data);
    }
}

// --- Devices that send all files after one request

// A stop doesn't wait: it may come from a callback that holds up the very thread that has to carry it.
uint32_t CAlarmDownloadJob::IDVRDownloadRequest(uint8_t nKind, bool bStart) {
    const auto request = CIDVRDownload::Create();
    request->m_nWord1 = m_download.keys[0];
    request->m_nWord2 = m_download.keys[1];
    request->m_nFileKind = nKind;
    request->m_nStop = bStart ? 0 : 1;
    if (bStart) return Ask(request) ? kSuccess : QVNET_ERROR_NO_ANSWER;
    Post(request);
    return kSuccess;
}

void CAlarmDownloadJob::OnIDVRDownloadData(const CIDVRDownloadAck& frame) {
    m_nTotal = frame.m_nTotal;
    OnIVADownloadData({frame.m_nState, frame.m_nFileKind, frame.m_nChannel - 1, frame.GetExtBuffer()});
}

// --- Devices that play them back

uint32_t CAlarmDownloadJob::StartPlayback() {
    const bool bOnlyTell = m_download.options.nMode == QVNET_ALARM_DOWNLOAD_TELL_ONLY;
    std::vector<uint8_t> entries;
    if (const uint32_t nError = QueryAlarm(bOnlyTell, entries)) return nError;
    const auto records = ReadEntries(entries, m_download.options.nFilter);
    if (bOnlyTell || records.empty()) {
        m_bRunning = false;
        return kSuccess;
    }
    if (const uint32_t nError = TakeRecords(records)) return nError;
    const auto first = GetRecord();
    return first ? RequestRecord(*first) : kSuccess;  // none when the application has stopped the job meanwhile
}

// The playbacks and downloads of a channel share its slots. They are taken for all records at once: whoever gets a
// handle gets all files.
uint32_t CAlarmDownloadJob::TakeRecords(std::vector<RecordFileInfo> records) {
    const auto device = CSDKDeviceInfo::Find(GetLoginId());
    std::lock_guard lock(m_recordMutex);
    if (!device || IsClosed()) return kSuccess;
    m_bHasSlots = true;
    std::map<uint32_t, int32_t> slots;  // by channel
    for (RecordFileInfo& record : records) {
        const auto [slot, bNew] = slots.try_emplace(record.nChannel);
        if (bNew) slot->second = device->AllocPlaybackSlot(GetHandle(), static_cast<int32_t>(record.nChannel));
        if (slot->second < 0) return QVNET_ERROR_NO_PLAYBACK_SLOT;
        record.bySlot = static_cast<uint8_t>(slot->second);
    }
    m_records = std::move(records);
    return kSuccess;
}

// Only once: by then the next job of the handle may have slots of its own.
void CAlarmDownloadJob::FreeSlots() {
    std::lock_guard lock(m_recordMutex);
    const auto device = std::exchange(m_bHasSlots, false) ? CSDKDeviceInfo::Find(GetLoginId()) : nullptr;
    if (device) device->FreePlaybackSlots(GetHandle());
}

// Asks for the files of the alarm, or tells the device that they have been fetched.
uint32_t CAlarmDownloadJob::QueryAlarm(bool bFetched, CAnswerBuffer entries) const {
    constexpr uint32_t kWaitMs = 4000;
    RecordQueryParam query{};
    query.nChannel = 255;
    query.nRecordType = 7;
    query.nMode = 2;
    query.nSubKind = bFetched ? 2 : 0;
    query.nRecordId[0] = query.nRecordId[1] = m_download.nAlarmId;
    return QueryDevRecord(GetLoginId(), query, entries, kWaitMs);
}

uint32_t CAlarmDownloadJob::RequestRecord(const RecordFileInfo& record) {
    if (IsClosed()) return kSuccess;
    const auto gateway = [this](const CPduRef& request) { return GetModule().DealApiRequest(request, true); };
    const uint32_t nError = DownloadRecordRequest(gateway, record, {});
    if (m_bStopped) StopRecord(record);  // the stop may have gone out first
    return nError;
}

void CAlarmDownloadJob::StopRecord(const RecordFileInfo& record) {
    StopPlaybackRequest([this](const CPduRef& request) { return GetModule().DealApiRequest(request, false); }, record);
}

// The one that is being played, or one behind it.
std::optional<RecordFileInfo> CAlarmDownloadJob::GetRecord(size_t nAhead) const {
    std::lock_guard lock(m_recordMutex);
    if (m_nRecord + nAhead >= m_records.size()) return {};
    return m_records[m_nRecord + nAhead];
}

void CAlarmDownloadJob::OnRecordDownloadData(const CPlaybackData& frame) {
    constexpr uint32_t kEndMarker = 21;
    const auto record = GetRecord();
    if (!record) return;
    Piece piece{QVNET_ALARM_FILE_DATA, record->byRecordType, frame.m_nChannel - 1, frame.GetExtBuffer()};
    if (!piece.data.empty() && frame.m_nStatus != kEndMarker) return OnIVADownloadData(piece);

    const auto next = GetRecord(1);
    if (!next && m_download.options.nMode > 0) {
        std::vector<uint8_t> ignored;
        QueryAlarm(true, {ignored, kEntrySize});
    }
    piece.nState = next ? QVNET_ALARM_FILE_END : QVNET_ALARM_DOWNLOAD_END;
    OnIVADownloadData(piece);
    if (!next || !m_bRunning) return;
    {
        std::lock_guard lock(m_recordMutex);
        ++m_nRecord;
    }
    if (RequestRecord(*next) != kSuccess) Finish(false);
}

// --- What both send

void CAlarmDownloadJob::OnIVADownloadData(const Piece& piece) {
    m_files.Prepare();
    m_nDone += static_cast<int64_t>(piece.data.size());
    m_nLastKind = piece.nKind;
    m_nLastChannel = piece.nChannel;
    if (piece.nState != QVNET_ALARM_DOWNLOAD_END) return Deliver(piece);
    if (!piece.data.empty()) Deliver({QVNET_ALARM_FILE_END, piece.nKind, piece.nChannel, piece.data});
    Finish(true);
}

bool CAlarmDownloadJob::IsWanted(int32_t nKind) const {
    switch (m_download.options.nFilter) {
        case QVNET_ALARM_FILES_ALL:
            return true;
        case QVNET_ALARM_FILES_PICTURES:
            return nKind == QVNET_ALARM_FILE_PICTURE || nKind == QVNET_ALARM_FILE_SECOND_PICTURE;
        case QVNET_ALARM_FILES_RECORDINGS:
            return nKind == QVNET_ALARM_FILE_RECORDING;
        default:
            return false;
    }
}

void CAlarmDownloadJob::Deliver(const Piece& piece) {
    if (piece.nChannel < 0) return;
    const bool bWanted = IsWanted(piece.nKind);
    if (bWanted) m_files.Append(piece.nKind, piece.nChannel, piece.data);
    if (piece.nState == QVNET_ALARM_FILE_END) m_files.EndFile(piece.nKind, piece.nChannel);
    if (static_cast<int32_t>(m_nTotal) > 0) ReportProgress(m_nTotal, m_nDone);
    if (bWanted) HandOver(piece);
}

void CAlarmDownloadJob::HandOver(const Piece& piece) {
    if (!m_download.cbAlarmFileData) return;
    CallApplication([&] {
        m_download.cbAlarmFileData(GetLoginId(), m_download.nAlarmId, piece.nChannel, piece.nKind, piece.nState,
                                   piece.data.empty() ? nullptr : piece.data.data(),
                                   static_cast<uint32_t>(piece.data.size()));
    });
}

// --- The end

// The job is over before the application hears so: it may start the next download at once.
void CAlarmDownloadJob::Finish(bool bComplete) {
    const bool bStored = m_files.Close();
    FreeSlots();
    if (!m_bRunning.exchange(false)) return;
    ReportProgress(m_nTotal, bComplete && bStored ? int64_t{m_nTotal} : QVNET_TRANSFER_FAILED);
    HandOver({QVNET_ALARM_DOWNLOAD_END, m_nLastKind, m_nLastChannel, {}});
    WriteLog("IVA_DownloadFileEx FINISH, dev = %d, alarmid = %u.", GetLoginId(), m_download.nAlarmId);
}

void CAlarmDownloadJob::OnGap() {
    if (!m_bRunning) return;
    StopDevice();
    Finish(false);
}

void CAlarmDownloadJob::OnStop() {
    m_bStopped = true;
    if (m_bRunning) StopDevice();
}

void CAlarmDownloadJob::OnClose() {
    m_files.Close();
    FreeSlots();
}

void CAlarmDownloadJob::StopDevice() {
    IDVRDownloadRequest(static_cast<uint8_t>(m_download.options.nFilter), false);
    if (const auto record = GetRecord()) StopRecord(*record);
}
