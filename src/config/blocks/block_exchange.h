// A block that is read as a whole, or read, changed and written back, and the failures by which its command tells of
// each step:
//
//     constexpr CBlockExchange kSniffer{.place = {15}, .length = {4624}, .nNotWritten = QVNET_ERROR_SET_TEXT_BLOCK};
//
//     return kSniffer.Get(call, config, kBlock<Sniffer>);
//     return kSniffer.Set(call, config, kBlock<Sniffer>);
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "config/abilities.h"
#include "config/config_call.h"

// Success stays what it is.
inline uint32_t FailureAs(uint32_t nResult, uint32_t nError) {
    return nResult == kSuccess ? kSuccess : nError;
}

struct CBlockExchange {
    static constexpr uint32_t kAsItIs = 0;  // the failure of the request itself

    CBlockPlace place;
    CBlockLength length;
    size_t nRoom = 0;  // an answer longer than this and than the block counts as none
    uint32_t nNoBlock = kAsItIs;
    uint32_t nWrongLength = QVNET_ERROR_WRONG_ANSWER;
    uint32_t nNotWritten = kAsItIs;

    uint32_t Query(const CConfigCall& call, std::vector<uint8_t>& block) const;
    uint32_t Setup(const CConfigCall& call, std::span<const uint8_t> block) const;

    // A record for each structure, from call.nFirst on. The first needs its record; those behind the last don't travel.
    template <class T>
    uint32_t Get(const CConfigCall& call, std::span<T> structures, CBlockTable<T> table) const {
        std::vector<uint8_t> block;
        if (const uint32_t nError = Query(call, block)) return nError;
        if (call.nFirst >= block.size() / table.nSize) return nWrongLength;
        ReadEach(block, structures, table, call.nFirst);
        return kSuccess;
    }
    template <class T>
    uint32_t Set(const CConfigCall& call, std::span<const T> structures, CBlockTable<T> table) const {
        std::vector<uint8_t> block;
        if (const uint32_t nError = Query(call, block)) return nError;
        if (call.nFirst >= block.size() / table.nSize) return nWrongLength;
        return WriteEach(block, structures, table, call.nFirst) ? Setup(call, block) : QVNET_ERROR_PARAMETER;
    }

    template <class T>
    uint32_t Get(const CConfigCall& call, T& structure, CBlockTable<T> table) const {
        return Get(call, std::span(&structure, 1), table);
    }
    template <class T>
    uint32_t Set(const CConfigCall& call, const T& structure, CBlockTable<T> table) const {
        return Set(call, std::span(&structure, 1), table);
    }
    // Changes zeros when the device's block isn't to be had.
    template <class T>
    uint32_t SetAnyway(const CConfigCall& call, const T& structure, CBlockTable<T> table) const {
        std::vector<uint8_t> block = call.QueryBlockOr(place, length, table.nSize);
        return WriteBlock(std::span(block), structure, table) ? Setup(call, block) : QVNET_ERROR_PARAMETER;
    }
    // Doesn't ask for it at all.
    template <class T>
    uint32_t SetFromZeros(const CConfigCall& call, const T& structure, CBlockTable<T> table) const {
        std::vector<uint8_t> block(table.nSize);
        return WriteBlock(std::span(block), structure, table) ? Setup(call, block) : QVNET_ERROR_PARAMETER;
    }

    // As many as there are both structures and records for. Writing is false when a value is refused.
    template <class T>
    static void ReadEach(std::span<const uint8_t> block, std::span<T> structures, CBlockTable<T> table,
                         size_t nFirst = 0) {
        for (size_t i = 0; i < structures.size(); ++i)
            ReadBlock(block, structures[i], table, nFirst + i);
    }
    template <class T>
    static bool WriteEach(std::span<uint8_t> block, std::span<const T> structures, CBlockTable<T> table,
                          size_t nFirst = 0) {
        for (size_t i = 0; i < structures.size() && nFirst + i < block.size() / table.nSize; ++i)
            if (!WriteBlock(block, structures[i], table, nFirst + i)) return false;
        return true;
    }
};

// --- Whether a device has a setting at all

// The functions of an ability; none when the device doesn't tell.
uint32_t QueryAbility(const CConfigCall& call, EAbility eAbility);
// Some settings are announced by a piece of system information of their own.
bool IsAnnounced(const CConfigCall& call, int32_t nInfoType);

// What a get ends with when the device hasn't the setting: the application is left with nothing, not even a size.
template <class T>
uint32_t NoSuchSetting(T& structure) {
    structure.dwSize = 0;
    return QVNET_ERROR_FAILED;
}
