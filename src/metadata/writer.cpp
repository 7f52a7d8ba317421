#include "metadata/writer.h"

#include <bit>
#include <limits>

namespace DynaStruct {

namespace {

constexpr size_t MAX_LENGTH = 0xFFFFFF;
constexpr size_t SHORT_HEADER = 2;
constexpr size_t LONG_HEADER = 5;

uint8_t LongTag(WireType eType, unsigned nSizeCode) {
    return static_cast<uint8_t>(0x80 | nSizeCode << 5 | static_cast<unsigned>(eType));
}

// The highest value of each width is left to the next one.
template <class T>
bool Fits(int64_t nValue) {
    return nValue >= std::numeric_limits<T>::min() && nValue < std::numeric_limits<T>::max();
}

unsigned SizeCodeOf(WireType eType, int64_t nValue) {
    if (Fits<int8_t>(nValue)) return 0;
    if (Fits<int16_t>(nValue)) return 1;
    return eType == WireType::Int32 || Fits<int32_t>(nValue) ? 2 : 3;
}

}  // namespace

void Writer::WriteHeader() {
    Append(4).U8At(0, 0x0B);
}

void Writer::Finish(bool bChecksum) {
    if (!bChecksum || m_data.size() < 4) return;
    uint8_t nChecksum = 0;
    for (size_t i = 4; i < m_data.size(); ++i)
        nChecksum ^= m_data[i];
    m_data[1] |= 1;
    m_data[2] = nChecksum;
}

void Writer::Reset() {
    m_data.clear();
    m_open.clear();
    m_bFailed = false;
}

void Writer::WriteTable(const Table& table, bool bForce) {
    // A table that is known by its bytes only is written as it was read.
    if (table.GetMembers().GetCount() == 0 && table.IsPresent()) {
        if (AppendLength(table.GetId(), WireType::Table, table.GetBody().size())) AppendBytes(table.GetBody());
        if (!m_open.empty()) m_open.back().written.set(table.GetId());
        return;
    }
    BeginTable(table);
    EndTable(bForce);
}

void Writer::BeginTable(const Table& table) {
    const Table& target = table.GetLink() ? *table.GetLink() : table;
    if (table.GetId() >= 16 || target.LongHeader()) {
        OpenLong(&target, table.GetId(), WireType::Table);
        return;
    }
    m_open.push_back({&target, table.GetId(), m_data.size(), SHORT_HEADER, {}});
    AppendTag(table.GetId(), WireType::Table, 0);
    Append(1);
}

void Writer::EndTable(bool bForce) {
    if (m_open.empty()) return;
    WriteMembers(*m_open.back().pTable, m_open.back().written);
    OpenField field = Close();
    const size_t nLength = m_data.size() - field.nStart - field.nHeader;
    if (nLength == 0 && !bForce) {
        m_data.resize(field.nStart);
        return;
    }
    if (field.nHeader == SHORT_HEADER && nLength > 0xFF) {
        m_data.insert(m_data.begin() + static_cast<ptrdiff_t>(field.nStart), LONG_HEADER - SHORT_HEADER, 0);
        m_data[field.nStart] = LongTag(WireType::Table, 1);
        m_data[field.nStart + 1] = field.nId;
        field.nHeader = LONG_HEADER;
        field.pTable->LongHeader() = true;
    }
    StoreLength(field, nLength);
}

void Writer::BeginBytes(const Bytes& holder) {
    OpenLong(nullptr, holder.GetId(), WireType::Bytes);
}

void Writer::AppendBytes(std::span<const uint8_t> data) {
    Append(data.size()).BytesAt(0, data);
}

void Writer::EndBytes() {
    if (m_open.empty()) return;
    const OpenField field = Close();
    StoreLength(field, m_data.size() - field.nStart - field.nHeader);
}

void Writer::OpenLong(const Table* pTable, uint8_t nId, WireType eType) {
    m_open.push_back({pTable, nId, m_data.size(), LONG_HEADER, {}});
    AppendTag(nId, eType, 1);
    Append(3);
}

Writer::OpenField Writer::Close() {
    const OpenField field = m_open.back();
    m_open.pop_back();
    if (!m_open.empty()) m_open.back().written.set(field.nId);
    return field;
}

void Writer::StoreLength(const OpenField& field, size_t nLength) {
    if (nLength > MAX_LENGTH) {
        m_bFailed = true;
        m_data.resize(field.nStart);
        return;
    }
    CFieldWriter header(m_data.data() + field.nStart, field.nHeader);
    if (field.nHeader == SHORT_HEADER) {
        header.U8At(1, static_cast<uint8_t>(nLength));
    } else {
        header.U16At(2, static_cast<uint16_t>(nLength));
        header.U8At(4, static_cast<uint8_t>(nLength >> 16));
    }
}

void Writer::WriteMembers(const Table& table, std::bitset<256> written) {
    const MemberList& members = table.GetMembers();
    for (size_t nId = 1; nId < members.GetCount(); ++nId) {
        const MemberEntry* pEntry = members.Find(nId);
        if (!pEntry || written[nId]) continue;
        Visit(table.GetHolder(*pEntry), pEntry->eType,
              [this, nId](const auto& holder) { WriteMember(static_cast<uint8_t>(nId), holder); });
    }
}

void Writer::WriteMember(uint8_t nId, const Int32& holder) {
    if (holder.IsPresent()) AppendInteger(nId, WireType::Int32, holder.Get());
}

void Writer::WriteMember(uint8_t nId, const Int64& holder) {
    if (holder.IsPresent()) AppendInteger(nId, WireType::Int64, holder.Get());
}

void Writer::WriteMember(uint8_t nId, const Float& holder) {
    if (!holder.IsPresent()) return;
    AppendTag(nId, WireType::Float, 0);
    Append(4).U32At(0, std::bit_cast<uint32_t>(holder.Get()));
}

void Writer::WriteMember(uint8_t nId, const Double& holder) {
    if (!holder.IsPresent()) return;
    AppendTag(nId, WireType::Double, 0);
    Append(8).U64At(0, std::bit_cast<uint64_t>(holder.Get()));
}

void Writer::WriteMember(uint8_t nId, const String& holder) {
    const std::string_view strText = holder.Get();
    // The field is one byte longer than the text: its terminator.
    if (strText.empty() || !AppendLength(nId, WireType::String, strText.size() + 1)) return;
    Append(strText.size() + 1).TextAt(0, strText.size(), strText);
}

void Writer::WriteMember(uint8_t nId, const Bytes& holder) {
    if (!holder.Get().empty() && AppendLength(nId, WireType::Bytes, holder.Get().size())) AppendBytes(holder.Get());
}

void Writer::WriteMember(uint8_t, const Table& table) {
    WriteTable(table);
}

CFieldWriter Writer::Append(size_t n) {
    m_data.resize(m_data.size() + n);
    return {m_data.data() + m_data.size() - n, n};
}

void Writer::AppendTag(uint8_t nId, WireType eType, unsigned nSizeCode) {
    const bool bHasShortForm = eType == WireType::Int32 ? nSizeCode <= 1 : eType <= WireType::String && nSizeCode == 0;
    if (nId < 16 && bHasShortForm) {
        Append(1).U8At(0, static_cast<uint8_t>(nId << 3 | nSizeCode << 2 | static_cast<unsigned>(eType)));
    } else {
        CFieldWriter tag = Append(2);
        tag.U8At(0, LongTag(eType, nSizeCode));
        tag.U8At(1, nId);
    }
}

void Writer::AppendInteger(uint8_t nId, WireType eType, int64_t nValue) {
    const unsigned nSizeCode = SizeCodeOf(eType, nValue);
    AppendTag(nId, eType, nSizeCode);
    AppendBytes({reinterpret_cast<const uint8_t*>(&nValue), size_t{1} << nSizeCode});
}

// Tag and length of a field whose length is known; false when it is too long for one.
bool Writer::AppendLength(uint8_t nId, WireType eType, size_t nLength) {
    if (nLength > MAX_LENGTH) {
        m_bFailed = true;
        return false;
    }
    const bool bLong = nLength > 0xFF;
    AppendTag(nId, eType, bLong ? 1 : 0);
    AppendBytes({reinterpret_cast<const uint8_t*>(&nLength), size_t{bLong ? 3u : 1u}});
    return true;
}

}  // namespace DynaStruct
