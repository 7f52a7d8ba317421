// The numbers by which a media frame names its codec and its sample rate.
#pragma once

#include <cstddef>
#include <cstdint>

namespace QvavCodec {

// Pictures.
inline constexpr uint8_t kMpeg4 = 1;
inline constexpr uint8_t kH264 = 2;
inline constexpr uint8_t kMotionJpeg = 3;
inline constexpr uint8_t kH264B = 4;  // a second number for the same codec
inline constexpr uint8_t kMotionJpegB = 5;
inline constexpr uint8_t kH265 = 12;

// Sound.
inline constexpr uint8_t kAmr = 0;
inline constexpr uint8_t kPcm8 = 7;  // signed, like the two that follow
inline constexpr uint8_t kPcm8B = 12;
inline constexpr uint8_t kPcm8C = 13;
inline constexpr uint8_t kMuLaw = 10;
inline constexpr uint8_t kALaw = 14;
inline constexpr uint8_t kPcm16 = 16;
inline constexpr uint8_t kAac = 26;

// Speech comes in two families of four variants: a block of 320 samples takes 80, 120, 160 or 200 bytes.
inline constexpr uint8_t kSpeech = 17;   // to 20
inline constexpr uint8_t kSpeechB = 21;  // to 24
inline constexpr uint8_t kSpeechVariants = 4;

constexpr bool IsSpeech(uint32_t nCodec) {
    return nCodec >= kSpeech && nCodec < kSpeechB + kSpeechVariants;
}
// These three are for speech only.
constexpr uint32_t GetSpeechVariant(uint32_t nCodec) {
    return (nCodec - kSpeech) % kSpeechVariants;
}
constexpr size_t GetSpeechBlockSize(uint32_t nCodec) {
    return 80 + 40 * size_t{GetSpeechVariant(nCodec)};
}
// What the speech codec of platform/speech_decoder.h calls it: 36 to 39, and 4 to 7.
constexpr int32_t GetSpeechType(uint32_t nCodec) {
    return static_cast<int32_t>((nCodec < kSpeechB ? 36 : 4) + GetSpeechVariant(nCodec));
}

inline constexpr uint8_t kRate8000 = 2;

// Samples a second; 0 for a code that is not known.
constexpr uint32_t GetSampleRate(uint32_t nRateCode) {
    switch (nRateCode) {
        case 1:
            return 4000;
        case kRate8000:
            return 8000;
        case 3:
            return 11025;
        case 4:
            return 16000;
        case 6:
            return 22050;
        case 7:
            return 32000;
        case 8:
            return 44100;
        case 9:
            return 48000;
        default:
            return 0;
    }
}

}  // namespace QvavCodec
