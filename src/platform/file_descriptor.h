// A socket, file or event of the system that closes itself.
#pragma once

#include <unistd.h>

#include <utility>

class CFileDescriptor {
  public:
    CFileDescriptor() = default;
    explicit CFileDescriptor(int nDescriptor) : m_nDescriptor(nDescriptor) {}
    CFileDescriptor(CFileDescriptor&& other) noexcept : m_nDescriptor(std::exchange(other.m_nDescriptor, -1)) {}
    CFileDescriptor& operator=(CFileDescriptor&& other) noexcept {
        std::swap(m_nDescriptor, other.m_nDescriptor);
        return *this;
    }
    ~CFileDescriptor() { Reset(); }

    int Get() const { return m_nDescriptor; }
    explicit operator bool() const { return m_nDescriptor >= 0; }
    int Release() { return std::exchange(m_nDescriptor, -1); }
    void Reset() {
        if (m_nDescriptor >= 0) close(std::exchange(m_nDescriptor, -1));
    }

  private:
    int m_nDescriptor = -1;
};
