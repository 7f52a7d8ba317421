#include "qvnet/playback.h"

#include "api/handle_guard.h"
#include "api/media/media_api_server.h"
#include "media/render/player_access.h"
#include "media/render/video_render.h"
#include "media/sessions/play_file_comm_mdl.h"
#include "runtime/sdk_file.h"

static_assert(QVNET_SEEK_NONE == IPlaybackControl::kNoOffset);

namespace {

// 0 for a file that can't be opened.
int64_t MeasureFile(const char* szPath) {
    CSDKFile file;
    return file.Open(szPath, "r+b") ? file.GetSize() : 0;
}

int32_t PlayBackLocalFile(const char* szPath, void* hWindow, CCallbackPair<PlayBackPosCallBack> position) {
    if (!szPath || !hWindow) return ToResult(QVNET_ERROR_PARAMETER);
    const int64_t nSize = MeasureFile(szPath);
    if (nSize < 1) return ToResult(QVNET_ERROR_FILE);
    if (!GetPlayer()) return ToResult(QVNET_ERROR_NOT_SUPPORTED);

    CHandleGuard<CPlayFileCommMdl> playback(kLocalPlaybackModule);
    if (!playback) return 0;
    playback->SetPlayParam({szPath, hWindow, static_cast<uint64_t>(nSize), position});
    return playback->StartPlay() ? playback.Keep() : ToResult(QVNET_ERROR_FILE);
}

EModuleKind GetPlaybackKind(int32_t lPlayHandle) {
    return CSDKDataCenter::GetHandleType(lPlayHandle) == kLocalPlaybackModule ? kLocalPlaybackModule : kPlaybackModule;
}

// The whole of an exported function that acts on the module of a remote or a local playback.
template <class Control>
int32_t ControlPlayback(int32_t lPlayHandle, Control control) noexcept {
    return ApiCall([&]() -> int32_t {
        const auto module = FindHandleModule<CSDKMediaMdl>(GetPlaybackKind(lPlayHandle), lPlayHandle);
        auto* const pPlayback = dynamic_cast<IPlaybackControl*>(module.Get());
        return pPlayback ? control(*pPlayback) : ToResult(QVNET_ERROR_INVALID_HANDLE);
    });
}

}  // namespace

int32_t QVNET_PlayBackLocalFile(const char* szFileName, void* hWnd, PlayBackPosCallBack pCallBack, void* pUser) {
    return ApiCall([&] { return PlayBackLocalFile(szFileName, hWnd, {pCallBack, pUser}); });
}

int32_t QVNET_StopPlayBack(int32_t lPlayHandle) {
    return Report([&] {
        const auto module = FindModuleToStop<CSDKMediaMdl>(GetPlaybackKind(lPlayHandle), lPlayHandle);
        auto* const pPlayback = dynamic_cast<IPlaybackControl*>(module.Get());
        if (!pPlayback) return QVNET_ERROR_INVALID_HANDLE;
        pPlayback->StopPlay();
        CSDKDataCenter::GetInstance().FreeHandle(GetPlaybackKind(lPlayHandle), lPlayHandle);
        CMediaApiServer::GetInstance().ForgetSound(lPlayHandle);
        return kSuccess;
    });
}

int32_t QVNET_PausePlayBack(int32_t lPlayHandle, int32_t bPause) {
    return ControlPlayback(lPlayHandle, [&](IPlaybackControl& playback) { return playback.PausePlay(bPause != 0); });
}

int32_t QVNET_SeekPlayBack(int32_t lPlayHandle, uint32_t dwOffsetTime, uint32_t dwOffsetByte) {
    return ControlPlayback(lPlayHandle,
                           [&](IPlaybackControl& playback) { return playback.SeekPlay(dwOffsetTime, dwOffsetByte); });
}

int32_t QVNET_FastPlayBack(int32_t lPlayHandle) {
    return ControlRender(lPlayHandle, [](CVideoRender& render) { return render.Fast(); });
}

int32_t QVNET_SlowPlayBack(int32_t lPlayHandle) {
    return ControlRender(lPlayHandle, [](CVideoRender& render) { return render.Slow(); });
}

int32_t QVNET_NormalPlayBack(int32_t lPlayHandle) {
    return ControlRender(lPlayHandle, [](CVideoRender& render) { return render.NormalPlay(); });
}

int32_t QVNET_StepPlayBack(int32_t lPlayHandle, int32_t bStop) {
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.StepForward(bStop != 0); });
}

int32_t QVNET_StepBackwardPlayBack(int32_t lPlayHandle, int32_t bStop) {
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.StepBackward(bStop != 0); });
}

int32_t QVNET_SetFramePlayBack(int32_t lPlayHandle, int32_t nFrame) {
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.SetCurrentFrame(nFrame); });
}

int32_t QVNET_GetFramePlayBack(int32_t lPlayHandle, int32_t* pnFileFrames, int32_t* pnPlayFrames) {
    return ControlRender(lPlayHandle, [&](CVideoRender& render) {
        for (int32_t* const pnFrames : {pnFileFrames, pnPlayFrames}) {
            if (pnFrames) *pnFrames = render.GetTotalFrames();
        }
        return 0;
    });
}

int32_t QVNET_GetPlayBackOsdTime(int32_t lPlayHandle, DateTime* pOsdTime, DateTime* pStartTime, DateTime* pEndTime) {
    if (!pOsdTime || !pStartTime || !pEndTime) return ToResult(QVNET_ERROR_PARAMETER);
    return ControlPlayback(lPlayHandle, [&](IPlaybackControl& playback) {
        const PlaybackTimes times = playback.GetPlayTimes();
        *pOsdTime = times.picture;
        *pStartTime = times.start;
        *pEndTime = times.end;
        return 1;
    });
}
