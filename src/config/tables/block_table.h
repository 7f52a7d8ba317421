// Tables that tie the bytes of a device's configuration blocks to the fields of structures. One table serves both
// directions and reads like the description of the block:
//
//     BLOCK_TABLE(Stream, QVNET_STREAM, 8) = {      // 8 bytes in the block
//         AT(0, byQuality),
//         AT(2, byRate).Bits(0x7F),                 // the highest bit means something else
//         AT(4, byEnable).Bit(0),
//         AT(6, wLimit),
//     };
//     BLOCK_TABLE(Channel, QVNET_CHANNEL, 180) = {
//         AT(8, stStream).Of<Stream>(),             // an array: the next begins where one ends
//         AT(76, szAddress).Address(),
//         AT(84, dwInterval).U16(),                 // two bytes in the block, four in the structure
//     };
//
//     ReadBlock(block, channel, kBlock<Channel>);      // or the channel's record: ..., nChannel)
//     WriteBlock(block, channel, kBlock<Channel>);     // changes these bytes and keeps all others
//
// Numbers are little-endian and have the width of their field unless a rule says otherwise; of a wider one the low
// bytes travel. A row doesn't compile when it lies outside the block, when it changes bytes that another row changes or
// fills a field that another one fills, or when a rule doesn't suit its field. A block that is too short isn't touched.
// A field that holds what reading would give leaves the block as it is, also when it shows only a part of it.
//
//     numbers     .U8() .U16() .U32()   their width in the block
//                 .I8()                 the same for a signed one, which keeps its sign
//                 .Bit(n)               one bit: written as 1 when the field isn't 0
//                 .Bits(mask)           some bits; the others stay
//                 .By<Read, Write>()    numbers that mean the same: uint32_t Read(uint32_t nInBlock) and uint32_t
//                                       Write(uint32_t nInField). One may be nullptr: then that direction is left out.
//                                       Write may return an optional, which is empty for a number that it refuses.
//                                       Both may take a second number, the one given with kBlock<Table>.For(n)
//     texts       (none)                read: cut between characters when too long, always terminated. Written: cut to
//                                       their width in the block, which they may fill
//                 .Terminated()         never fill their width in the block
//                 .Width(n)             their width in the block; the field's own otherwise
//                 .Raw()                all bytes of that width as they stand
//                 .Address()            four bytes in the block; dotted in the structure. Empty is written as 0.0.0.0
//                 .IfSet()              not written when empty
//     arrays      .Every(n)             the bytes from one element to the next, when they don't follow each other
//                 .First(n)             only the first n elements travel
//     structures  .Of<Table>()          their table; needed
//     all         .ReadOnly()           the other direction has a row of its own, or none
//                 .WriteOnly()
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <utility>

#include "config/tables/block_field.h"

// Begins the table of a structure: BLOCK_TABLE(Name, Structure, size of the block or record) = { rows };
#define BLOCK_TABLE(Name, Structure, nBytes)    \
    struct Name : CBlockTableRows {             \
        using S = Structure;                    \
        static constexpr size_t kSize = nBytes; \
        static const CBlockField kRows[];       \
    };                                          \
    constexpr CBlockField Name::kRows[]

// A field of the structure and its place: the offset in a block, the number of the field in a text.
#define AT(nPlace, field) MakeField<decltype(std::declval<S&>().field)>(nPlace, offsetof(S, field))

template <class Table>
inline constexpr CBlockTable<typename Table::S> kBlock{CBlockField::RowsOf<Table>()};

// Reading is false when the block is too short, writing also when a text is no address or a number is refused; the
// block is spoilt then.
bool ReadRows(std::span<const uint8_t> block, void* pStructure, const CBlockRows& rows);
bool WriteRows(std::span<uint8_t> block, const void* pStructure, const CBlockRows& rows);

// The record of this number, where a block is a row of them. Empty when the block ends before it.
template <class Byte>
std::span<Byte> GetRecord(std::span<Byte> block, size_t nRecord, size_t nSize) {
    return nRecord < block.size() / nSize ? block.subspan(nRecord * nSize, nSize) : std::span<Byte>();
}

template <class T>
bool ReadBlock(std::span<const uint8_t> block, T& structure, CBlockTable<T> table, size_t nRecord = 0) {
    return ReadRows(GetRecord(block, nRecord, table.nSize), &structure, table);
}
template <class T>
[[nodiscard]] bool WriteBlock(std::span<uint8_t> block, const T& structure, CBlockTable<T> table, size_t nRecord = 0) {
    return WriteRows(GetRecord(block, nRecord, table.nSize), &structure, table);
}
