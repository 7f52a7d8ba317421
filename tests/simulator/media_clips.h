// Short clips of real pictures and sound, encoded by ffmpeg and packed into frames as a device would.
//
//     const Clip clip = MakeClip({.nPictures = 50, .nSoundCodec = 14});
//     WriteFile(strPath, clip.GetStream());
//
// A picture tells its number by its colour, all but its lower right quarter, which is white. The sound is a tone.
// Whatever fails throws.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "simulator/media_frames.h"

namespace media_test {

struct ClipSettings {
    Picture picture{.nCodec = 2, .nFrameRate = 25, .nWidth = 64, .nHeight = 48};  // codec 1 to 5 or 12
    int nPictures = 25;
    int nFirstNumber = 0;  // numbers end at 999
    int nKeyInterval = 10;
    int nBPictures = 0;    // in a row
    int nSoundCodec = -1;  // -1 for none; any but AMR
    uint8_t nRateCode = 2;
    uint32_t nFirstSecond = 0;  // after kPackedTime
    size_t nLeastPicture = 12;  // bytes; a frame has 48 at least
    bool bTestCard = false;     // for people: a moving test card in place of the colours
};

struct Clip {
    std::vector<Bytes> frames;  // in the order in which they are sent
    Bytes GetStream() const;
};

Clip MakeClip(const ClipSettings& settings = {});

struct Colour {
    int nRed = 0;
    int nGreen = 0;
    int nBlue = 0;
    bool IsWhite() const { return nRed > 240 && nGreen > 240 && nBlue > 240; }
};
// The number of the picture with that colour; -1 for a colour that none has.
int GetPictureNumber(const Colour& colour);
int GetPictureNumber(std::span<const uint8_t> yuv420, int nWidth, int nHeight);

// 440 Hz at half the loudest.
std::vector<int16_t> MakeTone(size_t nSamples, uint32_t nSampleRate = 8000);
// One channel, by a frame's codec number, in the blocks that frames carry.
std::vector<Bytes> EncodeSound(std::span<const int16_t> samples, int nCodec, uint32_t nSampleRate = 8000);
// What ffmpeg hears in them, AMR too.
std::vector<int16_t> DecodeSound(std::span<const uint8_t> sound, int nCodec, uint32_t nSampleRate = 8000);

// Runs ffmpeg on the input and gives what it writes.
Bytes RunFfmpeg(const std::string& strInputOptions, std::span<const uint8_t> input, const std::string& strOptions);

inline std::span<const uint8_t> AsBytes(std::span<const int16_t> samples) {
    return {reinterpret_cast<const uint8_t*>(samples.data()), samples.size_bytes()};
}
std::vector<int16_t> ToSamples(std::span<const uint8_t> bytes);

}  // namespace media_test
