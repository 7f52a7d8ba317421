// The player as the library sees it: opens ports and the capture, and owns their threads.
#include "platform/player.h"

#include <atomic>
#include <list>
#include <mutex>
#include <system_error>
#include <utility>

#include "player/capture.h"
#include "player/file_port.h"
#include "player/sound_codecs.h"
#include "player/stream_port.h"

namespace {

class CPlayer final : public IPlayer {
  public:
    explicit CPlayer(const PlayerHost& host) : m_host(host) {}

    std::shared_ptr<IPlayPort> OpenStream(PlayStreamKind eKind, void* hWindow, PlayCallbacks callbacks) override {
        return Launch<CStreamPort>("qv-play", eKind, hWindow, std::move(callbacks));
    }
    std::shared_ptr<IPlayPort> OpenFile(const std::string& strPath, void* hWindow) override;
    bool StartCapture(CaptureCallback onBlock) override;
    bool StopCapture() override;
    const SpeechDecoder& GetSpeechCodec() const override { return kSpeechCodec; }
    void SetDeviceVersion(uint32_t nVersion) override { m_nDeviceVersion = nVersion; }
    void Shutdown() override;

  private:
    struct Thread {
        std::weak_ptr<CPlayerTask> pTask;
        std::thread thread{};
    };

    template <class Task, class... Args>
    std::shared_ptr<Task> Launch(const char* szName, Args&&... args);
    void JoinEnded();
    std::list<Thread> TakeThreads();

    const PlayerHost m_host;
    std::atomic<uint32_t> m_nDeviceVersion{0};  // of the last login; no stream has needed it so far
    std::mutex m_captureMutex;
    std::weak_ptr<CCapture> m_pCapture;
    std::mutex m_threadMutex;
    std::list<Thread> m_threads;
};

// Makes a task and starts its thread. Null when the system has no more to give.
template <class Task, class... Args>
std::shared_ptr<Task> CPlayer::Launch(const char* szName, Args&&... args) {
    JoinEnded();
    try {
        auto pTask = std::make_shared<Task>(m_host, std::forward<Args>(args)...);
        std::list<Thread> started(1);
        started.front().pTask = pTask;
        std::lock_guard lock(m_threadMutex);
        started.front().thread = m_host.StartThread(szName, [pTask] { pTask->RunThread(); });
        m_threads.splice(m_threads.end(), started);
        return pTask;
    } catch (const std::system_error& error) {
        m_host.Log((std::string("the player can't start a thread: ") + error.what()).c_str());
        return nullptr;
    }
}

// A thread holds its task to the very end.
void CPlayer::JoinEnded() {
    std::lock_guard lock(m_threadMutex);
    for (auto it = m_threads.begin(); it != m_threads.end();) {
        if (!it->pTask.expired()) {
            ++it;
            continue;
        }
        it->thread.join();
        it = m_threads.erase(it);
    }
}

std::shared_ptr<IPlayPort> CPlayer::OpenFile(const std::string& strPath, void* hWindow) {
    CStreamFile file;
    return file.Open(strPath) ? Launch<CFilePort>("qv-play", std::move(file), hWindow) : nullptr;
}

bool CPlayer::StartCapture(CaptureCallback onBlock) {
    std::lock_guard lock(m_captureMutex);
    if (const auto pRunning = m_pCapture.lock(); pRunning && !pRunning->IsStopping()) return true;
    CMicrophone microphone;
    if (!onBlock || !microphone.Open(CCapture::kSampleRate)) return false;
    const auto pCapture = Launch<CCapture>("qv-capture", std::move(microphone), std::move(onBlock));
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

std::list<CPlayer::Thread> CPlayer::TakeThreads() {
    std::lock_guard lock(m_threadMutex);
    return std::exchange(m_threads, {});
}

// In rounds: a last callback may start something new.
void CPlayer::Shutdown() {
    for (std::list<Thread> threads = TakeThreads(); !threads.empty(); threads = TakeThreads()) {
        for (const Thread& running : threads) {
            if (const auto pTask = running.pTask.lock()) pTask->RequestStop();
        }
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
