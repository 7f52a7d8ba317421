// The rows of the tables in json_table.h, which explains them. Everything here happens while compiling: what remains is
// constant data, so that hundreds of tables build quickly.
#pragma once

#include <cstddef>
#include <cstdint>
#include <iterator>
#include <type_traits>

#include "runtime/json/json.h"

// Rows point to fields and a field holds the rows of its inner structure, so one of the two has to
// be declared first.
struct CJsonField;

// Points to rows that live elsewhere, such as the static kRows of a table, and owns nothing.
struct CJsonRows {
    const CJsonField* pFirst = nullptr;
    size_t nCount = 0;
};

// Without a specialisation a type has no rows: a null pointer and a count of 0.
template <class T>
struct CJsonTable : CJsonRows {};

// A word that stands for a code.
struct CJsonWord {
    const char* szWord;
    int32_t nCode;
};

// One row ties a JSON key to a field by its offset, size and dimensions, or holds a constant or a
// need. A rule checks that it suits the row and returns a changed copy, so rules can be chained
// and a misfit ends the compilation.
struct CJsonField {
    enum EKind : uint8_t {
        kInteger,
        kReal,
        kText,
        kEndlessText,
        kObject,
        kFunctions,
        kCode,
        kPreset,
        kConstant,
        kNeed
    };
    enum ETextRule : uint8_t { kCut, kFull, kWholeOrEmpty };
    enum EBoolRule : uint8_t { kNumber, kTrueIfOne, kTrueIfNotZero };
    enum ECondition : uint8_t { kAlways, kIfSet, kIfNotNegative, kEssential };
    enum EConstant : uint8_t { kNull, kBool, kInt, kWord };
    enum ENeed : uint8_t { kPresent, kNeedObject, kNeedArray, kNeedTrue };

    // --- The rules, each a changed copy of the row

    consteval CJsonField Full() const { return WithTextRule(kFull); }
    consteval CJsonField WholeOrEmpty() const { return WithTextRule(kWholeOrEmpty); }

    // Overrides what MakeField took from the field's type, so an unsigned field can be treated as
    // signed.
    consteval CJsonField Signed() const {
        CJsonField row = IntegerRow();
        row.bSigned = true;
        return row;
    }
    consteval CJsonField Flag() const { return WithBoolRule(kTrueIfOne); }
    consteval CJsonField Truth() const { return WithBoolRule(kTrueIfNotZero); }
    // A limit of 0 is the same as no limit, see nMost.
    consteval CJsonField AtMost(int32_t nLimit) const {
        CJsonField row = IntegerRow();
        row.nMost = nLimit;
        return row;
    }
    // N comes from the array itself, so the number of words can't disagree with it. The row keeps
    // a pointer, so the words need static storage.
    template <size_t N>
    consteval CJsonField Words(const CJsonWord (&words)[N]) const {
        CJsonField row = IntegerRow();
        row.pWords = words;
        row.nWords = N;
        return row;
    }
    template <size_t N>
    consteval CJsonField Words(const CJsonWord (&words)[N], int32_t nOther, const char* szElse) const {
        CJsonField row = Words(words);
        // Tells that nValue holds a code given here; 0 alone couldn't, as it may be a code itself.
        row.bOtherCode = true;
        row.nValue = nOther;
        row.szOther = szElse;
        return row;
    }

