#include "device/requests/playback_requests.h"

#include <cstddef>

#include "device/requests/f6_message_calls.h"
#include "f6/file_stream.h"
#include "message/f6_results.h"
#include "protocol/playback_messages.h"
#include "runtime/byte_writer.h"
#include "runtime/error_codes.h"
#include "runtime/public_time.h"
#include "runtime/text.h"

using CoreFrame::CPduRef;

static_assert(sizeof(RecordFileInfo) == 196 && offsetof(RecordFileInfo, nLength) == 132);
static_assert(offsetof(RecordFileInfo, nDisk) == 184 && offsetof(RecordFileInfo, bySlot) == 195);
static_assert(sizeof(PlaybackOptions) == 128 && offsetof(PlaybackOptions, byStreamType) == 127);

namespace {

// The connection answers these itself, when it has written them.
uint32_t Confirm(const RequestGateway& gateway, const CPduRef& request) {
    const CPduRef answer = gateway(request);
    return answer && TextToInt(answer->GetSubId()) == 0 ? kSuccess : QVNET_ERROR_NO_ANSWER;
}

template <class Request>
uint32_t StartDvrip(const RequestGateway& gateway, const RecordFileInfo& record, const CRecordStart& start,
                    uint8_t nPlayMode) {
    constexpr uint8_t kCardMode = 1;
    const auto request = Request::Create();
    request->m_nChannel = static_cast<uint8_t>(record.nChannel + 1);
    request->m_start = FromPublicTime(record.stStartTime);
    request->m_nFileByte = static_cast<uint8_t>(record.nDisk);
    request->m_nFileWord = record.nCluster;
    request->m_nPlayMode = record.byRecordType == QVNET_RECORD_CARD ? kCardMode : nPlayMode;
    request->m_nFileByte2 = record.byExtra2;
    request->m_nSlot = record.bySlot;
    request->m_nByTime = start.bByTime ? 1 : 0;
    if (start.bByTime) request->m_nEndTime = PackDateTime(FromPublicTime(record.stEndTime));
    if (start.pOptions && start.pOptions->nOffset != 0) {
        CByteWriter options;
        options.U32(start.pOptions->nOffset);
        options.U32(start.pOptions->nDataFlags);
        options.Bytes(start.pOptions->byDevice);
        options.U8(start.pOptions->byStreamType);
        request->WriteBytes(0, options.Take());
    }
    return Confirm(gateway, request);
}

// The connection makes the stream, has it played, and answers with its id.
uint32_t StartF6(const RequestGateway& gateway, const RecordFileInfo& record, const CRecordStart& start,
                 int32_t* pnStreamId, uint32_t nErrorInUse) {
    const FILE_STREAM_CONDITION condition{static_cast<int32_t>(record.nChannel), start.nStreamType, record.stStartTime,
                                          record.stEndTime};
    CF6JsonFileStreamCreate message;
    message.m_pInput = &condition;
    const auto answer = gateway(MakeF6Call(message, "fileStream.factory.create")).Cast<CInterPdu>();
    if (!answer) return QVNET_ERROR_NO_ANSWER;
    if (answer->m_nResult < 0) return answer->m_nResult == kF6InUse ? nErrorInUse : QVNET_ERROR_NO_ANSWER;
    if (pnStreamId) *pnStreamId = answer->m_nResult;
    return kSuccess;
}

}  // namespace

uint32_t PlaybackRequest(const RequestGateway& gateway, const RecordFileInfo& record, const CRecordStart& start,
                         int32_t* pnStreamId) {
    constexpr uint8_t kSubStreamMode = 3;
    if (start.bF6) return StartF6(gateway, record, start, pnStreamId, QVNET_ERROR_DEVICE_IN_USE);
    return StartDvrip<CDevPlayback>(gateway, record, start, start.nStreamType == 1 ? kSubStreamMode : 0);
}

uint32_t DownloadRecordRequest(const RequestGateway& gateway, const RecordFileInfo& record, const CRecordStart& start,
                               int32_t* pnStreamId) {
    if (start.bF6) return StartF6(gateway, record, start, pnStreamId, QVNET_ERROR_NO_ANSWER);
    return StartDvrip<CDevRecordVideo>(gateway, record, start, 0);
}

uint32_t StopPlaybackRequest(const RequestGateway& gateway, const RecordFileInfo& record) {
    const auto request = CDevStopPlayback::Create();
    request->m_nChannel = static_cast<uint8_t>(record.nChannel + 1);
    request->m_nSlot = record.bySlot;
    return Confirm(gateway, request);
}
