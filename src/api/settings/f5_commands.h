// F5 commands that have no structure: a few integers and texts that stand beside the request object.
//
//     GetF5Values(lLoginID, "RECORDING_TIME", {{"RecordDaysLimit", pnDays}, {"ChannelCount", pnChannels}});
//     SetF5Values(lLoginID, "RECORDING_TIME", {.integers = {{"RecordDaysLimit", nDays}, {"ChannelCount", nChannels}}});
//
// Like GetF5 and SetF5, each is the whole of an exported function: 1, or 0 and a last error.
#pragma once

#include <cstdint>
#include <initializer_list>
#include <utility>

#include "qvnet/errors.h"

enum EF5MinusOne { kMinusOneIsValue, kMinusOneFails };

// Integers by their keys. One that the answer lacks is 0. A failed call changes none of them.
using CF5Outputs = std::initializer_list<std::pair<const char*, int32_t*>>;
int32_t GetF5Values(int32_t lLoginID, const char* szName, CF5Outputs outputs,
                    EF5MinusOne eMinusOne = kMinusOneIsValue) noexcept;

struct CF5Command {
    int32_t nChannel = -1;  // -1: none is sent
    uint32_t nWaitMs = 2000;
    uint32_t nNoLogin = QVNET_ERROR_INVALID_HANDLE;  // the last error for a login of 0 or less
    std::initializer_list<std::pair<const char*, int32_t>> integers{};
    std::initializer_list<std::pair<const char*, const char*>> texts{};  // the caller's: a null one is refused
};
int32_t SetF5Values(int32_t lLoginID, const char* szName, const CF5Command& command) noexcept;
