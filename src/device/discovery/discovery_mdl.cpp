#include "device/discovery/discovery_mdl.h"

#include <utility>

using Clock = std::chrono::steady_clock;

void CDiscoveryMdl::Stop() {
    if (m_bStopped.exchange(true)) return;
    m_end->Set();
    std::lock_guard lock(m_exchangeMutex);
    m_end.reset();
}

std::unique_lock<std::mutex> CDiscoveryMdl::BeginExchange() {
    std::unique_lock lock(m_exchangeMutex);
    if (m_bStopped) lock.unlock();
    return lock;
}

bool CDiscoveryMdl::Broadcast(CSDKBroadcast& link, Ports ports, AX_OS::CRefPtr<CAutoBuffer> request,
                              std::chrono::milliseconds wait) {
    const auto exchange = BeginExchange();
    const bool bSent = exchange && link.BindOpen(nullptr, ports.nLocal, nullptr, ports.nRemote) >= 0 &&
                       link.Send(0, std::move(request)) >= 0;
    if (bSent) Await(Clock::now() + wait);
    link.Stop();
    return bSent;
}

bool CDiscoveryMdl::Await(Clock::time_point end, int nSocket) {
    pollfd items[] = {m_end->GetPollItem(), {.fd = nSocket, .events = POLLIN, .revents = 0}};
    // A signal may end a wait early.
    for (auto now = Clock::now(); now < end; now = Clock::now()) {
        if (WaitReadable(items, end - now)) return items[0].revents == 0;
    }
    return false;
}
