// What the exchanges with the whole local network share: open, send, wait, close, all on the caller's thread.
//
// These modules are not registered. Each serves one call of the application.
#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <mutex>
#include <optional>

#include "framework/comm_mdl.h"
#include "transport/nat/socket.h"
#include "transport/sdk_clients.h"

class CDiscoveryMdl : public CoreFrame::CCommMdl, public ISDKTPListener {
  public:
    // Ends the exchange that is running, and returns when its sockets are closed.
    void Stop() override;
    void OnNetPacket(CoreFrame::CPduRef, ISDKConnection*, uint32_t) override {}

  protected:
    struct Ports {
        uint16_t nLocal = 0;
        uint16_t nRemote = 0;
    };

    // Broadcasts a request and keeps the link open for the wait, or until Finish. False when nothing was sent.
    bool Broadcast(CSDKBroadcast& link, Ports ports, AX_OS::CRefPtr<CAutoBuffer> request,
                   std::chrono::milliseconds wait);
    // From OnNetPacket: the answer is there.
    void Finish() { m_end->Set(); }

    // For an exchange on a socket of its own: held while that is open. Not locked when the module has been stopped.
    std::unique_lock<std::mutex> BeginExchange();
    // Until the socket, if there is one, has something to read. False when the time is over or the exchange is to end.
    bool Await(std::chrono::steady_clock::time_point end, int nSocket = -1);

  private:
    std::atomic<bool> m_bStopped{false};
    std::mutex m_exchangeMutex;
    std::optional<CWakeSignal> m_end{std::in_place};  // none after the stop
};
