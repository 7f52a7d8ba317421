// Hands out numbers of a range in turn, upwards or downwards, and skips those in use.
#pragma once

#include <cstdint>
#include <mutex>
#include <unordered_set>

class CIdPool {
  public:
    // From nFirst to nLast, both included, then from nFirst again.
    CIdPool(int32_t nFirst, int32_t nLast) : m_nFirst(nFirst), m_nLast(nLast), m_nNext(nFirst) {}

    // 0 when every number is in use; the range must not hold 0.
    int32_t Alloc();
    // Takes a given number; false when it is in use or outside the range.
    bool Reserve(int32_t nId);
    bool Free(int32_t nId);  // false when it was not in use
    bool IsUsed(int32_t nId) const;
    void Reset();  // everything is free, and the next one is the first

  private:
    bool IsInRange(int32_t nId) const;
    int32_t After(int32_t nId) const;

    const int32_t m_nFirst;
    const int32_t m_nLast;
    mutable std::mutex m_mutex;
    std::unordered_set<int32_t> m_used;
    int32_t m_nNext;
};
