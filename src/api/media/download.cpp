#include "qvnet/download.h"

#include <cstddef>
#include <optional>
#include <string_view>

#include "api/api_server.h"
#include "api/file_transfer.h"
#include "api/handle_guard.h"
#include "api/media/media_api_server.h"
#include "api/media/playback_start.h"
#include "device/endpoint/api_comm_mdl.h"
#include "media/jobs/file_download_job.h"
#include "runtime/text.h"

static_assert(sizeof(DownloadTimeParam) == 576 && offsetof(DownloadTimeParam, szPath) == 60);

namespace {

using Path = std::optional<std::string_view>;

// The start of a download with the destinations that the login's file mode gives it; none for an unknown login.
std::optional<CPlaybackStart> PrepareDownload(int32_t lLoginID, Path path, CCallbackPair<DownloadDataCallBack> onData,
                                              uint32_t nFrameFlags) {
    const auto apiMdl = CApiCommMdl::Find(lLoginID);
    if (!apiMdl) return {};
    const int32_t nMode = apiMdl->GetLoginParam().nDownloadFileMode;
    CPlaybackStart start{lLoginID,
                         {.bDownload = true, .bSavesMp4 = path && nMode == QVNET_DOWNLOAD_MP4, .onData = onData}};
    start.media.nDataFlags = nMode == QVNET_DOWNLOAD_FRAMES ? nFrameFlags : QVNET_WANT_RAW;
    start.path = path;
    return start;
}

// A picture is no stream: it is fetched as a file. Returns the handle, or 0 and sets the last error.
int32_t DownloadPicture(int32_t lLoginID, const RecordFileInfo& record, const char* szPath,
                        DownloadPosCallBack pPosCallBack, void* pPosUser) {
    if (!szPath) return ToResult(QVNET_ERROR_PARAMETER);
    return StartTransfer<CFileDownloadJob>(lLoginID, {szPath, MakeProgress(pPosCallBack, pPosUser)},
                                           FieldText(record.szFilePath));
}

int32_t DownloadRange(std::optional<CPlaybackStart> start, const DownloadTimeParam* pParam,
                      CCallbackPair<TimeDownloadPosCallBack> onPosition) {
    if (!start) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    if (!pParam || (!start->path && !start->plan.onData)) return ToResult(QVNET_ERROR_PARAMETER);
    start->plan.onTimePosition = onPosition;
    const uint32_t nError =
        start->TakeRange(pParam->nChannel, pParam->nStreamType, pParam->stStartTime, pParam->stEndTime);
    return nError == kSuccess ? start->Run() : ToResult(nError);
}

}  // namespace

int32_t QVNET_SetDownloadFileMode(int32_t lLoginID, int32_t nMode) {
    return Report([&] {
        const auto apiMdl = CApiCommMdl::Find(lLoginID);
        if (!apiMdl) return QVNET_ERROR_INVALID_HANDLE;
        apiMdl->ChangeLoginParam([&](LoginParam& param) { param.nDownloadFileMode = nMode; });
        return kSuccess;
    });
}

// --- One recording

int32_t QVNET_DownloadByRecordFileV3(int32_t lLoginID, const RecordFileInfo* pRecord, const char* szPath,
                                     DownloadPosCallBack pPosCallBack, void* pPosUser,
                                     DownloadDataCallBack pDataCallBack, const PlaybackOptions* pOptions,
                                     void* pDataUser) {
    return ApiCall([&] {
        const Path path = szPath ? Path(szPath) : std::nullopt;
        auto start = PrepareDownload(lLoginID, path, {pDataCallBack, pDataUser}, QVNET_WANT_VIDEO_FRAMES);
        if (!start) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        if (!pRecord || pRecord->nLength == 0 || (!szPath && !pDataCallBack)) return ToResult(QVNET_ERROR_PARAMETER);
        if (pRecord->byRecordType == QVNET_RECORD_PICTURE) {
            return DownloadPicture(lLoginID, *pRecord, szPath, pPosCallBack, pPosUser);
        }
        start->plan.onPosition = {pPosCallBack, pPosUser};
        const uint32_t nError = start->TakeFile(*pRecord, pOptions);
        return nError == kSuccess ? start->Run() : ToResult(nError);
    });
}

