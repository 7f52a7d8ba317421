// What happens to an answer of the simulated device on its way.
#pragma once

#include <chrono>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>

#include "simulator/device_frame.h"

// All of it can be combined: {.delay = 200ms, .bSingleBytes = true}.
struct CDisturbance {
    int nCopies = 1;                     // 0: silence; 2: the answer comes twice
    std::chrono::milliseconds delay{0};  // late
    bool bHold = false;                  // late until CSimulatedDevice::ReleaseAnswers
    std::optional<int> refusal{};        // the device refuses with this code; for a login, with this reason
    bool bSingleBytes = false;           // each byte is sent on its own
    bool bJoined = false;                // in one piece with a frame before it and one after it
    int32_t nLengthError = 0;            // added to the length that the frame states
    std::optional<size_t> bodySize{};    // cut, or filled to the last byte: JSON with blanks, all else with letters
    bool bWrongTypes = false;            // in a JSON answer: texts for numbers and flags, numbers for texts
    bool bWrongLists = false;            // in a JSON answer: numbers for lists and objects
    size_t nTextSize = 0;                // in a JSON answer: each text gets this long
    std::optional<size_t> dropAfter{};   // the connection ends after so many bytes of the answer
};

// The frames with their content spoilt as told. What ties an answer to its request stays as it is.
CFrames SpoilContent(CFrames frames, const CDisturbance& disturbance);
// The bytes to send.
std::string SpoilBytes(const CFrames& frames, const CDisturbance& disturbance);
