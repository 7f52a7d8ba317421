#include "qvnet/remote_playback.h"

#include "api/api_server.h"
#include "api/media/playback_start.h"

namespace {

uint32_t OrRaw(uint32_t nDataFlags) {
    return nDataFlags != 0 ? nDataFlags : QVNET_WANT_RAW;
}

}  // namespace

int32_t QVNET_PlayBackByRecordFileV3(int32_t lLoginID, const RecordFileInfo* pRecord, void* hWindow,
                                     PlayBackPosCallBack pPosCallBack, void* pPosUser,
                                     PlayBackDataCallBack pDataCallBack, const PlaybackOptions* pOptions,
                                     void* pDataUser) {
    return ApiCall([&] {
        if (lLoginID <= 0 || !pRecord || pRecord->nLength == 0) return ToResult(QVNET_ERROR_PARAMETER);
        CPlaybackStart start{lLoginID, {.onData = {pDataCallBack, pDataUser}, .onPosition = {pPosCallBack, pPosUser}}};
        start.media.hWindow = hWindow;
        start.media.nDataFlags = OrRaw(pOptions ? pOptions->nDataFlags : 0);
        const uint32_t nError = start.TakeFile(*pRecord, pOptions);
        return nError == kSuccess ? start.Run() : ToResult(nError);
    });
}

int32_t QVNET_PlayBackByRecordFileEx(int32_t lLoginID, const RecordFileInfo* pRecord, void* hWindow,
                                     PlayBackPosCallBack pPosCallBack, void* pPosUser,
                                     PlayBackDataCallBack pDataCallBack, void* pDataUser) {
    return QVNET_PlayBackByRecordFileV3(lLoginID, pRecord, hWindow, pPosCallBack, pPosUser, pDataCallBack, nullptr,
                                        pDataUser);
}

int32_t QVNET_PlayBackByRecordFile(int32_t lLoginID, const RecordFileInfo* pRecord, void* hWindow,
                                   PlayBackPosCallBack pPosCallBack, void* pPosUser) {
    return QVNET_PlayBackByRecordFileEx(lLoginID, pRecord, hWindow, pPosCallBack, pPosUser, nullptr, nullptr);
}

int32_t QVNET_PlayBackByTimeV3(int32_t lLoginID, const PlaybackTimeParam* pParam, PlayBackPosCallBack pPosCallBack,
                               void* pPosUser, PlayBackDataCallBack pDataCallBack, void* pDataUser) {
    return ApiCall([&] {
        if (lLoginID <= 0 || !pParam) return ToResult(QVNET_ERROR_PARAMETER);
        CPlaybackStart start{lLoginID, {.onData = {pDataCallBack, pDataUser}, .onPosition = {pPosCallBack, pPosUser}}};
        start.media.hWindow = pParam->hWindow;
        start.media.nDataFlags = OrRaw(pParam->nDataFlags);
        const uint32_t nError =
            start.TakeRange(pParam->nChannel, pParam->nStreamType, pParam->stStartTime, pParam->stEndTime);
        return nError == kSuccess ? start.Run() : ToResult(nError);
    });
}

int32_t QVNET_PlayBackByTimeEx(int32_t lLoginID, int32_t nChannel, const DateTime* pStart, const DateTime* pEnd,
                               void* hWindow, PlayBackPosCallBack pPosCallBack, void* pPosUser,
                               PlayBackDataCallBack pDataCallBack, void* pDataUser) {
    if (!pStart || !pEnd) return ToResult(QVNET_ERROR_PARAMETER);
    const PlaybackTimeParam param{nChannel, 0, *pStart, *pEnd, hWindow, 0, {}};
    return QVNET_PlayBackByTimeV3(lLoginID, &param, pPosCallBack, pPosUser, pDataCallBack, pDataUser);
}

int32_t QVNET_PlayBackByTime(int32_t lLoginID, int32_t nChannel, const DateTime* pStart, const DateTime* pEnd,
                             void* hWindow, PlayBackPosCallBack pPosCallBack, void* pPosUser) {
    return QVNET_PlayBackByTimeEx(lLoginID, nChannel, pStart, pEnd, hWindow, pPosCallBack, pPosUser, nullptr, nullptr);
}
