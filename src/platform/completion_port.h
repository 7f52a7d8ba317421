// A completion port: a few threads that wait for whichever of many sockets is ready next. Made of epoll.
//
// A socket is armed for what its owner wants to hear of. That is reported once, to one of the waiting threads, and then
// the socket is silent until it is armed again. Reports name a socket by its owner's key, not by an address: whether
// the owner is still there is for the reader of the report to look up.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>

#include "platform/file_descriptor.h"

class CCompletionPort {
  public:
    enum EEvent : uint32_t {
        kReadable = 1,
        kWritable = 2,
        kPosted = 4,
    };
    struct Report {
        int32_t nKey;
        uint32_t nEvents;
    };

    bool Open();
    // Makes every Wait return nothing, now and later.
    void Stop();
    // Only when nobody uses the port any more.
    void Close();

    // A socket that has failed, or that its peer has closed, counts as readable and writable. Keys are above 0.
    bool Arm(int nSocket, int32_t nKey, uint32_t nEvents);

    // Reports kPosted for the key to one thread, at once or later.
    void Post(int32_t nKey, std::chrono::milliseconds delay = {});

    std::optional<Report> Wait();

  private:
    using Clock = std::chrono::steady_clock;

    bool Watch(const CFileDescriptor& handle, uint64_t nKey, uint32_t nFlags);
    std::optional<Report> TakePost();
    void SetTimer();

    CFileDescriptor m_poll;
    CFileDescriptor m_stop;
    CFileDescriptor m_timer;  // always set for the first post

    std::mutex m_mutex;
    std::multimap<Clock::time_point, int32_t> m_posts;
};
