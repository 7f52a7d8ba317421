#include "device/discovery/ddns_comm_mdl.h"

#include <utility>

#include "message/inner_messages.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

void CDDNSCommMdl::Stop() {
    std::unique_lock lock(m_mutex);
    m_bStopped = true;
    const Query query = std::exchange(m_query, {});
    lock.unlock();
    if (query.client) query.client->Close();
}

void CDDNSCommMdl::DealPdu(const CPduRef& pdu) {
    if (const auto request = pdu.Cast<CDDNSRequest>()) SendRequest(request);
}

void CDDNSCommMdl::SendRequest(const CRefPtr<CDDNSRequest>& request) {
    constexpr std::chrono::milliseconds kConnectWait(1500);
    const Query query{request, new CSDKTcpClient(this, 0, kDvripParser), Clock::now() + kConnectWait};
    std::unique_lock lock(m_mutex);
    if (m_bStopped) return;
    const Query earlier = std::exchange(m_query, query);
    lock.unlock();
    if (earlier.client) earlier.client->Close();
    // The outcome comes as an event: this thread delivers the messages of other logins, too.
    const auto nPort = static_cast<uint16_t>(request->m_nServerPort);
    if (query.client->Open(request->m_strServerAddress.c_str(), nPort) < 0) OnConnect(query.client.Get(), false);
}

void CDDNSCommMdl::OnNetPacket(CPduRef pdu, ISDKConnection* pConnection, uint32_t) {
    if (const auto event = pdu.Cast<CInterOnConnect>()) {
        OnConnect(pConnection, event->m_bConnected);
    } else if (pdu.Cast<CDDNSRequestAck>()) {
        OnAnswer(pdu);
    }
}

void CDDNSCommMdl::OnConnect(const ISDKConnection* pConnection, bool bConnected) {
    std::unique_lock lock(m_mutex);
    if (m_query.client.Get() != pConnection) return;  // replaced meanwhile
    m_query.connectDeadline = Clock::time_point::max();
    const Query query = m_query;
    lock.unlock();
    if (!bConnected || query.client->Send(0, query.request->Encode()) <= 0) Refuse(query);
}

void CDDNSCommMdl::OnAnswer(const CPduRef& answer) {
    std::unique_lock lock(m_mutex);
    const auto request = m_query.request;
    lock.unlock();
    if (request) PostPdu(answer, request);
}

bool CDDNSCommMdl::Poll() {
    std::unique_lock lock(m_mutex);
    const Query query = m_query;
    const bool bOverdue = query.client && Clock::now() >= query.connectDeadline;
    if (bOverdue) m_query = {};
    lock.unlock();
    if (bOverdue) {
        query.client->Close();
        Refuse(query);
    } else if (query.client) {
        query.client->DoHeartbeat();
    }
    return false;
}

void CDDNSCommMdl::Refuse(const Query& query) {
    constexpr int32_t kNotSent = -2;
    PostPdu(query.request->CreateAck(kNotSent), query.request);
}