    consteval CJsonField Counts() const {
        // MakeList sets the size of the count; in other rows it stays 0.
        Require(nCountSize > 0, "only a LIST has a count");
        CJsonField row = *this;
        row.bCounts = true;
        return row;
    }
    consteval CJsonField UntilFull() const {
        // The order matters: .Counts().UntilFull() compiles, the reverse doesn't.
        Require(bCounts, "only a LIST that counts passes over elements");
        CJsonField row = *this;
        row.bUntilFull = true;
        return row;
    }
    consteval CJsonField KeepsPlaces() const {
        // Switches the counting on as well, so .Counts() needn't be written before it.
        CJsonField row = Counts();
        row.bKeepsPlaces = true;
        return row;
    }
    consteval CJsonField First(uint32_t nElements) const {
        CJsonField row = ArrayRow();
        // Only the outermost dimension is limited: an array of [8][2] takes First(8) but not
        // First(9). First(0) means the whole array again.
        Require(nElements <= dims[0], "the array is shorter");
        row.nFirst = nElements;
        return row;
    }
    consteval CJsonField Unless(const CJsonField& errors) const {
        CJsonField row = ArrayRow();
        Require(!bCounts, "a LIST that counts closes its gaps");
        // There has to be one error code for each outermost element: a field of [4][2] goes with
        // an int32_t[4]. Of the other row nothing but the offset is kept.
        Require(errors.eKind == kInteger && errors.nSize == 4 && errors.nDims == 1 && errors.dims[0] == dims[0],
                "each element needs an integer of 32 bits");
        row.bUnless = true;
        row.nUnlessOffset = errors.nOffset;
        return row;
    }
    consteval CJsonField Exact() const {
        CJsonField row = ArrayRow();
        row.bExact = true;
        return row;
    }
    consteval CJsonField OrSingle() const {
        CJsonField row = ArrayRow();
        row.bOrSingle = true;
        return row;
    }

    template <class Table>
    consteval CJsonField Of() const {
        // Rows carry offsets without types, so a table for another structure would reach into the
        // wrong bytes. The addresses in pType are what tells the types apart here.
        Require(eKind == kObject && pType == &kTypeOf<typename Table::S>, "the table describes another type");
        CJsonField row = *this;
        row.inner = RowsOf<Table>();
        return row;
    }
    // Defined at the end, because it needs the FieldOf declarations.
    template <auto Read, auto Write>
    consteval CJsonField By() const;

    consteval CJsonField OrFirst() const {
        Require(nDims == 0, "the field is an array itself");
        CJsonField row = *this;
        row.bOrFirst = true;
        return row;
    }
    consteval CJsonField ReadOnly() const {
        CJsonField row = *this;
        row.bWritten = false;
        return row;
    }
    consteval CJsonField WriteOnly() const {
        CJsonField row = *this;
        row.bRead = false;
        return row;
    }
    // A row has one condition, so a later rule replaces an earlier one; the text rules and the
    // rules for true and false work the same way.
    consteval CJsonField IfSet() const { return WithCondition(kIfSet); }
    consteval CJsonField IfNotNegative() const { return WithCondition(kIfNotNegative); }
    consteval CJsonField Essential() const { return WithCondition(kEssential); }

    // --- What the functions that follow a table go by

    const char* szKey = "";  // members of members parted by dots; empty for the object itself
    EKind eKind = kInteger;
    ETextRule eText = kCut;
    EBoolRule eBool = kNumber;
    ECondition eCondition = kAlways;
    EConstant eConstant = kNull;
    ENeed eNeed = kPresent;
    bool bSigned = false;
    // A new row goes both ways; ReadOnly() and WriteOnly() each switch one of them off.
    bool bRead = true;
    bool bWritten = true;
    bool bCounts = false;
    bool bUntilFull = false;
    bool bUnless = false;
    bool bKeepsPlaces = false;
    bool bExact = false;
    bool bOrSingle = false;
    bool bOrFirst = false;
    bool bOtherCode = false;
    uint8_t nDims = 0;
    uint8_t nCountSize = 0;  // 0 for all but a LIST
    // Just the first nDims entries count. The length of a text is no dimension but stands in
    // nSize.
    uint32_t dims[3] = {};   // from the outermost
    uint32_t nOffset = 0;
    uint32_t nSize = 0;  // of one element
    uint32_t nCountOffset = 0;
    uint32_t nUnlessOffset = 0;
    uint32_t nFirst = 0;  // 0 for the whole array
    int32_t nMost = 0;    // 0 for no limit
    // Shared by several kinds: the value of a preset, a constant number or bool, or the code given
    // to Words().
    int32_t nValue = 0;
    const void* pType = nullptr;
    CJsonRows inner;
    const CJsonWord* pWords = nullptr;
    size_t nWords = 0;
    const char* szOther = nullptr;
    // Type-erased, with the field passed as a plain address; By() sets them and checks the type.
    // Null where there is no function for that direction.
    bool (*pRead)(CJsonView value, void* pField) = nullptr;
    void (*pWrite)(CJsonRef place, const void* pField) = nullptr;

