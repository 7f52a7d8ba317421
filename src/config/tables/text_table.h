// The same as block_table.h for configuration blocks that are texts. Their records are rows of fields, with a separator
// between the fields and mostly another one between the records:
//
//     TEXT_TABLE(Server, QVNET_SERVER, "::", "&&") = {
//         AT(0, szName),                 // the first field
//         AT(1, wPort),
//         AT(3, dwEnable).Flag(),
//     };
//
//     for (const std::string& strRecord : SplitText(strBlock, "&&"))
//         ReadText(strRecord, server, kText<Server>);      // fields that the record lacks stay as they are
//     WriteText(strRecord, server, kText<Server>);         // changes these fields and keeps all others
//
// Numbers are decimal. A text that contains one of the separators would change what stands beside it: it isn't written.
// What reads as the record's own field leaves this as it is, also when the structure shows only a part of it.
//
//     numbers     .Flag()               1 or 0
//                 .Words(words)         a word for each number, read in any letter case. An unknown word leaves the
//                                       field, an unknown number is written as the first word
//     texts       (none)                cut between characters when too long, always terminated
//                 .Whole()              one that doesn't fit ends the reading; the fields before it stay
//     all         .ReadOnly()           the other direction has a row of its own, or none
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <string>
#include <string_view>
#include <vector>

#include "config/tables/block_table.h"
#include "config/tables/member.h"

// A number is the place of its word in this list.
using CWords = const char* const;

struct CTextField {
    consteval CTextField Flag() const {
        CTextField row = NumberRow();
        row.bFlag = true;
        return row;
    }
    template <size_t N>
    consteval CTextField Words(CWords (&list)[N]) const {
        CTextField row = NumberRow();
        row.pWords = list;
        row.nWords = N;
        return row;
    }
    consteval CTextField Whole() const {
        CMember::Require(member.eKind == CMember::kText, "the field is no text");
        CTextField row = *this;
        row.bWhole = true;
        return row;
    }
    consteval CTextField ReadOnly() const {
        CTextField row = *this;
        row.bWritten = false;
        return row;
    }

    CMember member;
    uint32_t nPlace = 0;
    bool bWritten = true;
    bool bFlag = false;
    bool bWhole = false;
    CWords* pWords = nullptr;
    size_t nWords = 0;

  private:
    consteval CTextField NumberRow() const {
        CMember::Require(member.eKind == CMember::kInteger, "the field is no number");
        return *this;
    }
};

struct CTextRows {
    const CTextField* pFirst = nullptr;
    size_t nCount = 0;
    std::string_view strFields;   // between fields
    std::string_view strRecords;  // between records; may be empty
};
template <class T>
struct CTextTable : CTextRows {};

struct CTextTableRows {
    template <class Table>
    static consteval CTextRows RowsOf(std::string_view strFields, std::string_view strRecords = {}) {
        constexpr size_t nRows = std::size(Table::kRows);
        for (size_t i = 0; i < nRows; ++i)
            for (size_t j = 0; j < i; ++j) {
                CMember::Require(Table::kRows[i].nPlace != Table::kRows[j].nPlace, "two rows are for the same place");
                CMember::Require(Table::kRows[i].member.nOffset != Table::kRows[j].member.nOffset,
                                 "two rows are for the same field");
            }
        return {Table::kRows, nRows, strFields, strRecords};
    }

  protected:
    template <class Field>
    static consteval CTextField MakeField(size_t nPlace, size_t nOffset) {
        CTextField row;
        row.member = CMember::Make<Field>(nOffset);
        CMember::Require(row.member.nCount == 1 && row.member.eKind != CMember::kStructure,
                         "a field of a text is a number or a text");
        row.nPlace = static_cast<uint32_t>(nPlace);
        return row;
    }
};

// Begins the table of a structure. The separators follow: the one between fields, then the one between records if there
// is one.
#define TEXT_TABLE(Name, Structure, ...)                                                        \
    struct Name : CTextTableRows {                                                              \
        using S = Structure;                                                                    \
        static consteval CTextRows Rows() { return CTextTableRows::RowsOf<Name>(__VA_ARGS__); } \
        static const CTextField kRows[];                                                        \
    };                                                                                          \
    constexpr CTextField Name::kRows[]

template <class Table>
inline constexpr CTextTable<typename Table::S> kText{Table::Rows()};

bool ReadTextRows(std::string_view strRecord, void* pStructure, const CTextRows& rows);
bool WriteTextRows(std::string& strRecord, const void* pStructure, const CTextRows& rows);

// False when a field that must fit doesn't.
template <class T>
bool ReadText(std::string_view strRecord, T& structure, CTextTable<T> table) {
    return ReadTextRows(strRecord, &structure, table);
}
// False when a text contains a separator; the record is spoilt then.
template <class T>
[[nodiscard]] bool WriteText(std::string& strRecord, const T& structure, CTextTable<T> table) {
    return WriteTextRows(strRecord, &structure, table);
}

// The pieces between the separators, as they stand; none of an empty text.
std::vector<std::string> SplitText(std::string_view strText, std::string_view strSeparator);
std::string JoinText(const std::vector<std::string>& pieces, std::string_view strSeparator);

// Whether a text can stand before a separator and remain what it is.
bool IsOnePiece(std::string_view strText, std::string_view strSeparator);

// The value of a key in lines such as "Key:value\r\n". Only the first place where the key occurs in the text counts.
// False when that is no such line.
bool SplitLines(std::string_view strText, std::string_view strKey, std::string_view& strValue);
