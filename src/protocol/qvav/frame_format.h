// The frame in which the devices and this library exchange media.
//
// Every picture, block of sound and block of data travels as one frame:
//
//     24 bytes    header
//      0 - 44     extension blocks, each beginning with a tag
//      0 - ...    extra area, in pictures only
//      ...        payload
//      8 bytes    trailer: "qvav" and the length of the frame once more
//
// Header, little-endian:
//
//      0  4  "QVAV"
//      4  1  type of the frame
//      5  1  sub-type of a data frame
//      6  1  channel
//      8  4  sequence number
//     12  4  length of the whole frame
//     16  4  local time, packed as by PackDateTime
//     20  2  a value that is passed on to the reader
//     22  1  length of the extension blocks
//     23  1  sum of the bytes before
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

namespace QvavFrame {

inline constexpr std::string_view kTag = "QVAV";
inline constexpr std::string_view kTrailerTag = "qvav";
inline constexpr size_t kHeaderSize = 24;
inline constexpr size_t kTrailerSize = 8;
inline constexpr size_t kMaxExtension = 44;

// Types of frames.
inline constexpr uint8_t kAudio = 0xF0;
inline constexpr uint8_t kData = 0xF1;
inline constexpr uint8_t kSizedPicture = 0xFB;  // with the picture's size, without a frame rate
inline constexpr uint8_t kPicture = 0xFC;
inline constexpr uint8_t kKeyPicture = 0xFD;  // with size and frame rate

// Tags of extension blocks, with the bytes that follow the tag.
inline constexpr uint8_t kSmallSizeBlock = 0x80;  // -, width / 8, height / 8
inline constexpr uint8_t kVideoBlock = 0x81;      // -, codec, frame rate
inline constexpr uint8_t kLargeSizeBlock = 0x82;  // -, -, -, width (2), height (2)
inline constexpr uint8_t kAudioBlock = 0x83;      // channels, codec, sample-rate code
inline constexpr uint8_t kChecksumBlock = 0x88;   // checksum of the payload (4), 0, 0, its type
inline constexpr uint8_t kExtraAreaBlock = 0x89;  // -, length of the extra area from this tag on (2, big-endian)

}  // namespace QvavFrame
