// What the NAT-traversal client needs of the system: plain datagram sockets that it waits for itself, clocks and
// chance.
#pragma once

#include <poll.h>

#include <chrono>
#include <cstdint>
#include <mutex>
#include <span>

#include "platform/file_descriptor.h"
#include "transport/connection.h"

using CWQClock = std::chrono::steady_clock;

// A time of the NAT protocol as it passes here; see CIntervals::nNatSecondMs.
std::chrono::microseconds NatTime(std::chrono::milliseconds time);

// The time of day, as the datagrams carry it.
struct CWQTime {
    uint32_t nSeconds = 0;
    uint32_t nMicroseconds = 0;

    static CWQTime Now();
    // From that time until now; below 0 when it lies ahead.
    int64_t GetElapsedUs() const;
};

// A number from nFirst up to, but not including, nEnd.
uint32_t RandomBetween(uint32_t nFirst, uint32_t nEnd);

// A socket of any local address, on a given port or on a random one of a range. None when no port could be had.
CFileDescriptor BindUdpPort(uint16_t nPort);
CFileDescriptor BindRandomUdpPort(uint32_t nFirst, uint32_t nEnd);
uint16_t GetLocalPort(const CFileDescriptor& socket);

// Waits a little, a few times, when the system has no room for the datagram.
bool SendDatagram(int nSocket, std::span<const uint8_t> data, const CNetAddress& target);
// The same for a socket that a lock guards. The lock is given up before any wait, and stays so.
bool SendDatagramAndUnlock(std::unique_lock<std::mutex>& lock, int nSocket, std::span<const uint8_t> data,
                           CNetAddress target);

// Ends another thread's wait for sockets.
class CWakeSignal {
  public:
    CWakeSignal();

    void Set();
    void Clear();
    pollfd GetPollItem() const { return {.fd = m_event.Get(), .events = POLLIN, .revents = 0}; }

  private:
    CFileDescriptor m_event;
};

// Returns when one of the sockets has something to read, or after the wait. False after the wait.
bool WaitReadable(std::span<pollfd> sockets, CWQClock::duration wait);
