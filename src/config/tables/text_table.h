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
//     ChangeText(strRecord, server, kText<Server>);        // the same, but adds fields only when one of them is set
//
// Numbers are decimal. A text that contains one of the separators would change what stands beside it: it isn't written.
// What reads as the record's own field leaves this as it is, also when the structure shows only a part of it. Blanks
// around a field don't count, unless the table is given as kText<Server>.Untrimmed().
//
// Other blocks are lines of a key, ":" and a value. Keys count in any letter case, and values with their blanks:
//
//     KEY_TABLE(Ntp, QVNET_NTP_CFG) = {
//         AT("Host", szHost),
//     };
//
//     ReadKeys(strBlock, config, kKeys<Ntp>);              // the first line of each key
//     AppendKeys(strBlock, config, kKeys<Ntp>);            // a line for each row
//
//     numbers     .Flag()               1 or 0; with two words, the second for every number but 0
//                 .Words(words)         a word for each number, read in any letter case. An unknown word leaves the
//                                       field, an unknown number is written as the first word
//                 .Otherwise(n)         what an unknown word reads as
//     texts       (none)                cut between characters when too long, always terminated
//                 .IfFits()             one that doesn't fit leaves the field
//     all         .Whole()              a text that doesn't fit, or a number or word of more than 31 characters, ends
//                                       the reading; the fields before it stay
//                 .ReadOnly()           the other direction has a row of its own, or none
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <iterator>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "config/tables/block_table.h"
#include "config/tables/member.h"

// A number is the place of its word in this list.
using CWords = const char* const;
inline constexpr CWords kTruthWords[] = {"false", "true"};

inline constexpr std::string_view kKeyLineEnd = "\r\n";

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
    consteval CTextField Otherwise(uint32_t nValue) const {
        CMember::Require(nWords > 0, "the field has no words");
        CTextField row = *this;
        row.otherwise = nValue;
        return row;
    }
    consteval CTextField IfFits() const {
        CMember::Require(member.eKind == CMember::kText, "the field is no text");
        CTextField row = *this;
        row.bIfFits = true;
        return row;
    }
    consteval CTextField Whole() const {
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
    std::string_view strKey;  // in place of that
    bool bWritten = true;
    bool bFlag = false;
    bool bWhole = false;
    bool bIfFits = false;
    CWords* pWords = nullptr;
    size_t nWords = 0;
    std::optional<uint32_t> otherwise;

  private:
    consteval CTextField NumberRow() const {
        CMember::Require(member.eKind == CMember::kInteger, "the field is no number");
        return *this;
    }
};

struct CTextRows {
    const CTextField* pFirst = nullptr;
    size_t nCount = 0;
    std::string_view strFields;             // between fields
    std::array<std::string_view, 2> outer;  // between records, and between what these are a part of; may be empty
    bool bTrimmed = true;
};
template <class T>
struct CTextTable : CTextRows {
    constexpr CTextTable Untrimmed() const { return {{pFirst, nCount, strFields, outer, false}}; }
};
template <class T>
struct CKeyTable : CTextRows {};

struct CTextTableRows {
    template <class Table>
    static consteval CTextRows RowsOf() {
        constexpr size_t nRows = std::size(Table::kRows);
        for (size_t i = 0; i < nRows; ++i)
            for (size_t j = 0; j < i; ++j) {
                CMember::Require(Table::kRows[i].nPlace != Table::kRows[j].nPlace ||
                                     Table::kRows[i].strKey != Table::kRows[j].strKey,
                                 "two rows are for the same place");
                CMember::Require(Table::kRows[i].member.nOffset != Table::kRows[j].member.nOffset,
                                 "two rows are for the same field");
            }
        return {Table::kRows, nRows, Table::kSeparators[0], {Table::kSeparators[1], Table::kSeparators[2]}};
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
    template <class Field, size_t N>
    static consteval CTextField MakeField(const char (&szKey)[N], size_t nOffset) {
        CTextField row = MakeField<Field>(size_t{0}, nOffset);
        row.strKey = {szKey, N - 1};
        return row;
    }
};

// Begins the table of a structure. The separators follow: the one between fields, then those of what the record
// is a part of.
#define TEXT_TABLE(Name, Structure, ...)                                           \
    struct Name : CTextTableRows {                                                 \
        using S = Structure;                                                       \
        static constexpr std::array<std::string_view, 3> kSeparators{__VA_ARGS__}; \
        static const CTextField kRows[];                                           \
    };                                                                             \
    constexpr CTextField Name::kRows[]

template <class Table>
inline constexpr CTextTable<typename Table::S> kText{CTextTableRows::RowsOf<Table>()};

#define KEY_TABLE(Name, Structure) TEXT_TABLE(Name, Structure, kKeyLineEnd)

template <class Table>
inline constexpr CKeyTable<typename Table::S> kKeys{CTextTableRows::RowsOf<Table>()};

bool ReadTextRows(std::string_view strRecord, void* pStructure, const CTextRows& rows);
bool WriteTextRows(std::string& strRecord, const void* pStructure, const CTextRows& rows, bool bAllFields);
void ReadKeyRows(std::string_view strLines, void* pStructure, const CTextRows& rows);
bool AppendKeyRows(std::string& strLines, const void* pStructure, const CTextRows& rows);

// False when a field that must fit doesn't.
template <class T>
bool ReadText(std::string_view strRecord, T& structure, CTextTable<T> table) {
    return ReadTextRows(strRecord, &structure, table);
}
// False when a text contains a separator; the record is spoilt then.
template <class T>
[[nodiscard]] bool WriteText(std::string& strRecord, const T& structure, CTextTable<T> table) {
    return WriteTextRows(strRecord, &structure, table, true);
}
template <class T>
[[nodiscard]] bool ChangeText(std::string& strRecord, const T& structure, CTextTable<T> table) {
    return WriteTextRows(strRecord, &structure, table, false);
}

template <class T>
void ReadKeys(std::string_view strLines, T& structure, CKeyTable<T> table) {
    ReadKeyRows(strLines, &structure, table);
}
// False when a text contains a line break.
template <class T>
[[nodiscard]] bool AppendKeys(std::string& strLines, const T& structure, CKeyTable<T> table) {
    return AppendKeyRows(strLines, &structure, table);
}
// The values of all lines that have this key, in any letter case.
std::vector<std::string> FindKeyLines(std::string_view strLines, std::string_view strKey);

// The pieces between the separators, as they stand; none of an empty text.
std::vector<std::string> SplitText(std::string_view strText, std::string_view strSeparator);
std::string JoinText(const std::vector<std::string>& pieces, std::string_view strSeparator);

// Whether a text can stand before a separator and remain what it is.
bool IsOnePiece(std::string_view strText, std::string_view strSeparator);

// The value of a key in lines such as "Key:value\r\n". Only the first place where the key occurs in the text counts.
// False when that is no such line.
bool SplitLines(std::string_view strText, std::string_view strKey, std::string_view& strValue);
