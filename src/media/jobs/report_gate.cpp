#include "media/jobs/report_gate.h"

#include "runtime/intervals.h"
#include "runtime/threads.h"

CReportGate::Clock::time_point CReportGate::Shut(Ticket nLast) {
    std::lock_guard lock(m_mutex);
    if (IsValid(nLast)) m_nLastVoid = nLast;
    return Clock::now() + std::chrono::milliseconds(Intervals().nCallbackEndWaitMs.load());
}

void CReportGate::AwaitEmpty(Clock::time_point end) {
    if (AX_OS::IsLibraryThread()) return;
    std::unique_lock lock(m_mutex);
    m_left.wait_until(lock, end, [this] { return m_nInside == 0; });
}

bool CReportGate::Enter(Ticket nTicket) {
    std::lock_guard lock(m_mutex);
    if (!IsValid(nTicket)) return false;
    ++m_nInside;
    return true;
}

void CReportGate::Leave() {
    std::lock_guard lock(m_mutex);
    if (--m_nInside == 0) m_left.notify_all();
}
