/*
 * Hands out numbers by moving a cursor round the range and keeping those in use in a set, all
 * under one mutex.
 */
#include "runtime/id_pool.h"

#include <algorithm>
#include <cstdlib>

int32_t CIdPool::After(int32_t nId) const {
    // The wrap is tested before the step, so a range ending at the largest int32_t doesn't
    // overflow.
    if (nId == m_nLast) return m_nFirst;
    return m_nFirst <= m_nLast ? nId + 1 : nId - 1;
}

bool CIdPool::IsInRange(int32_t nId) const {
    return nId >= std::min(m_nFirst, m_nLast) && nId <= std::max(m_nFirst, m_nLast);
}

int32_t CIdPool::Alloc() {
    std::lock_guard lock(m_mutex);
    // In 64 bits, as the span may exceed an int32_t; from 5 down to 1 it is |1 - 5| + 1 = 5.
    const int64_t nRange = std::abs(int64_t{m_nLast} - m_nFirst) + 1;
    // On a full range the loop below would not end.
    if (static_cast<int64_t>(m_used.size()) >= nRange) return 0;
    while (!m_used.insert(m_nNext).second)
        m_nNext = After(m_nNext);
    const int32_t nId = m_nNext;
    m_nNext = After(m_nNext);
    return nId;
}

bool CIdPool::Reserve(int32_t nId) {
    std::lock_guard lock(m_mutex);
    return IsInRange(nId) && m_used.insert(nId).second;
}

bool CIdPool::Free(int32_t nId) {
    std::lock_guard lock(m_mutex);
    return m_used.erase(nId) > 0;
}

bool CIdPool::IsUsed(int32_t nId) const {
    std::lock_guard lock(m_mutex);
    return m_used.count(nId) > 0;
}

void CIdPool::Reset() {
    std::lock_guard lock(m_mutex);
    m_used.clear();
    m_nNext = m_nFirst;
}
