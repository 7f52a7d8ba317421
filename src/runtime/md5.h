// The digest of RFC 1321.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string_view>

class CMd5 {
  public:
    CMd5();
    void Update(const void* pData, size_t nSize);
    std::array<uint8_t, 16> Final();

  private:
    void Transform(const uint8_t* pBlock);

    uint32_t m_state[4];
    uint64_t m_nBytes = 0;
    uint8_t m_buffer[64];
};

std::array<uint8_t, 16> MD5Digest(std::string_view strText);
