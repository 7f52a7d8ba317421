// The rows of the table in config_commands.cpp: what the buffer of a command holds, what its channel argument counts,
// and which functions convert it.
//
//     Command(28, 288).By<GetDnsCfg, SetDnsCfg>(),                          // one structure
//     Command(31, 396).ForEach(kChannels).By<GetStoreCfg, SetStoreCfg>(),   // one for each channel
//
// A row doesn't compile when the functions are for a structure of another size. What applications pass has at least the
// size that is needed, unless a rule says otherwise.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>
#include <type_traits>
#include <vector>

#include "config/config_call.h"
#include "config/tables/row_builder.h"

// What there is a structure for. The channel argument is the number of one of them, or -1 for all.
enum EConfigCount : uint8_t {
    kNothing,  // the command has one structure; the channel isn't used
    kChannels,
    kAlarmInputs,
    kEntries,  // as many as the row says, on every device
};

struct CConfigCommand : CRowBuilder<CConfigCommand> {
    using GetFunction = uint32_t (*)(const CConfigCall& call, void* pBuffer, size_t nBytes, bool bPartly);
    using SetFunction = uint32_t (*)(const CConfigCall& call, const void* pBuffer, size_t nBytes);
    static constexpr uint32_t kAny = 0xFFFF;

    template <auto Get, auto Set>
    consteval CConfigCommand By() const;
    // A further structure of the command, for the calls that have exactly its size: see Sizes and Layouts.
    template <auto Get, auto Set>
    consteval CConfigCommand Or() const;

    consteval CConfigCommand ForEach(EConfigCount eWhat, uint32_t nMany = kAny) const {
        return With(&CConfigCommand::eCount, eWhat).With(&CConfigCommand::nEntries, nMany);
    }
    // With -1 for no more than these; a single one may lie behind them.
    consteval CConfigCommand MostAtOnce(uint32_t nGet, uint32_t nSet) const {
        return With(&CConfigCommand::nMostGet, nGet).With(&CConfigCommand::nMostSet, nSet);
    }
    // A single one only below these; with -1 all travel.
    consteval CConfigCommand SingleBelow(uint32_t nGet, uint32_t nSet) const {
        return With(&CConfigCommand::nSingleGet, nGet).With(&CConfigCommand::nSingleSet, nSet);
    }
    consteval CConfigCommand Most(uint32_t nGet, uint32_t nSet) const {
        return MostAtOnce(nGet, nSet).SingleBelow(nGet, nSet);
    }
    // For all channels, whatever the channel argument.
    consteval CConfigCommand Always() const { return With(&CConfigCommand::bAlways, true); }
    // A get with -1 fills as many structures as the buffer holds.
    consteval CConfigCommand AsManyAsFit() const { return With(&CConfigCommand::bAsManyAsFit, true); }

    // Applications pass exactly one of these sizes: the structure or the beginning of it.
    consteval CConfigCommand Sizes(std::array<uint32_t, 3> list) const {
        CMember::Require(list[0] <= nSize && list[1] <= nSize && list[2] <= nSize, "the structure is smaller");
        return With(&CConfigCommand::sizes, list);
    }
    // A set of any other size is for the first of them, if it has room for that.
    consteval CConfigCommand OrMoreToSet() const { return With(&CConfigCommand::bMoreToSet, true); }
    // The channel argument is the number of a layout, which has a size of its own.
    struct CLayout {
        int32_t nChannel = -1;
        uint32_t nSize = 0;
    };
    consteval CConfigCommand Layouts(CLayout first, CLayout second, CLayout third) const {
        return With(&CConfigCommand::layouts, {first, second, third});
    }

    consteval CConfigCommand SetSize(uint32_t nBytes) const { return With(&CConfigCommand::nSetSize, nBytes); }
    consteval CConfigCommand SetSizeExactly() const { return With(&CConfigCommand::bSetExactly, true); }
    consteval CConfigCommand SetOnly() const { return With(&CConfigCommand::bSetOnly, true); }
    // What a get has filled before it failed is given to the application.
    consteval CConfigCommand Partly() const { return With(&CConfigCommand::bPartly, true); }
    // What a get answers to a buffer that is too short, and what both answer to the number of an entry that isn't
    // there.
    consteval CConfigCommand Errors(uint32_t nShortBuffer, uint32_t nWrongEntry) const {
        return With(&CConfigCommand::nErrorShort, nShortBuffer).With(&CConfigCommand::nErrorEntry, nWrongEntry);
    }

    uint32_t nCommand = 0;
    uint32_t nSize = 0;     // of a structure
    uint32_t nSetSize = 0;  // the same for a set
    std::array<uint32_t, 3> sizes{};
    std::array<CLayout, 3> layouts{};
    EConfigCount eCount = kNothing;
    uint32_t nEntries = kAny;
    uint32_t nMostGet = kAny;
    uint32_t nMostSet = kAny;
    uint32_t nSingleGet = kAny;
    uint32_t nSingleSet = kAny;
    bool bAlways = false;
    bool bAsManyAsFit = false;
    bool bMoreToSet = false;
    bool bSetExactly = false;
    bool bSetOnly = false;
    bool bPartly = false;
    uint32_t nErrorShort = QVNET_ERROR_PARAMETER;
    uint32_t nErrorEntry = QVNET_ERROR_PARAMETER;

