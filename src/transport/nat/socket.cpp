#include "transport/nat/socket.h"

#include <fcntl.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <cerrno>
#include <random>

#include "runtime/intervals.h"
#include "transport/socket_calls.h"

namespace {

constexpr int kPortTries = 100;
constexpr int kSendTries = 200;
constexpr int kSendPauseMs = 10;

bool IsOutOfRoom() {
    return errno == ENOBUFS || errno == EAGAIN;
}

}  // namespace

std::chrono::microseconds NatTime(std::chrono::milliseconds time) {
    return std::chrono::microseconds(time.count() * Intervals().nNatSecondMs);
}

CWQTime CWQTime::Now() {
    using namespace std::chrono;
    const int64_t nNow = duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
    return {static_cast<uint32_t>(nNow / 1000000), static_cast<uint32_t>(nNow % 1000000)};
}

int64_t CWQTime::GetElapsedUs() const {
    const CWQTime now = Now();
    return (int64_t{now.nSeconds} - nSeconds) * 1000000 + int64_t{now.nMicroseconds} - nMicroseconds;
}

uint32_t RandomBetween(uint32_t nFirst, uint32_t nEnd) {
    std::random_device source;  // not thread_local: its destructor would take the dynamic loader's lock
    return std::uniform_int_distribution<uint32_t>(nFirst, nEnd - 1)(source);
}

CFileDescriptor BindUdpPort(uint16_t nPort) {
    CFileDescriptor socket = MakeUdpSocket();
    if (!socket || !BindSocket(socket.Get(), {0, nPort})) return {};
    return socket;
}

CFileDescriptor BindRandomUdpPort(uint32_t nFirst, uint32_t nEnd) {
    for (int i = 0; i < kPortTries; ++i) {
        const uint32_t nPort = RandomBetween(nFirst, nEnd);
        if (nPort > UINT16_MAX) continue;
        if (auto socket = BindUdpPort(static_cast<uint16_t>(nPort))) return socket;
    }
    return {};
}

uint16_t GetLocalPort(const CFileDescriptor& socket) {
    return socket ? GetSocketAddress(socket.Get()).nPort : 0;
}

bool SendDatagram(int nSocket, std::span<const uint8_t> data, const CNetAddress& target) {
    for (int i = 0; i < kSendTries; ++i) {
        if (SendTo(nSocket, data, &target) >= 0) return true;
        if (!IsOutOfRoom()) return false;
        pollfd writable{.fd = nSocket, .events = POLLOUT, .revents = 0};
        // Writable at once when it was not the socket's own buffer that was full.
        if (errno == ENOBUFS) writable.events = 0;
        poll(&writable, 1, kSendPauseMs);
    }
    return false;
}

bool SendDatagramAndUnlock(std::unique_lock<std::mutex>& lock, int nSocket, std::span<const uint8_t> data,
                           CNetAddress target) {
    const bool bSent = SendTo(nSocket, data, &target) >= 0;
    // Its owner may close the socket meanwhile; a duplicate stays.
    const CFileDescriptor duplicate(!bSent && IsOutOfRoom() ? fcntl(nSocket, F_DUPFD_CLOEXEC, 0) : -1);
    lock.unlock();
    return bSent || (duplicate && SendDatagram(duplicate.Get(), data, target));
}

CWakeSignal::CWakeSignal() : m_event(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC)) {}

void CWakeSignal::Set() {
    const uint64_t nOne = 1;
    [[maybe_unused]] const auto n = write(m_event.Get(), &nOne, sizeof(nOne));
}

void CWakeSignal::Clear() {
    uint64_t nCount = 0;
    [[maybe_unused]] const auto n = read(m_event.Get(), &nCount, sizeof(nCount));
}

bool WaitReadable(std::span<pollfd> sockets, CWQClock::duration wait) {
    const auto nWait = std::max<int64_t>(std::chrono::ceil<std::chrono::microseconds>(wait).count(), 0);
    const timespec limit{.tv_sec = nWait / 1000000, .tv_nsec = nWait % 1000000 * 1000};
    return ppoll(sockets.data(), sockets.size(), &limit, nullptr) > 0;
}
