// Keeps the reports of a file transfer from reaching the application after it has stopped the transfer.
#pragma once

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <mutex>

// A handle may serve one job after the other. So the gate is not shut for good: each job takes a ticket, and a stop
// makes that one void, and the earlier ones. The next job may have taken its own by then.
class CReportGate {
  public:
    using Ticket = uint64_t;
    using Clock = std::chrono::steady_clock;

    static constexpr Ticket kAllTickets = UINT64_MAX;

    Ticket TakeTicket() { return ++m_nLastTaken; }
    bool IsValid(Ticket nTicket) const { return nTicket > m_nLastVoid; }

    // Calls the application, unless the ticket is void.
    template <class Callback>
    void Pass(Ticket nTicket, const Callback& callback) {
        if (!Enter(nTicket)) return;
        const Visit visit{*this};
        callback();
    }

    // Voids the tickets up to this one, and tells until when a stop waits for those who are inside.
    Clock::time_point Shut(Ticket nLast);
    // Doesn't wait on a thread of the library, which may be inside itself.
    void AwaitEmpty(Clock::time_point end);

  private:
    struct Visit {
        CReportGate& gate;
        ~Visit() { gate.Leave(); }
    };
    bool Enter(Ticket nTicket);
    void Leave();

    std::mutex m_mutex;
    std::condition_variable m_left;
    std::atomic<Ticket> m_nLastTaken{0};
    std::atomic<Ticket> m_nLastVoid{0};  // changes under the lock
    int32_t m_nInside = 0;
};
