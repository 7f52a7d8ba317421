// What a device does when an alarm happens: the handler in the blocks of alarms and events, and the public structures.
//
//     uint8_t* pWords = block.data() + 4;              // behind the word that switches the alarm on
//     ParseEventHandler({pWords, kWideHandler}, {.nOutputs = nOutputs}, entry.stuHandler);
//     entry.dwSupportActions = kEventActions;
//
// A handler is a run of 32-bit words. Devices with many channels have a wide form of it, others a narrow one.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "qvnet/event_handler.h"

inline constexpr size_t kWideHandler = 92 * 4;
inline constexpr size_t kNarrowHandler = 60 * 4;

// The actions that alarms and events support: dwSupportActions in their structures.
inline constexpr uint32_t kEventActions = 0x1FFF;

// How much of a handler travels. Entries beyond an array, or beyond the device's form, don't in any case.
struct CHandlerScope {
    uint32_t nChannels = 32;  // of byChannelA, byChannelB and byChannelC
    uint32_t nOutputs = 32;   // of byAlarmOut and byAlarmOutEx
    uint32_t nLinks = 32;
    bool bFurtherParams = true;  // byParamC, byParamD, byParamE, dwParamF and byParamG
    bool bParamH = false;        // which only the smaller structure has
};

// The bytes are those of the wide or the narrow form; with any other number of them nothing is done. Writing keeps all
// that doesn't travel, the bits of a mask beyond the scope too, and each word that reads as the structure's value.
void ParseEventHandler(std::span<const uint8_t> words, const CHandlerScope& scope, QVNET_EVENT_HANDLER& handler);
void ParseEventHandler(std::span<const uint8_t> words, const CHandlerScope& scope, QVNET_EVENT_HANDLER_WIDE& handler);
void BuildEventHandler(std::span<uint8_t> words, const CHandlerScope& scope, const QVNET_EVENT_HANDLER& handler);
void BuildEventHandler(std::span<uint8_t> words, const CHandlerScope& scope, const QVNET_EVENT_HANDLER_WIDE& handler);
