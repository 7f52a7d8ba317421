#include "transport/nat/nat_connection.h"

#include <vector>

#include "message/inner_messages.h"
#include "qvnet/errors.h"
#include "runtime/diagnostics.h"
#include "runtime/json/json.h"
#include "runtime/log_writer.h"
#include "runtime/settings.h"
#include "runtime/text.h"
#include "runtime/threads.h"
#include "transport/client_table.h"
#include "transport/nat/nat.h"

using namespace std::chrono_literals;

namespace {

constexpr uint32_t kConnectTimeoutMs = 6000;
constexpr uint16_t kSecondLocalPort = 3000;
constexpr int kStatusPolls = 5;

CWQNat& GetNat() {
    static auto* const pNat = new CWQNat;
    return *pNat;
}

// The connections that have a link.
CClientTable<TPWQNatClient>& GetClients() {
    static auto* const pClients = new CClientTable<TPWQNatClient>;
    return *pClients;
}

// A media record becomes a frame of the device protocol: the type word tells where it belongs.
std::vector<uint8_t> MakeMediaFrame(uint16_t nType, std::span<const uint8_t> data) {
    constexpr size_t kHeader = 32;
    constexpr uint8_t kRealMedia = 0xBC;
    const uint8_t nKind = nType >> 8 & 7;
    const uint8_t nStream = nType >> 13 & 3;
    std::vector<uint8_t> frame(kHeader + data.size());
    CFieldWriter fields(frame.data(), frame.size());
    fields.U8At(0, kRealMedia);
    fields.U32At(4, static_cast<uint32_t>(data.size()));
    fields.U8At(8, static_cast<uint8_t>(nType));
    fields.U8At(20, nKind != 0 ? nType >> 11 & 1 : 0);
    fields.U8At(21, nKind);
    fields.U8At(22, 1);
    fields.U8At(24, nStream != 0 ? nStream + 4 : 0);
    fields.BytesAt(kHeader, data);
    return frame;
}

// What a device has told the service counts only when the service sees it there. Returns the port, or 0.
uint16_t ReadPublicAddress(std::string_view strReply, const std::string& strService, std::string& strAddress) {
    CJson reply;
    reply.Parse(strReply);
    const std::string strTold = reply.View()["ip4address"].Or("");
    if (strTold != strService.substr(0, strService.find(':'))) return 0;
    strAddress = strTold;
    return reply.View()["wanport"].Or(uint16_t{0});
}

}  // namespace

int32_t WQNatGlobalInit(const char* szService, uint16_t nPort) {
    const int32_t nResult = TPWQNat::Init(szService, nPort, 0);
    return nResult < 0 ? TPWQNat::Init(szService, nPort, kSecondLocalPort) : nResult;
}

void WQNatGlobalCleanup() {
    for (const auto& client : GetClients().GetAll())
        client->Close();
    TPWQNat::Exit();
}

// --- TPWQNat

int32_t TPWQNat::Init(const char* szService, uint16_t nPort, uint16_t nLocalPort) {
    if (!szService || nPort == 0) return 0;
    CWQNat& nat = GetNat();
    nat.wq_nat_set_timeout(kConnectTimeoutMs);
    const int32_t nResult =
        nat.wq_nat_init(szService, nPort, nullptr, nLocalPort,
                        {.onConnected = TPWQNatClient::WQNatOnConnect,
                         .onDisconnected = TPWQNatClient::WQNatOnDisconnect,
                         .onData = TPWQNatClient::WQNatDispatchData,
                         .onRecord = [](int32_t nLinkId, const CWQBlockType& type, std::span<const uint8_t> data) {
                             TPWQNatClient::WQNatOnRecv(nLinkId, type.nType, data);
                         }});
    WriteLog("wq_nat_init %s:%d, version:%d, ret = %d", szService, nPort, nat.wq_nat_get_version(), nResult);
    if (nResult < 1) return -1;
    nat.wq_nat_set_key(GetSetting("nat.key", "").c_str());
    for (int i = 0; i < kStatusPolls; ++i) {
        const int32_t nStatus = nat.wq_nat_get_status();
        WriteLog("wq_nat_get_status, ret = %d", nStatus);
        if (nStatus > 0) return nStatus;
        // Registration takes a moment only, when all is well.
        const auto end = CWQClock::now() + NatTime(500ms);
        while (nat.wq_nat_get_status() <= 0 && CWQClock::now() < end)
            AX_OS::SleepMs(5);
    }
    WriteLog("wq_nat_get_status FAIL");
    return -1;
}

