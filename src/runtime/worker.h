// A thread that sleeps until there is something to do.
#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

class CWorker {
  public:
    // Work to do when the worker is woken or its last answer has passed. Returns how long it may sleep; kUntilWoken
    // when only Wake brings more.
    using Step = std::function<std::chrono::milliseconds()>;
    static constexpr std::chrono::milliseconds kUntilWoken = std::chrono::milliseconds::max();

    CWorker() = default;
    ~CWorker() { Stop(); }
    CWorker(const CWorker&) = delete;
    CWorker& operator=(const CWorker&) = delete;

    // Runs the first step at once. False when it runs already or no thread can be made.
    bool Start(const char* szName, Step step);
    void Wake();
    // Returns when the step in progress has ended; called from inside a step it only tells the thread to end.
    void Stop();

  private:
    void Run(const Step& step);

    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::thread m_thread;
    bool m_bWoken = false;
    bool m_bStopping = false;
};
