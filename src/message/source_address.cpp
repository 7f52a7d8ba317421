#include "message/source_address.h"

#include <iterator>

#include "runtime/text.h"

namespace {

// In the order of their codes.
constexpr std::string_view kKinds[] = {"V", "A", "W", "C", "NV", "NA", "NW", "NC", "AW", "RS485", "RS232", "RJ45"};

// Cuts the rightmost part off; false when no dot stands before it and the part is all there was.
bool TakeLastPart(std::string_view& strText, std::string_view& strPart) {
    const size_t nDot = strText.rfind('.');
    const bool bDot = nDot != std::string_view::npos;
    strPart = bDot ? strText.substr(nDot + 1) : strText;
    strText = bDot ? strText.substr(0, nDot) : std::string_view();
    return bDot;
}

}  // namespace

bool ParseF6SourceAddress(std::string_view strSource, int32_t& nUnit, int32_t& nChannel, int32_t& nKind) {
    const size_t nAt = strSource.rfind('@');
    if (nAt == std::string_view::npos) return false;
    std::string_view strLeft = strSource.substr(0, nAt);
    std::string_view strPart;
    if (!TakeLastPart(strLeft, strPart)) return true;
    if (!TakeLastPart(strLeft, strPart)) return false;
    for (size_t i = 0; i < std::size(kKinds); ++i) {
        if (strPart == kKinds[i]) nKind = static_cast<int32_t>(i);
    }
    const bool bMore = TakeLastPart(strLeft, strPart);
    nChannel = TextToInt(strPart);
    if (!bMore) return true;
    if (!TakeLastPart(strLeft, strPart)) return false;
    nUnit = TextToInt(strLeft);
    return true;
}
