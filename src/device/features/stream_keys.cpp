#include "device/features/stream_keys.h"

#include <algorithm>
#include <utility>

#include "runtime/intervals.h"

using std::chrono::milliseconds;

CStreamKeys::CStreamKeys(IDeviceConnection& connection, Sender sendStart, Sender sendStop)
    : m_connection(connection),
      m_sendStart(std::move(sendStart)),
      m_sendStop(std::move(sendStop)),
      m_work(connection.MakeWork([this](uint32_t, EEventKind) { return FreeKeys(); })) {}

void CStreamKeys::Start(uint32_t nKey, const Request& start) {
    std::lock_guard lock(m_mutex);
    const auto it = m_stopped.find(nKey);
    if (it == m_stopped.end()) return m_sendStart(start);
    it->second.starts.push_back(start);
}

void CStreamKeys::Stop(uint32_t nKey, const Request& stop) {
    std::unique_lock lock(m_mutex);
    m_sendStop(stop);
    const auto mainLink = m_connection.GetLink(CConnectionTypes::kMainLink);
    if (!mainLink || !mainLink->IsConnected()) return;  // its streams are gone
    CStopped& stopped = m_stopped[nKey];
    std::erase_if(stopped.starts, [&](const Request& start) {
        if (start->GetSrcCommMdl() != stop->GetSrcCommMdl()) return false;
        m_connection.AnswerItself(start, -2);  // it would go out behind its own stop
        return true;
    });
    const uint32_t nStop = stopped.nStop = ++m_nStops;
    stopped.bPassed = false;
    stopped.lastData = Clock::now();
    lock.unlock();
    CAnswerFence& fence = m_connection.GetPending().GetFence();
    const milliseconds late(Intervals().nLateAnswerMs);
    const auto pass = [=, this] { OnPassed(nKey, nStop, Clock::now() + late); };
    if (!fence.Await(pass)) OnPassed(nKey, nStop, Clock::now() + 2 * late);
}

void CStreamKeys::OnPassed(uint32_t nKey, uint32_t nStop, Clock::time_point latest) {
    {
        std::lock_guard lock(m_mutex);
        const auto it = m_stopped.find(nKey);
        if (it == m_stopped.end() || it->second.nStop != nStop) return;
        it->second.bPassed = true;
        it->second.latest = latest;
    }
    m_work->UpdateEvent(CDeviceWork::kFirstEvent, 0);
}

void CStreamKeys::OnStrayData(uint32_t nKey) {
    std::lock_guard lock(m_mutex);
    const auto it = m_stopped.find(nKey);
    if (it != m_stopped.end()) it->second.lastData = Clock::now();
}

// Returns when to look again.
int32_t CStreamKeys::FreeKeys() {
    constexpr milliseconds kSilence(50);
    int32_t nNextMs = -1;
    const auto now = Clock::now();
    std::lock_guard lock(m_mutex);
    std::erase_if(m_stopped, [&](const auto& entry) {
        const CStopped& stopped = entry.second;
        if (!stopped.bPassed) return false;
        const auto left = std::chrono::ceil<milliseconds>(std::min(stopped.lastData + kSilence, stopped.latest) - now);
        const auto nLeftMs = static_cast<int32_t>(left.count());
        if (nLeftMs > 0) {
            nNextMs = nNextMs < 0 ? nLeftMs : std::min(nNextMs, nLeftMs);
            return false;
        }
        for (const Request& start : stopped.starts) {
            if (start->HasSynchronize()) m_sendStart(start);
        }
        return true;
    });
    return nNextMs;
}

void CStreamKeys::Clear() {
    std::unique_lock lock(m_mutex);
    const auto dropped = std::exchange(m_stopped, {});
    lock.unlock();
    for (const auto& [nKey, stopped] : dropped) {
        for (const Request& start : stopped.starts)
            m_connection.AnswerItself(start, -2);
    }
}
