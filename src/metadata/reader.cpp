#include "metadata/reader.h"

#include <optional>

#include "runtime/byte_reader.h"

namespace DynaStruct {

namespace {

constexpr uint8_t PACKET_MAGIC = 0x0B;
constexpr size_t PACKET_HEADER_SIZE = 4;

struct Field {
    WireType eType;
    uint8_t nId;
    size_t nSize;  // with tag and length
    std::span<const uint8_t> payload;
};

// The size code of a tag chooses between a short and a 3-byte length, or the width of an integer.
size_t ReadPayloadSize(CByteReader& reader, WireType eType, unsigned nSizeCode) {
    switch (eType) {
        case WireType::Int32:
        case WireType::Int64:
            return size_t{1} << nSizeCode;
        case WireType::Float:
            return 4;
        case WireType::Double:
            return 8;
        default: {
            if (nSizeCode == 0) return reader.U8();
            const uint32_t nLow = reader.U16();
            return nLow | static_cast<uint32_t>(reader.U8()) << 16;
        }
    }
}

// The field that the data starts with; none when it is no valid one.
std::optional<Field> ReadField(std::span<const uint8_t> data) {
    CByteReader reader(data);
    const uint8_t nTag = reader.U8();
    const bool bLong = (nTag & 0x80) != 0;
    const unsigned nType = nTag & (bLong ? 0x1F : 0x03);
    const unsigned nSizeCode = bLong ? nTag >> 5 & 3 : nTag >> 2 & 1;
    const uint8_t nId = bLong ? reader.U8() : nTag >> 3 & 0x0F;
    if (nType == 0 || nType > static_cast<unsigned>(WireType::Int64)) return {};

    const auto eType = static_cast<WireType>(nType);
    const size_t nPayload = ReadPayloadSize(reader, eType, nSizeCode);
    const auto payload = reader.Bytes(nPayload);
    if (reader.HasFailed()) return {};
    return Field{eType, nId, reader.GetPosition(), payload};
}

int64_t ReadInteger(std::span<const uint8_t> payload) {
    CByteReader reader(payload);
    switch (payload.size()) {
        case 1:
            return reader.I8();
        case 2:
            return reader.I16();
        case 4:
            return reader.I32();
        default:
            return reader.I64();
    }
}

bool DecodeTable(std::span<const uint8_t> body, Table& table);

// One Store for each kind of holder. Only a table can fail.
bool Store(std::span<const uint8_t> payload, Int32& holder) {
    if (payload.size() <= sizeof(int32_t)) holder.Set(static_cast<int32_t>(ReadInteger(payload)));
    return true;
}
bool Store(std::span<const uint8_t> payload, Int64& holder) {
    holder.Set(ReadInteger(payload));
    return true;
}
bool Store(std::span<const uint8_t> payload, Float& holder) {
    holder.Set(CByteReader(payload).F32());
    return true;
}
bool Store(std::span<const uint8_t> payload, Double& holder) {
    holder.Set(CByteReader(payload).F64());
    return true;
}
bool Store(std::span<const uint8_t> payload, String& holder) {
    // The last byte is the terminator, whatever its value.
    holder.Set(payload.empty() ? std::string_view() : CByteReader(payload).Text(payload.size() - 1));
    return true;
}
bool Store(std::span<const uint8_t> payload, Bytes& holder) {
    holder.Set(payload);
    return true;
}
bool Store(std::span<const uint8_t> payload, Table& table) {
    return DecodeTable(payload, table);
}

bool StoreField(const Field& field, ValueHolder& holder) {
    return Visit(holder, field.eType, [&field](auto& typed) { return Store(field.payload, typed); });
}

bool DecodeMembers(std::span<const uint8_t> body, Table& table) {
    // A field has two bytes at least; a single one at the end is ignored.
    while (body.size() >= 2) {
        const auto field = ReadField(body);
        if (!field) return false;
        const MemberEntry* pEntry = table.GetMembers().Find(field->nId);
        if (pEntry && pEntry->eType == field->eType && !StoreField(*field, table.GetHolder(*pEntry))) return false;
        body = body.subspan(field->nSize);
    }
    return true;
}

bool DecodeTable(std::span<const uint8_t> body, Table& table) {
    table.Clear();
    Table* pLink = table.GetLink();
    if (pLink ? !DecodeTable(body, *pLink) : !DecodeMembers(body, table)) return false;
    table.SetBody(body);
    return true;
}

}  // namespace

bool Reader::DecodePacket(std::span<const uint8_t> packet, Table& table) {
    if (packet.size() < PACKET_HEADER_SIZE || packet[0] != PACKET_MAGIC) return false;
    const auto data = packet.subspan(PACKET_HEADER_SIZE);
    if (packet[1] & 1) {
        uint8_t nChecksum = 0;
        for (const uint8_t nByte : data)
            nChecksum ^= nByte;
        if (nChecksum != packet[2]) return false;
    }
    return Decode(data, table);
}

bool Reader::Decode(std::span<const uint8_t> data, Table& table) {
    const auto field = ReadField(data);
    return field && field->eType == WireType::Table && DecodeTable(field->payload, table);
}

bool Reader::DecodeBlock(const Table& holder, Table& table) {
    return holder.IsPresent() && DecodeTable(holder.GetBody(), table);
}

bool Cursor::Next(WireType eType, ValueHolder& holder) {
    while (m_left.size() >= 2) {
        const auto field = ReadField(m_left);
        if (!field) break;
        m_left = m_left.subspan(field->nSize);
        if (field->eType != eType) continue;
        if (!StoreField(*field, holder)) break;
        return true;
    }
    m_left = {};
    return false;
}

}  // namespace DynaStruct
