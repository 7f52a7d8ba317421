// Frames as a test writes them down: "8:0102 16:FF" are the header bytes that aren't zero, by their offsets.
#pragma once

#include <cstdint>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

using Bytes = std::vector<uint8_t>;

inline Bytes FromHex(std::string_view strHex) {
    Bytes bytes;
    for (size_t i = 0; i + 1 < strHex.size(); i += 2)
        bytes.push_back(static_cast<uint8_t>(std::stoi(std::string(strHex.substr(i, 2)), nullptr, 16)));
    return bytes;
}

inline Bytes ToBytes(std::string_view strText) {
    return Bytes(strText.begin(), strText.end());
}

inline Bytes MakeFrame(uint8_t nCommand, const std::string& strHeader = "", const Bytes& body = {}) {
    Bytes frame(32);
    frame[0] = nCommand;
    frame[3] = 0x68;
    for (int i = 0; i < 4; ++i)
        frame[4 + static_cast<size_t>(i)] = static_cast<uint8_t>(body.size() >> 8 * i);
    std::istringstream fields(strHeader);
    for (std::string strField; fields >> strField;) {
        const size_t nColon = strField.find(':');
        size_t nOffset = std::stoul(strField);
        for (const uint8_t nByte : FromHex(std::string_view(strField).substr(nColon + 1)))
            frame.at(nOffset++) = nByte;
    }
    frame.insert(frame.end(), body.begin(), body.end());
    return frame;
}
