// Puts one stream or one local file on the screen, with sound, and hands decoded pictures and sound to its owner.
//
// A render is opened once and closed once. Any thread may call it at any time, also from its callbacks: a control that
// meets a closing render finds it closed. So an owner shares it, and calls it without holding a lock of its own.
//
// Unless it says otherwise, an operation returns 1, or 0 when it fails or nothing is open. None sets the last error.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>

#include "platform/player.h"
#include "qvnet/date_time.h"

class CVideoRender {
  public:
    enum EPortChoice : int32_t {
        kFreePort = 0,
        // For talk; their sound is on from the start.
        kTalkSamplesPort = 1,  // port 100: bare signed samples of 8 bits at 8000 Hz
        kTalkFramesPort = 2,   // port 99: frames
    };

    // The callbacks may hold a reference to the owner, and must: one may still run when Close has returned. They are
    // let go after Close.
    explicit CVideoRender(void* hWindow, PlayCallbacks callbacks = {});
    ~CVideoRender() { Close(); }
    CVideoRender(const CVideoRender&) = delete;
    CVideoRender& operator=(const CVideoRender&) = delete;

    // These three return 0 or -1. Opening loads the player, and fails without one (see GetPlayer).
    int32_t OpenStream(bool bRecorded, EPortChoice ePort = kFreePort);
    int32_t OpenFile(const char* szPath);
    // Waits for a running callback, three seconds at most, unless it is called on a thread of the library.
    int32_t Close();
    bool IsOpen() const { return GetPort() != nullptr; }

    // --- Feeding a stream

    // 0 when there is no room for the piece; onRoom follows. With nothing open the piece counts as taken.
    int32_t InputData(const uint8_t* pData, size_t nLength);
    // For a live stream: takes any piece. When too much waits, playing goes on at the newest key picture.
    void InputLiveData(std::span<const uint8_t> piece);
    // Nothing follows for now: the last pictures are played too, and then onRoom is called.
    void FinishInput();
    // 1 when all that was fed has been played, else 0; also 0 with nothing open.
    int32_t GetBufferedCount() const;
    int32_t ResetBuffer();  // forgets what waits; 0 or -1
    int32_t AdjustFluency(int32_t nLevel);

    // --- Pace and position. Times are seconds; totals, steps back and jumps exist for files only.

    int32_t Pause(bool bPause);
    int32_t Fast();
    int32_t Slow();
    int32_t NormalPlay();
    int32_t StepForward(bool bLeave);  // bLeave: ends the stepping instead
    int32_t StepBackward(bool bLeave);
    int32_t GetTotalFrames() const;  // -1 with nothing open
    int32_t SetCurrentFrame(int32_t nFrame);
    uint32_t GetFileTime() const;
    uint32_t GetPlayedTime() const;
    int32_t SetPlayedTime(uint32_t nSeconds);
    std::optional<DateTime> GetOsdTime() const;  // of the picture that is shown

    // --- Pictures

    int32_t CapturePicture(const char* szPath) const;
    int32_t GetPictureSize(int32_t& nWidth, int32_t& nHeight) const;
    int32_t SetVideoEffect(uint8_t nBrightness, uint8_t nContrast, uint8_t nHue, uint8_t nSaturation);
    int32_t GetVideoEffect(uint8_t& nBrightness, uint8_t& nContrast, uint8_t& nHue, uint8_t& nSaturation) const;
    int32_t SetDisplayRegion(int32_t nLeft, int32_t nTop, int32_t nRight, int32_t nBottom);
    int32_t ThrowBFrameNum(int32_t nCount);

    // --- Sound

    int32_t OpenSound();                  // 0 also when it is on already
    int32_t CloseSound();                 // and when it is off
    int32_t SetVolume(int32_t nPercent);  // above 100 counts as 100, below 0 as 0
    int32_t GetVolume(int32_t& nPercent) const;

  private:
    std::shared_ptr<IPlayPort> GetPort() const;
    template <class Operation>
    int32_t Control(Operation operation) const;
    std::optional<PlayCallbacks> BeginOpening();
    int32_t Keep(const std::shared_ptr<IPlayPort>& pPort);
    int32_t Step(bool bLeave, bool (IPlayPort::*pStep)(), const char* szFailure);

    void* const m_hWindow;
    std::atomic<bool> m_bStepping{false};
    std::mutex m_soundMutex;
    bool m_bSoundOn = false;

    mutable std::mutex m_mutex;                // guards what follows; never held while the player is called
    std::optional<PlayCallbacks> m_callbacks;  // until they go to the port
    std::shared_ptr<IPlayPort> m_pPort;
    bool m_bClosed = false;
};
