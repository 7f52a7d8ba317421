// The server of live views, recordings, local files and talk.
//
// It knows what all play handles share. Each family keeps its work, and what only it must remember, in its own file.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <set>

#include "api/api_server.h"

class CVideoRender;

class CMediaApiServer : public CApiServer<CMediaApiServer> {
  public:
    // The render of a live view, a playback or a local file, made on first use. Without one the last error is set:
    // QVNET_ERROR_INVALID_HANDLE, or QVNET_ERROR_NOT_SUPPORTED when the player is missing.
    std::shared_ptr<CVideoRender> GetPlayModule(int32_t lPlayHandle);

    int32_t OpenSound(int32_t lPlayHandle);
    int32_t CloseSound();
    // For a handle that has been stopped.
    void ForgetSound(int32_t lPlayHandle);

    // At clean-up, when all handles have ended: their numbers will be given out again.
    void Reset();

  private:
    std::mutex m_soundLock;
    std::set<int32_t> m_soundList;  // the handles whose sound is on
};

// The whole of an exported function that acts on the render of a play handle: what the control returns, or 0.
template <class Control>
int32_t ControlRender(int32_t lPlayHandle, Control control) noexcept {
    return ApiCall([&]() -> int32_t {
        const auto pRender = CMediaApiServer::GetInstance().GetPlayModule(lPlayHandle);
        return pRender ? control(*pRender) : 0;
    });
}
