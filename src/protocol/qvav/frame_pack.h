// Writes media frames: the sound that is sent to a device.
//
//     CFramePack pack;
//     pack.EnableExtension(CFramePack::kAudioExtension);
//     pack.SetExtension(CFramePack::kAudioExtension, {nChannels, nCodec, nRateCode});
//     pack.SetParam(0, QvavFrame::kAudio, CFramePack::kCrc32);
//     uint32_t nSize = 0;
//     pack.Pack(pSound, nLength, nullptr, nSize);
//     std::vector<uint8_t> frame(nSize);
//     pack.Pack(pSound, nLength, frame.data(), nSize);
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "protocol/qvav/frame_format.h"

class CFramePack {
  public:
    // Extension blocks that a frame may carry.
    static constexpr uint32_t kSizeExtension = 1;
    static constexpr uint32_t kVideoExtension = 2;
    static constexpr uint32_t kAudioExtension = 4;

    // Checksums of the payload.
    static constexpr int32_t kNoChecksum = -1;
    static constexpr int32_t kSum = 0;
    static constexpr int32_t kXor = 1;
    static constexpr int32_t kCrc32 = 2;

    virtual ~CFramePack() = default;

    void SetParam(int32_t nChannel, int32_t nFrameType, int32_t nChecksumType);
    void SetSubType(int32_t nSubType);  // for data frames only, after SetParam
    void EnableExtension(uint32_t nFlags) { m_nExtensions |= nFlags; }
    // The three bytes after the block's tag. Ignored while the block is not enabled.
    void SetExtension(uint32_t nFlag, const std::array<uint8_t, 3>& bytes);

    // Writes one frame and returns its length. Without an output buffer it only stores the length of the frame in
    // nSize and returns 0.
    //
    // Returns -1 without a payload or room, or for a frame beyond 2 GiB, -2 when nSize is smaller than the frame, and
    // -3 while no frame type is set.
    int32_t Pack(const uint8_t* pPayload, uint32_t nPayloadLength, uint8_t* pOut, uint32_t& nSize) const;

  private:
    size_t GetExtensionSize() const;

    int32_t m_nFrameType = 0;
    int32_t m_nSubType = 0;
    int32_t m_nChecksumType = kNoChecksum;
    int32_t m_nChannel = -1;
    uint32_t m_nExtensions = 0;
    std::array<std::array<uint8_t, 3>, 3> m_extensions{};
};

// The standard CRC-32. Data that comes in pieces is summed by giving each call the result of the one before.
uint32_t Crc32Calc(const void* pData, size_t nLength, uint32_t nPrevious = 0);
