#include "transport/p2p_connection.h"

#include <vector>

#include "message/inner_messages.h"
#include "runtime/byte_writer.h"
#include "runtime/log_writer.h"
#include "runtime/text.h"
#include "transport/client_table.h"

namespace {

constexpr size_t kMaxUuid = 63;
constexpr size_t kMaxFrame = 0x80000;
constexpr size_t kMediaHeader = 32;
constexpr uint8_t kRealMedia = 0xBC;

CClientTable<CSDKUdxClient>& GetSessions() {
    static auto* const pSessions = new CClientTable<CSDKUdxClient>;
    return *pSessions;
}

}  // namespace

int32_t UdxEngineInit(const char*, uint16_t, int32_t) {
    return 0;
}

void UdxEngineCleanup() {}

CSDKUdxClient::CSDKUdxClient(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId)
    : m_nSession(NextSequenceNo()), m_delivery(this, pListener, nClientId, nParserId, kMaxFrame) {}

CSDKUdxClient::~CSDKUdxClient() {
    GetSessions().Remove(m_nSession, this);
}

int32_t CSDKUdxClient::Connect(const char* szDeviceId, uint32_t nTimeoutMs) {
    std::unique_lock lock(m_mutex);
    m_strUuid = std::string_view(szDeviceId ? szDeviceId : "").substr(0, kMaxUuid);
    const std::string strUuid = m_strUuid;
    m_eState = EState::kClosed;
    lock.unlock();

    GetSessions().Set(m_nSession, this);
    if (const int32_t nResult = StartSession(strUuid, m_nSession)) return nResult;

    lock.lock();
    m_changed.wait_for(lock, std::chrono::milliseconds(nTimeoutMs), [this] { return m_eState != EState::kClosed; });
    const int32_t nResult = m_eState == EState::kUp ? 0 : -1;
    WriteLog("YRP2P Connection STEP 3 %s, session = %u, rt = %d, conid = %d.", strUuid.c_str(), m_nSession, nResult,
             m_nSid);
    return nResult;
}

int32_t CSDKUdxClient::Send(int32_t, AX_OS::CRefPtr<CAutoBuffer>) {
    return kTransportFailed;
}

int32_t CSDKUdxClient::Close() {
    m_delivery.SetListener(nullptr, 0);
    GetSessions().Remove(m_nSession, this);
    SetStateAndSid(EState::kClosed, 0);
    m_gate.AwaitOthers();
    return kTransportSent;
}

bool CSDKUdxClient::IsConnected() const {
    std::lock_guard lock(m_mutex);
    return m_eState == EState::kUp;
}

void CSDKUdxClient::SetOwner(const Owner& owner) {
    std::lock_guard lock(m_mutex);
    m_owner = owner;
}

CSDKUdxClient::Owner CSDKUdxClient::GetOwner() const {
    std::lock_guard lock(m_mutex);
    return m_owner;
}

void CSDKUdxClient::SetStateAndSid(EState eState, int32_t nSid) {
    std::lock_guard lock(m_mutex);
    m_eState = eState;
    m_nSid = nSid;
    m_changed.notify_all();
}

AX_OS::CRefPtr<CSDKUdxClient> CSDKUdxClient::FindSession(uint32_t nSession) {
    return GetSessions().Find(nSession);
}

AX_OS::CRefPtr<CSDKUdxClient> CSDKUdxClient::RemoveSession(uint32_t nSession) {
    auto client = GetSessions().Find(nSession);
    if (client) GetSessions().Remove(nSession, client.Get());
    return client;
}

void CSDKUdxClient::OnP2PEvent(int32_t nEvent, int32_t nSid, std::span<const uint8_t> data, uint32_t nSession) {
    const auto client = FindSession(nSession);
    if (!client) return;
    client->m_gate.Enter();
    client->Serve(nEvent, nSid, data);
    client->m_gate.Leave();
}

void CSDKUdxClient::Serve(int32_t nEvent, int32_t nSid, std::span<const uint8_t> data) {
    switch (nEvent) {
        case kP2PSessionUp:
            WriteLog("YRP2P Connection STEP 2  success, sid = %d, session = %u.", nSid, m_nSession);
            return SetStateAndSid(EState::kUp, nSid);
        case kP2PSessionFailed:
            WriteLog("YRP2P Connection STEP 2 FAIL, sid = %d, session = %u.", nSid, m_nSession);
            return SetStateAndSid(EState::kFailed, nSid);
        case kP2PSessionClosed:
            return OnClosed(nSid);
        case kP2PData:
            return OnData(data);
        case kP2PMessageRead:
            return WriteLog("P2P_IDM_MSG_READ %zu", data.size());
        case kP2PMessageMissing:
            return WriteLog("P2P_IDM_MSG_NOT_EXIST %zu", data.size());
        default:
            return;
    }
}

void CSDKUdxClient::OnClosed(int32_t nSid) {
    {
        std::lock_guard lock(m_mutex);
        if (m_eState == EState::kClosed) return;
        WriteLog("CSDKUdxClient::OnClose, uuid = %s, sid = %d, session = %u.", m_strUuid.c_str(), nSid, m_nSession);
        m_eState = EState::kClosed;
    }
    m_delivery.OnRecvPdu(AX_OS::MakeRef<CInterOnDisconnect>(0, m_delivery.GetClientId()));
}

void CSDKUdxClient::OnData(std::span<const uint8_t> data) {
    const Owner owner = GetOwner();
    std::vector<uint8_t> frame(kMediaHeader + data.size());
    CFieldWriter fields(frame.data(), frame.size());
    if (owner.nHasHeaders == 0) {
        fields.U8At(0, kRealMedia);
        fields.U32At(4, static_cast<uint32_t>(data.size()));
        fields.U8At(8, static_cast<uint8_t>(owner.nChannel));
        fields.U8At(24, static_cast<uint8_t>(owner.nStream + 4));
    }
    fields.BytesAt(kMediaHeader, data);
    m_delivery.OnData(frame);
}
