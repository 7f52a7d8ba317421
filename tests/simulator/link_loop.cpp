#include "simulator/link_loop.h"

#include <arpa/inet.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <pthread.h>
#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <sys/resource.h>
#include <sys/socket.h>

#include <algorithm>
#include <cerrno>
#include <system_error>

namespace {

// Keys of what isn't a link; links count from 1.
constexpr uint64_t kWakeKey = UINT64_MAX;
constexpr uint64_t kListenerKey = UINT64_MAX - 1;

thread_local const CLinkLoop* t_pLoop = nullptr;  // the one that this thread runs

int Check(int nResult, const char* szWhat) {
    if (nResult < 0) throw std::system_error(errno, std::generic_category(), szWhat);
    return nResult;
}

sockaddr_in Loopback(uint16_t nPort) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(nPort);
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return address;
}

CFileDescriptor MakeSocket() {
    CFileDescriptor handle(Check(socket(AF_INET, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), "socket"));
    return handle;
}

CFileDescriptor BindSocket(uint16_t nPort) {
    CFileDescriptor handle = MakeSocket();
    const int nOn = 1;
    setsockopt(handle.Get(), SOL_SOCKET, SO_REUSEADDR, &nOn, sizeof(nOn));
    const sockaddr_in address = Loopback(nPort);
    Check(bind(handle.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)), "bind");
    return handle;
}

// Hundreds of connections with both ends in one process need more descriptors than a process gets unasked.
void RaiseDescriptorLimit() {
    rlimit limit{};
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur == limit.rlim_max) return;
    limit.rlim_cur = limit.rlim_max;
    setrlimit(RLIMIT_NOFILE, &limit);
}

void Watch(int nEpoll, int nOperation, int nSocket, uint64_t nKey, bool bToSend = false) {
    epoll_event event{};
    event.events = EPOLLIN | (bToSend ? EPOLLOUT : 0U);
    event.data.u64 = nKey;
    epoll_ctl(nEpoll, nOperation, nSocket, &event);
}

}  // namespace

CLinkLoop::CLinkLoop(ILinkOwner& owner, uint16_t nPort) : m_owner(owner), m_buffer(65536) {
    RaiseDescriptorLimit();
    m_reserved = BindSocket(nPort);
    sockaddr_in address{};
    socklen_t nSize = sizeof(address);
    Check(getsockname(m_reserved.Get(), reinterpret_cast<sockaddr*>(&address), &nSize), "getsockname");
    m_nPort = ntohs(address.sin_port);
    m_epoll = CFileDescriptor(Check(epoll_create1(EPOLL_CLOEXEC), "epoll_create1"));
    m_wake = CFileDescriptor(Check(eventfd(0, EFD_NONBLOCK | EFD_CLOEXEC), "eventfd"));
    Watch(m_epoll.Get(), EPOLL_CTL_ADD, m_wake.Get(), kWakeKey);
}

void CLinkLoop::Start() {
    Listen();
    m_thread = std::thread([this] { Run(); });
}

void CLinkLoop::Stop() {
    if (!m_thread.joinable()) return;
    Call([this] { m_bStopping = true; });
    m_thread.join();
}

void CLinkLoop::Call(const std::function<void()>& task) {
    if (t_pLoop == this) return task();
    std::unique_lock lock(m_mutex);
    m_tasks.push_back(&task);
    const uint64_t nTicket = ++m_nPosted;
    const uint64_t nOne = 1;
    Check(static_cast<int>(write(m_wake.Get(), &nOne, sizeof(nOne))), "eventfd");
    m_done.wait(lock, [&] { return m_nDone >= nTicket; });
}

void CLinkLoop::Listen() {
    if (m_listener) return;
    m_listener = BindSocket(m_nPort);
    Check(listen(m_listener.Get(), SOMAXCONN), "listen");
    Watch(m_epoll.Get(), EPOLL_CTL_ADD, m_listener.Get(), kListenerKey);
}

