// The threads on which the application's event callbacks run.
//
// An application may call any function of the library from inside a callback, and take its time: its events wait for
// each other, not the library for them.
#pragma once

#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <list>
#include <map>
#include <mutex>
#include <thread>

class CCallbackThreads {
  public:
    // Disconnects and reconnections of all logins, one at a time on one thread.
    static CCallbackThreads& Connections();
    // Alarm, search, sensor and registration events: in order for each key, on threads that grow in number only while
    // callbacks block.
    static CCallbackThreads& Events();
    // What drains the stream queues of the communication modules: the data of playbacks and downloads.
    static CCallbackThreads& Streams();

    explicit CCallbackThreads(const char* szName, int32_t nMaxThreads = 1000)
        : m_szName(szName), m_nMaxThreads(nMaxThreads) {}
    ~CCallbackThreads() { Stop(); }

    // Events are taken between Start and Stop. False when there can be no thread: an event mustn't find that out later.
    bool Start();
    // Drops what waits and returns when the running callbacks have ended. Not to be called from inside one.
    void Stop();

    // Queues an event; those of one key (a login id, say) run one at a time, in order. False when the queue is full or
    // the threads are stopped. What has a limit of its own neither fills the queue nor finds it full.
    enum ELimit { kOfQueue, kOwn };
    bool Post(int64_t nKey, std::function<void()> event, ELimit eLimit = kOfQueue);

    // Drops the waiting events of a key and waits for the running one to end: 3 seconds at most, and not at all on a
    // thread of the library.
    void Cancel(int64_t nKey);
    // Waits in the same way, and leaves the waiting events.
    void AwaitRunning(int64_t nKey);

  private:
    struct Event {
        std::function<void()> run;
        ELimit eLimit;
    };
    struct Queue {
        std::deque<Event> events;
        size_t nLimited = 0;  // of the events
        bool bRunning = false;
        uint64_t nRun = 0;  // tells the running event from all others
    };
    using Lock = std::unique_lock<std::mutex>;

    bool AddThread();
    void Run(std::list<std::thread>::iterator self);
    bool WaitForTurn(Lock& lock);
    void RunNext(Lock& lock);

    const char* const m_szName;
    const int32_t m_nMaxThreads;
    std::mutex m_mutex;
    std::condition_variable m_work;   // an event is ready, or the threads stop
    std::condition_variable m_ended;  // a callback has ended
    std::map<int64_t, Queue> m_queues;
    std::deque<int64_t> m_ready;  // keys with an event to run and none running
    std::list<std::thread> m_threads;
    std::list<std::thread> m_finished;  // ended by themselves, to be joined
    uint64_t m_nRuns = 0;
    int32_t m_nIdle = 0;
    bool m_bStarted = false;
};
