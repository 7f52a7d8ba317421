// A screen and a sound card for the player, of a test's own. Both work through the environment (DISPLAY and
// ALSA_CONFIG_PATH): make them before anything plays. Whatever fails throws.
#pragma once

#include <sys/types.h>

#include <cstdint>
#include <span>
#include <vector>

#include "simulator/media_clips.h"
#include "simulator/test_files.h"

struct xcb_connection_t;

struct TestScreen {
    int nWidth = 640;
    int nHeight = 480;
    bool bSharesMemory = true;  // with its clients
};

// An X server without a monitor (Xvfb), and an application's connection to it. Windows and drawing contexts are
// pointers, as the library takes and gives them. Any thread may call it.
class CTestDisplay {
  public:
    explicit CTestDisplay(const TestScreen& screen = {});
    ~CTestDisplay();
    CTestDisplay(const CTestDisplay&) = delete;
    CTestDisplay& operator=(const CTestDisplay&) = delete;

    // All lie at the screen's upper left corner, the newest on top; none is larger than the screen.
    void* MakeWindow(uint16_t nWidth = 128, uint16_t nHeight = 96);
    void Resize(void* hWindow, uint16_t nWidth, uint16_t nHeight);
    void Destroy(void* hWindow);
    void StopServer();
    pid_t GetServer() const { return m_nServer; }

    media_test::Colour GetColour(void* hDrawable, int16_t nX, int16_t nY) const;
    // Of the clip's picture that it shows; -1 for none.
    int GetPictureNumber(void* hDrawable) const { return media_test::GetPictureNumber(GetColour(hDrawable, 8, 8)); }
    // Paints the 4 by 4 pixels at the upper left corner white, as a draw callback might.
    void DrawMark(void* hDrawable);

  private:
    void Sync();

    pid_t m_nServer = 0;
    xcb_connection_t* m_pConnection = nullptr;
};

// ALSA's default device, with files behind it.
class CTestSoundCard {
  public:
    enum ELoudspeaker { kAtOnce, kRealTime };

    explicit CTestSoundCard(std::span<const int16_t> microphone = {}, ELoudspeaker eLoudspeaker = kAtOnce);
    ~CTestSoundCard() { Remove(); }

    // Since the device was last opened. What is taken at once appears a second or so late, or when it is closed.
    std::vector<int16_t> GetPlayed() const;
    static void Remove();  // from now on there is no sound device at all

  private:
    media_test::TestFolder m_folder;
};
