#include "runtime/md5.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

// The whole part of 2^32 * |sin(i + 1)|.
constexpr uint32_t kSines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

constexpr int kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

uint32_t ReadWord(const uint8_t* p) {
    return p[0] | uint32_t{p[1]} << 8 | uint32_t{p[2]} << 16 | uint32_t{p[3]} << 24;
}

}  // namespace

CMd5::CMd5() : m_state{0x67452301, 0xefcdab89, 0x98badcfe, 0x10325476} {}

void CMd5::Update(const void* pData, size_t nSize) {
    const auto* pNext = static_cast<const uint8_t*>(pData);
    while (nSize > 0) {
        const size_t nHeld = m_nBytes % 64;
        const size_t nTaken = std::min(nSize, 64 - nHeld);
        if (nTaken == 64) {
            Transform(pNext);
        } else {
            std::memcpy(m_buffer + nHeld, pNext, nTaken);
            if (nHeld + nTaken == 64) Transform(m_buffer);
        }
        m_nBytes += nTaken;
        pNext += nTaken;
        nSize -= nTaken;
    }
}

std::array<uint8_t, 16> CMd5::Final() {
    static constexpr uint8_t kPadding[64] = {0x80};
    const uint64_t nBits = m_nBytes * 8;
    Update(kPadding, 1 + (119 - m_nBytes % 64) % 64);
    uint8_t length[8];
    for (size_t i = 0; i < 8; ++i)
        length[i] = static_cast<uint8_t>(nBits >> (8 * i));
    Update(length, sizeof(length));

    std::array<uint8_t, 16> digest;
    for (size_t i = 0; i < 16; ++i)
        digest[i] = static_cast<uint8_t>(m_state[i / 4] >> (8 * (i % 4)));
    return digest;
}

void CMd5::Transform(const uint8_t* pBlock) {
    uint32_t a = m_state[0], b = m_state[1], c = m_state[2], d = m_state[3];
    for (uint32_t i = 0; i < 64; ++i) {
        uint32_t nMix = 0;
        uint32_t nWord = 0;
        switch (i / 16) {
            case 0:
                nMix = (b & c) | (~b & d);
                nWord = i;
                break;
            case 1:
                nMix = (b & d) | (c & ~d);
                nWord = 5 * i + 1;
                break;
            case 2:
                nMix = b ^ c ^ d;
                nWord = 3 * i + 5;
                break;
            default:
                nMix = c ^ (b | ~d);
                nWord = 7 * i;
                break;
        }
        const uint32_t nSum = a + nMix + kSines[i] + ReadWord(pBlock + 4 * (nWord % 16));
        a = d;
        d = c;
        c = b;
        b += std::rotl(nSum, kShifts[i / 16][i % 4]);
    }
    m_state[0] += a;
    m_state[1] += b;
    m_state[2] += c;
    m_state[3] += d;
}

std::array<uint8_t, 16> MD5Digest(std::string_view strText) {
    CMd5 md5;
    md5.Update(strText.data(), strText.size());
    return md5.Final();
}
