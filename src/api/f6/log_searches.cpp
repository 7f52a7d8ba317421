#include "api/f6/log_searches.h"

int32_t CLogSearches::Add(const CSearch& search) {
    std::lock_guard lock(m_mutex);
    auto lToken = static_cast<int32_t>(search.nDeviceToken);
    while (lToken == 0 || !m_searches.try_emplace(lToken, search).second) {
        lToken = m_lNextOwn;
        m_lNextOwn = lToken > 1 ? lToken - 1 : INT32_MAX;
    }
    return lToken;
}

CLogSearches::CSearch CLogSearches::Find(int32_t lToken) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_searches.find(lToken);
    return it == m_searches.end() ? CSearch() : it->second;
}

void CLogSearches::Remove(int32_t lToken) {
    std::lock_guard lock(m_mutex);
    m_searches.erase(lToken);
}

void CLogSearches::ForgetLogin(int32_t lLoginID) {
    std::lock_guard lock(m_mutex);
    std::erase_if(m_searches, [&](const auto& entry) { return entry.second.lLoginID == lLoginID; });
}

void CLogSearches::Reset() {
    std::lock_guard lock(m_mutex);
    m_searches.clear();
}
