#include "qvnet/render.h"

#include "api/handle_guard.h"
#include "api/media/media_api_server.h"
#include "media/render/video_render.h"
#include "runtime/callback_slots.h"

namespace {

// ControlRender for what only live views have.
template <class Control>
int32_t ControlLiveRender(int32_t lPlayHandle, Control control) noexcept {
    if (lPlayHandle <= 0) return ToResult(QVNET_ERROR_PARAMETER);
    if (!FindHandleModule<CoreFrame::CCommMdl>(kLiveViewModule, lPlayHandle)) return 0;
    return ControlRender(lPlayHandle, control);
}

}  // namespace

int32_t QVNET_CapturePicture(int32_t lPlayHandle, const char* szPath) {
    if (!szPath) return ToResult(QVNET_ERROR_PARAMETER);
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.CapturePicture(szPath); });
}
int32_t QVNET_GetPictureSize(int32_t lPlayHandle, int32_t* pnWidth, int32_t* pnHeight) {
    if (!pnWidth || !pnHeight) return ToResult(QVNET_ERROR_PARAMETER);
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.GetPictureSize(*pnWidth, *pnHeight); });
}
int32_t QVNET_SetDisplayRegion(int32_t lPlayHandle, int32_t nLeft, int32_t nTop, int32_t nRight, int32_t nBottom) {
    return ControlRender(lPlayHandle,
                         [&](CVideoRender& render) { return render.SetDisplayRegion(nLeft, nTop, nRight, nBottom); });
}
int32_t QVNET_ThrowBFrameNum(int32_t lPlayHandle, int32_t nCount) {
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.ThrowBFrameNum(nCount); });
}

int32_t QVNET_RigisterDrawFun(DrawCallBack pCallBack, void* pUser) {
    CSDKDataCenterEx::GetInstance().SetCallback(kDrawCallback, pCallBack, pUser);
    return 1;
}

int32_t QVNET_AdjustFluency(int32_t lPlayHandle, int32_t nLevel) {
    return ControlLiveRender(lPlayHandle, [&](CVideoRender& render) { return render.AdjustFluency(nLevel); });
}
int32_t QVNET_QVSetVideoEffect(int32_t lPlayHandle, uint8_t nBrightness, uint8_t nContrast, uint8_t nHue,
                               uint8_t nSaturation) {
    return ControlLiveRender(lPlayHandle, [&](CVideoRender& render) {
        return render.SetVideoEffect(nBrightness, nContrast, nHue, nSaturation);
    });
}
int32_t QVNET_QVGetVideoEffect(int32_t lPlayHandle, uint8_t* pnBrightness, uint8_t* pnContrast, uint8_t* pnHue,
                               uint8_t* pnSaturation) {
    if (!pnBrightness || !pnContrast || !pnHue || !pnSaturation) return ToResult(QVNET_ERROR_PARAMETER);
    return ControlLiveRender(lPlayHandle, [&](CVideoRender& render) {
        return render.GetVideoEffect(*pnBrightness, *pnContrast, *pnHue, *pnSaturation);
    });
}

int32_t QVNET_OpenSound(int32_t lPlayHandle) {
    return Forward<&CMediaApiServer::OpenSound>(lPlayHandle);
}
int32_t QVNET_CloseSound() {
    return Forward<&CMediaApiServer::CloseSound>();
}
int32_t QVNET_SetVolume(int32_t lPlayHandle, int32_t nVolume) {
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.SetVolume(nVolume); });
}
int32_t QVNET_GetVolume(int32_t lPlayHandle, int32_t* pnVolume) {
    if (!pnVolume) return ToResult(QVNET_ERROR_PARAMETER);
    return ControlRender(lPlayHandle, [&](CVideoRender& render) { return render.GetVolume(*pnVolume); });
}
