// A port that is fed: a live view, a device's recording, or the sound of a talk.
#pragma once

#include <deque>

#include "player/play_port.h"

class CStreamPort : public CPlayPort {
  public:
    CStreamPort(const PlayerHost& host, PlayStreamKind eKind, void* hWindow, PlayCallbacks callbacks)
        : CPlayPort(host, hWindow, std::move(callbacks)), m_eKind(eKind) {}

    bool InputData(std::span<const uint8_t> piece) override;
    void InputLiveData(std::span<const uint8_t> piece) override;
    void FinishInput() override;
    bool IsEmpty() const override;
    bool ResetBuffer() override;
    bool SetFluency(int32_t nLevel) override;

    uint32_t GetTotalFrames() const override { return 0; }
    uint32_t GetTotalSeconds() const override { return 0; }
    bool JumpToFrame(uint32_t) override { return false; }
    bool JumpToTime(uint64_t) override { return false; }
    bool StepBackward() override { return false; }

  private:
    std::optional<PlayPacket> TakePacket() override;
    void Restart(const std::optional<Target>&, bool) override;
    size_t GetSurplus(size_t nDecoded) const override;
    bool IsBehind() const override;
    bool IsLive() const override { return m_eKind != PlayStreamKind::Recorded; }
    Clock::duration GetTolerance() const override;

    // With the lock.
    bool HasRoom(size_t nSize) const;
    bool TakeRoomNews();
    void AddPiece(std::span<const uint8_t> piece);
    void AddSamples(std::span<const uint8_t> samples);
    void AddFrames(std::span<const uint8_t> piece);
    void AddFrame(const FrameInfo& frame);
    uint32_t CutFrames();
    void Add(PlayPacket packet);
    PlayPacket Pop();
    void DropPackets();
    void SkipToKeyPicture();

    const PlayStreamKind m_eKind;

    // Guarded by m_mutex.
    FrameSplitterPtr m_pSplitter;  // made when it is needed
    CPacketMaker m_maker;
    std::deque<PlayPacket> m_packets;
    size_t m_nBytes = 0;     // of the packets
    size_t m_nPictures = 0;  // among them
    size_t m_nReserve = 0;
    StreamTime m_newest{};             // of the last picture that has come
    CSoundDelay m_delay;               // of a talk
    bool m_bBusy = false;              // the thread hasn't finished what it has taken
    std::optional<size_t> m_nRefused;  // the size of a piece whose owner waits for room
    bool m_bFinishing = false;         // and whether the owner waits for the end
};