int32_t TPWQNat::Exit() {
    return GetNat().wq_nat_exit();
}

int32_t TPWQNat::QueryDeviceNat(const char* szDeviceId, char* szState, size_t nStateSize, char* szAddress,
                                size_t nAddressSize, uint16_t* pPort) {
    if (!szDeviceId) return static_cast<int32_t>(QVNET_ERROR_PARAMETER);
    char szReply[1024];
    std::string strService;
    const int32_t nReply = GetNat().wq_nat_query(szDeviceId, szReply, strService);
    int32_t nResult = nReply;
    if (szState && nStateSize > 0 && !strService.empty()) {
        if (strService.size() >= nStateSize) {
            nResult = static_cast<int32_t>(QVNET_ERROR_BUFFER_TOO_SMALL);
        } else {
            SafeStrCopy(szState, strService, nStateSize);
        }
    }
    if (szAddress && nAddressSize > 0 && pPort && nReply > 0) {
        std::string strAddress;
        *pPort = ReadPublicAddress(FieldText(szReply, static_cast<size_t>(nReply)), strService, strAddress);
        SafeStrCopy(szAddress, strAddress, nAddressSize);
    }
    if (nResult >= 0) return 0;
    return nResult == -1 ? static_cast<int32_t>(QVNET_ERROR_NAT_NO_DEVICE) : -1;
}

CNatAddressQuery::CNatAddressQuery(const std::string& strDeviceId) {
    if (GetNat().Ask(strDeviceId, m_question) == 0) m_end = CWQClock::now() + NatTime(2s);
}

bool CNatAddressQuery::Poll(std::string& strAddress, uint16_t& nPort) const {
    char szReply[1024];
    std::string strService;
    nPort = 0;
    if (CWQClock::now() >= m_end) return true;
    const auto nReply = GetNat().TakeAnswer(m_question, szReply, strService);
    if (nReply.value_or(0) > 0) {
        nPort = ReadPublicAddress(FieldText(szReply, static_cast<size_t>(*nReply)), strService, strAddress);
    }
    return nReply.has_value();
}

// --- TPWQNatClient

TPWQNatClient::~TPWQNatClient() {
    CloseLink(ForgetLink());
}

int32_t TPWQNatClient::Connect(const char* szDeviceId, bool bWait) {
    if (!StartConnecting(szDeviceId, bWait)) return -1;
    const int32_t nResult = RequestLink(szDeviceId, bWait);
    if (nResult >= 1 && GetPeerAddress().empty()) {
        char szAddress[64] = {};
        TPWQNat::QueryDeviceNat(szDeviceId, szAddress, sizeof(szAddress));
        std::lock_guard lock(m_mutex);
        m_strPeerAddress = szAddress;
    }
    return FinishConnect(nResult);
}

bool TPWQNatClient::BeginConnect(const char* szDeviceId) {
    if (!StartConnecting(szDeviceId, true)) return false;
    const int32_t nResult = RequestLink(szDeviceId, false);
    return nResult >= 1 || FinishConnect(nResult) >= 1;
}

int32_t TPWQNatClient::PollConnect() {
    std::unique_lock lock(m_mutex);
    const Link link = m_link;
    const bool bUndecided = link.nId != 0 && !m_bUp;
    if (bUndecided && CWQClock::now() < m_connectEnd) return 0;
    lock.unlock();
    if (bUndecided) CloseLink(link);
    return FinishConnect(bUndecided ? 0 : link.nId);
}

