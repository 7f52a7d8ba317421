// Timed events of a module: alarms that wait for their pictures, the steps of a file transfer, playing positions.
//
//   Start();              in the owner, once it is in an AX_OS::CRefPtr or is being constructed for one
//   AddEvent(5, 1000);    OnEvent(5, kDueEvent) runs a second from now, and what it returns is the next period
//   UpdateEvent(5, 0);    OnEvent(5, kRequestedEvent) runs now
//
// The events of one driver run one at a time. All drivers share one timer and a few threads, which become more only
// while events block.
#pragma once

#include <cstdint>

enum EEventKind : int32_t {
    kRequestedEvent = 0,
    kDueEvent = 1,
};

// What an event returns to run again only when it is requested.
inline constexpr int32_t kWhenRequested = -1;

class CEventDriver {
  public:
    CEventDriver();
    virtual ~CEventDriver();
    CEventDriver(const CEventDriver&) = delete;
    CEventDriver& operator=(const CEventDriver&) = delete;

    // Forgets all events. 0, or -1 while the library isn't running. From here to Stop the pool holds the owner, if it
    // is reference-counted; an owner that is not stays for as long as the process.
    int32_t Start();
    // No event begins any more. Waits for a running one, three seconds at most, unless it is called on a thread of the
    // library, from the event itself for one.
    void Stop();
    bool IsStopped() const;

    // The event runs after each period; with 0 only when it is requested. Returns the id, or 0, changing nothing, for
    // one that exists and for a stopped driver. One that is just running may be on its last run: then it goes on with
    // the new period.
    uint32_t AddEvent(uint32_t nId, uint32_t nPeriodMs);
    // Gives an event a new period, counted from now, and runs it at once. 0, or -1 for an unknown event.
    int32_t UpdateEvent(uint32_t nId, uint32_t nPeriodMs);

  protected:
    // Returns the next period in milliseconds, counted from now. 0 removes the event, unless it has been added or
    // requested again meanwhile; kWhenRequested keeps it without one.
    virtual int32_t OnEvent(uint32_t nId, EEventKind eKind) = 0;

  private:
    friend class CKoDriverPool;
    const int64_t m_nKey;  // no other driver has it
};

// For the core manager.
bool StartDriverPool();
void StopDriverPool();
