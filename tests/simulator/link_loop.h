// The simulated device's connections, all on one thread.
//
// Frames are cut from what arrives and handed to the owner on that thread, which is where all sending happens too.
// Other threads come in through Call.
#pragma once

#include <chrono>
#include <condition_variable>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "platform/file_descriptor.h"
#include "simulator/device_frame.h"

using Clock = std::chrono::steady_clock;

class ILinkOwner {
  public:
    virtual ~ILinkOwner() = default;
    virtual void OnOpened(int nLink) = 0;
    virtual void OnFrame(int nLink, CDeviceFrame frame) = 0;
    virtual void OnClosed(int nLink) = 0;
    // Called after everything that has happened at one time. Says when to call again at the latest, if nothing happens.
    virtual std::optional<Clock::time_point> OnTurn(Clock::time_point now) = 0;
};

class CLinkLoop {
  public:
    // The port is taken at once and kept for as long as the object lives; 0 takes a free one.
    CLinkLoop(ILinkOwner& owner, uint16_t nPort);
    ~CLinkLoop() { Stop(); }
    CLinkLoop(const CLinkLoop&) = delete;
    CLinkLoop& operator=(const CLinkLoop&) = delete;

    void Start();
    void Stop();  // closes everything and joins the thread
    uint16_t GetPort() const { return m_nPort; }

    // Runs the task on the loop's thread and returns when it is done; at once when called there.
    void Call(const std::function<void()>& task);

    // All below: on the loop's thread only. A link that is closed already is ignored.
    void Listen();
    void StopListening();      // connections are refused until Listen
    int Dial(uint16_t nPort);  // a connection to somebody else's port
    void Send(int nLink, std::string_view strBytes, bool bSingleBytes = false);
    size_t GetBacklog(int nLink) const;  // bytes that the connection hasn't taken yet
    void Close(int nLink, bool bReset = false);
    void After(std::chrono::milliseconds delay, std::function<void()> task);

  private:
    struct CChunk {
        std::string strBytes;
        size_t nSent = 0;
        bool bSingleBytes = false;
    };
    struct CLink {
        int nId = 0;
        CFileDescriptor socket;  // none once it is closed; the entry goes at the end of the turn
        std::string strReceived;
        std::deque<CChunk> out;
        size_t nBacklog = 0;
        bool bWaitsToSend = false;
        bool bGone = false;  // can't be sent to any more
    };

    void Run();
    void Turn();
    int GetTimeout() const;
    void HandleEvent(uint64_t nKey, uint32_t nEvents);
    void Accept();
    CLink& Add(CFileDescriptor socket);
    void Read(CLink& link);
    void Flush(CLink& link);
    void StopSending(CLink& link);
    void RunTasks();
    void RunTimers();
    CLink* Find(int nLink);

    ILinkOwner& m_owner;
    uint16_t m_nPort = 0;
    CFileDescriptor m_reserved;  // bound but never listening: keeps the port while nobody listens
    CFileDescriptor m_listener;
    CFileDescriptor m_epoll;
    CFileDescriptor m_wake;
    std::thread m_thread;

    // Of the loop's thread.
    std::map<int, CLink> m_links;
    std::vector<int> m_closed;
    std::multimap<Clock::time_point, std::function<void()>> m_timers;
    std::optional<Clock::time_point> m_nextTurn;
    std::vector<char> m_buffer;
    int m_nLastLink = 0;
    bool m_bStopping = false;

    std::mutex m_mutex;
    std::condition_variable m_done;
    std::deque<const std::function<void()>*> m_tasks;
    uint64_t m_nPosted = 0;
    uint64_t m_nDone = 0;
};