    // Every type gets a variable of its own, and addresses can be compared while compiling.
    template <class T>
    static constexpr char kTypeOf{};  // its address stands for the type

    // Ends the compilation with the reason in sight.
    static consteval void Require(bool bHolds, const char* szReason) {
        // Reaching a throw keeps the call from being a constant expression, which the compiler
        // must refuse. While the condition holds, nothing of it remains.
        if (!bHolds) throw szReason;
    }

    // The rows of a finished table, after a last look at how they go together.
    template <class Table>
    static consteval CJsonRows RowsOf() {
        constexpr size_t nRows = std::size(Table::kRows);
        for (size_t i = 0; i < nRows; ++i) {
            const CJsonField& row = Table::kRows[i];
            // By() changes the kind to kFunctions, so a structure with functions of its own needs
            // no inner rows.
            Require(row.eKind != kObject || row.inner.nCount > 0, "the structure needs .Of<Table>()");
            // Rows are taken in their order, so a count that stands behind its list comes too
            // late. A list that isn't read needs no count.
            Require(row.nCountSize == 0 || row.bCounts || !row.bRead || IsCountKnown(Table::kRows, i),
                    "a LIST needs the row of its count before it, or .Counts(), or .WriteOnly()");
        }
        return {Table::kRows, nRows};
    }

  private:
    // Looks at the rows before the list alone. A count is recognised by its offset, whatever its
    // key; a kCode row is accepted in its place, since its function gets the whole structure and
    // may fill the count.
    static consteval bool IsCountKnown(const CJsonField* pRows, size_t nList) {
        for (size_t i = 0; i < nList; ++i) {
            const bool bCount = pRows[i].nDims == 0 && pRows[i].nOffset == pRows[nList].nCountOffset;
            if (pRows[i].bRead && (bCount || pRows[i].eKind == kCode)) return true;
        }
        return false;
    }
    // Returns the copy that the calling rule goes on to change.
    consteval CJsonField IntegerRow() const {
        Require(eKind == kInteger, "the field is no integer");
        return *this;
    }
    consteval CJsonField ArrayRow() const {
        Require(nDims > 0, "the field is no array");
        return *this;
    }
    consteval CJsonField WithTextRule(ETextRule eRule) const {
        Require(eKind == kText, "the field is no text");
        CJsonField row = *this;
        row.eText = eRule;
        return row;
    }
    consteval CJsonField WithBoolRule(EBoolRule eRule) const {
        // A bool field is an integer row too, because MakeField sorts every arithmetic type except
        // char and the floating ones there.
        CJsonField row = IntegerRow();
        row.eBool = eRule;
        return row;
    }
    consteval CJsonField WithCondition(ECondition eRule) const {
        // Real numbers and structures are refused, and a text can't be asked whether it is
        // negative.
        Require(eKind == kInteger || (eKind == kText && eRule != kIfNotNegative), "the field can't tell if it is set");
        Require(nDims == 0 || eRule != kEssential, "an array can't be essential");
        CJsonField row = *this;
        row.eCondition = eRule;
        return row;
    }
};

