#include "player/file_port.h"

#include <algorithm>
#include <utility>

using namespace std::chrono_literals;

// A second that has begun counts.
uint32_t CFilePort::GetTotalSeconds() const {
    return static_cast<uint32_t>(m_file.GetLast().time / 1s) + 1;
}

uint32_t CFilePort::GetPlayedSeconds() const {
    std::unique_lock lock(m_mutex);
    if (m_bEnded) return GetTotalSeconds();
    lock.unlock();
    return CPlayPort::GetPlayedSeconds();
}

bool CFilePort::JumpToFrame(uint32_t nFrame) {
    if (nFrame >= GetTotalFrames()) return false;
    std::unique_lock lock(m_mutex);
    Jump({.nNumber = nFrame}, lock);
    return true;
}

bool CFilePort::JumpToTime(uint64_t nMilliseconds) {
    if (nMilliseconds / 1000 >= GetTotalSeconds()) return false;
    std::unique_lock lock(m_mutex);
    Jump({.time = std::min<StreamTime>(std::chrono::milliseconds(nMilliseconds), m_file.GetLast().time)}, lock);
    return true;
}

bool CFilePort::StepForward() {
    std::unique_lock lock(m_mutex);
    if ((m_position ? m_position->nNumber + 1 : 0) >= GetTotalFrames()) return false;
    lock.unlock();
    CPlayPort::StepForward();
    lock.lock();
    AwaitShown(lock);
    return true;
}

bool CFilePort::StepBackward() {
    std::unique_lock lock(m_mutex);
    if (!m_file.HasPictures() || !m_position || m_position->nNumber == 0) return false;
    m_wanted.bPaused = true;
    Jump({.nNumber = m_position->nNumber - 1}, lock);
    return true;
}

void CFilePort::Jump(const Target& target, std::unique_lock<std::mutex>& lock) {
    m_wanted.target = target;
    m_wanted.bRestart = true;
    m_wanted.nSteps = 0;
    m_bEnded = false;
    Wake();
    AwaitShown(lock);
}

void CFilePort::Restart(const std::optional<Target>& target, bool bMayReorder) {
    m_file.Seek([&](const PictureStamp& key) { return key.nNumber == target->nNumber || target->IsAfter(key); },
                bMayReorder);
    m_bReadAll = false;
}

std::optional<PlayPacket> CFilePort::TakePacket() {
    if (!m_bReadAll) {
        if (std::optional<PlayPacket> packet = m_file.Read()) return packet;
        m_bReadAll = true;
        return PlayPacket();
    }
    std::lock_guard lock(m_mutex);
    if (m_wanted.bRestart) return std::nullopt;
    m_bEnded = true;
    m_wanted.nSteps = 0;
    m_wanted.target.reset();
    m_arrived.notify_all();
    return std::nullopt;
}