int32_t QVNET_DownloadByRecordFileEx(int32_t lLoginID, const RecordFileInfo* pRecord, const char* szPath,
                                     DownloadPosCallBack pPosCallBack, const PlaybackOptions* pOptions,
                                     void* pPosUser) {
    return QVNET_DownloadByRecordFileV3(lLoginID, pRecord, szPath, pPosCallBack, pPosUser, nullptr, pOptions, nullptr);
}

int32_t QVNET_DownloadByRecordFile(int32_t lLoginID, const RecordFileInfo* pRecord, const char* szPath,
                                   DownloadPosCallBack pPosCallBack, void* pPosUser) {
    return QVNET_DownloadByRecordFileEx(lLoginID, pRecord, szPath, pPosCallBack, nullptr, pPosUser);
}

// --- A range of time

int32_t QVNET_DownloadByTimeV3(int32_t lLoginID, const DownloadTimeParam* pParam, TimeDownloadPosCallBack pPosCallBack,
                               void* pPosUser, DownloadDataCallBack pDataCallBack, void* pDataUser) {
    return ApiCall([&] {
        constexpr uint32_t kAllFrames = QVNET_WANT_VIDEO_FRAMES | QVNET_WANT_AUDIO_FRAMES;
        const Path path = pParam && pParam->szPath[0] != '\0' ? Path(FieldText(pParam->szPath)) : std::nullopt;
        return DownloadRange(PrepareDownload(lLoginID, path, {pDataCallBack, pDataUser}, kAllFrames), pParam,
                             {pPosCallBack, pPosUser});
    });
}

int32_t QVNET_DownloadByTimeEx(int32_t lLoginID, const DownloadTimeParam* pParam, TimeDownloadPosCallBack pPosCallBack,
                               void* pPosUser) {
    return ApiCall([&] {
        const Path path = pParam ? Path(FieldText(pParam->szPath)) : std::nullopt;
        return DownloadRange(PrepareDownload(lLoginID, path, {}, QVNET_WANT_VIDEO_FRAMES), pParam,
                             {pPosCallBack, pPosUser});
    });
}

int32_t QVNET_DownloadByTime(int32_t lLoginID, int32_t nChannel, int32_t nRecordType, const DateTime* pStart,
                             const DateTime* pEnd, const char* szPath, TimeDownloadPosCallBack pPosCallBack,
                             void* pPosUser) {
    if (lLoginID <= 0 || !pStart || !pEnd || !szPath || *szPath == '\0') return ToResult(QVNET_ERROR_PARAMETER);
    DownloadTimeParam param{nChannel, 0, nRecordType, *pStart, *pEnd, {}, {}};
    // A path that is too long fills the field, and is refused for that.
    FieldText(szPath, sizeof(param.szPath)).copy(param.szPath, sizeof(param.szPath));
    return QVNET_DownloadByTimeEx(lLoginID, &param, pPosCallBack, pPosUser);
}

// --- While it runs

int32_t QVNET_GetDownloadPos(int32_t lFileHandle, uint32_t* pnTotal, uint32_t* pnPosition) {
    return Report([&] {
        const auto session = FindHandleModule<CPlaybackMdl>(kPlaybackModule, lFileHandle);
        if (!session) return QVNET_ERROR_INVALID_HANDLE;
        if (!pnTotal || !pnPosition) return QVNET_ERROR_PARAMETER;
        session->GetDownloadPos(*pnTotal, *pnPosition);
        return kSuccess;
    });
}

int32_t QVNET_StopDownload(int32_t lFileHandle) {
    return Report([&] {
        const auto session = FindModuleToStop<CPlaybackMdl>(kPlaybackModule, lFileHandle);
        if (!session) return StopTransfer(lFileHandle);  // a picture's, or none
        session->StopPlay();
        CSDKDataCenter::GetInstance().FreeHandle(kPlaybackModule, lFileHandle);
        CMediaApiServer::GetInstance().ForgetSound(lFileHandle);
        return kSuccess;
    });
}
