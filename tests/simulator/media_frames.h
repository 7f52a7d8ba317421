// Media frames as devices send them, put together by hand.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "runtime/byte_writer.h"

namespace media_test {

using Bytes = std::vector<uint8_t>;

inline Bytes Text(std::string_view strText) {
    return {strText.begin(), strText.end()};
}

// The bytes to add must not lie in the stream itself, as growing it may move them.
inline void Append(Bytes& stream, std::span<const uint8_t> more) {
    stream.insert(stream.end(), more.begin(), more.end());
}

// 2023-05-06 07:08:09
inline constexpr uint32_t kPackedTime = 23U << 26 | 5 << 22 | 6 << 17 | 7 << 12 | 8 << 6 | 9;

// A frame is a header of 24 bytes, the extension, the payload and a trailer of 8. Fields can be
// set freely before Make, which doesn't change them.
struct Frame {
    uint8_t nType = 0xFD;
    uint32_t nSequence = 1;
    Bytes extension;
    Bytes payload;
    uint32_t nPackedTime = kPackedTime;

    Bytes Make() const {
        // The length counts the whole frame and stands in header and trailer alike: 4 bytes of
        // extension and 160 of payload give 196.
        const auto nLength = static_cast<uint32_t>(24 + extension.size() + payload.size() + 8);
        CByteWriter out;
        out.Text("QVAV");
        out.U8(nType);
        out.Zeros(3);
        out.U32(nSequence);
        out.U32(nLength);
        out.U32(nPackedTime);
        out.U16(0x1234);
        // One byte, so an extension can have 255 bytes at most; a reader needs it to find the
        // payload.
        out.U8(static_cast<uint8_t>(extension.size()));
        out.U8(0);
        out.Bytes(extension);
        out.Bytes(payload);
        out.Text("qvav");
        out.U32(nLength);
        return out.Take();
    }
};

struct Picture {
    uint8_t nCodec = 2;
    uint8_t nFrameRate = 25;
    uint16_t nWidth = 640;
    uint16_t nHeight = 480;
};

inline Bytes KeyPicture(uint32_t nSequence, const Bytes& payload, const Picture& picture = {}) {
    // Width and height go low byte first: 640 becomes 0x80, 0x02.
    const Bytes extension{0x82,
                          0,
                          0,
                          0,
                          static_cast<uint8_t>(picture.nWidth),
                          static_cast<uint8_t>(picture.nWidth >> 8),
                          static_cast<uint8_t>(picture.nHeight),
                          static_cast<uint8_t>(picture.nHeight >> 8),
                          0x81,
                          0,
                          picture.nCodec,
                          picture.nFrameRate};
    return Frame{0xFD, nSequence, extension, payload}.Make();
}

// The codec is fixed at 2, so this fits behind a KeyPicture with the default codec.
inline Bytes OtherPicture(uint32_t nSequence, const Bytes& payload) {
    return Frame{0xFC, nSequence, {0x81, 0, 2, 0}, payload}.Make();
}

inline Bytes Sound(uint32_t nSequence, uint8_t nCodec, uint8_t nRateCode, const Bytes& payload, uint8_t nChannels = 1) {
    return Frame{0xF0, nSequence, {0x83, nChannels, nCodec, nRateCode}, payload}.Make();
}

// An AAC frame with its header of 7 bytes.
inline Bytes Adts(uint32_t nRateIndex, uint32_t nChannels, const Bytes& sound) {
    // The header's length field has 13 bits, so sound may have 8184 bytes at most. 293 bytes give
    // 300, split into 0, 37 and 4 over bytes 3 to 5.
    const auto nLength = static_cast<uint32_t>(sound.size() + 7);
    Bytes frame{0xFF,
                0xF1,
                static_cast<uint8_t>(0x40 | nRateIndex << 2 | nChannels >> 2),
                static_cast<uint8_t>((nChannels & 3) << 6 | nLength >> 11),
                static_cast<uint8_t>(nLength >> 3),
                static_cast<uint8_t>((nLength & 7) << 5 | 0x1F),
                0xFC};
    Append(frame, sound);
    return frame;
}

}  // namespace media_test
