// The player: what decodes, draws, plays and captures for this library.
//
// It is a library of its own, libqvplaysdk.so (src/player/), so that only those who need it load a decoder, the window
// system and the sound system. The two are built together and share nothing but this header.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <thread>

#include "platform/speech_decoder.h"

// Planar YUV 4:2:0 without padding. Half of an odd width or height is rounded up.
struct DecodedPicture {
    std::span<uint8_t> data;
    int32_t nWidth = 0;
    int32_t nHeight = 0;
    uint32_t nTimeMs = 0;  // from the first picture
};

// Signed samples of 16 bits, one channel.
struct DecodedSound {
    std::span<uint8_t> data;
    uint32_t nSampleRate = 0;
};

// What a port tells its owner: on the port's own thread, one call at a time and with no lock held. Buffers are valid
// during the call. Any may be empty. The port keeps them, and what they have captured, until the last has returned.
struct PlayCallbacks {
    std::function<bool()> wantsPictures{};  // asked before each is copied for onPicture; without this, all are
    std::function<void(const DecodedPicture&)> onPicture{};
    std::function<void(const DecodedSound&)> onSound{};
    // Before a picture goes to the window. The context is the id of a pixmap that holds it.
    std::function<void(void* pContext)> onDraw{};
    // The port has room again after it has refused a piece, or has played all that came before FinishInput.
    std::function<void()> onRoom{};
};

enum class PlayStreamKind {
    Live,      // frames; what exceeds a small reserve is played at once
    Recorded,  // frames, each at its time
    // The sound of a talk, each piece at its time, unless that stays behind what comes.
    TalkFrames,
    TalkSamples,  // bare and signed, of 8 bits at 8000 Hz
};

// Each from 0 to 128.
struct PictureAdjustment {
    static constexpr int32_t kNeutral = 64;

    int32_t nBrightness = kNeutral;
    int32_t nContrast = kNeutral;
    int32_t nSaturation = kNeutral;
    int32_t nHue = kNeutral;
    bool operator==(const PictureAdjustment&) const = default;
};

// In pixels of the picture; all 0 is the whole.
struct PictureRegion {
    int32_t nLeft = 0;
    int32_t nTop = 0;
    int32_t nRight = 0;
    int32_t nBottom = 0;
    bool operator==(const PictureRegion&) const = default;
};

struct ShownPicture {
    int32_t nWidth = 0;
    int32_t nHeight = 0;
    uint32_t nPackedTime = 0;  // as its frame has it
};

// One stream or file, playing from the moment it is opened. Any thread may call it, also from its callbacks.
class IPlayPort {
  public:
    static constexpr int32_t kMaxFluency = 6;
    static constexpr uint32_t kMaxVolume = 65535;

    virtual ~IPlayPort() = default;
    // No callback begins any more. Waits for a running one, three seconds at most, unless it is called on a thread of
    // the library. A port plays on until it is closed.
    virtual void Close() = 0;

    // --- Streams; a file refuses these.

    virtual bool InputData(std::span<const uint8_t> piece) = 0;  // whole or not at all; an empty port takes any
    // For what can't wait: takes any. When too much has piled up, playing goes on at the newest key picture.
    virtual void InputLiveData(std::span<const uint8_t> piece) = 0;
    virtual void FinishInput() = 0;    // brings out the pictures that the decoder holds back
    virtual bool IsEmpty() const = 0;  // an unfinished frame doesn't count
    virtual bool ResetBuffer() = 0;
    virtual bool SetFluency(int32_t nLevel) = 0;  // the pictures that a live stream may keep in reserve

    // --- Files; a stream refuses these, or gives 0.

    virtual uint32_t GetTotalFrames() const = 0;
    virtual uint32_t GetTotalSeconds() const = 0;
    virtual bool JumpToFrame(uint32_t nFrame) = 0;
    virtual bool JumpToTime(uint64_t nMilliseconds) = 0;
    virtual bool StepBackward() = 0;

    // --- Pace

    virtual void Play() = 0;  // at normal speed, also after a pause or a step
    virtual void Pause(bool bPause) = 0;
    virtual bool Faster() = 0;  // false at 8 times the normal speed
    virtual bool Slower() = 0;  // and at an eighth
    virtual bool StepForward() = 0;
    virtual uint32_t GetPlayedSeconds() const = 0;

    // --- Pictures

    virtual std::optional<ShownPicture> GetShownPicture() const = 0;
    virtual bool SaveSnapshot(const std::string& strPath) const = 0;  // JPEG for ".jpg" and ".jpeg", else BMP
    virtual void SetAdjustment(const PictureAdjustment& adjustment) = 0;
    virtual PictureAdjustment GetAdjustment() const = 0;
    virtual bool SetRegion(const PictureRegion& region) = 0;
    virtual bool SkipBPictures(int32_t nInRow) = 0;

    // --- Sound

    virtual bool OpenSound() = 0;  // false without a sound device
    virtual void CloseSound() = 0;
    virtual void SetVolume(uint32_t nVolume) = 0;
    virtual uint32_t GetVolume() const = 0;
};

class IPlayer {
  public:
    static constexpr size_t kCaptureBlockSize = 640;  // 40 ms of 16-bit samples at 8000 Hz, one channel
    using CaptureCallback = std::function<void(std::span<const uint8_t> block)>;

    // A window is the id of an X11 window, or null. One that can't be reached is logged and not drawn.
    virtual std::shared_ptr<IPlayPort> OpenStream(PlayStreamKind eKind, void* hWindow, PlayCallbacks callbacks) = 0;
    virtual std::shared_ptr<IPlayPort> OpenFile(const std::string& strPath, void* hWindow) = 0;  // a saved raw stream

    // The microphone, on a thread of its own. False without one; a capture that runs already goes on as it is.
    virtual bool StartCapture(CaptureCallback onBlock) = 0;
    // False when none runs. Waits for a running callback as IPlayPort::Close does.
    virtual bool StopCapture() = 0;

    virtual const SpeechDecoder& GetSpeechCodec() const = 0;
    virtual void SetDeviceVersion(uint32_t nVersion) = 0;
    // Closes all ports, stops the capture and joins every thread. The player can be used again afterwards.
    virtual void Shutdown() = 0;

  protected:
    ~IPlayer() = default;  // it lives as long as the process
};

// What the player borrows from the library, so that its threads and its log are the library's.
struct PlayerHost {
    std::thread (*StartThread)(const char* szName, std::function<void()> body);
    // Runs a wait for a callback with the time that the caller has left for those; not on a thread of the library.
    void (*SpendWait)(const std::function<void(std::chrono::milliseconds left)>& wait);
    void (*Log)(const char* szLine);
};

// The player's one export. Null when it was built for another version of this header.
inline constexpr uint32_t kPlayerInterfaceVersion = 5;
extern "C" __attribute__((visibility("default"))) IPlayer* QVPLAY_GetPlayer(uint32_t nVersion, const PlayerHost* pHost);