// True when the caller may look for a link. Whoever hears of the outcome here isn't told of a loss before.
bool TPWQNatClient::StartConnecting(const char* szDeviceId, bool bHearsOutcome) {
    // An earlier link may still be reporting its end.
    m_gate.AwaitOthers();
    if (!szDeviceId || m_gate.IsBusy()) return false;
    std::lock_guard lock(m_mutex);
    if (m_bClosed || m_bConnecting || m_link.nId != 0) return false;
    m_bConnecting = bHearsOutcome;
    m_connectEnd = CWQClock::now() + NatTime(std::chrono::milliseconds(kConnectTimeoutMs));
    return true;
}

int32_t TPWQNatClient::RequestLink(const char* szDeviceId, bool bWait) {
    const auto take = [this](int32_t nLinkId, uint32_t nSessionId) { TakeLink({nLinkId, nSessionId}); };
    const int32_t nResult = GetNat().wq_nat_connect(szDeviceId, bWait, take);
    WriteLog("wq_nat_connect %s, ret = %d", szDeviceId, nResult);
    return nResult;
}

void TPWQNatClient::TakeLink(const Link& link) {
    GetClients().Set(static_cast<uint32_t>(link.nId), this);
    std::unique_lock lock(m_mutex);
    m_link = link;
    m_bUp = false;
    if (!m_bClosed) return;
    lock.unlock();
    CloseLink(link);
}

void TPWQNatClient::CloseLink(const Link& link) {
    if (link.nId != 0) GetNat().wq_nat_close(link.nId, link.nSessionId);
}

void TPWQNatClient::NoteUp(int32_t nLinkId) {
    std::lock_guard lock(m_mutex);
    if (m_link.nId == nLinkId) m_bUp = true;
}

int32_t TPWQNatClient::FinishConnect(int32_t nResult) {
    {
        std::lock_guard lock(m_mutex);
        if (std::exchange(m_bConnecting, false)) m_bUp = true;
        // Unless it has been lost, or closed, in the meantime.
        if (nResult >= 1 && m_link.nId == nResult && !m_bClosed) return nResult;
    }
    ForgetLink();
    return -1;
}

TPWQNatClient::Link TPWQNatClient::GetLink() const {
    std::lock_guard lock(m_mutex);
    return m_link;
}

// Returns the link that it was.
TPWQNatClient::Link TPWQNatClient::ForgetLink() {
    std::unique_lock lock(m_mutex);
    const Link link = std::exchange(m_link, {});
    lock.unlock();
    if (link.nId != 0) GetClients().Remove(static_cast<uint32_t>(link.nId), this);
    return link;
}

// The listener hears of the loss of what it knows as connected.
void TPWQNatClient::LoseLink(int32_t nLinkId) {
    GetClients().Remove(static_cast<uint32_t>(nLinkId), this);
    {
        std::lock_guard lock(m_mutex);
        if (m_link.nId != nLinkId) return;
        m_bLostSends = !GetNat().HasPeerTakenAll(m_link.nId, m_link.nSessionId);
        m_link = {};
        if (m_bConnecting) nLinkId = 0;
    }
    if (nLinkId != 0) m_pListener->onDisconnect(0, nLinkId);
}

void TPWQNatClient::Disconnect(int32_t nLinkId) {
    CloseLink(GetLink());
    LoseLink(nLinkId);
}

int32_t TPWQNatClient::Send(int32_t, AX_OS::CRefPtr<CAutoBuffer> buffer) {
    const Link link = GetLink();
    if (link.nId == 0 || !buffer) return kTransportFailed;
    const int32_t nSent = GetNat().wq_nat_send(link.nId, buffer->GetBytes(), true, false, link.nSessionId);
    if (nSent == CWQOutbox::kFull) return kTransportQueueFull;
    return nSent >= 1 ? kTransportSent : kTransportFailed;
}

