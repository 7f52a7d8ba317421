#include "api/media/media_api_server.h"

#include <utility>

#include "api/media/local_audio.h"
#include "api/media/record_finder.h"
#include "framework/sdk_data_center.h"
#include "media/render/player_access.h"
#include "media/render/video_render.h"
#include "media/sessions/render_owner.h"

namespace {

// Empty unless the handle is that of a live view, a playback or a local file.
CoreFrame::CCommMdlRef FindPlayModule(int32_t lPlayHandle) {
    const int32_t nKind = CSDKDataCenter::GetHandleType(lPlayHandle);
    if (nKind != kLiveViewModule && nKind != kPlaybackModule && nKind != kLocalPlaybackModule) return nullptr;
    return CSDKDataCenter::GetInstance().GetHandleCommMdl(nKind, lPlayHandle);
}

std::shared_ptr<CVideoRender> GetRenderOf(const CoreFrame::CCommMdlRef& module) {
    auto* const pOwner = dynamic_cast<IRenderOwner*>(module.Get());
    return pOwner ? pOwner->GetVideoRender() : nullptr;
}

}  // namespace

std::shared_ptr<CVideoRender> CMediaApiServer::GetPlayModule(int32_t lPlayHandle) {
    const auto module = FindPlayModule(lPlayHandle);
    auto pRender = GetRenderOf(module);
    if (!pRender) ToResult(module && !GetPlayer() ? QVNET_ERROR_NOT_SUPPORTED : QVNET_ERROR_INVALID_HANDLE);
    return pRender;
}

int32_t CMediaApiServer::OpenSound(int32_t lPlayHandle) {
    const auto pRender = GetPlayModule(lPlayHandle);
    if (!pRender || pRender->OpenSound() == 0) return 0;
    std::lock_guard lock(m_soundLock);
    std::erase_if(m_soundList, [](int32_t lHandle) { return FindPlayModule(lHandle).IsNull(); });
    m_soundList.insert(lPlayHandle);
    return 1;
}

int32_t CMediaApiServer::CloseSound() {
    std::unique_lock lock(m_soundLock);
    const std::set<int32_t> handles = std::exchange(m_soundList, {});
    lock.unlock();
    for (const int32_t lPlayHandle : handles) {
        if (const auto pRender = GetRenderOf(FindPlayModule(lPlayHandle))) pRender->CloseSound();
    }
    return 1;
}

void CMediaApiServer::ForgetSound(int32_t lPlayHandle) {
    std::lock_guard lock(m_soundLock);
    m_soundList.erase(lPlayHandle);
}

void CMediaApiServer::Reset() {
    CloseFindHandles();
    CLocalAudio::GetInstance().Reset();
    std::lock_guard lock(m_soundLock);
    m_soundList.clear();
}
