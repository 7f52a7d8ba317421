#include "device/features/trans_channels.h"

#include "framework/sdk_data_center.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

namespace {

constexpr uint8_t kSerialOperationByte = 9;

// An answer repeats the tunnel and the request's serial number, so no request has to wait for another.
CPendingRequests::Key KeyOf(const CTunnelFields& fields) {
    return {uint32_t{fields.m_nByte20} << 8 | CTunnelProto::kCommand, fields.m_nTunnelId};
}

}  // namespace

bool CTransChannels::OnRequest(const Request& request) {
    const uint8_t nCommand = request->GetCommand();
    if (nCommand != CDevSerial::kCommand && nCommand != CTunnelProto::kCommand) return false;
    if (m_connection.IsP2P()) {
        m_connection.AnswerItself(request, -2);
    } else if (const auto serial = request.Cast<CDevSerial>()) {
        OnSerialReq(serial);
    } else if (const auto tunnel = request.Cast<CTunnelProto>()) {
        OnTunnelReq(tunnel);
    }
    return true;
}

bool CTransChannels::OnFrame(const Answer& frame, uint32_t) {
    const uint8_t nCommand = frame->GetCommand();
    if (nCommand != CDevSerialAck::kCommand && nCommand != CTunnelProtoAck::kCommand) return false;
    if (const auto serial = frame.Cast<CDevSerialAck>()) {
        OnSerialAck(serial);
    } else if (const auto tunnel = frame.Cast<CTunnelProtoAck>()) {
        OnTunnelAck(tunnel);
    }
    return true;
}

// On the thread that receives: an owner only puts the data among the login's events, and the pipes stay free for
// requests however much of it comes.
void CTransChannels::Deliver(const ChannelKey& channel, const CPduRef& data) const {
    if (const auto owner = FindOwner(channel)) owner->DealPdu(data);
}

CoreFrame::CCommMdlRef CTransChannels::FindOwner(const ChannelKey& channel) const {
    const auto strOwner = m_owners.Find(channel);
    return strOwner ? CSDKDataCenter::GetInstance().FindCommMdl(*strOwner) : nullptr;
}

// The port stays open for whoever has opened it after the one that closes it now.
bool CTransChannels::IsTakenOver(const ChannelKey& port, const CPduRef& request) const {
    const auto owner = FindOwner(port);
    return owner && owner->GetName() != request->GetSrcCommMdl();
}

// --- Serial ports. Of their requests the device answers only the question for the parameters.

void CTransChannels::OnSerialReq(const CRefPtr<CDevSerial>& request) {
    if (request->m_nOperation == CDevSerial::kSwitch) {
        const ChannelKey port{kSerialPort, request->m_nPort};
        if (request->m_nEnable != 0) {
            m_owners.Set(port, request->GetSrcCommMdl());
        } else if (IsTakenOver(port, request)) {
            return m_connection.AnswerItself(request, 0);
        } else {
            m_owners.Take(port);
        }
    }
    const ESendMode eMode = request->m_nOperation == CDevSerial::kQuery ? kAskDevice : kConfirm;
    m_connection.SendToConnection(request, eMode, kSerialOperationByte);
}

void CTransChannels::OnSerialAck(const CRefPtr<CDevSerialAck>& frame) {
    if (m_connection.NormalAck(frame, CDevSerial::kCommand, kSerialOperationByte)) return;
    Deliver({kSerialPort, frame->m_nPort}, frame);
}

// --- Tunnels

void CTransChannels::OnTunnelReq(const CRefPtr<CTunnelProto>& request) {
    const ChannelKey tunnel{kTunnel, request->m_nByte20};
    if (request->m_nOperation == CTunnelFields::kOpen) m_owners.Set(tunnel, request->GetSrcCommMdl());
    if (request->m_nOperation == CTunnelFields::kClose) m_owners.Take(tunnel);
    m_connection.GetPending().Add(KeyOf(*request), request, request->Encode());
}

// One frame can be both data and an answer.
void CTransChannels::OnTunnelAck(const CRefPtr<CTunnelProtoAck>& frame) {
    if (frame->m_nOperation == CTunnelFields::kData) Deliver({kTunnel, frame->m_nByte20}, frame);
    if (const CPduRef request = m_connection.GetPending().Take(KeyOf(*frame))) m_connection.Post(frame, request);
}

// --- Serial ports over F6

bool CTransChannels::OnInnerMessage(const InnerMessage& message) {
    switch (message->GetInnerId()) {
        case kInterF6OpenComm:
            OnF6OpenCommReq(message.Cast<CInterF6OpenComm>());
            return true;
        case kInterF6CloseComm:
            OnF6CloseCommReq(message.Cast<CInterF6CloseComm>());
            return true;
        case kInterF6CommData:
            m_connection.SendF6Request(message);
            return true;
        default:
            return false;
    }
}

bool CTransChannels::OnF6Message(const CF6ProtocolAck&, const InnerMessage& message, const CPduRef& call) {
    if (message->GetInnerId() == kInterF6CommData) {
        OnF6CommData(message.Cast<CInterF6CommData>());
        return true;
    }
    const auto opened = message->m_nResult >= 0 ? call.Cast<CInterF6OpenComm>() : nullptr;
    if (opened && opened->HasSynchronize()) m_owners.Set({kF6Port, opened->m_nChannel}, opened->GetSrcCommMdl());
    return false;
}

// The device may refuse: until it has accepted, a port that is open stays its owner's.
void CTransChannels::OnF6OpenCommReq(const CRefPtr<CInterF6OpenComm>& request) {
    const ChannelKey port{kF6Port, request->m_nChannel};
    if (!FindOwner(port)) m_owners.Set(port, request->GetSrcCommMdl());
    m_connection.SendF6Request(request);
}

void CTransChannels::OnF6CloseCommReq(const CRefPtr<CInterF6CloseComm>& request) {
    const ChannelKey port{kF6Port, request->m_nChannel};
    if (IsTakenOver(port, request)) return m_connection.RefuseF6Request(request);
    m_connection.SendF6Request(request);
    m_owners.Take(port);
}

void CTransChannels::OnF6CommData(const CRefPtr<CInterF6CommData>& message) {
    Deliver({kF6Port, message->m_nChannel}, message);
}
