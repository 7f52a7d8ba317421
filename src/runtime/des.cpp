#include "runtime/des.h"

#include <algorithm>
#include <cstring>

namespace {

// The tables of FIPS 46-3, as they are printed there.
constexpr uint8_t kInitialPermutation[64] = {58, 50, 42, 34, 26, 18, 10, 2, 60, 52, 44, 36, 28, 20, 12, 4,
                                             62, 54, 46, 38, 30, 22, 14, 6, 64, 56, 48, 40, 32, 24, 16, 8,
                                             57, 49, 41, 33, 25, 17, 9,  1, 59, 51, 43, 35, 27, 19, 11, 3,
                                             61, 53, 45, 37, 29, 21, 13, 5, 63, 55, 47, 39, 31, 23, 15, 7};
constexpr uint8_t kFinalPermutation[64] = {40, 8, 48, 16, 56, 24, 64, 32, 39, 7, 47, 15, 55, 23, 63, 31,
                                           38, 6, 46, 14, 54, 22, 62, 30, 37, 5, 45, 13, 53, 21, 61, 29,
                                           36, 4, 44, 12, 52, 20, 60, 28, 35, 3, 43, 11, 51, 19, 59, 27,
                                           34, 2, 42, 10, 50, 18, 58, 26, 33, 1, 41, 9,  49, 17, 57, 25};
constexpr uint8_t kExpansion[48] = {32, 1,  2,  3,  4,  5,  4,  5,  6,  7,  8,  9,  8,  9,  10, 11,
                                    12, 13, 12, 13, 14, 15, 16, 17, 16, 17, 18, 19, 20, 21, 20, 21,
                                    22, 23, 24, 25, 24, 25, 26, 27, 28, 29, 28, 29, 30, 31, 32, 1};
constexpr uint8_t kRoundPermutation[32] = {16, 7, 20, 21, 29, 12, 28, 17, 1,  15, 23, 26, 5,  18, 31, 10,
                                           2,  8, 24, 14, 32, 27, 3,  9,  19, 13, 30, 6,  22, 11, 4,  25};
constexpr uint8_t kKeyChoice1[56] = {57, 49, 41, 33, 25, 17, 9,  1,  58, 50, 42, 34, 26, 18, 10, 2,  59, 51, 43,
                                     35, 27, 19, 11, 3,  60, 52, 44, 36, 63, 55, 47, 39, 31, 23, 15, 7,  62, 54,
                                     46, 38, 30, 22, 14, 6,  61, 53, 45, 37, 29, 21, 13, 5,  28, 20, 12, 4};
constexpr uint8_t kKeyChoice2[48] = {14, 17, 11, 24, 1,  5,  3,  28, 15, 6,  21, 10, 23, 19, 12, 4,
                                     26, 8,  16, 7,  27, 20, 13, 2,  41, 52, 31, 37, 47, 55, 30, 40,
                                     51, 45, 33, 48, 44, 49, 39, 56, 34, 53, 46, 42, 50, 36, 29, 32};
constexpr uint8_t kKeyShifts[16] = {1, 1, 2, 2, 2, 2, 2, 2, 1, 2, 2, 2, 2, 2, 2, 1};
constexpr uint8_t kSubstitution[8][4][16] = {{{14, 4, 13, 1, 2, 15, 11, 8, 3, 10, 6, 12, 5, 9, 0, 7},
                                              {0, 15, 7, 4, 14, 2, 13, 1, 10, 6, 12, 11, 9, 5, 3, 8},
                                              {4, 1, 14, 8, 13, 6, 2, 11, 15, 12, 9, 7, 3, 10, 5, 0},
                                              {15, 12, 8, 2, 4, 9, 1, 7, 5, 11, 3, 14, 10, 0, 6, 13}},
                                             {{15, 1, 8, 14, 6, 11, 3, 4, 9, 7, 2, 13, 12, 0, 5, 10},
                                              {3, 13, 4, 7, 15, 2, 8, 14, 12, 0, 1, 10, 6, 9, 11, 5},
                                              {0, 14, 7, 11, 10, 4, 13, 1, 5, 8, 12, 6, 9, 3, 2, 15},
                                              {13, 8, 10, 1, 3, 15, 4, 2, 11, 6, 7, 12, 0, 5, 14, 9}},
                                             {{10, 0, 9, 14, 6, 3, 15, 5, 1, 13, 12, 7, 11, 4, 2, 8},
                                              {13, 7, 0, 9, 3, 4, 6, 10, 2, 8, 5, 14, 12, 11, 15, 1},
                                              {13, 6, 4, 9, 8, 15, 3, 0, 11, 1, 2, 12, 5, 10, 14, 7},
                                              {1, 10, 13, 0, 6, 9, 8, 7, 4, 15, 14, 3, 11, 5, 2, 12}},
                                             {{7, 13, 14, 3, 0, 6, 9, 10, 1, 2, 8, 5, 11, 12, 4, 15},
                                              {13, 8, 11, 5, 6, 15, 0, 3, 4, 7, 2, 12, 1, 10, 14, 9},
                                              {10, 6, 9, 0, 12, 11, 7, 13, 15, 1, 3, 14, 5, 2, 8, 4},
                                              {3, 15, 0, 6, 10, 1, 13, 8, 9, 4, 5, 11, 12, 7, 2, 14}},
                                             {{2, 12, 4, 1, 7, 10, 11, 6, 8, 5, 3, 15, 13, 0, 14, 9},
                                              {14, 11, 2, 12, 4, 7, 13, 1, 5, 0, 15, 10, 3, 9, 8, 6},
                                              {4, 2, 1, 11, 10, 13, 7, 8, 15, 9, 12, 5, 6, 3, 0, 14},
                                              {11, 8, 12, 7, 1, 14, 2, 13, 6, 15, 0, 9, 10, 4, 5, 3}},
                                             {{12, 1, 10, 15, 9, 2, 6, 8, 0, 13, 3, 4, 14, 7, 5, 11},
                                              {10, 15, 4, 2, 7, 12, 9, 5, 6, 1, 13, 14, 0, 11, 3, 8},
                                              {9, 14, 15, 5, 2, 8, 12, 3, 7, 0, 4, 10, 1, 13, 11, 6},
                                              {4, 3, 2, 12, 9, 5, 15, 10, 11, 14, 1, 7, 6, 0, 8, 13}},
                                             {{4, 11, 2, 14, 15, 0, 8, 13, 3, 12, 9, 7, 5, 10, 6, 1},
                                              {13, 0, 11, 7, 4, 9, 1, 10, 14, 3, 5, 12, 2, 15, 8, 6},
                                              {1, 4, 11, 13, 12, 3, 7, 14, 10, 15, 6, 8, 0, 5, 9, 2},
                                              {6, 11, 13, 8, 1, 4, 10, 7, 9, 5, 0, 15, 14, 2, 3, 12}},
                                             {{13, 2, 8, 4, 6, 15, 11, 1, 10, 9, 3, 14, 5, 0, 12, 7},
                                              {1, 15, 13, 8, 10, 3, 7, 4, 12, 5, 6, 11, 0, 14, 9, 2},
                                              {7, 11, 4, 1, 9, 12, 14, 2, 0, 6, 10, 13, 15, 3, 5, 8},
                                              {2, 1, 14, 7, 4, 10, 8, 13, 15, 12, 9, 0, 3, 5, 6, 11}}};

// One bit in each byte; the first is the lowest of the first byte.
using Bits = uint8_t[64];

void Unpack(const uint8_t* pBytes, Bits& bits) {
    for (size_t i = 0; i < 64; ++i)
        bits[i] = pBytes[i / 8] >> (i % 8) & 1;
}

void Pack(const Bits& bits, uint8_t* pBytes) {
    std::memset(pBytes, 0, 8);
    for (size_t i = 0; i < 64; ++i)
        pBytes[i / 8] |= static_cast<uint8_t>(bits[i] << (i % 8));
}

template <size_t N>
void Permute(const uint8_t* pIn, uint8_t* pOut, const uint8_t (&table)[N]) {
    for (size_t i = 0; i < N; ++i)
        pOut[i] = pIn[table[i] - 1];
}

void MakeRoundKeys(const uint8_t* pKey, uint8_t (&keys)[16][48]) {
    Bits bits;
    Unpack(pKey, bits);
    uint8_t halves[56];
    Permute(bits, halves, kKeyChoice1);
    for (size_t i = 0; i < 16; ++i) {
        std::rotate(halves, halves + kKeyShifts[i], halves + 28);
        std::rotate(halves + 28, halves + 28 + kKeyShifts[i], halves + 56);
        Permute(halves, keys[i], kKeyChoice2);
    }
}

// One half of a round: pTarget ^= f(pHalf, key).
void Mix(uint8_t* pTarget, const uint8_t* pHalf, const uint8_t (&key)[48]) {
    uint8_t expanded[48];
    Permute(pHalf, expanded, kExpansion);
    for (size_t i = 0; i < 48; ++i)
        expanded[i] ^= key[i];

    uint8_t substituted[32];
    for (size_t i = 0; i < 8; ++i) {
        const uint8_t* b = expanded + 6 * i;
        const uint8_t nValue = kSubstitution[i][2 * b[0] + b[5]][8 * b[1] + 4 * b[2] + 2 * b[3] + b[4]];
        for (size_t j = 0; j < 4; ++j)
            substituted[4 * i + j] = nValue >> j & 1;  // standard DES: highest first
    }
    for (size_t i = 0; i < 32; ++i)
        pTarget[i] ^= substituted[kRoundPermutation[i] - 1];
}

void CryptBlock(const uint8_t* pIn, uint8_t* pOut, const uint8_t (&keys)[16][48], bool bDecrypt) {
    Bits bits;
    Unpack(pIn, bits);
    Bits halves;
    Permute(bits, halves, kInitialPermutation);
    uint8_t* pLeft = halves;
    uint8_t* pRight = halves + 32;
    for (size_t i = 0; i < 16; ++i) {
        if (bDecrypt) {
            Mix(pRight, pLeft, keys[15 - i]);
        } else {
            Mix(pLeft, pRight, keys[i]);
        }
        std::swap_ranges(pLeft, pLeft + 32, pRight);
    }
    Permute(halves, bits, kFinalPermutation);
    Pack(bits, pOut);
}

}  // namespace

