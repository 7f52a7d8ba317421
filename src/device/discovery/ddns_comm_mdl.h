// Carries a question to a server that knows where devices are. Each question has a module of its own, which takes the
// place of the connection to a device.
#pragma once

#include <chrono>
#include <mutex>

#include "framework/comm_mdl.h"
#include "protocol/control_messages.h"
#include "transport/sdk_clients.h"

class CDDNSCommMdl final : public CoreFrame::CCommMdl, public ISDKTPListener {
  public:
    CDDNSCommMdl() : CCommMdl(true) {}

    void Stop() override;
    void DealPdu(const CoreFrame::CPduRef& pdu) override;
    void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) override;
    bool Poll() override;

  private:
    using Clock = std::chrono::steady_clock;
    struct Query {
        AX_OS::CRefPtr<CDDNSRequest> request;
        AX_OS::CRefPtr<CSDKTcpClient> client;
        Clock::time_point connectDeadline;  // the farthest there is once it is connected
    };

    void SendRequest(const AX_OS::CRefPtr<CDDNSRequest>& request);
    void OnConnect(const ISDKConnection* pConnection, bool bConnected);
    void OnAnswer(const CoreFrame::CPduRef& answer);
    void Refuse(const Query& query);

    std::mutex m_mutex;  // not held while a connection is closed
    bool m_bStopped = false;
    Query m_query;  // empty until there is one
};
