// The block cipher of the devices. No login uses it: credentials travel as a digest or in the clear.
//
// It has the tables of FIPS 46-3, but counts the bits of a byte from the lowest and leaves out the last exchange of the
// halves: its results differ from standard DES.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

class CDes {
  public:
    // Keys up to 8 bytes are used alone, longer ones (up to 16 bytes) for three passes; both are padded with zeros.
    explicit CDes(std::string_view strKey);

    // Each block of 8 bytes by itself. The buffers may be one.
    void EncryptBlock(const uint8_t* pIn, uint8_t* pOut) const;
    void DecryptBlock(const uint8_t* pIn, uint8_t* pOut) const;

  private:
    using RoundKeys = uint8_t[16][48];
    RoundKeys m_first;
    RoundKeys m_second;
    bool m_bThreePasses;
};

// Enciphers nLength bytes, rounded up to whole blocks, which both buffers must cover. False for a null argument or a
// length of 0.
bool DesEncrypt(uint8_t* pOut, const uint8_t* pIn, size_t nLength, const char* szKey, size_t nKeyLength);
