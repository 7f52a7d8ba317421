// A listening server for devices that open their connections themselves and say who they are.
//
//   const CRefPtr<CSDKTcpServer> server(new CSDKTcpServer);
//   const int32_t nId = dataCenter.AddListenServer(server);
//   server->SetServiceCallback(nId, callback, pUser);
//   if (server->StartListen(szAddress, nPort) <= 0) dataCenter.DelListenServer(nId);
//
// A device's first connection is its main link. It gets a module of its own, which takes the connection over; a login
// by the device's serial finds it there. Further links of the device go to the same module. Whoever comes with a serial
// that is taken waits until it is free: a device may dial again before the loss of its last connection has been told.
#pragma once

#include <atomic>
#include <mutex>
#include <set>
#include <string>
#include <vector>

#include "device/connection/reverse_device.h"
#include "framework/session_interfaces.h"
#include "protocol/query_messages.h"
#include "runtime/worker.h"
#include "transport/tcp_server.h"

class CSDKTcpServer final : public TPTCPServer, public IListenServer, public ISDKTPListener, private ITPListener {
  public:
    CSDKTcpServer();
    ~CSDKTcpServer() override { StopServer(); }

    // Once, before it listens.
    void SetServiceCallback(int32_t nServerId, ServiceCallBack callback, void* pUser);
    CCallbackPair<ServiceCallBack> GetServiceCallback() const override { return m_callback; }

    // Above 0 when it listens. No address means any.
    int32_t StartListen(const char* szAddress, uint16_t nPort);
    // Closes all its connections, those of registered devices, too.
    void StopServer() override;
    void OnSerialFree() override;

  private:
    struct Waiting {
        CRegistration registration;
        AX_OS::CRefPtr<CSDKTcpClient> link;
        uint8_t nLinkType = 0;
        uint16_t nChannel = 0;
    };

    // Of the listening socket.
    AX_OS::CRefPtr<TPPortContext> CreateClient(int32_t nConnId, CFileDescriptor socket,
                                               const CNetAddress& peer) override;
    int32_t onData(uint32_t, int32_t, std::span<const uint8_t>, const CNetAddress&) override { return 0; }
    int32_t onClose(uint32_t nEngineId, int32_t nConnId) override;

    // Of the connections that no device module has taken over yet.
    void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) override;
    bool IsPeerKnown() const override { return false; }
    void DealWithRegister(const CDevSystemInfoAck& message, const AX_OS::CRefPtr<CSDKTcpClient>& link);
    void AddDevice(const CRegistration& registration, const AX_OS::CRefPtr<CSDKTcpClient>& link);
    void AddSubLink(const Waiting& subLink);

    void RefuseDevice(const CRegistration& registration, const AX_OS::CRefPtr<CSDKTcpClient>& link);
    size_t KeepWaiting(const Waiting& waiting);
    template <class Condition>
    std::vector<Waiting> TakeWaiting(Condition condition);
    std::set<std::string> GetWaitingDevices();
    void AddWaitingDevices();

    int32_t m_nServerId = 0;
    int32_t m_nPort = 0;
    CCallbackPair<ServiceCallBack> m_callback;
    CWorker m_housekeeper;
    std::atomic<bool> m_bListening{false};

    std::mutex m_mutex;
    std::vector<Waiting> m_waiting;  // for their serials, in the order in which they came
};
