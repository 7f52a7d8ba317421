// Tables that tie the members of JSON objects to the fields of structures. One table serves both directions and reads
// like the description of what it carries:
//
//     JSON_TABLE(Card, NET_CARD) = {
//         FIELD(szAddress),                               // the member "szAddress"
//         FIELD_AS("Mode.Speed", nSpeed),                 // "Speed" in the object "Mode"
//     };
//     JSON_TABLE(Cards, NET_CARD_LIST) = {
//         FIELD(nCardNum),
//         LIST_AS("ipInfo", card, nCardNum).Of<Card>(),   // as many as nCardNum says, at most what the array holds
//     };
//
//     ReadFields(reply, list, kTable<Cards>);
//     WriteFields(body, list, kTable<Cards>);
//
// The type of a field says how it travels: integers of every width, fractions, texts (char[N]), structures that have a
// table, and arrays of all these. Reading leaves a field as it is when its member is missing, null or of another type:
// clear the structure first. Whatever a device or an application puts into a count, nothing outside the field is
// touched, and a rule that doesn't suit its field doesn't compile.
//
// Rules, which follow a row as in FIELD(szName).Full():
//
//     texts       (none)                cut between characters when too long, always terminated
//                 .Full()               may fill the field to its last byte, without a terminator
//                 .WholeOrEmpty()       one that doesn't fit with its terminator leaves the field empty
//     integers    (none)                read from numbers, true and false; written as the type of the field
//                 .Signed()             written as a signed number although the field is unsigned
//                 .Flag()               written as true when it is exactly 1, else as false
//                 .Truth()              written as true when it isn't 0; read as 1 or 0
//                 .AtMost(n)            is brought into the range from 0 to n, both ways
//                 .Words(words)         travels as a word; an unknown word leaves the field, an unknown code the member
//                 .Words(words, n, sz)  an unknown word reads as n, an unknown code is written as sz (null: left out)
//     arrays      (none)                all elements are written; those that a message lacks stay as they are
//                 .Counts()             of a LIST: reading stores the number of elements in the count instead of
//                                       obeying it, and passes over structures that can't be read
//                 .UntilFull()          after .Counts(): what was passed over makes room for further elements
//                 .KeepsPlaces()        as .Counts(), but what can't be read keeps its place and is counted
//                 .First(n)             only the first n elements travel
//                 .Unless(FIELD(a))     element i doesn't travel when a[i] isn't 0, and keeps its place: null when a
//                                       later one is written. The row of a stands before it
//                 .Exact()              read only from an array of exactly this length
//                 .OrSingle()           a value in place of the array is read as its first element
//     structures  .Of<Table>()          their table; needed
//     all         .By<Read, Write>()    functions for the field, or for each element: bool Read(CJsonView, Field&),
//                                       false when the value isn't that, and void Write(CJsonRef, const Field&)
//                 .OrFirst()            an array in place of a single value is read by its first element
//                 .ReadOnly()           the other direction has a row of its own, or none
//                 .WriteOnly()
//                 .IfSet()              written only when the text isn't empty or the number is above 0; what is left
//                                       out of an array keeps its place
//                 .IfNotNegative()      written only when the number is 0 or more
//                 .Essential()          when this isn't set the whole structure isn't written; in an array the next one
//                                       takes its place
//
// Rows without a field:
//
//     Constant("Enable", true)          always written, never read: an integer, a truth value, a text, or nullptr
//     Needs("params.name")              reading fails without this member; NeedsObject, NeedsArray and NeedsTrue say
//                                       what it must be, and an empty key means the object itself
#pragma once

#include <cstddef>
#include <string_view>
#include <utility>

#include "runtime/json/json.h"
#include "runtime/json/json_field.h"

// Begins the table of a structure: JSON_TABLE(Name, Structure) = { rows };
#define JSON_TABLE(Name, Structure)      \
    struct Name : CJsonTableRows {       \
        using S = Structure;             \
        static const CJsonField kRows[]; \
    };                                   \
    constexpr CJsonField Name::kRows[]

// A field of the structure. FIELD names the member after it, so that FIELD(time.hour) is "hour" in the object "time".
#define FIELD_AS(key, field) MakeField<decltype(std::declval<S&>().field)>(key, offsetof(S, field))
#define FIELD(field) FIELD_AS(#field, field)

// An array of which only as many elements travel as another field counts; without any the member is left out. The row
// of the count stands before it.
#define LIST_AS(key, field, count) MakeList(FIELD_AS(key, field), FIELD(count))
#define LIST(field, count) LIST_AS(#field, field, count)

// The whole structure as one value: for tables of an int32_t, of a text that ends with its zero byte (char, written
// only), or of a structure whose rows stand in another table.
#define WHOLE(key) MakeWhole<S>(key)

// Sets an integer whenever the structure is read.
#define PRESET(field, value) MakePreset(FIELD(field), value)

// Special code, which runs in its turn between the rows: void or bool Read(CJsonView object, S& structure), false to
// refuse the message, and void Write(CJsonRef object, const S& structure). One of them may be nullptr.
#define CODE(read, write) MakeCode<S, read, write>()

// A finished table, for the functions below and for the messages.
template <class Table>
inline constexpr CJsonTable<typename Table::S> kTable{CJsonField::RowsOf<Table>()};

// Older devices want to be read forgivingly: a fraction is cut to an integer, and a number or a truth value does for a
// text.
enum class JsonReading { kStrict, kForgiving };

// Reading is false when the object lacks what the table needs, writing when an essential field isn't set.
bool ReadRows(CJsonView object, void* pStructure, CJsonRows rows, JsonReading eReading);
bool WriteRows(CJsonRef object, const void* pStructure, CJsonRows rows);

template <class T>
bool ReadFields(CJsonView object, T& structure, CJsonTable<T> table, JsonReading eReading = JsonReading::kStrict) {
    return ReadRows(object, &structure, table, eReading);
}
template <class T>
bool WriteFields(CJsonRef object, const T& structure, CJsonTable<T> table) {
    return WriteRows(object, &structure, table);
}

// What stands under a key as tables have it: members of members parted by dots.
CJsonView FindMember(CJsonView object, std::string_view strKey);
// The place under such a key, made with the objects that lead to it.
CJsonRef PlaceMember(CJsonRef object, std::string_view strKey);
