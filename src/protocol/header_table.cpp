#include "protocol/header_table.h"

namespace {

constexpr uint32_t kFirstYear = 2000;

}  // namespace

void CHeaderTable::Text(size_t nOffset, size_t nWidth, std::string& strField) {
    const auto header = m_frame.GetHeader();
    if (IsPacking()) {
        CFieldWriter(header.data(), header.size()).TextAt(nOffset, nWidth, strField);
    } else {
        strField = CByteReader(header).TextAt(nOffset, nWidth);
    }
}

void CHeaderTable::Byte(size_t nOffset, uint32_t& nField) {
    auto nByte = static_cast<uint8_t>(nField);
    U8(nOffset, nByte);
    if (!IsPacking()) nField = nByte;
}

void CHeaderTable::DateTime(size_t nOffset, CDateTime& time) {
    auto nYear = static_cast<uint16_t>(time.nYear);
    U16(nOffset, nYear);
    if (!IsPacking()) time.nYear = nYear;
    Byte(nOffset + 2, time.nMonth);
    Byte(nOffset + 3, time.nDay);
    Byte(nOffset + 4, time.nHour);
    Byte(nOffset + 5, time.nMinute);
    Byte(nOffset + 6, time.nSecond);
}

void CHeaderTable::ShortDateTime(size_t nOffset, CDateTime& time) {
    uint32_t nYear = time.nYear == 0 ? 0 : time.nYear - kFirstYear;
    Byte(nOffset, nYear);
    if (!IsPacking()) time.nYear = nYear + kFirstYear;
    Byte(nOffset + 1, time.nMonth);
    Byte(nOffset + 2, time.nDay);
    Byte(nOffset + 3, time.nHour);
    Byte(nOffset + 4, time.nMinute);
    Byte(nOffset + 5, time.nSecond);
}

void CHeaderTable::Constant(size_t nOffset, uint8_t nValue) {
    if (IsPacking()) Raw(nOffset, nValue);
}

void CHeaderTable::Constant(size_t nOffset, std::string_view strValue) {
    const auto header = m_frame.GetHeader();
    if (IsPacking()) CFieldWriter(header.data(), header.size()).TextAt(nOffset, strValue.size(), strValue);
}
