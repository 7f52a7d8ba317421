// A port that plays a saved stream. It has no callbacks, so its steps and jumps can wait until their picture is shown.
#pragma once

#include "player/play_port.h"
#include "player/stream_file.h"

class CFilePort : public CPlayPort {
  public:
    CFilePort(const PlayerHost& host, CStreamFile file, void* hWindow)
        : CPlayPort(host, hWindow, {}), m_file(std::move(file)) {}

    bool InputData(std::span<const uint8_t>) override { return false; }
    void InputLiveData(std::span<const uint8_t>) override {}
    void FinishInput() override {}
    bool IsEmpty() const override { return true; }
    bool ResetBuffer() override { return false; }
    bool SetFluency(int32_t) override { return false; }

    uint32_t GetTotalFrames() const override { return m_file.HasPictures() ? m_file.GetLast().nNumber + 1 : 0; }
    uint32_t GetTotalSeconds() const override;
    uint32_t GetPlayedSeconds() const override;
    bool JumpToFrame(uint32_t nFrame) override;
    bool JumpToTime(uint64_t nMilliseconds) override;
    bool StepForward() override;
    bool StepBackward() override;

  private:
    std::optional<PlayPacket> TakePacket() override;
    void Restart(const std::optional<Target>& target, bool bMayReorder) override;
    void Jump(const Target& target, std::unique_lock<std::mutex>& lock);

    CStreamFile m_file;
    bool m_bReadAll = false;  // the thread's own
    bool m_bEnded = false;    // guarded by m_mutex
};
