// A piece of a configuration file, as it travels to and from a device.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

// A transfer could carry several files, one after the other. They go into one local file, and only one is ever sent.
struct CConfigFileBlock {
    static constexpr size_t kMaxData = 1024;

    uint32_t nTotalSize = 0;
    std::string_view strFileName;
    uint32_t nNumber = 0;  // from 0
    std::span<const uint8_t> data;

    std::vector<uint8_t> Write() const;
    // The block points into the bytes. Nothing when these are fewer than it says.
    static std::optional<CConfigFileBlock> Read(std::span<const uint8_t> bytes);
};
