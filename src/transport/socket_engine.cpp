#include "transport/socket_engine.h"

#include <memory>
#include <system_error>
#include <utility>

#include "runtime/diagnostics.h"
#include "runtime/threads.h"
#include "transport/port_context.h"

namespace {

// A thread_local object with a destructor won't do: noting that takes the dynamic loader's lock, and the workers would
// stand still while a plugin that is being loaded logs in, or one that is being unloaded cleans up.
struct CWorkerData {
    std::function<void()> task;
    std::unique_ptr<uint8_t[]> pBuffer;
};
thread_local CWorkerData* t_pWorker = nullptr;
thread_local bool t_bServing = false;
constexpr auto kNever = std::chrono::steady_clock::time_point::max();
thread_local std::chrono::steady_clock::time_point t_readTime = kNever;

}  // namespace

int32_t IOCPStartup() {
    return CSocketEngine::GetInstance().Start();
}

int32_t IOCPCleanup() {
    CSocketEngine::GetInstance().Stop();
    return 1;
}

int32_t NextConnectionId() {
    static std::atomic<uint32_t> s_nLast{0};
    for (;;) {
        if (const auto nId = static_cast<int32_t>(++s_nLast & 0x7FFFFFFF)) return nId;
    }
}

uint16_t NextLocalPort(uint16_t nLow, uint16_t nHigh) {
    static std::mutex s_mutex;
    static uint16_t s_nNext = 10000;
    std::lock_guard lock(s_mutex);
    if (s_nNext < nLow || s_nNext > nHigh) s_nNext = nLow;
    return s_nNext++;
}

CSocketEngine& CSocketEngine::GetInstance() {
    static auto* const pEngine = new CSocketEngine;  // never destroyed: connections may still close at exit
    return *pEngine;
}

int32_t CSocketEngine::Start() {
    std::lock_guard startLock(m_startMutex);
    if (!m_workers.empty()) return kTransportStarted;
    if (!m_port.Open()) return kTransportPortFailed;

    const uint32_t nWorkers = 2 * std::thread::hardware_concurrency() + 2;
    DebugLine("[MTS.w] Startup >>> Number of threads: %u\n", nWorkers);
    m_nSpareWorkers = static_cast<int32_t>(nWorkers / 2);
    try {
        while (m_workers.size() < nWorkers) {
            m_workers.push_back(AX_OS::StartThread("qvnet-iocp", [this] { Work(); }));
        }
    } catch (const std::system_error&) {
        JoinWorkers();
        return kTransportThreadFailed;
    }
    std::lock_guard lock(m_mutex);
    m_bRunning = true;
    return kTransportDone;
}

void CSocketEngine::Stop() {
    std::lock_guard startLock(m_startMutex);
    if (m_workers.empty()) return;

    std::vector<AX_OS::CRefPtr<TPPortContext>> left;
    {
        std::lock_guard lock(m_mutex);
        m_bRunning = false;  // nothing is added from here on
        for (const auto& [nConnId, pContext] : m_connections) {
            left.push_back(AX_OS::CRefPtr<TPPortContext>::IfHeld(pContext));
        }
    }
    for (const auto& context : left) {
        if (context) context->Close();
    }
    left.clear();
    JoinWorkers();
}

void CSocketEngine::JoinWorkers() {
    m_port.Stop();
    for (auto& worker : m_workers)
        worker.join();
    m_workers.clear();
    m_port.Close();
}

void CSocketEngine::Work() {
    CWorkerData worker;
    t_pWorker = &worker;
    while (const auto report = m_port.Wait()) {
        t_bServing = true;
        if (const auto context = Find(report->nKey)) context->Serve(report->nKey, report->nEvents);
        t_bServing = false;
        t_readTime = kNever;
        if (const auto task = std::exchange(worker.task, nullptr)) {
            task();
            ++m_nSpareWorkers;
        }
    }
}

bool CSocketEngine::RunAfterDelivery(std::function<void()> task) {
    if (!t_bServing || t_pWorker->task) return false;
    if (--m_nSpareWorkers < 0) {
        ++m_nSpareWorkers;
        return false;
    }
    t_pWorker->task = std::move(task);
    return true;
}

bool CSocketEngine::HasTaskAfterDelivery() {
    return t_pWorker && t_pWorker->task;
}

std::span<uint8_t> CSocketEngine::GetReceiveBuffer() {
    constexpr size_t kReceiveSize = 128 * 1024;
    auto& pBuffer = t_pWorker->pBuffer;
    if (!pBuffer) pBuffer = std::make_unique_for_overwrite<uint8_t[]>(kReceiveSize + 1);
    return {pBuffer.get(), kReceiveSize};
}

std::chrono::steady_clock::time_point CSocketEngine::GetReadTime() {
    return t_readTime;
}

void CSocketEngine::SetReadTime(std::chrono::steady_clock::time_point time) {
    t_readTime = time;
}

bool CSocketEngine::Add(int32_t nConnId, TPPortContext* pContext) {
    std::lock_guard lock(m_mutex);
    if (!m_bRunning) return false;
    m_connections[nConnId] = pContext;
    ++m_nAdded;
    return true;
}

void CSocketEngine::Remove(int32_t nConnId) {
    std::lock_guard lock(m_mutex);
    m_connections.erase(nConnId);
}

AX_OS::CRefPtr<TPPortContext> CSocketEngine::Find(int32_t nConnId) {
    std::lock_guard lock(m_mutex);
    const auto it = m_connections.find(nConnId);
    return it == m_connections.end() ? nullptr : AX_OS::CRefPtr<TPPortContext>::IfHeld(it->second);
}

CSocketEngine::Statistics CSocketEngine::GetStatistics() {
    std::lock_guard lock(m_mutex);
    return {m_nAdded, m_nAdded - static_cast<uint32_t>(m_connections.size())};
}
