// The same memory seen as a text or as bytes. Nothing is copied, and a zero byte is a character like any other.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

inline std::span<const uint8_t> TextAsBytes(std::string_view strText) {
    return {reinterpret_cast<const uint8_t*>(strText.data()), strText.size()};
}

inline std::string_view BytesAsText(std::span<const uint8_t> bytes) {
    return {reinterpret_cast<const char*>(bytes.data()), bytes.size()};
}
