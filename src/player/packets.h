// From the frames of a stream to what the decoders take.
#pragma once

#include <cstdint>
#include <optional>

#include "player/av.h"
#include "player/timeline.h"
#include "protocol/qvav/frame_splitter.h"

// What a decoder is opened for: another needs a new one.
struct StreamFormat {
    AVCodecID eCodec = AV_CODEC_ID_NONE;
    uint32_t nWidth = 0;  // as the frames say
    uint32_t nHeight = 0;
    uint32_t nSampleRate = 0;
    uint32_t nChannels = 0;
    uint32_t nCodeBits = 0;  // of a sample of speech
    bool operator==(const StreamFormat&) const = default;
};

// By a frame's codec number. No codec when it is unknown, or the rate is 0 and the sound doesn't tell its own.
StreamFormat GetSoundFormat(uint32_t nCodec, uint32_t nSampleRate, uint32_t nChannels = 1);

struct PlayPacket {
    enum EKind { kPicture, kSound, kEnd };

    EKind eKind = kEnd;
    StreamFormat format{};
    bool bKey = false;                    // decoding can begin here
    std::optional<PictureStamp> stamp{};  // of a picture, and of sound that keeps the time
    AvPacketPtr pData{};
};

// Picks the frames that can be played. A copy goes on from where the original stood.
class CPacketMaker {
  public:
    // In a file without pictures the sound keeps the time.
    explicit CPacketMaker(bool bSoundKeepsTime = false) : m_bSoundKeepsTime(bSoundKeepsTime) {}

    // Nothing for a frame that is skipped: an unknown codec, or a picture before the first key picture.
    std::optional<PlayPacket> Make(const FrameInfo& frame);
    // The same without the data.
    std::optional<PlayPacket> Describe(const FrameInfo& frame);
    // The stream goes on somewhere else.
    void Interrupt();

  private:
    std::optional<PlayPacket> DescribePicture(const FrameInfo& frame);
    std::optional<PlayPacket> DescribeSound(const FrameInfo& frame);

    bool m_bSoundKeepsTime;
    StreamFormat m_pictures;  // no codec while a key picture is awaited
    CTimeline m_timeline;
};
