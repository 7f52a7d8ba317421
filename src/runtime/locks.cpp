#include "runtime/locks.h"

namespace AX_OS {

void CReadWriteMutex::ReadLock() {
    std::unique_lock lock(m_mutex);
    if (m_nWriterDepth > 0 && m_writer != std::this_thread::get_id()) {
        ++m_nWaiting;
        m_free.wait(lock, [this] { return m_nWriterDepth == 0; });
        --m_nWaiting;
    }
    ++m_nReaders;
}

void CReadWriteMutex::ReadUnlock() {
    std::lock_guard lock(m_mutex);
    if (--m_nReaders == 0 && m_nWaiting > 0) m_free.notify_all();
}

void CReadWriteMutex::WriteLock() {
    std::unique_lock lock(m_mutex);
    const auto self = std::this_thread::get_id();
    if (m_nWriterDepth == 0 || m_writer != self) {
        ++m_nWaiting;
        m_free.wait(lock, [this] { return m_nWriterDepth == 0 && m_nReaders == 0; });
        --m_nWaiting;
        m_writer = self;
    }
    ++m_nWriterDepth;
}

void CReadWriteMutex::WriteUnlock() {
    std::lock_guard lock(m_mutex);
    if (--m_nWriterDepth > 0) return;
    m_writer = {};
    if (m_nWaiting > 0) m_free.notify_all();
}

CReadWriteMutexLock::CReadWriteMutexLock(CReadWriteMutex& mutex, bool bExclusive, bool bLockNow)
    : m_mutex(mutex), m_bExclusive(bExclusive) {
    if (bLockNow) Lock();
}

void CReadWriteMutexLock::LockAs(bool bExclusive) {
    if (m_bLocked) return;
    m_bExclusive = bExclusive;
    if (bExclusive) {
        m_mutex.WriteLock();
    } else {
        m_mutex.ReadLock();
    }
    m_bLocked = true;
}

void CReadWriteMutexLock::Unlock() {
    if (!m_bLocked) return;
    m_bLocked = false;
    if (m_bExclusive) {
        m_mutex.WriteUnlock();
    } else {
        m_mutex.ReadUnlock();
    }
}

}  // namespace AX_OS
