#include "platform/completion_port.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/timerfd.h>

#include <cerrno>

namespace {

// Keys of the port's own.
constexpr uint64_t kStopKey = uint64_t{1} << 32;
constexpr uint64_t kTimerKey = kStopKey + 1;

}  // namespace

bool CCompletionPort::Open() {
    std::lock_guard lock(m_mutex);
    m_poll = CFileDescriptor(epoll_create1(EPOLL_CLOEXEC));
    m_stop = CFileDescriptor(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
    m_timer = CFileDescriptor(timerfd_create(CLOCK_MONOTONIC, TFD_CLOEXEC | TFD_NONBLOCK));
    // Edge-triggered: each time the timer runs out, it wakes one thread.
    if (Watch(m_stop, kStopKey, 0) && Watch(m_timer, kTimerKey, EPOLLET)) return true;
    m_timer.Reset();
    m_stop.Reset();
    m_poll.Reset();
    return false;
}

void CCompletionPort::Stop() {
    eventfd_write(m_stop.Get(), 1);  // stays readable, for all threads
}

void CCompletionPort::Close() {
    std::lock_guard lock(m_mutex);
    m_posts.clear();
    m_timer.Reset();
    m_stop.Reset();
    m_poll.Reset();
}

bool CCompletionPort::Watch(const CFileDescriptor& handle, uint64_t nKey, uint32_t nFlags) {
    epoll_event event{};
    event.events = EPOLLIN | nFlags;
    event.data.u64 = nKey;
    return epoll_ctl(m_poll.Get(), EPOLL_CTL_ADD, handle.Get(), &event) == 0;
}

bool CCompletionPort::Arm(int nSocket, int32_t nKey, uint32_t nEvents) {
    epoll_event event{};
    event.events = EPOLLONESHOT;
    if (nEvents & kReadable) event.events |= EPOLLIN;
    if (nEvents & kWritable) event.events |= EPOLLOUT;
    event.data.u64 = static_cast<uint32_t>(nKey);
    if (epoll_ctl(m_poll.Get(), EPOLL_CTL_MOD, nSocket, &event) == 0) return true;
    return errno == ENOENT && epoll_ctl(m_poll.Get(), EPOLL_CTL_ADD, nSocket, &event) == 0;
}

void CCompletionPort::Post(int32_t nKey, std::chrono::milliseconds delay) {
    std::lock_guard lock(m_mutex);
    if (!m_timer) return;
    const auto it = m_posts.emplace(Clock::now() + delay, nKey);
    if (it == m_posts.begin()) SetTimer();
}

std::optional<CCompletionPort::Report> CCompletionPort::Wait() {
    for (;;) {
        epoll_event event;
        if (epoll_wait(m_poll.Get(), &event, 1, -1) < 0) {
            if (errno == EINTR) continue;
            return std::nullopt;
        }
        if (event.data.u64 == kStopKey) return std::nullopt;
        if (event.data.u64 == kTimerKey) {
            if (const auto post = TakePost()) return post;
            continue;
        }
        uint32_t nEvents = 0;
        if (event.events & (EPOLLIN | EPOLLERR | EPOLLHUP)) nEvents |= kReadable;
        if (event.events & (EPOLLOUT | EPOLLERR | EPOLLHUP)) nEvents |= kWritable;
        return Report{static_cast<int32_t>(event.data.u64), nEvents};
    }
}

std::optional<CCompletionPort::Report> CCompletionPort::TakePost() {
    std::lock_guard lock(m_mutex);
    if (m_posts.empty() || m_posts.begin()->first > Clock::now()) return std::nullopt;
    const int32_t nKey = m_posts.begin()->second;
    m_posts.erase(m_posts.begin());
    if (!m_posts.empty()) SetTimer();  // the next one may be due as well: another thread takes it
    return Report{nKey, kPosted};
}

void CCompletionPort::SetTimer() {
    using namespace std::chrono;
    const auto due = m_posts.begin()->first.time_since_epoch();
    const auto whole = duration_cast<seconds>(due);
    itimerspec time{};
    time.it_value.tv_sec = whole.count();
    time.it_value.tv_nsec = duration_cast<nanoseconds>(due - whole).count();
    timerfd_settime(m_timer.Get(), TFD_TIMER_ABSTIME, &time, nullptr);
}
