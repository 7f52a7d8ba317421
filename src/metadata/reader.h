// Decodes the tagged bytes of analytics records into tables.
//
// The bytes are only read, never changed, and must outlive the tables. A table is cleared before it is filled, so it
// can be used again. Fields that the table doesn't know, or knows with another type, are skipped; a field that runs
// past what encloses it fails the whole table, which then keeps the members decoded before.
#pragma once

#include <cstdint>
#include <span>

#include "metadata/table.h"

namespace DynaStruct {

class Reader {
  public:
    // A whole packet: the 4-byte header, then the field of the root table.
    static bool DecodePacket(std::span<const uint8_t> packet, Table& table);
    // A packet without its header.
    static bool Decode(std::span<const uint8_t> data, Table& table);
    // What an earlier decode has left in a table of unknown type.
    static bool DecodeBlock(const Table& holder, Table& table);
};

// Walks the fields of a table's body, forward only. Each operation takes the next field of its own type, steps over
// others, and returns false from the end or the first damaged field on.
class Cursor {
  public:
    explicit Cursor(std::span<const uint8_t> body) : m_left(body) {}

    bool NextTable(Table& table) { return Next(WireType::Table, table); }
    bool NextInt32(Int32& holder) { return Next(WireType::Int32, holder); }
    bool NextInt64(Int64& holder) { return Next(WireType::Int64, holder); }
    bool NextFloat(Float& holder) { return Next(WireType::Float, holder); }
    bool NextDouble(Double& holder) { return Next(WireType::Double, holder); }
    bool NextString(String& holder) { return Next(WireType::String, holder); }
    bool NextBytes(Bytes& holder) { return Next(WireType::Bytes, holder); }

  private:
    bool Next(WireType eType, ValueHolder& holder);

    std::span<const uint8_t> m_left;
};

}  // namespace DynaStruct
