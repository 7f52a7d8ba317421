// The engine behind every TCP and UDP socket of the library: one completion port and the threads that serve it.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <functional>
#include <mutex>
#include <span>
#include <thread>
#include <unordered_map>
#include <vector>

#include "platform/completion_port.h"
#include "runtime/ref_ptr.h"

class TPPortContext;

// 0, or kTransportStarted, kTransportPortFailed, kTransportThreadFailed. A failed start leaves nothing behind.
int32_t IOCPStartup();
// Closes what is still open and ends the threads. Returns 1. Not to be called from inside a delivery.
int32_t IOCPCleanup();

int32_t NextConnectionId();  // above 0
// Walks through the range from low to high, again and again.
uint16_t NextLocalPort(uint16_t nLow, uint16_t nHigh);

// Knows the open connections without holding them: a connection that its owner lets go is simply gone.
class CSocketEngine {
  public:
    static CSocketEngine& GetInstance();

    int32_t Start();
    void Stop();

    // False while the engine isn't running.
    bool Add(int32_t nConnId, TPPortContext* pContext);
    void Remove(int32_t nConnId);

    // Only for connections that have been added and not yet removed.
    CCompletionPort& GetPort() { return m_port; }

    // For a listener that is being called: has this thread do something that may take long, once it has left the
    // connection. False on any other thread, when it has such a task already, and when half of the workers have.
    bool RunAfterDelivery(std::function<void()> task);
    static bool HasTaskAfterDelivery();
    // For a listener, too: when what it is being given was read from the connection. At the end of time on any other
    // thread.
    static std::chrono::steady_clock::time_point GetReadTime();
    static void SetReadTime(std::chrono::steady_clock::time_point time);
    // One for each worker, not for each connection: an idle connection needs none.
    static std::span<uint8_t> GetReceiveBuffer();

    struct Statistics {
        uint32_t nAdded;
        uint32_t nRemoved;
    };
    Statistics GetStatistics();

  private:
    AX_OS::CRefPtr<TPPortContext> Find(int32_t nConnId);
    void Work();
    void JoinWorkers();

    std::mutex m_startMutex;  // held while the engine starts or stops
    CCompletionPort m_port;
    std::vector<std::thread> m_workers;
    std::atomic<int32_t> m_nSpareWorkers{0};  // that may still take a task

    std::mutex m_mutex;  // guards what follows; no other lock is taken while it is held
    bool m_bRunning = false;
    std::unordered_map<int32_t, TPPortContext*> m_connections;
    uint32_t m_nAdded = 0;
};
