// Records of video analytics in memory: tables of typed members. Reader and Writer turn them from and into bytes.
//
// The declaration of a table type is its description. Each member states its id and its name:
//
//     struct Gate : DynaStruct::TableT<Gate> {
//         DynaStruct::Int32 enter{this, 1, "enter"};
//         DynaStruct::String ruleName{this, 4, "ruleName"};
//     };
//
// Tables own nothing: texts, bytes and nested tables lie in the bytes that a table was decoded from, or in the
// caller's memory, and are valid as long as those. Assigning one table to another of its type copies the values.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <span>
#include <string_view>
#include <type_traits>

namespace DynaStruct {

class Cursor;
class Table;

enum class WireType : uint8_t { None, Int32, Table, String, Bytes, Float, Double, Int64 };

// 1 to 255; any other id does not compile.
struct MemberId {
    consteval MemberId(int nId) : nValue(static_cast<uint8_t>(nId)) {
        if (nId < 1 || nId > 255) throw "a member id lies between 1 and 255";
    }
    uint8_t nValue;
};

struct MemberEntry {
    WireType eType = WireType::None;  // None: no member has this id
    const char* szName = "";
    size_t nOffset = 0;                             // of the holder, from the start of its table
    mutable std::atomic<bool> bLongHeader = false;  // as below, for an array of tables
};

// The members of a table type by id. Made once for each type, when it is first used, and only read from then on.
class MemberList {
  public:
    // Null when no member has this id.
    const MemberEntry* Find(size_t nId) const {
        return nId < m_entries.size() && m_entries[nId].eType != WireType::None ? &m_entries[nId] : nullptr;
    }
    // The highest id plus 1.
    size_t GetCount() const { return m_entries.size(); }

    // Ignored once the list is complete.
    void Register(MemberId id, WireType eType, const char* szName, size_t nOffset);
    void SetComplete() { m_bComplete = true; }

    // A table of this type has once outgrown the short header: from then on every writer starts with the long one,
    // instead of moving the body when it is complete.
    std::atomic<bool> bLongHeader = false;

  private:
    std::deque<MemberEntry> m_entries;
    bool m_bComplete = false;
};

// What all members have: an id, which stays, and whether a value is there.
class ValueHolder {
  public:
    uint8_t GetId() const { return m_nId; }
    bool IsPresent() const { return m_bPresent; }

  protected:
    ValueHolder() = default;
    ValueHolder(Table* pOwner, MemberId id, WireType eType, const char* szName);
    ValueHolder(const ValueHolder&) = default;
    ValueHolder& operator=(const ValueHolder& other) {
        m_bPresent = other.m_bPresent;
        return *this;
    }
    ~ValueHolder() = default;

    bool m_bPresent = false;

  private:
    uint8_t m_nId = 0;
};

template <class T, WireType eWireType>
class Value : public ValueHolder {
  public:
    Value() = default;
    Value(Table* pOwner, MemberId id, const char* szName) : ValueHolder(pOwner, id, eWireType, szName) {}

    // 0 or empty when no value is there.
    const T& Get() const { return m_value; }
    void Set(const T& value) {
        m_value = value;
        m_bPresent = true;
    }
    void Clear() {
        m_value = T{};
        m_bPresent = false;
    }

  private:
    T m_value{};
};

using Int32 = Value<int32_t, WireType::Int32>;
using Int64 = Value<int64_t, WireType::Int64>;
using Float = Value<float, WireType::Float>;
using Double = Value<double, WireType::Double>;
using String = Value<std::string_view, WireType::String>;
using Bytes = Value<std::span<const uint8_t>, WireType::Bytes>;

// Bytes that are read as 4-byte elements, such as points.
class Array : public Bytes {
  public:
    using Bytes::Bytes;
    size_t GetCount() const { return Get().size() / 4; }
    // Copies the elements from nFirst on, no more than there are, and returns how many.
    size_t Copy(uint32_t* pDst, size_t nFirst, size_t nCount) const;
};

// The base of all tables. One without members of its own stands for the bytes of its body.
class Table : public ValueHolder {
  public:
    const MemberList& GetMembers() const { return *m_pMembers; }
    const ValueHolder& GetHolder(const MemberEntry& entry) const;
    ValueHolder& GetHolder(const MemberEntry& entry);

