// The rows of the tables in block_table.h, which explains them. Everything here happens while compiling.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <type_traits>

#include "config/tables/member.h"
#include "config/tables/row_builder.h"

struct CBlockField;

struct CBlockRows {
    const CBlockField* pFirst = nullptr;
    size_t nCount = 0;
    size_t nSize = 0;       // of the block or record
    uint32_t nContext = 0;  // for the functions of .By()
};

template <class T>
struct CBlockTable : CBlockRows {
    // The same table for a device whose numbers depend on this value.
    constexpr CBlockTable For(uint32_t nValue) const { return {{pFirst, nCount, nSize, nValue}}; }
};

struct CBlockField : CRowBuilder<CBlockField> {
    enum EForm : uint8_t { kNumber, kText, kRaw, kAddress, kStructure };
    using Map = std::optional<uint32_t> (*)(uint32_t nValue, uint32_t nContext);

    // --- The rules, each a changed copy of the row

    consteval CBlockField U8() const { return WithNumber(1, false); }
    consteval CBlockField U16() const { return WithNumber(2, false); }
    consteval CBlockField U32() const { return WithNumber(4, false); }
    consteval CBlockField I8() const { return WithNumber(1, true); }
    consteval CBlockField Bit(uint32_t nBit) const {
        return Bits(uint32_t{1} << nBit).With(&CBlockField::bTruth, true);
    }
    consteval CBlockField Bits(uint32_t nBits) const {
        CMember::Require(nBits != 0 && uint64_t{nBits} >> (8 * nWidth) == 0, "the number is narrower");
        return NumberRow().With(&CBlockField::nMask, nBits);
    }
    template <auto Read, auto Write>
    consteval CBlockField By() const {
        CBlockField row = NumberRow();
        row.bRead = !std::is_null_pointer_v<decltype(Read)>;
        row.bWritten = !std::is_null_pointer_v<decltype(Write)>;
        if constexpr (!std::is_null_pointer_v<decltype(Read)>) row.pRead = MapBy<Read>;
        if constexpr (!std::is_null_pointer_v<decltype(Write)>) row.pWrite = MapBy<Write>;
        return row;
    }

    consteval CBlockField Terminated() const { return TextRow().With(&CBlockField::bTerminated, true); }
    consteval CBlockField Width(uint32_t nBytes) const { return TextRow().WithWidth(nBytes); }
    consteval CBlockField Raw() const {
        CMember::Require(nWidth <= member.nSize, "the field is too small for these bytes");
        return WithForm(kRaw, nWidth);
    }
    consteval CBlockField Address() const {
        CMember::Require(member.nSize >= 16, "the field is too small for an address");
        return WithForm(kAddress, 4);
    }
    consteval CBlockField IfSet() const {
        CMember::Require(member.eKind == CMember::kText, "the field is no text");
        return With(&CBlockField::bIfSet, true);
    }

    consteval CBlockField Every(uint32_t nBytes) const {
        CMember::Require(member.nCount > 1 && nBytes >= nWidth, "the elements would lie over each other");
        return With(&CBlockField::nStride, nBytes);
    }
    consteval CBlockField First(uint32_t nElements) const {
        CMember::Require(nElements > 0 && nElements <= member.nCount, "the array is shorter");
        CBlockField row = *this;
        row.member.nCount = nElements;
        return row;
    }

    template <class Table>
    consteval CBlockField Of() const {
        CMember::Require(eForm == kStructure && member.pType == &CMember::kTypeOf<typename Table::S>,
                         "the table describes another type");
        CBlockField row = WithWidth(Table::kSize);
        row.inner = {Table::kRows, std::size(Table::kRows), Table::kSize};
        return row;
    }

    consteval CBlockField ReadOnly() const { return With(&CBlockField::bWritten, false); }
    consteval CBlockField WriteOnly() const { return With(&CBlockField::bRead, false); }

    // --- What the functions that follow a table go by

    CMember member;
    EForm eForm = kNumber;
    bool bRead = true;
    bool bWritten = true;
    bool bSigned = false;  // in the block
    bool bTruth = false;
    bool bTerminated = false;
    bool bIfSet = false;
    uint32_t nPlace = 0;
    uint32_t nWidth = 0;   // of one element in the block
    uint32_t nStride = 0;  // from one element to the next
    uint32_t nMask = 0;    // 0 for the whole number
    Map pRead = nullptr;
    Map pWrite = nullptr;
    CBlockRows inner;

