#include "transport/delivery_gate.h"

#include <map>

#include "runtime/threads.h"

namespace {

// Which gate a thread waits for.
struct Waits {
    std::mutex mutex;
    std::map<uint32_t, const CDeliveryGate*> gates;
};

Waits& GetWaits() {
    static auto* const pWaits = new Waits;
    return *pWaits;
}

}  // namespace

void CDeliveryGate::Enter() {
    m_nThread = AX_OS::GetCurrentThreadNo();
}

void CDeliveryGate::Leave() {
    // Under the lock: a waiter may destroy the gate as soon as it has seen it empty.
    std::lock_guard lock(m_mutex);
    m_nThread = 0;
    m_left.notify_all();
}

void CDeliveryGate::AwaitOthers() {
    const uint32_t nSelf = AX_OS::GetCurrentThreadNo();
    {
        std::lock_guard lock(GetWaits().mutex);
        if (WaitsFor(nSelf)) return;
        GetWaits().gates[nSelf] = this;
    }
    {
        std::unique_lock lock(m_mutex);
        m_left.wait(lock, [this] { return !IsBusy(); });
    }
    std::lock_guard lock(GetWaits().mutex);
    GetWaits().gates.erase(nSelf);
}

// Whether the thread inside is that thread, or waits for it, by however many steps.
bool CDeliveryGate::WaitsFor(uint32_t nThread) const {
    const auto& gates = GetWaits().gates;
    for (const CDeliveryGate* pGate = this;;) {
        const uint32_t nInside = pGate->m_nThread;
        if (nInside == nThread) return true;
        const auto it = gates.find(nInside);
        if (it == gates.end()) return false;
        pGate = it->second;
    }
}