    // Makes the table as empty as a new one. A link stays, and what it leads to is cleared too.
    void Clear();

    // The fields that the table was decoded from.
    std::span<const uint8_t> GetBody() const { return m_body; }
    void SetBody(std::span<const uint8_t> body) {
        m_body = body;
        m_bPresent = true;
    }
    // Walks those fields one by one, as the elements of an array.
    Cursor DecodeNested() const;

    // The table that this one stands for, or null.
    Table* GetLink() const { return m_pLink; }
    // See MemberList::bLongHeader. Always set for tables of unknown type.
    std::atomic<bool>& LongHeader() const { return *m_pLongHeader; }

  protected:
    explicit Table(MemberList& members) : m_pMembers(&members), m_pLongHeader(&members.bLongHeader) {}
    Table(Table* pOwner, MemberId id, const char* szName, MemberList& members)
        : ValueHolder(pOwner, id, WireType::Table, szName), m_pMembers(&members), m_pLongHeader(&members.bLongHeader) {}
    // Only whole tables are copied, never this part of them.
    Table(const Table&) = default;
    Table& operator=(const Table& other);
    ~Table() = default;

    static MemberList& NoMembers();

    MemberList* m_pMembers;
    std::atomic<bool>* m_pLongHeader;
    Table* m_pLink = nullptr;

  private:
    friend class ValueHolder;

    std::span<const uint8_t> m_body;
};

// The base of a table type T, which declares members and nothing else. As a member of another table:
// `Gate gate{{this, 2, "gate"}};`
template <class T>
class TableT : public Table {
  public:
    TableT() : Table(GetTypeMembers()) {}
    TableT(Table* pOwner, MemberId id, const char* szName) : Table(pOwner, id, szName, GetTypeMembers()) {}

    static MemberList& GetTypeMembers() {
        static MemberList* const pMembers = [] {
            auto* pNew = new MemberList;
            // The members of this one object enter themselves into the new list.
            [[maybe_unused]] const T table{{*pNew}};
            pNew->SetComplete();
            return pNew;
        }();
        return *pMembers;
    }

  private:
    TableT(MemberList& members) : Table(members) {}
};

// An array of tables, read with a cursor.
class TableArray : public Table {
  public:
    TableArray(Table* pOwner, MemberId id, const char* szName);
};

// A table whose type another member tells: decoded with Reader::DecodeBlock once that is known. It can also be linked
// to a table of that type beforehand, which is then read and written in its place.
class AnyTable : public Table {
  public:
    AnyTable(Table* pOwner, MemberId id, const char* szName);
    void SetLink(Table* pLink) { m_pLink = pLink; }
};

template <class T, class Holder>
auto& As(Holder& holder) {
    return static_cast<std::conditional_t<std::is_const_v<Holder>, const T, T>&>(holder);
}

// Calls f with a member as the holder that it is: Int32, String, Table and so on.
template <class Holder, class F>
auto Visit(Holder& holder, WireType eType, F&& f) {
    switch (eType) {
        case WireType::Int32:
            return f(As<Int32>(holder));
        case WireType::Int64:
            return f(As<Int64>(holder));
        case WireType::Float:
            return f(As<Float>(holder));
        case WireType::Double:
            return f(As<Double>(holder));
        case WireType::String:
            return f(As<String>(holder));
        case WireType::Bytes:
            return f(As<Bytes>(holder));
        default:
            return f(As<Table>(holder));
    }
}

}  // namespace DynaStruct
