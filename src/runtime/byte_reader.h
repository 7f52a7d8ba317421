// Reads the binary layouts of frames, blocks and files, little-endian unless a name says otherwise.
//
// No length from outside can lead beyond the bytes: what lies there reads as 0 and marks the reader as failed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <string_view>

class CByteReader {
  public:
    CByteReader() = default;
    CByteReader(const void* pData, size_t nSize) : m_pData(static_cast<const uint8_t*>(pData)), m_nSize(nSize) {}
    explicit CByteReader(std::span<const uint8_t> data) : CByteReader(data.data(), data.size()) {}

    const uint8_t* GetData() const { return m_pData; }
    size_t GetSize() const { return m_nSize; }
    size_t GetPosition() const { return m_nPosition; }
    size_t GetLeft() const { return m_nSize - m_nPosition; }
    bool HasFailed() const { return m_bFailed; }

    // In sequence.
    uint8_t U8() { return Next<uint8_t>(); }
    uint16_t U16() { return Next<uint16_t>(); }
    uint32_t U32() { return Next<uint32_t>(); }
    uint64_t U64() { return Next<uint64_t>(); }
    int8_t I8() { return static_cast<int8_t>(U8()); }
    int16_t I16() { return static_cast<int16_t>(U16()); }
    int32_t I32() { return static_cast<int32_t>(U32()); }
    int64_t I64() { return static_cast<int64_t>(U64()); }
    float F32() { return Bits<float>(U32()); }
    double F64() { return Bits<double>(U64()); }
    uint16_t U16BE() { return __builtin_bswap16(U16()); }
    uint32_t U32BE() { return __builtin_bswap32(U32()); }

    // The next n bytes in place; none, and failed, when fewer are left.
    std::span<const uint8_t> Bytes(size_t n) {
        if (!Has(m_nPosition, n)) return {};
        const std::span<const uint8_t> bytes(m_pData + m_nPosition, n);
        m_nPosition += n;
        return bytes;
    }
    // A text field of n bytes, up to its first zero byte or its full width.
    std::string_view Text(size_t n) { return AsText(Bytes(n)); }
    bool Skip(size_t n) { return n == 0 || !Bytes(n).empty(); }
    bool Seek(size_t nPosition) {
        if (!Has(nPosition, 0)) return false;
        m_nPosition = nPosition;
        return true;
    }

    // At an offset from the start; the position stays.
    uint8_t U8At(size_t nOffset) { return At<uint8_t>(nOffset); }
    uint16_t U16At(size_t nOffset) { return At<uint16_t>(nOffset); }
    uint32_t U32At(size_t nOffset) { return At<uint32_t>(nOffset); }
    uint64_t U64At(size_t nOffset) { return At<uint64_t>(nOffset); }
    std::span<const uint8_t> BytesAt(size_t nOffset, size_t n) {
        if (!Has(nOffset, n)) return {};
        return {m_pData + nOffset, n};
    }
    std::string_view TextAt(size_t nOffset, size_t n) { return AsText(BytesAt(nOffset, n)); }

  private:
    static std::string_view AsText(std::span<const uint8_t> bytes) {
        const auto* szText = reinterpret_cast<const char*>(bytes.data());
        return {szText, bytes.empty() ? 0 : strnlen(szText, bytes.size())};
    }
    template <class To, class From>
    static To Bits(From value) {
        static_assert(sizeof(To) == sizeof(From));
        To result;
        std::memcpy(&result, &value, sizeof(result));
        return result;
    }
    bool Has(size_t nOffset, size_t n) {
        if (nOffset <= m_nSize && n <= m_nSize - nOffset) return true;
        m_bFailed = true;
        return false;
    }
    template <class T>
    T At(size_t nOffset) {
        T value{};
        if (Has(nOffset, sizeof(T))) std::memcpy(&value, m_pData + nOffset, sizeof(T));
        return value;
    }
    template <class T>
    T Next() {
        const T value = At<T>(m_nPosition);
        if (!m_bFailed) m_nPosition += sizeof(T);
        return value;
    }

    const uint8_t* m_pData = nullptr;
    size_t m_nSize = 0;
    size_t m_nPosition = 0;
    bool m_bFailed = false;
};

static_assert(__BYTE_ORDER__ == __ORDER_LITTLE_ENDIAN__);
