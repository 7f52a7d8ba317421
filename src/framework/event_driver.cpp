#include "framework/event_driver.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <exception>
#include <map>
#include <mutex>
#include <set>
#include <tuple>
#include <utility>

#include "runtime/callback_threads.h"
#include "runtime/diagnostics.h"
#include "runtime/ref_ptr.h"
#include "runtime/worker.h"

using std::chrono::milliseconds;

// Keeps the events of all drivers. One lock guards them, and none is held while an event runs.
class CKoDriverPool {
  public:
    static CKoDriverPool& GetInstance() {
        static auto* const pInstance = new CKoDriverPool;
        return *pInstance;
    }

    bool Start();
    void Stop();

    bool Attach(CEventDriver& driver);
    void Detach(CEventDriver& driver);
    bool IsAttached(const CEventDriver& driver) const;
    bool AddEvent(CEventDriver& driver, uint32_t nId, uint32_t nPeriodMs);
    bool UpdateEvent(CEventDriver& driver, uint32_t nId, uint32_t nPeriodMs);

  private:
    using Clock = std::chrono::steady_clock;
    using Due = std::tuple<Clock::time_point, int64_t, uint32_t>;  // when, driver, event

    struct Event {
        Clock::time_point due = Clock::time_point::max();  // never
        bool bRequested = false;                           // a requested run waits for its turn
        bool bRunning = false;
        bool bWanted = false;  // added or updated since the last run began
    };
    struct Driver {
        CEventDriver* pDriver = nullptr;
        AX_OS::CRefPtr<> owner;
        uint32_t nRound = 0;  // tells this attachment from others of the same driver
        std::map<uint32_t, Event> events;
    };

    void Schedule(int64_t nKey, uint32_t nId, Event& event, int64_t nPeriodMs);
    void ForgetEvents(int64_t nKey, Driver& driver);
    bool Queue(int64_t nKey, const Driver& driver, uint32_t nId, EEventKind eKind);
    void RunEvent(int64_t nKey, uint32_t nRound, uint32_t nId, EEventKind eKind);
    Event* FindEvent(int64_t nKey, uint32_t nId);
    milliseconds QueueDueEvents();

    CCallbackThreads m_threads{"qvnet-driver"};
    CWorker m_timer;
    mutable std::mutex m_mutex;  // guards all that follows
    bool m_bRunning = false;
    std::map<int64_t, Driver> m_drivers;
    std::set<Due> m_due;
    uint32_t m_nRounds = 0;
};

bool CKoDriverPool::Start() {
    std::lock_guard lock(m_mutex);
    m_bRunning = m_threads.Start() && m_timer.Start("qvnet-timer", [this] { return QueueDueEvents(); });
    return m_bRunning;
}

void CKoDriverPool::Stop() {
    std::unique_lock lock(m_mutex);
    m_bRunning = false;
    const auto drivers = std::exchange(m_drivers, {});
    m_due.clear();
    lock.unlock();
    m_timer.Stop();
    m_threads.Stop();
}

bool CKoDriverPool::Attach(CEventDriver& driver) {
    std::lock_guard lock(m_mutex);
    if (!m_bRunning) return false;
    const auto [it, bNew] = m_drivers.try_emplace(driver.m_nKey);
    if (bNew) {
        it->second.pDriver = &driver;
        it->second.owner = AX_OS::CRefPtr<>(dynamic_cast<AX_OS::IReferable*>(&driver));
        it->second.nRound = m_nRounds++;
    }
    ForgetEvents(driver.m_nKey, it->second);
    return true;
}

void CKoDriverPool::Detach(CEventDriver& driver) {
    std::unique_lock lock(m_mutex);
    auto node = m_drivers.extract(driver.m_nKey);
    if (node.empty()) {
        lock.unlock();
        return m_threads.AwaitRunning(driver.m_nKey);  // the event may have stopped its own driver
    }
    ForgetEvents(driver.m_nKey, node.mapped());
    lock.unlock();
    m_threads.Cancel(driver.m_nKey);
}

bool CKoDriverPool::IsAttached(const CEventDriver& driver) const {
    std::lock_guard lock(m_mutex);
    return m_drivers.count(driver.m_nKey) > 0;
}

bool CKoDriverPool::AddEvent(CEventDriver& driver, uint32_t nId, uint32_t nPeriodMs) {
    std::lock_guard lock(m_mutex);
    const auto it = m_drivers.find(driver.m_nKey);
    if (it == m_drivers.end()) return false;
    const auto [entry, bNew] = it->second.events.try_emplace(nId);
    Event& event = entry->second;
    if (!bNew && !event.bRunning) return false;
    event.bWanted = true;
    Schedule(driver.m_nKey, nId, event, nPeriodMs);
    return true;
}

bool CKoDriverPool::UpdateEvent(CEventDriver& driver, uint32_t nId, uint32_t nPeriodMs) {
    std::lock_guard lock(m_mutex);
    Event* const pEvent = FindEvent(driver.m_nKey, nId);
    if (!pEvent) return false;
    pEvent->bWanted = true;
    Schedule(driver.m_nKey, nId, *pEvent, nPeriodMs);
    if (!pEvent->bRequested) {
        pEvent->bRequested = Queue(driver.m_nKey, m_drivers.at(driver.m_nKey), nId, kRequestedEvent);
    }
    return true;
}

