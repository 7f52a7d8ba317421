#include "player/task.h"

#include <poll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <csignal>
#include <system_error>

namespace {

// Writing to a display or a sound server that has gone would end the application.
void BlockBrokenPipes() {
    sigset_t signals;
    sigemptyset(&signals);
    sigaddset(&signals, SIGPIPE);
    pthread_sigmask(SIG_BLOCK, &signals, nullptr);
}

}  // namespace

CPlayerTask::CPlayerTask(const PlayerHost& host) : m_host(host), m_wake(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)) {
    if (!m_wake) throw std::system_error(errno, std::generic_category(), "eventfd");
}

void CPlayerTask::RunThread() {
    BlockBrokenPipes();
    try {
        Run();
    } catch (...) {  // an application's callback may throw anything
        m_host.Log("a thread of the player was ended by an exception");
    }
    m_bStopping = true;
    Release();
    m_ended.Set();
}

void CPlayerTask::RequestStop() {
    m_bStopping = true;
    Wake();
}

void CPlayerTask::Stop() {
    RequestStop();
    m_host.SpendWait([this](std::chrono::milliseconds left) { m_ended.Wait(static_cast<uint32_t>(left.count())); });
}

void CPlayerTask::Sleep(Clock::time_point until, int nDescriptor) {
    if (until == kAtOnce) return;
    const int64_t nLeft = std::max<int64_t>(std::chrono::nanoseconds(until - Clock::now()).count(), 0);
    const timespec wait{nLeft / std::nano::den, nLeft % std::nano::den};
    pollfd sources[] = {{m_wake.Get(), POLLIN, 0}, {nDescriptor, POLLIN, 0}};
    eventfd_t nWakes = 0;
    if (ppoll(sources, std::size(sources), until == kNever ? nullptr : &wait, nullptr) > 0)
        eventfd_read(m_wake.Get(), &nWakes);
}

void CPlayerTask::Wake() {
    eventfd_write(m_wake.Get(), 1);
}
