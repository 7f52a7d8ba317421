// What streams and files share: the controls, and the thread that decodes, keeps the pace, draws and plays.
//
// A control only changes what is wanted and wakes the thread. The thread takes one packet after the other from its
// subclass, and holds no lock while it decodes, draws or calls the owner.
#pragma once

#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

#include "platform/player.h"
#include "player/picture_decoder.h"
#include "player/sound_codecs.h"
#include "player/sound_devices.h"
#include "player/task.h"
#include "player/window.h"

class CPlayPort : public IPlayPort, public CPlayerTask {
  public:
    void Close() override { Stop(); }

    void Play() override;
    void Pause(bool bPause) override;
    bool Faster() override { return ChangeSpeed(1); }
    bool Slower() override { return ChangeSpeed(-1); }
    bool StepForward() override;
    uint32_t GetPlayedSeconds() const override;

    std::optional<ShownPicture> GetShownPicture() const override;
    bool SaveSnapshot(const std::string& strPath) const override;
    void SetAdjustment(const PictureAdjustment& adjustment) override;
    PictureAdjustment GetAdjustment() const override { return GetWanted().adjustment; }
    bool SetRegion(const PictureRegion& region) override;
    bool SkipBPictures(int32_t nInRow) override;

    bool OpenSound() override;
    void CloseSound() override;
    void SetVolume(uint32_t nVolume) override;
    uint32_t GetVolume() const override { return GetWanted().nVolume; }

  protected:
    // The first picture that has reached both.
    struct Target {
        uint32_t nNumber = 0;
        StreamTime time{};
        bool IsAfter(const PictureStamp& stamp) const { return stamp.nNumber < nNumber || stamp.time < time; }
    };
    struct Wanted {
        bool bPaused = false;
        int32_t nSpeed = 0;   // doublings
        uint32_t nSteps = 0;  // pictures to show in spite of the pause
        int32_t nSkippedBPictures = 0;
        PictureAdjustment adjustment;
        PictureRegion region;
        uint32_t nVolume = kMaxVolume;
        std::shared_ptr<CSpeaker> pSpeaker;  // while the sound is on; only the thread calls it

        // To be done once.
        bool bNewPace = false;
        bool bRedraw = false;
        bool bRestart = false;         // what the thread has taken is void
        std::optional<Target> target;  // to be shown at once; stays until it is
    };

    CPlayPort(const PlayerHost& host, void* hWindow, PlayCallbacks callbacks);

    // --- For the subclass to give. All are called on the thread, without the lock.

    // Nothing when there is none now, or when a restart has been asked for meanwhile.
    virtual std::optional<PlayPacket> TakePacket() = 0;
    virtual void Restart(const std::optional<Target>& target, bool bMayReorder) = 0;
    // How many pictures wait beyond what is to be kept in reserve, with so many decoded ones.
    virtual size_t GetSurplus(size_t /*nDecoded*/) const { return 0; }
    // Whether more waits than is to be kept in reserve, while sound sets the pace.
    virtual bool IsBehind() const { return false; }
    // Whether sound that has come late is dropped.
    virtual bool IsLive() const { return false; }
    // Pictures that are later than this set the clock back; the others catch up.
    virtual Clock::duration GetTolerance() const { return std::chrono::milliseconds(500); }

    // Calls a callback of the owner, if it has that one and hasn't closed the port.
    template <class Callback, class... Args>
    void Tell(Callback PlayCallbacks::*pCallback, const Args&... args) {
        if (m_callbacks.*pCallback && !IsStopping()) (m_callbacks.*pCallback)(args...);
    }
    // Waits, though not for ever, until the steps and the jump that are wanted have been shown.
    void AwaitShown(std::unique_lock<std::mutex>& lock);

    mutable std::mutex m_mutex;  // guards these, and what the subclass shares with the thread
    std::condition_variable m_arrived;
    Wanted m_wanted;
    std::optional<PictureStamp> m_position;  // of the last picture that has had its turn
    PlayPicture m_shown;                     // the last that had an image

  private:
    Wanted GetWanted() const;
    template <class Edit>
    void Want(Edit edit);
    bool ChangeSpeed(int32_t nDoublings);

    void Run() override;
    void Release() override;
    Wanted TakeWanted();
    Clock::time_point Advance(const Wanted& wanted);
    Clock::time_point Present(const Wanted& wanted);
    bool Arrive(const PlayPicture& picture);
    void EndTurn(const Wanted& wanted);
    void HandOver(const PlayPicture& picture);
    void Draw(const Wanted& wanted);
    void PlaySound(const PlayPacket& packet, const Wanted& wanted);

    void* const m_hWindow;
    const std::string m_strDisplay;

    // The thread's own.
    PlayCallbacks m_callbacks;
    std::optional<CPlayWindow> m_window;
    CPictureDecoder m_pictureDecoder;
    CSoundDecoder m_soundDecoder;
    std::deque<PlayPicture> m_decoded;
    std::vector<uint8_t> m_packed;
    int32_t m_nBPicturesInRow = 0;
    Clock::time_point m_lastDrawn;
    std::optional<Clock::time_point> m_lastDue;  // of the last picture; nothing when the next is due at once
    StreamTime m_lastTime{};
    StreamTime m_soundSincePicture = StreamTime::max() / 2;
    Clock::time_point m_soundEnd;  // of the sound so far, while it sets the pace
};
