// What exported functions that are one call of an F6 method have in common.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <type_traits>

#include "api/f6/common_f6_api_server.h"

// The whole of an exported function that only F6 devices have. The work returns the function's result.
template <class Work>
int32_t WithF6(int32_t lLoginID, Work work) noexcept {
    return ApiCall([&]() -> int32_t {
        const uint32_t nError = CCommonF6ApiServer::CheckF6(lLoginID);
        return nError == kSuccess ? work() : ToResult(nError);
    });
}

// Reads the answer into a structure of the application, which may have given none.
template <class Message>
int32_t ReadF6(int32_t lLoginID, Message&& message, std::string_view strMethod,
               typename std::remove_reference_t<Message>::Output* pOutput, uint32_t nWaitMs, int32_t nChannel = -1) {
    if (!pOutput) return ToResult(QVNET_ERROR_PARAMETER);
    return CCommonF6ApiServer::CallF6Method(lLoginID, message, strMethod, *pOutput, nChannel, nWaitMs);
}

// Reads as many records as the application's array holds, and tells their number.
template <class Record>
int32_t ReadF6Records(int32_t lLoginID, CF6JsonParser& message, std::string_view strMethod, Record* pRecords,
                      int32_t nCapacity, int32_t* pnCount, uint32_t nWaitMs) {
    if (pnCount) *pnCount = 0;
    if (!pnCount || !pRecords || nCapacity < 0) return ToResult(QVNET_ERROR_PARAMETER);
    const std::span output(reinterpret_cast<uint8_t*>(pRecords), static_cast<size_t>(nCapacity) * sizeof(Record));
    size_t nLength = 0;
    if (!CCommonF6ApiServer::CallF6Method(lLoginID, message, strMethod, output, nLength, -1, nWaitMs)) return 0;
    *pnCount = static_cast<int32_t>(nLength / sizeof(Record));
    return 1;
}

inline bool HasText(const char* szText) {
    return szText && *szText != '\0';
}
