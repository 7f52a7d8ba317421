// Questions to a device that fill one buffer of the application: the states and the information in the tables of
// dev_state.cpp and system_info.cpp, by their numbers.
//
//     uint32_t QueryLanguages(const CDeviceQuery& query, QVNET_LANGUAGE_LIST& list);    // list comes as zeros
//
//     Fills<QueryLanguages>(16),
//
// Such a function returns 0 or the reason of its failure, which leaves the application without the structure. One that
// needs more than a structure gets the query alone and puts its answer itself.
#pragma once

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/device_requests.h"

struct CDeviceQuery {
    int32_t nLoginID;
    uint32_t nWaitMs;  // for each answer
    AX_OS::CRefPtr<CSDKDeviceInfo> device;
    std::span<uint8_t> buffer;
    uint32_t* pnReturned;  // 0 so far

    // A piece of system information, as the device sends it to the application.
    uint32_t AskInfo(int32_t nType) const {
        const auto nSize = static_cast<int32_t>(std::min<size_t>(buffer.size(), INT32_MAX));
        return QueryDevSystemInfo(nLoginID, nType, {buffer.data(), nSize, pnReturned}, nWaitMs);
    }
    // One that is a text, which ends at its first zero byte.
    uint32_t AskText(int32_t nType, std::string& strText) const {
        const uint32_t nResult = QueryDevSystemInfo(nLoginID, nType, strText, nWaitMs);
        strText.resize(std::min(strText.find('\0'), strText.size()));
        return nResult;
    }

    // These need a buffer that is large enough.
    void Put(const void* pData, size_t nSize) const {
        std::memcpy(buffer.data(), pData, nSize);
        *pnReturned = static_cast<uint32_t>(nSize);
    }
    template <class T>
    void Put(const T& structure) const {
        Put(&structure, sizeof(structure));
    }
};

struct CDeviceQueryType {
    uint32_t nType;
    size_t nSize;  // the least that the buffer must have
    uint32_t (*pRun)(const CDeviceQuery& query);
    uint32_t nErrorShort = QVNET_ERROR_PARAMETER;  // for a smaller one

    uint32_t Run(const CDeviceQuery& query) const { return query.buffer.size() < nSize ? nErrorShort : pRun(query); }
};

template <int32_t nType>
uint32_t AskInfo(const CDeviceQuery& query) {
    return query.AskInfo(nType);
}

template <class T>
T StructureOf(uint32_t (*)(const CDeviceQuery&, T&));

template <auto Query>
consteval CDeviceQueryType Fills(uint32_t nType, uint32_t nErrorShort = QVNET_ERROR_PARAMETER) {
    using T = decltype(StructureOf(Query));
    constexpr auto kRun = [](const CDeviceQuery& query) {
        const auto structure = std::make_unique<T>();
        const uint32_t nResult = Query(query, *structure);
        if (nResult == kSuccess) query.Put(*structure);
        return nResult;
    };
    return {nType, sizeof(T), kRun, nErrorShort};
}
