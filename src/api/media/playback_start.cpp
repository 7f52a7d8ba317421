#include "api/media/playback_start.h"

#include <string>
#include <utility>
#include <vector>

#include "api/f6/common_f6_api_server.h"
#include "api/handle_guard.h"
#include "api/media/record_finder.h"
#include "device/endpoint/sdk_device_info.h"

uint32_t CPlaybackStart::TakeFile(const RecordFileInfo& record, const PlaybackOptions* pFileOptions) {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    const uint32_t nOffset = pFileOptions ? pFileOptions->nOffset : 0;
    if (nOffset > 0 && (nOffset >> 10 >= record.nLength || device->GetInfo(kInfoReconnectDownload) != 1)) {
        return QVNET_ERROR_NOT_SUPPORTED;
    }
    pOptions = pFileOptions;
    media.nChannel = static_cast<int32_t>(record.nChannel);
    media.nStreamType = pFileOptions ? pFileOptions->byStreamType : 0;
    media.bF6 = HasF6Recordings(*device);
    plan.records = CRecordList::OfFile(record, nOffset, media.bF6);
    return kSuccess;
}

uint32_t CPlaybackStart::TakeRange(int32_t nChannel, int32_t nStreamType, const DateTime& start, const DateTime& end) {
    constexpr uint32_t kSearchWaitMs = 3000;
    constexpr size_t kMaxDownloaded = 10000;  // a camera that records movements makes thousands a day
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    RecordQueryParam query{};
    query.nChannel = static_cast<uint32_t>(nChannel);
    query.nStreamType = static_cast<uint32_t>(nStreamType);
    query.nRecordType = kRecordsByTime;
    query.stStartTime = start;
    query.stEndTime = end;
    if (query.nChannel >= device->GetInfo(kInfoChannelCount)) return QVNET_ERROR_PARAMETER;
    std::vector<RecordFileInfo> records;
    // The start of a playback doesn't wait for so many pages.
    const size_t nMax = plan.bDownload ? kMaxDownloaded : kMaxFoundRecords;
    if (const uint32_t nError = QueryRecordList(lLoginID, query, records, kSearchWaitMs, nMax + 1)) return nError;
    if (records.empty()) return QVNET_ERROR_NO_RECORDING;
    plan.bLacksRecords = records.size() > nMax;
    if (plan.bLacksRecords) records.pop_back();
    media.nChannel = nChannel;
    media.nStreamType = nStreamType;
    media.bF6 = CCommonF6ApiServer::IsSupportF6(lLoginID, kF6FileStream);
    plan.records = CRecordList::OfRange(std::move(records), start, end);
    return kSuccess;
}

int32_t CPlaybackStart::Run() {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    CHandleGuard<CPlaybackMdl> session(kPlaybackModule, lLoginID);
    if (!device || !session) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    const int32_t nSlot = device->AllocPlaybackSlot(session.GetHandle(), media.nChannel);
    if (nSlot < 0) return ToResult(QVNET_ERROR_NO_PLAYBACK_SLOT);
    plan.records.SetSlot(static_cast<uint8_t>(nSlot));

    if (path && !CStreamSaver::CanSaveTo(std::string(*path).c_str())) return ToResult(QVNET_ERROR_FILE);
    if (media.hWindow) media.eRenderMode = kRenderPlayback;
    session->SetMediaParam([&](MediaParam& param) { param = media; });
    if (media.NeedsRender() && !session->GetVideoRender()) return ToResult(QVNET_ERROR_NOT_SUPPORTED);
    const uint32_t nError = session->StartPlay(std::move(plan), pOptions, path);
    return nError == kSuccess ? session.Keep() : ToResult(nError);
}
