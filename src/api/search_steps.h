// Searches that the application drives in three exported functions: one opens it, one reads on, one ends it.
//
// The handle in between keeps a structure of the search's own, which has at least the member lLoginID. Its type is the
// kind of the search, so the handle of another kind is unknown. All of these set the last error.
#pragma once

#include <any>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "api/api_server.h"
#include "api/pager.h"
#include "framework/sdk_data_center.h"

// The number of records for an application, which may not want to know. It begins as 0.
class CRecordCount {
  public:
    explicit CRecordCount(int32_t* pnCount) : m_pnCount(pnCount ? pnCount : &m_nUnwanted) { Set(0); }
    CRecordCount(const CRecordCount&) = delete;
    CRecordCount& operator=(const CRecordCount&) = delete;

    void Set(size_t nCount) const { *m_pnCount = static_cast<int32_t>(nCount); }
    int32_t* GetPointer() const { return m_pnCount; }

  private:
    int32_t m_nUnwanted = 0;
    int32_t* const m_pnCount;
};

// Gives a handle to a search that has been opened without an error. Else 0.
template <class Search>
int32_t KeepSearch(uint32_t nOpenError, const Search& search) {
    if (!ToResult(nOpenError, kClearLastError)) return 0;
    const int32_t lHandle = CSDKDataCenter::GetInstance().AllocDataHandle(search.lLoginID, search);
    return lHandle > 0 ? lHandle : ToResult(QVNET_ERROR_INVALID_HANDLE);
}

template <class Search>
std::optional<Search> FindSearch(int32_t lHandle) {
    const std::any kept = CSDKDataCenter::GetInstance().GetDataHandle(lHandle);
    if (const auto* const pSearch = std::any_cast<Search>(&kept)) return *pSearch;
    ToResult(QVNET_ERROR_INVALID_HANDLE);
    return std::nullopt;
}

// The same, and frees the handle.
template <class Search>
std::optional<Search> TakeSearch(int32_t lHandle) {
    auto search = FindSearch<Search>(lHandle);
    if (search) CSDKDataCenter::GetInstance().FreeHandle(kQuerySession, lHandle);
    return search;
}

// Fills the array. Records that came before a page failed are not to be lost: with any the result is 1, and only the
// last error tells of the failure.
template <class Record>
int32_t ReadOn(CPager<Record> pager, std::span<Record> records, const CRecordCount& count) {
    size_t nCount = 0;
    const int32_t nResult = ToResult(pager.Fill(records, nCount), kClearLastError);
    count.Set(nCount);
    return nCount > 0 ? 1 : nResult;
}

// An array of the application, whose capacity isn't negative.
template <class Record>
std::span<Record> ArrayOf(Record* pRecords, int32_t nCapacity) {
    return {pRecords, static_cast<size_t>(nCapacity)};
}

// The same, filled with zeros.
template <class Record>
std::span<Record> ClearedArrayOf(Record* pRecords, int32_t nCapacity) {
    const std::span records = ArrayOf(pRecords, nCapacity);
    std::ranges::fill(std::as_writable_bytes(records), std::byte{0});
    return records;
}