// --- With the lock held

CKoDriverPool::Event* CKoDriverPool::FindEvent(int64_t nKey, uint32_t nId) {
    const auto driver = m_drivers.find(nKey);
    if (driver == m_drivers.end()) return nullptr;
    const auto event = driver->second.events.find(nId);
    return event == driver->second.events.end() ? nullptr : &event->second;
}

void CKoDriverPool::Schedule(int64_t nKey, uint32_t nId, Event& event, int64_t nPeriodMs) {
    m_due.erase({event.due, nKey, nId});
    event.due = Clock::time_point::max();
    if (nPeriodMs <= 0) return;
    event.due = Clock::now() + milliseconds(nPeriodMs);
    const auto it = m_due.insert({event.due, nKey, nId}).first;
    if (it == m_due.begin()) m_timer.Wake();
}

void CKoDriverPool::ForgetEvents(int64_t nKey, Driver& driver) {
    for (const auto& [nId, event] : driver.events)
        m_due.erase({event.due, nKey, nId});
    driver.events.clear();
}

bool CKoDriverPool::Queue(int64_t nKey, const Driver& driver, uint32_t nId, EEventKind eKind) {
    // The owner stays until the event is over, even when it is stopped meanwhile.
    return m_threads.Post(nKey, [this, nKey, nRound = driver.nRound, nId, eKind, owner = driver.owner] {
        RunEvent(nKey, nRound, nId, eKind);
    });
}

// --- On the threads of the pool

void CKoDriverPool::RunEvent(int64_t nKey, uint32_t nRound, uint32_t nId, EEventKind eKind) {
    std::unique_lock lock(m_mutex);
    const auto isCurrent = [&] { return m_drivers.count(nKey) > 0 && m_drivers.at(nKey).nRound == nRound; };
    Event* pEvent = isCurrent() ? FindEvent(nKey, nId) : nullptr;
    if (!pEvent) return;
    if (eKind == kRequestedEvent) pEvent->bRequested = false;
    pEvent->bRunning = true;
    pEvent->bWanted = false;
    CEventDriver* const pDriver = m_drivers.at(nKey).pDriver;

    lock.unlock();
    int32_t nPeriodMs = 0;  // an event that throws is over, and may be added again
    try {
        nPeriodMs = pDriver->OnEvent(nId, eKind);
    } catch (const std::exception& error) {
        DebugLine("[qvnetsdk] event %u threw: %s\n", nId, error.what());
    } catch (...) {  // an application's callback may throw anything
        DebugLine("[qvnetsdk] event %u threw\n", nId);
    }
    lock.lock();

    if (!isCurrent()) return;
    auto& events = m_drivers.at(nKey).events;
    Event& event = events[nId];  // anew if the owner has forgotten its events meanwhile
    event.bRunning = false;
    if (nPeriodMs == 0 && event.bWanted) return;
    Schedule(nKey, nId, event, nPeriodMs);
    if (nPeriodMs == 0) events.erase(nId);
}

// On the timer's thread. An event that has fallen due gets its next time when it has run.
milliseconds CKoDriverPool::QueueDueEvents() {
    std::lock_guard lock(m_mutex);
    const auto now = Clock::now();
    while (!m_due.empty() && std::get<0>(*m_due.begin()) <= now) {
        const auto [due, nKey, nId] = *m_due.begin();
        m_due.erase(m_due.begin());
        FindEvent(nKey, nId)->due = Clock::time_point::max();
        Queue(nKey, m_drivers.at(nKey), nId, kDueEvent);
    }
    if (m_due.empty()) return CWorker::kUntilWoken;
    return std::chrono::ceil<milliseconds>(std::get<0>(*m_due.begin()) - now);
}

// --- The interface of the owners

namespace {

int64_t NextKey() {
    static std::atomic<int64_t> nNext{1};
    return nNext++;
}

}  // namespace

CEventDriver::CEventDriver() : m_nKey(NextKey()) {}

CEventDriver::~CEventDriver() {
    Stop();
}

int32_t CEventDriver::Start() {
    return CKoDriverPool::GetInstance().Attach(*this) ? 0 : -1;
}

void CEventDriver::Stop() {
    CKoDriverPool::GetInstance().Detach(*this);
}

bool CEventDriver::IsStopped() const {
    return !CKoDriverPool::GetInstance().IsAttached(*this);
}

uint32_t CEventDriver::AddEvent(uint32_t nId, uint32_t nPeriodMs) {
    return CKoDriverPool::GetInstance().AddEvent(*this, nId, nPeriodMs) ? nId : 0;
}

int32_t CEventDriver::UpdateEvent(uint32_t nId, uint32_t nPeriodMs) {
    return CKoDriverPool::GetInstance().UpdateEvent(*this, nId, nPeriodMs) ? 0 : -1;
}

bool StartDriverPool() {
    return CKoDriverPool::GetInstance().Start();
}

void StopDriverPool() {
    CKoDriverPool::GetInstance().Stop();
}