CDes::CDes(std::string_view strKey) : m_bThreePasses(strKey.size() > 8) {
    uint8_t key[16] = {};
    std::copy_n(strKey.begin(), std::min(strKey.size(), sizeof(key)), key);
    MakeRoundKeys(key, m_first);
    MakeRoundKeys(key + 8, m_second);
}

void CDes::EncryptBlock(const uint8_t* pIn, uint8_t* pOut) const {
    CryptBlock(pIn, pOut, m_first, false);
    if (!m_bThreePasses) return;
    CryptBlock(pOut, pOut, m_second, true);
    CryptBlock(pOut, pOut, m_first, false);
}

void CDes::DecryptBlock(const uint8_t* pIn, uint8_t* pOut) const {
    CryptBlock(pIn, pOut, m_first, true);
    if (!m_bThreePasses) return;
    CryptBlock(pOut, pOut, m_second, false);
    CryptBlock(pOut, pOut, m_first, true);
}

bool DesEncrypt(uint8_t* pOut, const uint8_t* pIn, size_t nLength, const char* szKey, size_t nKeyLength) {
    if (!pOut || !pIn || !szKey || nLength == 0) return false;
    const CDes des({szKey, nKeyLength});
    for (size_t i = 0; i < nLength; i += 8)
        des.EncryptBlock(pIn + i, pOut + i);
    return true;
}
