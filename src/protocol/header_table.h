// The header of a message as a table: one row for each field, with its place in the 32 bytes, its width and the member
// that holds it.
//
// The same rows read a received frame into the members and pack the members into a frame to send.
#pragma once

#include <array>
#include <cstdint>
#include <cstring>
#include <span>
#include <string>
#include <string_view>

#include "protocol/frame.h"
#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/date_time.h"

class CHeaderTable {
  public:
    enum EDirection { kRead, kPack };

    CHeaderTable(CFrame& frame, EDirection eDirection) : m_frame(frame), m_eDirection(eDirection) {}

    bool IsPacking() const { return m_eDirection == kPack; }

    void U8(size_t nOffset, uint8_t& nField) { Raw(nOffset, nField); }
    void U16(size_t nOffset, uint16_t& nField) { Raw(nOffset, nField); }
    void U32(size_t nOffset, uint32_t& nField) { Raw(nOffset, nField); }
    void I32(size_t nOffset, int32_t& nField) { Raw(nOffset, nField); }
    template <size_t N>
    void Bytes(size_t nOffset, std::array<uint8_t, N>& field) {
        Raw(nOffset, field);
    }

    // A text that may fill its whole width; it is cut when it is longer.
    void Text(size_t nOffset, size_t nWidth, std::string& strField);
    // The year in two bytes, the others in one each.
    void DateTime(size_t nOffset, CDateTime& time);
    // Six bytes; the year counts from 2000. No time is six zeros.
    void ShortDateTime(size_t nOffset, CDateTime& time);

    // What every frame of the class carries. Not read back.
    void Constant(size_t nOffset, uint8_t nValue);
    void Constant(size_t nOffset, std::string_view strValue);

  private:
    template <class T>
    void Raw(size_t nOffset, T& field) {
        // Asked for each time: the frame moves when its body grows.
        const auto header = m_frame.GetHeader();
        auto* const pField = reinterpret_cast<uint8_t*>(&field);
        if (IsPacking()) {
            CFieldWriter(header.data(), header.size()).BytesAt(nOffset, {pField, sizeof(T)});
        } else {
            const auto source = CByteReader(header).BytesAt(nOffset, sizeof(T));
            if (!source.empty()) std::memcpy(pField, source.data(), sizeof(T));
        }
    }
    void Byte(size_t nOffset, uint32_t& nField);

    CFrame& m_frame;
    const EDirection m_eDirection;
};
