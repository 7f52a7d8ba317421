// Long texts that a test makes of short ones.
#pragma once

#include <cstddef>
#include <string>

inline std::string Repeat(size_t nTimes, const std::string& strPiece) {
    std::string strAll;
    for (size_t i = 0; i < nTimes; ++i)
        strAll += strPiece;
    return strAll;
}

// A JSON array of equal elements.
inline std::string ListOf(size_t nCount, const std::string& strElement) {
    return nCount == 0 ? "[]" : "[" + strElement + Repeat(nCount - 1, "," + strElement) + "]";
}
