// The frame of the search protocol, "kosearch". Each fills a datagram of its own.
//
//   0  command          2  length of the extra part          3  0x68
//   4  length of the data part, 32 bits                      1 and 8 to 31  as the command wants
//
// The data part follows the header, and the extra part the data part.
#pragma once

#include <string_view>

#include "protocol/frame.h"

class CSearchBase : public CFrame {
  public:
    CSearchBase() = default;  // an empty frame
    // A frame to send. The protocol has one version only. A text longer than the capacity is left out.
    CSearchBase(EFrameKind eKind, uint8_t nCommand, std::string_view strText, int32_t nSubId, uint8_t nVersion,
                size_t nCapacity);

    // As CDvripBase::Parse.
    size_t Parse(std::span<const uint8_t> data);

    // False, and nothing changed, for what doesn't fit. The data part is complete once there is an extra part.
    bool WriteBytes(size_t nOffset, std::span<const uint8_t> source, EFramePart ePart);

    std::span<const uint8_t> GetData() const { return GetBody().first(GetBody().size() - m_nExtraLength); }
    std::span<const uint8_t> GetExtra() const { return GetBody().last(m_nExtraLength); }

  private:
    uint8_t m_nExtraLength = 0;
};