// What rows are made with. Every table inherits it, so that its rows find these names.
struct CJsonTableRows {
  protected:
    template <class T>
    static consteval CJsonField Constant(const char* szKey, T value) {
        CJsonField row = Row(CJsonField::kConstant, szKey);
        // Tested before the integers, because bool is an integral type as well. A literal arrives
        // as const char*, since the parameter is taken by value.
        if constexpr (std::is_same_v<T, bool>) {
            row.eConstant = CJsonField::kBool;
            row.nValue = value;
        } else if constexpr (std::is_integral_v<T>) {
            row.eConstant = CJsonField::kInt;
            row.nValue = value;
        } else if constexpr (std::is_same_v<T, const char*>) {
            row.eConstant = CJsonField::kWord;
            row.szOther = value;
        } else {
            // What remains is nullptr, for which the row's default of kNull is right.
            static_assert(std::is_same_v<T, std::nullptr_t>);
        }
        return row;
    }
    static consteval CJsonField Needs(const char* szKey) { return Need(szKey, CJsonField::kPresent); }
    static consteval CJsonField NeedsObject(const char* szKey) { return Need(szKey, CJsonField::kNeedObject); }
    static consteval CJsonField NeedsArray(const char* szKey) { return Need(szKey, CJsonField::kNeedArray); }
    static consteval CJsonField NeedsTrue(const char* szKey) { return Need(szKey, CJsonField::kNeedTrue); }

    // Derives the whole row from the type of the field. An int32_t[3] gives one dimension of 3 and
    // a size of 4; a char[4][32] is four texts, so one dimension of 4 and a size of 32.
    template <class Field>
    static consteval CJsonField MakeField(const char* szKey, size_t nOffset) {
        using T = std::remove_reference_t<Field>;
        using Leaf = std::remove_all_extents_t<T>;
        constexpr bool bText = std::is_same_v<Leaf, char>;
        constexpr size_t nRank = std::rank_v<T>;
        // For texts this includes the characters, so char[2][3][16] is the deepest: two dimensions
        // of texts of 16.
        static_assert(nRank <= 3, "an array may be three deep");
        // A single char would count as a text without a length, and nRank - 1 would fall below
        // zero.
        static_assert(!std::is_same_v<T, char>, "a small number is an int8_t or uint8_t");
        static_assert(std::is_arithmetic_v<Leaf> || std::is_class_v<Leaf>, "nothing else travels");

        CJsonField row = Row(std::is_floating_point_v<Leaf> ? CJsonField::kReal : CJsonField::kInteger, szKey);
        // char is arithmetic, so the row began as an integer and is corrected here.
        if (bText) row.eKind = CJsonField::kText;
        if (std::is_class_v<Leaf>) row.eKind = CJsonField::kObject;
        // Dimensions that the type doesn't have come out as 0.
        const size_t extents[] = {std::extent_v<T, 0>, std::extent_v<T, 1>, std::extent_v<T, 2>};
        row.nDims = static_cast<uint8_t>(bText ? nRank - 1 : nRank);
        for (size_t i = 0; i < row.nDims; ++i)
            row.dims[i] = static_cast<uint32_t>(extents[i]);
        // For a text, the extent behind its last dimension is the size of its buffer.
        row.nSize = static_cast<uint32_t>(bText ? extents[row.nDims] : sizeof(Leaf));
        row.nOffset = static_cast<uint32_t>(nOffset);
        row.bSigned = std::is_signed_v<Leaf>;
        row.pType = &CJsonField::kTypeOf<Leaf>;
        return row;
    }
    // The count is remembered by offset and size. Its own row still has to stand in the table
    // before the list, unless the list does without, which RowsOf checks.
    static consteval CJsonField MakeList(CJsonField row, const CJsonField& count) {
        CJsonField::Require(row.nDims > 0, "a LIST needs an array");
        CJsonField::Require(count.eKind == CJsonField::kInteger && count.nDims == 0 && count.nSize <= 4,
                            "a count is an integer of up to 32 bits");
        row.nCountOffset = count.nOffset;
        row.nCountSize = static_cast<uint8_t>(count.nSize);
        return row;
    }
    static consteval CJsonField MakePreset(CJsonField row, int32_t nValue) {
        CJsonField::Require(row.eKind == CJsonField::kInteger && row.nDims == 0, "only an integer can be preset");
        // Changed after the check, which asks for an integer; offset, size and sign stay those of
        // the field.
        row.eKind = CJsonField::kPreset;
        row.nValue = nValue;
        return row;
    }
    // For a table whose value is no member of a structure: the field starts at offset 0. A lone
    // char stands for a text whose buffer size isn't known, so nSize stays 0.
    template <class T>
    static consteval CJsonField MakeWhole(const char* szKey) {
        if constexpr (std::is_same_v<T, char>) {
            return Row(CJsonField::kEndlessText, szKey);
        } else {
            return MakeField<T>(szKey, 0);
        }
    }
    // The empty key and offset 0 make the functions work on the whole object.
    template <class T, auto Read, auto Write>
    static consteval CJsonField MakeCode() {
        CJsonField row = MakeField<T>("", 0).template By<Read, Write>();
        // By() has set kFunctions; kCode sets the row apart, and IsCountKnown relies on it.
        row.eKind = CJsonField::kCode;
        return row;
    }