    // The rows of a finished table, after a last look at how they go together.
    template <class Table>
    static consteval CBlockRows RowsOf() {
        const CBlockRows rows{Table::kRows, std::size(Table::kRows), Table::kSize};
        CTaken<Table::kSize> block;
        CTaken<sizeof(typename Table::S)> structure;
        Take(rows, block, 0, structure, 0);
        return rows;
    }

  private:
    template <auto Function>
    static std::optional<uint32_t> MapBy(uint32_t nValue, [[maybe_unused]] uint32_t nContext) {
        if constexpr (std::is_invocable_v<decltype(Function), uint32_t>) {
            return Function(nValue);
        } else {
            return Function(nValue, nContext);
        }
    }

    // The bits that the rows so far change.
    template <size_t N>
    struct CTaken {
        uint8_t bits[N] = {};

        consteval void Take(size_t nFirst, size_t nBytes, uint32_t nMask) {
            for (size_t i = 0; i < nBytes; ++i) {
                const uint8_t nBits = nMask == 0 ? uint8_t{0xFF} : static_cast<uint8_t>(nMask >> (8 * i));
                CMember::Require(nFirst + i < N, "the row lies outside the block");
                CMember::Require((bits[nFirst + i] & nBits) == 0, "two rows are for the same bytes");
                bits[nFirst + i] |= nBits;
            }
        }
    };
    template <class Block, class Structure>
    static consteval void Take(const CBlockRows& rows, Block& block, size_t nInBlock, Structure& structure,
                               size_t nInStructure) {
        for (size_t nRow = 0; nRow < rows.nCount; ++nRow) {
            const CBlockField& row = rows.pFirst[nRow];
            CMember::Require(row.eForm != kStructure || row.inner.nCount > 0, "the structure needs .Of<Table>()");
            CMember::Require(row.nPlace + (row.member.nCount - 1) * row.nStride + row.nWidth <= rows.nSize,
                             "the row lies outside the block");
            for (size_t i = 0; i < row.member.nCount; ++i) {
                const size_t nPlace = nInBlock + row.nPlace + i * row.nStride;
                const size_t nOffset = nInStructure + row.member.nOffset + i * row.member.nSize;
                if (row.eForm == kStructure) {
                    Take(row.inner, block, nPlace, structure, nOffset);
                    continue;
                }
                if (row.bWritten) block.Take(nPlace, row.nWidth, row.nMask);
                if (row.bRead) structure.Take(nOffset, row.member.nSize, 0);
            }
        }
    }

    consteval CBlockField NumberRow() const {
        CMember::Require(eForm == kNumber, "the field is no number");
        return *this;
    }
    consteval CBlockField TextRow() const {
        CMember::Require(eForm == kText, "the field is no text");
        return *this;
    }
    consteval CBlockField WithNumber(uint32_t nBytes, bool bHasSign) const {
        CBlockField row = NumberRow().WithWidth(nBytes);
        CMember::Require(nMask == 0, "the width stands before the bits");
        row.bSigned = bHasSign;
        return row;
    }
    consteval CBlockField WithForm(EForm eNew, uint32_t nBytes) const {
        CBlockField row = TextRow().WithWidth(nBytes);
        row.eForm = eNew;
        return row;
    }
    consteval CBlockField WithWidth(uint32_t nBytes) const {
        CMember::Require(nStride == nWidth, "the width stands before .Every()");
        CBlockField row = *this;
        row.nWidth = row.nStride = nBytes;
        return row;
    }
};

// What rows are made with. Every table inherits it, so that its rows find this name.
struct CBlockTableRows {
  protected:
    template <class Field>
    static consteval CBlockField MakeField(size_t nPlace, size_t nOffset) {
        CBlockField row;
        row.member = CMember::Make<Field>(nOffset);
        if (row.member.eKind == CMember::kText) row.eForm = CBlockField::kText;
        if (row.member.eKind == CMember::kStructure) row.eForm = CBlockField::kStructure;
        row.nPlace = static_cast<uint32_t>(nPlace);
        row.nWidth = row.nStride = row.member.nSize;
        row.bSigned = row.member.bSigned;
        return row;
    }
};
