// What connections and listening sockets have in common: the settings that their owners may change at any time.
#pragma once

#include <atomic>
#include <cstdint>

class ITPObject {
  public:
    explicit ITPObject(uint32_t nEngineId) : m_nEngineId(nEngineId) {}

    uint32_t GetEngineId() const { return m_nEngineId; }

    // Whether silence counts as a loss.
    void EnableHeartbeat(bool bEnable) { m_bTimeoutCheck = bEnable; }
    bool IsHeartbeatEnabled() const { return m_bTimeoutCheck; }

    // How many sends may wait: 1 to 65534. Returns 1, or -1 for another number, which changes nothing.
    int32_t SetSendQueueMax(int32_t nMax) {
        if (nMax < 1 || nMax > 65534) return -1;
        m_nSendQueueMax = nMax;
        return 1;
    }
    int32_t GetSendQueueMax() const { return m_nSendQueueMax; }

  private:
    const uint32_t m_nEngineId;  // what the owner calls the object; 0 for connections that the library opens
    std::atomic<bool> m_bTimeoutCheck{true};
    std::atomic<int32_t> m_nSendQueueMax{10000};
};
