// Hands over what the microphone hears, a block every 40 ms.
#pragma once

#include <utility>

#include "player/sound_devices.h"
#include "player/task.h"

class CCapture : public CPlayerTask {
  public:
    static constexpr uint32_t kSampleRate = 8000;

    CCapture(const PlayerHost& host, CMicrophone microphone, IPlayer::CaptureCallback onBlock)
        : CPlayerTask(host), m_microphone(std::move(microphone)), m_onBlock(std::move(onBlock)) {}

  private:
    void Run() override;
    void Release() override;

    CMicrophone m_microphone;
    IPlayer::CaptureCallback m_onBlock;
};
