#include "runtime/host_lookup.h"

#include <resolv.h>

#include <atomic>
#include <mutex>

#include "runtime/address.h"

struct CHostLookup::Answer {
    std::mutex mutex;
    bool bOver = false;
    std::string strAddress;
};

namespace {

// The calling thread asks each server for two seconds at most: a clean-up waits for it.
void ShortenWait() {
    static std::mutex s_mutex;  // the system has a lock of its own, which the thread sanitizer doesn't see
    std::lock_guard lock(s_mutex);
    if (res_init() != 0) return;
    _res.retrans = 1;
    _res.retry = 2;
}

}  // namespace

CCallbackThreads& CHostLookup::Threads() {
    constexpr int32_t kMaxThreads = 32;
    static auto* const pThreads = new CCallbackThreads("qvnet-names", kMaxThreads);
    return *pThreads;
}

CHostLookup::CHostLookup(const std::string& strHost) : m_pAnswer(std::make_shared<Answer>()) {
    static std::atomic<int64_t> s_nQuestions{0};
    const bool bAsked = Threads().Post(++s_nQuestions, [strHost, pAnswer = m_pAnswer] {
        ShortenWait();
        std::string strAddress;
        ResolveHostName(strHost.c_str(), strAddress);
        std::lock_guard lock(pAnswer->mutex);
        pAnswer->strAddress = strAddress;
        pAnswer->bOver = true;
    });
    if (!bAsked) m_pAnswer->bOver = true;
}

bool CHostLookup::Poll(std::string& strAddress) const {
    std::lock_guard lock(m_pAnswer->mutex);
    strAddress = m_pAnswer->strAddress;
    return m_pAnswer->bOver;
}