void CLinkLoop::StopListening() {
    m_listener.Reset();
}

int CLinkLoop::Dial(uint16_t nPort) {
    CFileDescriptor handle = MakeSocket();
    const sockaddr_in address = Loopback(nPort);
    if (connect(handle.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0 &&
        errno != EINPROGRESS) {
        return 0;
    }
    return Add(std::move(handle)).nId;
}

void CLinkLoop::Send(int nLink, std::string_view strBytes, bool bSingleBytes) {
    CLink* const pLink = Find(nLink);
    if (!pLink || pLink->bGone) return;
    if (pLink->out.empty() && !bSingleBytes) {
        const ssize_t nSent = send(pLink->socket.Get(), strBytes.data(), strBytes.size(), MSG_NOSIGNAL);
        if (nSent < 0 && errno != EAGAIN && errno != EINTR) return StopSending(*pLink);
        strBytes.remove_prefix(static_cast<size_t>(std::max<ssize_t>(nSent, 0)));
    }
    if (strBytes.empty()) return;
    if (pLink->out.empty() || pLink->out.back().bSingleBytes != bSingleBytes)
        pLink->out.push_back({.strBytes = "", .bSingleBytes = bSingleBytes});
    pLink->out.back().strBytes += strBytes;
    pLink->nBacklog += strBytes.size();
    if (!pLink->bWaitsToSend) Flush(*pLink);
}

size_t CLinkLoop::GetBacklog(int nLink) const {
    const auto it = m_links.find(nLink);
    return it == m_links.end() ? 0 : it->second.nBacklog;
}

void CLinkLoop::Close(int nLink, bool bReset) {
    CLink* const pLink = Find(nLink);
    if (!pLink) return;
    if (bReset) {
        const linger atOnce{.l_onoff = 1, .l_linger = 0};
        setsockopt(pLink->socket.Get(), SOL_SOCKET, SO_LINGER, &atOnce, sizeof(atOnce));
    }
    pLink->socket.Reset();
    m_closed.push_back(nLink);
    m_owner.OnClosed(nLink);
}

void CLinkLoop::After(std::chrono::milliseconds delay, std::function<void()> task) {
    m_timers.emplace(Clock::now() + delay, std::move(task));
}

void CLinkLoop::Run() {
    pthread_setname_np(pthread_self(), "sim-device");
    t_pLoop = this;
    while (!m_bStopping)
        Turn();
    m_listener.Reset();
    for (auto& [nId, link] : m_links)
        link.socket.Reset();
}

void CLinkLoop::Turn() {
    epoll_event events[64];
    const int nEvents = epoll_wait(m_epoll.Get(), events, 64, GetTimeout());
    for (int i = 0; i < nEvents; ++i)
        HandleEvent(events[i].data.u64, events[i].events);
    RunTimers();
    m_nextTurn = m_owner.OnTurn(Clock::now());
    for (const int nLink : std::exchange(m_closed, {}))
        m_links.erase(nLink);
}

// Milliseconds until something is due, rounded up; -1 when nothing is.
int CLinkLoop::GetTimeout() const {
    std::optional<Clock::time_point> next = m_nextTurn;
    if (!m_timers.empty()) next = std::min(next.value_or(Clock::time_point::max()), m_timers.begin()->first);
    if (!next) return -1;
    const auto wait = std::chrono::ceil<std::chrono::milliseconds>(*next - Clock::now());
    return static_cast<int>(std::clamp<int64_t>(wait.count(), 0, 60000));
}

void CLinkLoop::HandleEvent(uint64_t nKey, uint32_t nEvents) {
    if (nKey == kWakeKey) return RunTasks();
    if (nKey == kListenerKey) return Accept();
    CLink* const pLink = Find(static_cast<int>(nKey));
    if (!pLink) return;
    if (nEvents & EPOLLOUT) Flush(*pLink);
    if (pLink->socket && (nEvents & ~static_cast<uint32_t>(EPOLLOUT))) Read(*pLink);
}

void CLinkLoop::Accept() {
    while (m_listener) {
        CFileDescriptor handle(accept4(m_listener.Get(), nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC));
        if (!handle) return;
        m_owner.OnOpened(Add(std::move(handle)).nId);
    }
}

CLinkLoop::CLink& CLinkLoop::Add(CFileDescriptor socket) {
    const int nOn = 1;
    setsockopt(socket.Get(), IPPROTO_TCP, TCP_NODELAY, &nOn, sizeof(nOn));
    CLink& link = m_links[++m_nLastLink];
    link.nId = m_nLastLink;
    link.socket = std::move(socket);
    Watch(m_epoll.Get(), EPOLL_CTL_ADD, link.socket.Get(), static_cast<uint64_t>(link.nId));
    return link;
}

void CLinkLoop::Read(CLink& link) {
    const ssize_t nReceived = recv(link.socket.Get(), m_buffer.data(), m_buffer.size(), 0);
    if (nReceived < 0 && (errno == EAGAIN || errno == EINTR)) return;
    if (nReceived <= 0) return Close(link.nId);
    link.strReceived.append(m_buffer.data(), static_cast<size_t>(nReceived));
    size_t nUsed = 0;
    while (link.socket) {
        CDeviceFrame frame;
        const size_t nFrame = frame.Decode(std::string_view(link.strReceived).substr(nUsed));
        if (nFrame == 0) break;
        nUsed += nFrame;
        m_owner.OnFrame(link.nId, std::move(frame));
    }
    link.strReceived.erase(0, nUsed);
}

void CLinkLoop::Flush(CLink& link) {
    while (!link.out.empty()) {
        CChunk& chunk = link.out.front();
        const size_t nLeft = chunk.strBytes.size() - chunk.nSent;
        const ssize_t nSent =
            send(link.socket.Get(), chunk.strBytes.data() + chunk.nSent, chunk.bSingleBytes ? 1 : nLeft, MSG_NOSIGNAL);
        if (nSent < 0 && (errno == EAGAIN || errno == EINTR)) break;
        if (nSent < 0) return StopSending(link);
        chunk.nSent += static_cast<size_t>(nSent);
        link.nBacklog -= static_cast<size_t>(nSent);
        if (chunk.bSingleBytes) std::this_thread::yield();  // so that the other side can read it alone
        if (chunk.nSent == chunk.strBytes.size()) link.out.pop_front();
    }
    if (link.bWaitsToSend == link.out.empty()) {
        link.bWaitsToSend = !link.out.empty();
        Watch(m_epoll.Get(), EPOLL_CTL_MOD, link.socket.Get(), static_cast<uint64_t>(link.nId), link.bWaitsToSend);
    }
}

// The other side is gone, but what it said before may still wait to be read. Reading finds the end.
void CLinkLoop::StopSending(CLink& link) {
    link.bGone = true;
    link.nBacklog = 0;
    link.out.clear();
    Watch(m_epoll.Get(), EPOLL_CTL_MOD, link.socket.Get(), static_cast<uint64_t>(link.nId));
}

void CLinkLoop::RunTasks() {
    uint64_t nCount = 0;
    if (read(m_wake.Get(), &nCount, sizeof(nCount)) < 0) return;
    std::unique_lock lock(m_mutex);
    while (!m_tasks.empty()) {
        const std::function<void()>* const pTask = m_tasks.front();
        m_tasks.pop_front();
        lock.unlock();
        (*pTask)();
        lock.lock();
        ++m_nDone;
        m_done.notify_all();
    }
}

void CLinkLoop::RunTimers() {
    while (!m_timers.empty() && m_timers.begin()->first <= Clock::now()) {
        const auto timer = m_timers.extract(m_timers.begin());
        timer.mapped()();
    }
}

CLinkLoop::CLink* CLinkLoop::Find(int nLink) {
    const auto it = m_links.find(nLink);
    return it == m_links.end() || !it->second.socket ? nullptr : &it->second;
}
