// A listening socket and the connections that it has accepted.
//
// A thread of its own waits for connections. The owner is asked about each through onConnect and may refuse it. Those
// that are taken are served by the socket engine like any other, and the server holds them until they are closed.
#pragma once

#include <atomic>
#include <cstdint>
#include <thread>

#include "runtime/locked_map.h"
#include "runtime/threads.h"
#include "transport/port_context.h"

class TPTCPServer : public ITPObject {
  public:
    TPTCPServer(ITPListener* pOwner, uint32_t nEngineId) : ITPObject(nEngineId), m_pOwner(pOwner) {}
    // A derived server calls Stop in its own destructor: until then the accept thread uses it.
    virtual ~TPTCPServer() { Stop(); }

    // 1 when it listens, else -1. No address, "" and "0.0.0.0" mean all.
    int32_t Listen(const char* szLocal, uint16_t nPort);
    uint16_t GetLocalPort() const;

    // Ends the accept thread, then closes the listening socket and every connection. Returns 1. Not to be called from
    // onConnect.
    int32_t Stop();

    // 0, or 1 when there is no such connection.
    int32_t CloseClient(int32_t nConnId);
    int32_t SendToClient(int32_t nConnId, int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer);
    void SetClientRecv(int32_t nConnId, bool bPaused);

    // The owner calls it every few seconds: it lets closed connections go, and gives up those that have been silent for
    // too long, unless the check is switched off here or there.
    int32_t CheckClients();

  protected:
    // Makes the object for an accepted socket. Empty: the socket is closed.
    virtual AX_OS::CRefPtr<TPPortContext> CreateClient(int32_t nConnId, CFileDescriptor socket,
                                                       const CNetAddress& peer);

  private:
    void AcceptLoop();
    void OnNewClient(CFileDescriptor socket, const CNetAddress& peer);
    int32_t TakeClient(int32_t nConnId, CFileDescriptor socket, const CNetAddress& peer);
    AX_OS::CRefPtr<TPPortContext> FindOpen(int32_t nConnId) const;
    void LogStatistics();

    ITPListener* const m_pOwner;
    CFileDescriptor m_socket;
    std::thread m_acceptThread;
    AX_OS::CEventObject m_stopped;
    CLockedMap<int32_t, AX_OS::CRefPtr<TPPortContext>> m_clients;
    std::atomic<uint32_t> m_nAccepted{0};
    std::atomic<uint32_t> m_nRemoved{0};
};
