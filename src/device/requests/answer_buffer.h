// Where the data of a device's answer goes.
//
//   std::vector<uint8_t> block;                                            // or a std::string
//   QueryDevConfig(nLoginID, 34, nChannel, block);                         // takes an answer of any length
//   QueryDevConfig(nLoginID, 34, nChannel, {block, 384});                  // refuses a longer one
//   QueryDevSystemInfo(nLoginID, nType, {pBuffer, nSize, pnLength}, ...);  // so does an application's buffer
//
// A function that takes one says what becomes of it when the request fails.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "runtime/error_codes.h"

class CAnswerBuffer {
  public:
    static constexpr size_t kAnySize = SIZE_MAX;

    CAnswerBuffer(std::nullptr_t) : m_nSize(0) {}  // the data isn't wanted
    CAnswerBuffer(std::vector<uint8_t>& data, size_t nSize = kAnySize) : m_nSize(nSize), m_pData(&data) {}
    CAnswerBuffer(std::string& strText, size_t nSize = kAnySize) : m_nSize(nSize), m_pText(&strText) {}
    CAnswerBuffer(void* pBuffer, int32_t nSize, uint32_t* pnLength);

    // There is none, or an application has left out one of its pointers.
    bool IsMissing() const { return !m_pData && !m_pText && !m_pBuffer; }

    // A buffer of the application is filled with zeros, as what lies behind the data is below.
    void Clear() { PutWhatFits({}); }
    // QVNET_ERROR_BUFFER_TOO_SMALL, and nothing changed, when the data doesn't fit.
    uint32_t Put(std::span<const uint8_t> data);
    void PutWhatFits(std::span<const uint8_t> data);

  private:
    size_t m_nSize;
    std::vector<uint8_t>* m_pData = nullptr;
    std::string* m_pText = nullptr;
    uint8_t* m_pBuffer = nullptr;
    uint32_t* m_pnLength = nullptr;
};
