// The read-write lock that guards shared maps, lists and queues.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <mutex>
#include <thread>

namespace AX_OS {

// Readers come first: while one reads, more may enter even if a writer waits. The exclusive holder may take the lock
// again in either mode. A shared hold may be given up by another thread than the one that took it, and can't be
// turned into an exclusive one: release it, take the lock exclusively, and look again.
class CReadWriteMutex {
  public:
    CReadWriteMutex() = default;
    CReadWriteMutex(const CReadWriteMutex&) = delete;
    CReadWriteMutex& operator=(const CReadWriteMutex&) = delete;

    void ReadLock();
    void ReadUnlock();
    void WriteLock();
    void WriteUnlock();

  private:
    std::mutex m_mutex;
    std::condition_variable m_free;
    std::thread::id m_writer;     // who holds the lock exclusively
    uint32_t m_nWriterDepth = 0;  // how often
    uint32_t m_nReaders = 0;      // shared holds, the writer's own included
    uint32_t m_nWaiting = 0;
};

// Holds a CReadWriteMutex for a scope.
class CReadWriteMutexLock {
  public:
    explicit CReadWriteMutexLock(CReadWriteMutex& mutex, bool bExclusive = true, bool bLockNow = true);
    ~CReadWriteMutexLock() { Unlock(); }
    CReadWriteMutexLock(const CReadWriteMutexLock&) = delete;
    CReadWriteMutexLock& operator=(const CReadWriteMutexLock&) = delete;

    void Lock() { LockAs(m_bExclusive); }
    void LockAs(bool bExclusive);  // nothing when already locked
    void Unlock();                 // nothing when not locked

  private:
    CReadWriteMutex& m_mutex;
    bool m_bExclusive;
    bool m_bLocked = false;
};

}  // namespace AX_OS
