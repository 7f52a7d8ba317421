#include "runtime/polling_timer.h"

#include <algorithm>

bool CSDKTimer::Start(const char* szName, uint32_t nIntervalMs, std::function<void()> callback) {
    if (!callback) return false;
    const std::chrono::milliseconds interval(std::max(nIntervalMs, 10u));
    const bool bStarted = m_worker.Start(szName, [interval, call = std::move(callback), bFirst = true]() mutable {
        if (!bFirst) call();
        bFirst = false;
        return interval;
    });
    if (bStarted) m_bRunning = true;
    return bStarted;
}

void CSDKTimer::Stop() {
    m_bRunning = false;
    m_worker.Stop();
}
