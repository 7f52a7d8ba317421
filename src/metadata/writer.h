// Encodes tables as the tagged bytes that Reader reads.
//
//     DynaStruct::Writer writer;
//     writer.WriteHeader();
//     writer.WriteTable(packet);
//     writer.Finish(true);
//
// Members without a value, empty texts, empty byte blocks and empty tables take no bytes. An array is written by hand,
// between BeginTable and EndTable of its member; members written by hand are not written again with their table:
//
//     writer.BeginTable(packet);
//     writer.BeginTable(packet.analysisArray);
//     for (const auto& element : elements) writer.WriteTable(element);
//     writer.EndTable();
//     writer.EndTable();
#pragma once

#include <bitset>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "metadata/table.h"
#include "runtime/byte_writer.h"

namespace DynaStruct {

class Writer {
  public:
    explicit Writer(size_t nCapacity = 256) { m_data.reserve(nCapacity); }

    void WriteHeader();
    // Force writes the table even when it is empty; that holds for the table alone, not for its members.
    void WriteTable(const Table& table, bool bForce = false);

    // What is written in between becomes the beginning of the table's body; its own members follow.
    void BeginTable(const Table& table);
    void EndTable(bool bForce = false);

    // A byte block that arrives in pieces.
    void BeginBytes(const Bytes& holder);
    void AppendBytes(std::span<const uint8_t> data);
    void EndBytes();

    // The last call for a packet: stores its checksum when that is wanted.
    void Finish(bool bChecksum);

    std::span<const uint8_t> GetBuffer() const { return m_data; }
    size_t GetLength() const { return m_data.size(); }
    // True once something was left out because it is longer than a field can be (16 MiB).
    bool HasFailed() const { return m_bFailed; }
    // Starts a new packet in the same memory.
    void Reset();

  private:
    struct OpenField {
        const Table* pTable;  // null for a byte block
        uint8_t nId;
        size_t nStart;
        size_t nHeader;
        std::bitset<256> written;  // ids of the members that were written by hand
    };

    void WriteMembers(const Table& table, std::bitset<256> written);
    void WriteMember(uint8_t nId, const Int32& holder);
    void WriteMember(uint8_t nId, const Int64& holder);
    void WriteMember(uint8_t nId, const Float& holder);
    void WriteMember(uint8_t nId, const Double& holder);
    void WriteMember(uint8_t nId, const String& holder);
    void WriteMember(uint8_t nId, const Bytes& holder);
    void WriteMember(uint8_t nId, const Table& table);

    CFieldWriter Append(size_t n);
    void AppendTag(uint8_t nId, WireType eType, unsigned nSizeCode);
    void AppendInteger(uint8_t nId, WireType eType, int64_t nValue);
    bool AppendLength(uint8_t nId, WireType eType, size_t nLength);
    void OpenLong(const Table* pTable, uint8_t nId, WireType eType);
    OpenField Close();
    void StoreLength(const OpenField& field, size_t nLength);

    std::vector<uint8_t> m_data;
    std::vector<OpenField> m_open;
    bool m_bFailed = false;
};

}  // namespace DynaStruct