  private:
    static consteval CJsonField Row(CJsonField::EKind eKind, const char* szKey) {
        CJsonField row;
        row.eKind = eKind;
        row.szKey = szKey;
        return row;
    }
    static consteval CJsonField Need(const char* szKey, CJsonField::ENeed eNeed) {
        CJsonField row = Row(CJsonField::kNeed, szKey);
        row.eNeed = eNeed;
        return row;
    }
};

// --- Functions for a field

template <class Field, class Result>
std::type_identity<Field> FieldOf(Result (*)(CJsonView, Field&));
// Both are declared for decltype alone and have no body. They take the field's type from a
// function's second parameter; a reader may return anything, a writer returns void.
template <class Field>
std::type_identity<Field> FieldOf(void (*)(CJsonRef, const Field&));

template <auto Read, auto Write>
consteval CJsonField CJsonField::By() const {
    // Either function may be nullptr for a direction that isn't served, but one is needed to tell
    // the type.
    constexpr bool bReads = !std::is_same_v<decltype(Read), std::nullptr_t>;
    constexpr bool bWrites = !std::is_same_v<decltype(Write), std::nullptr_t>;
    // The reader decides when both are given; a writer for an incompatible type then fails to
    // compile in its lambda below.
    constexpr auto kFunction = [] {
        if constexpr (bReads) {
            return Read;
        } else {
            return Write;
        }
    }();
    using Field = typename decltype(FieldOf(kFunction))::type;

    CJsonField row = *this;
    row.eKind = kFunctions;
    // Functions for an array take the innermost dimensions as one element.
    while (row.nDims > 0 && row.nSize < sizeof(Field))
        row.nSize *= row.dims[--row.nDims];
    // With an int32_t[4][2] and functions for int32_t[2], the loop has folded the inner 2 into the
    // element: nSize went from 4 to 8 and nDims from 2 to 1, so they run for each of 4 elements.
    // The size alone isn't enough, as two types may share it, so the innermost type is compared
    // too.
    Require(row.nSize == sizeof(Field) && pType == &kTypeOf<std::remove_all_extents_t<Field>>,
            "the functions are for another type");
    if constexpr (bReads) {
        // Read is a template argument and needs no capture, so the lambda converts to a plain
        // function pointer.
        row.pRead = [](CJsonView value, void* pField) {
            // A reader that returns nothing can't report a failure and counts as successful.
            if constexpr (std::is_void_v<decltype(Read(value, *static_cast<Field*>(pField)))>) {
                Read(value, *static_cast<Field*>(pField));
                return true;
            } else {
                return Read(value, *static_cast<Field*>(pField));
            }
        };
    }
    if constexpr (bWrites) {
        row.pWrite = [](CJsonRef place, const void* pField) { Write(place, *static_cast<const Field*>(pField)); };
    }
    return row;
}
