#include "config/tables/member.h"

#include <cstring>

uint32_t LoadInteger(const CMember& member, const char* pElement) {
    uint32_t nValue = 0;
    std::memcpy(&nValue, pElement, member.nSize);
    const uint32_t nUnused = 32 - 8 * member.nSize;
    if (!member.bSigned) return nValue;
    return static_cast<uint32_t>(static_cast<int32_t>(nValue << nUnused) >> nUnused);
}

void StoreInteger(const CMember& member, char* pElement, uint32_t nValue) {
    std::memcpy(pElement, &nValue, member.nSize);
}
