#include "framework/callback_gate.h"

#include <map>
#include <utility>

#include "runtime/callback_wait.h"

namespace {

// The gates that exist, by a number that several may have.
class CGateIndex {
  public:
    void Add(int32_t nKey, const std::shared_ptr<CCallbackGate>& pGate) {
        std::lock_guard lock(m_mutex);
        m_gates[nKey][pGate.get()] = pGate;
    }
    void Remove(int32_t nKey, const CCallbackGate* pGate) {
        std::lock_guard lock(m_mutex);
        const auto it = m_gates.find(nKey);
        if (it == m_gates.end()) return;
        it->second.erase(pGate);
        if (it->second.empty()) m_gates.erase(it);
    }
    CCallbackGate::List Find(int32_t nKey) {
        CCallbackGate::List found;
        std::lock_guard lock(m_mutex);
        const auto it = m_gates.find(nKey);
        if (it == m_gates.end()) return found;
        found.reserve(it->second.size());  // no gate may be let go under the lock
        for (const auto& [pAddress, pWeak] : it->second) {
            if (auto pGate = pWeak.lock()) found.push_back(std::move(pGate));
        }
        return found;
    }

  private:
    std::mutex m_mutex;
    std::map<int32_t, std::map<const CCallbackGate*, std::weak_ptr<CCallbackGate>>> m_gates;
};

CGateIndex& ByHandle() {
    static auto* const pIndex = new CGateIndex;
    return *pIndex;
}

CGateIndex& ByLogin() {
    static auto* const pIndex = new CGateIndex;
    return *pIndex;
}

}  // namespace

std::shared_ptr<CCallbackGate> CCallbackGate::Create(int32_t nHandle, int32_t nLoginID) {
    std::shared_ptr<CCallbackGate> pGate(new CCallbackGate(nHandle, nLoginID));
    ByHandle().Add(nHandle, pGate);
    ByLogin().Add(nLoginID, pGate);
    return pGate;
}

CCallbackGate::~CCallbackGate() {
    ByHandle().Remove(m_nHandle, this);
    ByLogin().Remove(m_nLoginID, this);
}

CCallbackGate::List CCallbackGate::OfHandle(int32_t nHandle) {
    return ByHandle().Find(nHandle);
}

CCallbackGate::List CCallbackGate::OfLogin(int32_t nLoginID) {
    return ByLogin().Find(nLoginID);
}

void CCallbackGate::Shut() {
    std::lock_guard lock(m_mutex);
    m_bShut = true;
}

void CCallbackGate::AwaitEmpty() {
    std::unique_lock lock(m_mutex);
    CCallbackWait::Until(m_emptied, lock, [this] { return m_nInside == 0; });
}

bool CCallbackGate::Enter() {
    std::lock_guard lock(m_mutex);
    if (m_bShut) return false;
    ++m_nInside;
    return true;
}

void CCallbackGate::Leave() {
    std::lock_guard lock(m_mutex);
    if (--m_nInside == 0) m_emptied.notify_all();
}
