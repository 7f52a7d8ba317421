#include "metadata/table.h"

#include <algorithm>
#include <utility>

#include "metadata/reader.h"
#include "runtime/byte_reader.h"

namespace DynaStruct {

namespace {

// Tables of no known type always start with the long header.
std::atomic<bool> s_bAlwaysLong = true;

}  // namespace

void MemberList::Register(MemberId id, WireType eType, const char* szName, size_t nOffset) {
    if (m_bComplete) return;
    while (m_entries.size() <= id.nValue)
        m_entries.emplace_back();
    MemberEntry& entry = m_entries[id.nValue];
    entry.eType = eType;
    entry.szName = szName;
    entry.nOffset = nOffset;
}

ValueHolder::ValueHolder(Table* pOwner, MemberId id, WireType eType, const char* szName) : m_nId(id.nValue) {
    const auto nOffset = reinterpret_cast<const std::byte*>(this) - reinterpret_cast<const std::byte*>(pOwner);
    pOwner->m_pMembers->Register(id, eType, szName, static_cast<size_t>(nOffset));
}

size_t Array::Copy(uint32_t* pDst, size_t nFirst, size_t nCount) const {
    if (nFirst >= GetCount()) return 0;
    nCount = std::min(nCount, GetCount() - nFirst);
    CByteReader elements(Get());
    elements.Seek(nFirst * 4);
    for (size_t i = 0; i < nCount; ++i)
        pDst[i] = elements.U32();
    return nCount;
}

Table& Table::operator=(const Table& other) {
    ValueHolder::operator=(other);
    m_pLink = other.m_pLink;
    m_body = other.m_body;
    return *this;
}

MemberList& Table::NoMembers() {
    static auto* const pMembers = [] {
        auto* pNew = new MemberList;
        pNew->SetComplete();
        return pNew;
    }();
    return *pMembers;
}

const ValueHolder& Table::GetHolder(const MemberEntry& entry) const {
    return *reinterpret_cast<const ValueHolder*>(reinterpret_cast<const std::byte*>(this) + entry.nOffset);
}

ValueHolder& Table::GetHolder(const MemberEntry& entry) {
    return const_cast<ValueHolder&>(std::as_const(*this).GetHolder(entry));
}

void Table::Clear() {
    for (size_t nId = 1; nId < m_pMembers->GetCount(); ++nId) {
        const MemberEntry* pEntry = m_pMembers->Find(nId);
        if (pEntry) Visit(GetHolder(*pEntry), pEntry->eType, [](auto& holder) { holder.Clear(); });
    }
    if (m_pLink) m_pLink->Clear();
    m_body = {};
    m_bPresent = false;
}

Cursor Table::DecodeNested() const {
    return Cursor(m_body);
}

TableArray::TableArray(Table* pOwner, MemberId id, const char* szName) : Table(pOwner, id, szName, NoMembers()) {
    m_pLongHeader = &pOwner->GetMembers().Find(id.nValue)->bLongHeader;
}

AnyTable::AnyTable(Table* pOwner, MemberId id, const char* szName) : Table(pOwner, id, szName, NoMembers()) {
    m_pLongHeader = &s_bAlwaysLong;
}

}  // namespace DynaStruct
