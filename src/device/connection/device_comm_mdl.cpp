#include "device/connection/device_comm_mdl.h"

#include <utility>

#include "runtime/intervals.h"
#include "runtime/text.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

CDeviceCommMdl::CDeviceCommMdl()
    : CCommMdl(true),
      m_pending([this](const CPduRef& request, const Frame& frame) { return SendPending(request, frame); }),
      m_linkWork(MakeWork([this](uint32_t nEvent, EEventKind eKind) { return OnLinkWork(nEvent, eKind); })),
      m_pieceWork(MakeWork([this](uint32_t, EEventKind eKind) { return OnPieceWork(eKind); })),
      m_features(MakeDeviceFeatures(*this)) {}

CDeviceCommMdl::~CDeviceCommMdl() {
    Stop();
    if (m_lastLink) m_lastLink->Close();  // one that the device has opened is also its listening server's
}

bool CDeviceCommMdl::Start() {
    return m_linkWork->Begin(2) && m_pieceWork->Begin(1) && std::ranges::all_of(m_features, &CDeviceFeature::Start);
}

void CDeviceCommMdl::Stop() {
    m_linkWork->End();
    m_pieceWork->End();
    for (const auto& pFeature : m_features)
        pFeature->Stop();
    if (IsLoggedIn()) SendLastOrders();
    CloseAllConnections(true);
    ForgetSession();
}

CRefPtr<CDeviceWork> CDeviceCommMdl::MakeWork(CDeviceWork::Handler handler) {
    return AX_OS::MakeRef<CDeviceWork>(this, std::move(handler));
}

bool CDeviceCommMdl::Poll() {
    m_pending.Sweep();
    m_fragments.Sweep();
    for (const auto& pFeature : m_features)
        pFeature->Poll();
    if (!Offer(&CDeviceFeature::ExpectsLinkLoss)) ReportHeldLoss();
    // A look at the links is only worth its time when a heartbeat may be due, or overdue.
    const auto now = Clock::now();
    if (now < m_nextCheck) return false;
    m_nextCheck = now + std::chrono::milliseconds(Intervals().nHeartbeatMs / 20);
    std::unique_lock lock(m_loginMutex);
    const bool bGone = m_login.eState <= kConnecting && !m_login.bReported;
    lock.unlock();
    if (bGone && !NeedsMainLink()) return false;
    for (const Channel& channel : GetChannels())
        channel->CheckConnections();
    for (const ESlot eSlot : {kMainLink, kFirstSubLink, kSecondSubLink}) {
        if (const Link link = GetLink(eSlot)) link->DoHeartbeat();
    }
    return false;
}

// What the session leaves when it ends. Its requests are not answered: their senders wait until their time is over.
void CDeviceCommMdl::ForgetSession() {
    m_nHeldLoss = kMainLink;
    m_pending.Clear();
    m_fragments.Clear();
    for (const auto& pFeature : m_features)
        pFeature->OnSessionDropped();
    std::lock_guard lock(m_f6Mutex);
    m_f6Pieces.clear();
}

CDeviceCommInfo CDeviceCommMdl::GetDeviceInfo() const {
    std::lock_guard lock(m_infoMutex);
    return m_info;
}

bool CDeviceCommMdl::IsLoggedIn() const {
    std::lock_guard lock(m_loginMutex);
    return m_login.eState == kLoggedIn;
}

bool CDeviceCommMdl::IsP2P() const {
    std::lock_guard lock(m_infoMutex);
    return m_info.nLoginKind == QVNET_LOGIN_P2P;
}

void CDeviceCommMdl::AddFlux(uint32_t nBytes) {
    constexpr uint32_t kRestart = 0xFFFCF2BF;
    std::lock_guard lock(m_fluxMutex);
    if (!m_nFlux) return;
    *m_nFlux += nBytes;
    if (*m_nFlux >= kRestart) m_nFlux = 0;
}

uint32_t CDeviceCommMdl::GetFlux() {
    std::lock_guard lock(m_fluxMutex);
    return std::exchange(m_nFlux, 0).value_or(0);
}

// --- Sending

int32_t CDeviceCommMdl::SendFrame(ISDKConnection& link, CDvripPDU& message) {
    return link.Send(TextToInt(message.GetSerial()), message.Encode());
}

int32_t CDeviceCommMdl::SendToConnection(const Request& request, ESendMode eMode, uint8_t nTypeByte) {
    const Frame frame = request->Encode();
    if (eMode == kAskDevice) {
        const uint32_t nType = nTypeByte != 0 ? frame->GetData()[nTypeByte] : 0;
        m_pending.Add({request->GetCommand(), nType}, request, frame);
        return kTransportDone;
    }
    const int32_t nResult = SendToMainLink(*request, frame);
    if (eMode == kConfirm) AnswerItself(request, nResult > 0 ? 0 : -2);
    return nResult;
}

int32_t CDeviceCommMdl::SendToMainLink(const CoreFrame::CInnerProtocolStack& message, const Frame& frame) {
    {
        // The application goes on asking during a reconnection. A device may hang up on whoever asks without a login.
        std::lock_guard lock(m_loginMutex);
        const bool bLoggingIn = m_login.eState > kLoggedOut && m_login.eState < kOpening;
        if ((bLoggingIn || m_login.bRefused) && !dynamic_cast<const CDvripLogin*>(&message)) return kTransportFailed;
    }
    const Link link = GetLink(kMainLink);
    return link ? link->Send(TextToInt(message.GetSerial()), frame) : kTransportFailed;
}

// The turn of a request has come.
bool CDeviceCommMdl::SendPending(const CPduRef& request, const Frame& frame) {
    if (frame) return SendToMainLink(*request, frame) > 0;
    const auto call = request.Cast<CInterPdu>();
    return call && SendF6Pieces(call);
}

void CDeviceCommMdl::AnswerItself(const Request& request, int32_t nSubId) {
    if (const CPduRef answer = request->CreateAck(nSubId)) PostPdu(answer, request);
}

int32_t CDeviceCommMdl::Post(const CPduRef& message, const CPduRef& request) {
    return PostPdu(message, request);
}

void CDeviceCommMdl::PostToApi(const CPduRef& message) {
    std::unique_lock lock(m_loginMutex);
    std::string strRequester = m_login.strRequester;
    lock.unlock();
    if (strRequester.empty()) return;
    message->AddDstCommMdl(std::move(strRequester));
    PostPdu(message);
}
