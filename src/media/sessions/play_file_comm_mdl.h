// The module behind the handle of a local file: plays it in a window, and tells the position once a second.
// It talks to no device.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "framework/event_driver.h"
#include "media/sessions/playback_control.h"
#include "media/sessions/render_owner.h"
#include "media/sessions/sdk_media_mdl.h"
#include "qvnet/playback.h"
#include "runtime/callback_pair.h"

struct PlayFileParam {
    std::string strPath;
    void* hWindow = nullptr;
    uint64_t nFileSize = 0;
    CCallbackPair<PlayBackPosCallBack> position{};
    bool bPaused = false;
    // Derived once, from the first picture time that is asked for.
    DateTime start{};
    DateTime end{};
};

class CPlayFileCommMdl : public CSDKMediaMdl, public CEventDriver, public IRenderOwner, public IPlaybackControl {
  public:
    CPlayFileCommMdl(int32_t nHandle, int32_t /*nLoginID*/) : CSDKMediaMdl(nHandle, 0) {}

    // Once, before StartPlay.
    void SetPlayParam(const PlayFileParam& param);
    PlayFileParam GetPlayParam() const;
    bool StartPlay();  // false when the file can't be played

    int32_t SeekPlay(uint32_t nSeconds, uint32_t nOffset) override;
    int32_t PausePlay(bool bPause) override;
    void StopPlay() override;
    PlaybackTimes GetPlayTimes() override;
    std::shared_ptr<CVideoRender> GetVideoRender() override;

    void Stop() override { StopPlay(); }
    CoreFrame::CPduRef DealApiRequest(const CoreFrame::CPduRef&, bool) override { return nullptr; }

  private:
    int32_t OnEvent(uint32_t nId, EEventKind eKind) override;
    void ReportPosition();

    mutable std::mutex m_mutex;  // guards both; never held while the render is called
    PlayFileParam m_param;
    std::shared_ptr<CVideoRender> m_pRender;
};