    struct CConverter {
        size_t nSize = 0;
        GetFunction pGet = nullptr;  // none with .SetOnly()
        SetFunction pSet = nullptr;
    };
    CConverter converter;
    std::array<CConverter, 2> others{};

    constexpr const CConverter& GetConverter(size_t nBytes) const {
        for (const CConverter& other : others)
            if (other.pSet && other.nSize == nBytes) return other;
        return converter;
    }
};

constexpr CConfigCommand Command(uint32_t nCommand, uint32_t nSize) {
    CConfigCommand row;
    row.nCommand = nCommand;
    row.nSize = row.nSetSize = nSize;
    return row;
}

// Null for a number that is no command.
const CConfigCommand* FindConfigCommand(uint32_t nCommand);
// Whether it is one that fails whatever comes with it.
bool IsRefusedCommand(uint32_t nCommand);

// --- From the application's bytes to the structures of the converters and back

template <class T>
struct CConverterArgument {  // T& and const T&
    using Structure = std::remove_cvref_t<T>;
    static constexpr bool kMany = false;
};
template <class T>
struct CConverterArgument<std::span<T>> {
    using Structure = std::remove_cv_t<T>;
    static constexpr bool kMany = true;
};
template <class Argument>
CConverterArgument<Argument> ArgumentOf(uint32_t (*)(const CConfigCall&, Argument));

template <class T>
void SetSizeField(T& structure) {
    if constexpr (requires { structure.dwSize; }) structure.dwSize = sizeof(T);
    if constexpr (requires { structure.wSize; }) structure.wSize = sizeof(T);
}

template <auto Get>
uint32_t GetStructures(const CConfigCall& call, void* pBuffer, size_t nBytes, bool bPartly) {
    using Argument = decltype(ArgumentOf(Get));
    using T = typename Argument::Structure;
    std::vector<T> structures(Argument::kMany ? nBytes / sizeof(T) : 1);
    for (T& structure : structures)
        SetSizeField(structure);
    uint32_t nResult = kSuccess;
    if constexpr (Argument::kMany) {
        nResult = Get(call, structures);
    } else {
        nResult = Get(call, structures[0]);
    }
    if ((nResult == kSuccess || bPartly) && nBytes > 0) std::memcpy(pBuffer, structures.data(), nBytes);
    return nResult;
}

template <auto Set>
uint32_t SetStructures(const CConfigCall& call, const void* pBuffer, size_t nBytes) {
    using Argument = decltype(ArgumentOf(Set));
    using T = typename Argument::Structure;
    std::vector<T> structures(Argument::kMany ? nBytes / sizeof(T) : 1);
    if (nBytes > 0) std::memcpy(structures.data(), pBuffer, nBytes);
    if constexpr (Argument::kMany) {
        return Set(call, structures);
    } else {
        return Set(call, structures[0]);
    }
}

template <auto Get, auto Set>
consteval CConfigCommand CConfigCommand::By() const {
    CConfigCommand row = *this;
    CMember::Require(std::is_null_pointer_v<decltype(Get)> == bSetOnly, "no function to get is for .SetOnly()");
    if constexpr (!std::is_null_pointer_v<decltype(Get)>) {
        CMember::Require(sizeof(typename decltype(ArgumentOf(Get))::Structure) == nSize, "the structure to get");
        CMember::Require(decltype(ArgumentOf(Get))::kMany == (eCount != kNothing), "a span is for .ForEach()");
        row.converter.pGet = GetStructures<Get>;
    }
    CMember::Require(sizeof(typename decltype(ArgumentOf(Set))::Structure) == nSetSize, "the structure to set");
    CMember::Require(decltype(ArgumentOf(Set))::kMany == (eCount != kNothing), "a span is for .ForEach()");
    row.converter.pSet = SetStructures<Set>;
    row.converter.nSize = nSize;
    return row;
}

template <auto Get, auto Set>
consteval CConfigCommand CConfigCommand::Or() const {
    constexpr uint32_t kSize = sizeof(typename decltype(ArgumentOf(Set))::Structure);
    const bool bListed = std::ranges::count(sizes, kSize) + std::ranges::count(layouts, kSize, &CLayout::nSize) > 0;
    CMember::Require(bListed, "no call has the size of this structure");
    CMember::Require(others.back().nSize == 0, "too many structures");
    CConfigCommand row = *this;
    CConverter& other = *std::ranges::find(row.others, size_t{0}, &CConverter::nSize);
    other = Command(nCommand, kSize).By<Get, Set>().converter;
    return row;
}