int32_t TPWQNatClient::SendToPort(uint16_t nPort, std::span<const uint8_t> data) {
    const Link link = GetLink();
    return link.nId == 0 || nPort == 0 ? 0 : GetNat().wq_nat_send_port(link.nId, nPort, data, link.nSessionId);
}

int32_t TPWQNatClient::Close() {
    {
        std::lock_guard lock(m_mutex);
        m_bClosed = true;
    }
    CloseLink(ForgetLink());
    m_gate.AwaitOthers();
    return kTransportSent;
}

bool TPWQNatClient::IsConnected() const {
    std::lock_guard lock(m_mutex);
    return m_link.nId != 0 && m_bUp && !m_bConnecting;
}

bool TPWQNatClient::HasPeerTakenAll() const {
    std::lock_guard lock(m_mutex);
    return m_link.nId == 0 ? !m_bLostSends : GetNat().HasPeerTakenAll(m_link.nId, m_link.nSessionId);
}

std::string TPWQNatClient::GetPeerAddress() const {
    std::lock_guard lock(m_mutex);
    return m_strPeerAddress;
}

void TPWQNatClient::WQNatOnConnect(int32_t nLinkId) {
    DebugLine("-------------------->OnConnect conn_id:%d\n", nLinkId);
    if (const auto client = GetClients().Find(static_cast<uint32_t>(nLinkId))) client->NoteUp(nLinkId);
}

void TPWQNatClient::WQNatOnDisconnect(int32_t nLinkId, int32_t nReason) {
    static constexpr const char* kReasons[] = {"对方不在线", "连接超时断线", "连接失败", "自己或对方关闭连接"};
    if (nReason >= 1 && nReason <= 4) {
        DebugLine("-------------------->OnDisconnect conn_id:%d %s\n", nLinkId, kReasons[nReason - 1]);
    } else {
        DebugLine("-------------------->OnDisconnect conn_id:%d ret:%d\n", nLinkId, nReason);
    }
    const auto client = GetClients().Find(static_cast<uint32_t>(nLinkId));
    if (!client) return;
    client->m_gate.Enter();
    client->LoseLink(nLinkId);
    client->m_gate.Leave();
}

void TPWQNatClient::WQNatDispatchData(int32_t nLinkId, std::span<const uint8_t> data) {
    const auto client = GetClients().Find(static_cast<uint32_t>(nLinkId));
    if (!client) return;
    client->m_gate.Enter();
    client->m_pListener->onData(0, nLinkId, data, {});
    client->m_gate.Leave();
}

void TPWQNatClient::WQNatOnRecv(int32_t nLinkId, uint16_t nType, std::span<const uint8_t> data) {
    constexpr uint16_t kMedia = 0x8000;
    if (data.empty()) return;
    if (nType & kMedia) {
        WQNatDispatchData(nLinkId, MakeMediaFrame(nType, data));
    } else {
        WQNatDispatchData(nLinkId, data);
    }
}

// --- CSDKWQClient

int32_t CSDKWQClient::Close() {
    m_delivery.SetListener(nullptr, 0);
    return TPWQNatClient::Close();
}

int32_t CSDKWQClient::onData(uint32_t, int32_t nConnId, std::span<const uint8_t> data, const CNetAddress&) {
    // The stream makes no sense any more.
    if (m_delivery.OnData(data) == CCommHelper::kBroken) Disconnect(nConnId);
    return 0;
}

int32_t CSDKWQClient::onDisconnect(uint32_t nEngineId, int32_t nConnId) {
    DebugLine("[qvnetsdk]SDK WQClient onDisconnect, conid = %d.\n", nConnId);
    m_delivery.Reset();  // it may be connected again
    m_nConState = 1;
    m_delivery.OnRecvPdu(AX_OS::MakeRef<CInterOnDisconnect>(nEngineId, m_delivery.GetClientId()));
    return 0;
}
