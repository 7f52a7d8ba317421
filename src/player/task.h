// What has a thread of the player to itself: a port, or the capture.
//
// The thread holds its task, and the player holds and joins the thread. So a task can be stopped from anywhere, also
// from its own callbacks.
#pragma once

#include <atomic>
#include <chrono>

#include "platform/file_descriptor.h"
#include "platform/player.h"
#include "runtime/threads.h"

class CPlayerTask {
  public:
    using Clock = std::chrono::steady_clock;
    static constexpr Clock::time_point kAtOnce{};
    static constexpr Clock::time_point kNever = Clock::time_point::max();

    explicit CPlayerTask(const PlayerHost& host);  // throws std::system_error
    virtual ~CPlayerTask() = default;

    void RunThread();
    void RequestStop();
    // Also waits for the end, three seconds at most, unless it is called on a thread of the library.
    void Stop();
    bool IsStopping() const { return m_bStopping; }

  protected:
    static constexpr std::chrono::milliseconds kPatience{3000};

    virtual void Run() = 0;
    // After Run, however it has ended: lets go of the owner's callbacks and of the devices.
    virtual void Release() = 0;

    // Returns at that time, at Wake or RequestStop, or when the descriptor can be read.
    void Sleep(Clock::time_point until, int nDescriptor = -1);
    void Wake();

    const PlayerHost& m_host;

  private:
    const CFileDescriptor m_wake;
    std::atomic<bool> m_bStopping{false};
    AX_OS::CEventObject m_ended;
};
