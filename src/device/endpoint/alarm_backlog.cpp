#include "device/endpoint/alarm_backlog.h"

#include <algorithm>
#include <cstdint>
#include <utility>

#include "device/endpoint/api_comm_mdl.h"
#include "runtime/log_writer.h"
#include "runtime/settings.h"

namespace {

constexpr int64_t kLimit = 64 << 20;
constexpr size_t kOverhead = 512;  // of anything that waits: its nodes in lists and queues

}  // namespace

CAlarmBacklog::CAlarmBacklog(CApiCommMdl& endpoint)
    : CEndpointListener(endpoint),
      m_nLimit(static_cast<size_t>(std::max<int64_t>(GetSettingNumber("alarms.limit", kLimit), 0))),
      m_pTaken(std::make_shared<std::atomic<size_t>>(0)),
      m_timer(AX_OS::MakeRef<CDeviceWork>(&endpoint, [this](uint32_t, EEventKind) { return OnTime(); })) {}

// --- Room

CAlarmBacklog::Share CAlarmBacklog::Take(size_t nBytes, bool bStrayPicture) {
    nBytes += kOverhead;
    while (!TryToTake(nBytes)) {
        const bool bCanFit = nBytes <= m_nLimit;
        if (bCanFit && DropOldest(IAlarmStore::kStrayPicture)) continue;
        if (bCanFit && !bStrayPicture && DropOldest(IAlarmStore::kRemembered)) continue;
        WriteLog("An event of %zu bytes is refused: \"alarms.limit\" is reached, lLoginID = %d.", nBytes,
                 m_endpoint.GetLoginID());
        return nullptr;
    }
    return {m_pTaken.get(), [pTaken = m_pTaken, nBytes](void*) { *pTaken -= nBytes; }};
}

bool CAlarmBacklog::TryToTake(size_t nBytes) {
    size_t nTaken = *m_pTaken;
    while (nBytes <= m_nLimit - nTaken) {
        if (m_pTaken->compare_exchange_weak(nTaken, nTaken + nBytes)) return true;
    }
    return false;
}

bool CAlarmBacklog::DropOldest(IAlarmStore::ESpare eSpare) {
    return std::ranges::any_of(m_stores, [eSpare](IAlarmStore* pStore) { return pStore->DropOldest(eSpare); });
}

bool CAlarmBacklog::Tell(size_t nBytes, std::function<void()> event) {
    Share share = Take(nBytes);
    return share && TellTaken([share = std::move(share), event = std::move(event)] { event(); });
}

bool CAlarmBacklog::TellTaken(std::function<void()> event) {
    return m_endpoint.Tell(std::move(event), CCallbackThreads::kOwn);
}

// --- Time

void CAlarmBacklog::WakeAt(Clock::time_point time) {
    std::lock_guard lock(m_mutex);
    if (m_eTimer == kUnused && m_timer->Begin(1)) m_eTimer = kRunning;
    if (m_eTimer != kRunning || time >= m_wake) return;
    m_wake = time;
    m_timer->UpdateEvent(CDeviceWork::kFirstEvent, 0);  // which finds out how long to wait
}

int32_t CAlarmBacklog::OnTime() {
    std::unique_lock lock(m_mutex);
    m_wake = IAlarmStore::kNever;
    lock.unlock();
    auto next = IAlarmStore::kNever;
    for (IAlarmStore* const pStore : m_stores)
        next = std::min(next, pStore->OnTime(Clock::now()));

    lock.lock();
    m_wake = std::min(m_wake, next);
    if (m_wake == IAlarmStore::kNever) return kWhenRequested;
    const auto wait = std::chrono::ceil<std::chrono::milliseconds>(m_wake - Clock::now());
    return static_cast<int32_t>(std::clamp<int64_t>(wait.count(), 1, INT32_MAX));
}

void CAlarmBacklog::Stop() {
    std::unique_lock lock(m_mutex);
    if (std::exchange(m_eTimer, kStopped) != kRunning) return;
    lock.unlock();
    const auto nThis = static_cast<uint32_t>(m_endpoint.GetLoginID());  // an address has no place in a log
    WriteLog("before inactive, this = %x", nThis);
    m_timer->End();
    WriteLog("after inactive, this = %x", nThis);
}
