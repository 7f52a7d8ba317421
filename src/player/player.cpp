// The player as the library sees it: opens ports and the capture, and owns their threads.
#include "platform/player.h"

#include <pthread.h>
#include <sched.h>
#include <sys/resource.h>

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <list>
#include <mutex>
#include <system_error>
#include <tuple>
#include <utility>

#include "player/capture.h"
#include "player/file_port.h"
#include "player/sound_codecs.h"
#include "player/stream_port.h"

namespace {

// Of the calling thread. New threads inherit it, callbacks may lower it, and most programs can't raise it again.
using Priority = std::tuple<int, int, int>;
Priority GetPriority() {
    sched_param realTime{};
    sched_getparam(0, &realTime);
    return {sched_getscheduler(0), realTime.sched_priority, getpriority(PRIO_PROCESS, 0)};
}

// New threads also inherit on which processors they may run. Unlike a priority, any program can change that back.
void MoveToOwnProcessors(pthread_t thread) {
    cpu_set_t own{}, its{};
    pthread_getaffinity_np(pthread_self(), sizeof(own), &own);
    pthread_getaffinity_np(thread, sizeof(its), &its);
    if (!CPU_EQUAL(&own, &its)) pthread_setaffinity_np(thread, sizeof(own), &own);
}

// Long enough for a change of layout. Some runtimes never end a program while a thread lives that has called into them.
constexpr std::chrono::seconds kLongestIdle(3);

class CPlayer final : public IPlayer {
  public:
    explicit CPlayer(const PlayerHost& host) : m_host(host) {}

    std::shared_ptr<IPlayPort> OpenStream(PlayStreamKind eKind, void* hWindow, PlayCallbacks callbacks) override {
        return Launch<CStreamPort>(eKind, hWindow, std::move(callbacks));
    }
    std::shared_ptr<IPlayPort> OpenFile(const std::string& strPath, void* hWindow) override;
    bool StartCapture(CaptureCallback onBlock) override;
    bool StopCapture() override;
    const SpeechDecoder& GetSpeechCodec() const override { return kSpeechCodec; }
    void SetDeviceVersion(uint32_t nVersion) override { m_nDeviceVersion = nVersion; }
    void Shutdown() override;

  private:
    struct Thread {
        const Priority priority = GetPriority();  // of whoever has made it
        std::shared_ptr<CPlayerTask> pTask{};     // none while it is idle
        bool bLast = false;                       // it ends, or has ended
        std::condition_variable changed{};
        std::thread thread{};
    };

    template <class Task, class... Args>
    std::shared_ptr<Task> Launch(Args&&... args);
    void Serve(Thread& self);
    std::shared_ptr<CPlayerTask> AwaitTask(Thread& self);
    std::list<Thread> TakeThreads();

    const PlayerHost m_host;
    std::atomic<uint32_t> m_nDeviceVersion{0};  // of the last login; no stream has needed it so far
    std::mutex m_captureMutex;
    std::weak_ptr<CCapture> m_pCapture;
    std::mutex m_threadMutex;
    std::list<Thread> m_threads;
};

// Makes a task and gives it to an idle thread of the caller's priority, or to a new one. Null when the system has no
// more to give.
//
// Threads wait a while for the next task: the heap gives each new one another of its parts, and what decoders have
// freed would pile up in all of them. Only one whose priority has been changed ends with its task.
template <class Task, class... Args>
std::shared_ptr<Task> CPlayer::Launch(Args&&... args) {
    try {
        auto pTask = std::make_shared<Task>(m_host, std::forward<Args>(args)...);
        std::list<Thread> started(1);
        std::lock_guard lock(m_threadMutex);
        m_threads.remove_if([](Thread& ended) { return ended.bLast && (ended.thread.join(), true); });
        auto thread = std::ranges::find_if(
            m_threads, [&](const Thread& other) { return !other.pTask && other.priority == started.front().priority; });
        if (thread == m_threads.end()) {
            thread = started.begin();
            thread->thread = m_host.StartThread("qv-play", [this, thread] { Serve(*thread); });
            m_threads.splice(m_threads.end(), started);
        }
        MoveToOwnProcessors(thread->thread.native_handle());
        thread->pTask = pTask;
        thread->changed.notify_one();
        return pTask;
    } catch (const std::system_error& error) {
        m_host.Log((std::string("the player can't start a thread: ") + error.what()).c_str());
        return nullptr;
    }
}

void CPlayer::Serve(Thread& self) {
    while (const auto pTask = AwaitTask(self)) {
        pTask->RunThread();
        std::lock_guard lock(m_threadMutex);
        self.pTask.reset();
        if (GetPriority() == self.priority) continue;
        self.bLast = true;
        return;
    }
}

std::shared_ptr<CPlayerTask> CPlayer::AwaitTask(Thread& self) {
    std::unique_lock lock(m_threadMutex);
    if (!self.changed.wait_for(lock, kLongestIdle, [&] { return self.pTask || self.bLast; })) self.bLast = true;
    return self.pTask;
}

std::shared_ptr<IPlayPort> CPlayer::OpenFile(const std::string& strPath, void* hWindow) {
    CStreamFile file;
    return file.Open(strPath) ? Launch<CFilePort>(std::move(file), hWindow) : nullptr;
}

bool CPlayer::StartCapture(CaptureCallback onBlock) {
    std::lock_guard lock(m_captureMutex);
    if (const auto pRunning = m_pCapture.lock(); pRunning && !pRunning->IsStopping()) return true;
    CMicrophone microphone;
    if (!onBlock || !microphone.Open(CCapture::kSampleRate)) return false;
    const auto pCapture = Launch<CCapture>(std::move(microphone), std::move(onBlock));
    m_pCapture = pCapture;
    return pCapture != nullptr;
}

bool CPlayer::StopCapture() {
    std::unique_lock lock(m_captureMutex);
    const auto pCapture = std::exchange(m_pCapture, {}).lock();
    lock.unlock();
    if (pCapture) pCapture->Stop();
    return pCapture != nullptr;
}

// Each ends with the task that it has.
std::list<CPlayer::Thread> CPlayer::TakeThreads() {
    std::lock_guard lock(m_threadMutex);
    for (Thread& running : m_threads) {
        running.bLast = true;
        running.changed.notify_one();
        if (running.pTask) running.pTask->RequestStop();
    }
    return std::exchange(m_threads, {});
}

// In rounds: a last callback may start something new.
void CPlayer::Shutdown() {
    for (std::list<Thread> threads = TakeThreads(); !threads.empty(); threads = TakeThreads()) {
        for (Thread& running : threads)
            running.thread.join();
    }
}

}  // namespace

IPlayer* QVPLAY_GetPlayer(uint32_t nVersion, const PlayerHost* pHost) {
    if (nVersion != kPlayerInterfaceVersion) return nullptr;
    static auto* const pPlayer = new CPlayer(*pHost);
    return pPlayer;
}
