// A socket that closes itself.
#pragma once

#include <unistd.h>

#include <utility>

class CSocketHandle {
  public:
    CSocketHandle() = default;
    explicit CSocketHandle(int nSocket) : m_nSocket(nSocket) {}
    CSocketHandle(CSocketHandle&& other) noexcept : m_nSocket(std::exchange(other.m_nSocket, -1)) {}
    CSocketHandle& operator=(CSocketHandle&& other) noexcept {
        std::swap(m_nSocket, other.m_nSocket);
        return *this;
    }
    ~CSocketHandle() { Reset(); }

    int Get() const { return m_nSocket; }
    explicit operator bool() const { return m_nSocket >= 0; }
    int Release() { return std::exchange(m_nSocket, -1); }
    void Reset() {
        if (m_nSocket >= 0) close(std::exchange(m_nSocket, -1));
    }

  private:
    int m_nSocket = -1;
};
