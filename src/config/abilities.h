// What a device can do: its function list, as one word for each ability with a bit for each function.
//
//     CAbilities abilities;
//     if (QueryAbilities(nLoginID, abilities, nWaitMs) == kSuccess && abilities[kAbilityDhcp] != 0) ...
#pragma once

#include <array>
#include <cstdint>
#include <string_view>

enum EAbility : uint8_t {
    kAbilityFtp = 0,
    kAbilityAutoRegister = 5,
    kAbilityDhcp = 6,
    kAbilityCommSniffer = 8,
    kAbilityNetSniffer = 9,
    kAbilityAudioDetect = 12,
    kAbilityStorePosition = 13,
    kAbilityDefaultInterface = 16,
    kAbilityLog = 19,
    kAbilityNetDevices = 21,
    kAbilityManyInterfaces = 27,
};

using CAbilities = std::array<uint32_t, 512>;

// Fills the abilities when it returns 0.
uint32_t QueryAbilities(int32_t nLoginID, CAbilities& abilities, uint32_t nWaitMs);
// False for a text that is no list.
bool ParseAbilities(std::string_view strList, CAbilities& abilities);
