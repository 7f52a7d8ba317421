// Writes the binary layouts of frames, blocks and files, little-endian unless a name says otherwise.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

// Fills a block of known size at given offsets. What would lie beyond it is not written and marks the writer as
// failed.
class CFieldWriter {
  public:
    CFieldWriter(void* pData, size_t nSize) : m_pData(static_cast<uint8_t*>(pData)), m_nSize(nSize) {}

    size_t GetSize() const { return m_nSize; }
    bool HasFailed() const { return m_bFailed; }

    void U8At(size_t nOffset, uint8_t value) { At(nOffset, value); }
    void U16At(size_t nOffset, uint16_t value) { At(nOffset, value); }
    void U32At(size_t nOffset, uint32_t value) { At(nOffset, value); }
    void U64At(size_t nOffset, uint64_t value) { At(nOffset, value); }
    void BytesAt(size_t nOffset, std::span<const uint8_t> bytes) {
        if (Has(nOffset, bytes.size()) && !bytes.empty()) std::memcpy(m_pData + nOffset, bytes.data(), bytes.size());
    }
    // A text in a field of n bytes: cut when it is longer, padded with zero bytes when it is shorter.
    void TextAt(size_t nOffset, size_t n, std::string_view strText) {
        if (!Has(nOffset, n)) return;
        const size_t nLength = strText.size() < n ? strText.size() : n;
        if (nLength > 0) std::memcpy(m_pData + nOffset, strText.data(), nLength);
        std::memset(m_pData + nOffset + nLength, 0, n - nLength);
    }

  private:
    bool Has(size_t nOffset, size_t n) {
        if (nOffset <= m_nSize && n <= m_nSize - nOffset) return true;
        m_bFailed = true;
        return false;
    }
    template <class T>
    void At(size_t nOffset, T value) {
        if (Has(nOffset, sizeof(T))) std::memcpy(m_pData + nOffset, &value, sizeof(T));
    }

    uint8_t* m_pData;
    size_t m_nSize;
    bool m_bFailed = false;
};

// Appends to a buffer that grows.
class CByteWriter {
  public:
    void U8(uint8_t value) { m_data.push_back(value); }
    void U16(uint16_t value) { Append(&value, sizeof(value)); }
    void U32(uint32_t value) { Append(&value, sizeof(value)); }
    void U64(uint64_t value) { Append(&value, sizeof(value)); }
    void U16BE(uint16_t value) { U16(__builtin_bswap16(value)); }
    void U32BE(uint32_t value) { U32(__builtin_bswap32(value)); }
    void U64BE(uint64_t value) { U64(__builtin_bswap64(value)); }
    void Bytes(std::span<const uint8_t> bytes) { Append(bytes.data(), bytes.size()); }
    void Text(std::string_view strText) { Append(strText.data(), strText.size()); }
    void Zeros(size_t n) { m_data.resize(m_data.size() + n); }

    size_t GetSize() const { return m_data.size(); }
    const std::vector<uint8_t>& GetData() const { return m_data; }
    std::vector<uint8_t> Take() { return std::move(m_data); }
    void Clear() { m_data.clear(); }  // keeps the memory for what comes next
    // For lengths that are known only once what follows has been written.
    CFieldWriter Fields() { return {m_data.data(), m_data.size()}; }

  private:
    void Append(const void* pData, size_t n) {
        const auto* pBytes = static_cast<const uint8_t*>(pData);
        m_data.insert(m_data.end(), pBytes, pBytes + n);
    }

    std::vector<uint8_t> m_data;
};
