// The connection to a device: one for each login, and one for each device that has registered itself.
//
// --- Its links
//
//   main link          carries the login and every request; the only one that must be there
//   first sub-link     opened by the login
//   second sub-link    opened for F6 alarms, or by the device
//   media links        one for each channel, in its CVideoChannel; opened by the login, by a live view or by the device
//
// Links are opened by one thread at a time, the link work (OnLinkWork), which may wait for the device; only the devices
// that open links themselves bring theirs in through SetReverseClient. Anyone may close them, and does it in two steps:
// take them out of their places under the lock, and close them after it. Stop closes all and for good: a link that is
// still being opened then finds no place any more.
//
// --- Logging in
//
//            LoginReq           connected            challenge          accepted            links are open
//   kLoggedOut ──> kConnecting ──────────> kChallenged ──────> kAnswering ──────> kOpening ────────────> kLoggedIn
//       ^                                                                                                   │
//       └───────────── refused, or a link in use is lost; then a reconnect message starts again ────────────┘
//
// The first login is answered to the API endpoint that has asked for it. Later ones are made with the same request
// when a CInterDeviceReConnect comes, and reported with a CInterDeviceConnect. The loss of a device that was there is
// reported once, with a CInterDeviceDiscon, however many links it takes with it.
//
// --- Messages
//
// Requests come in through DealPdu, frames and events of the links through OnNetPacket. Each is offered to the features
// (device/features/), and then the tables in device_dispatch.cpp say what becomes of it: a command that is only sent
// and answered is a row there, one that needs more is a feature. What waits for an answer is in m_pending, what comes
// in pieces in m_fragments.
//
// --- Locks
//
// There are several small ones, each for the fields behind it, and no thread ever holds two of them: nothing is sent,
// posted, opened or closed and no other object is called under a lock of this class.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "device/connection/reverse_device.h"
#include "device/features/device_feature.h"
#include "framework/comm_mdl.h"
#include "message/inner_messages.h"
#include "protocol/config_messages.h"
#include "protocol/login_messages.h"
#include "protocol/query_messages.h"
#include "runtime/host_lookup.h"
#include "transport/nat/nat_connection.h"

class CDeviceCommMdl final : public CoreFrame::CCommMdl,
                             public ISDKTPListener,
                             public IReverseDevice,
                             private IDeviceConnection {
  public:
    CDeviceCommMdl();
    ~CDeviceCommMdl() override;

    bool Start() override;
    void Stop() override;
    void DealPdu(const CoreFrame::CPduRef& pdu) override;
    bool Poll() override;
    void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) override;
    bool IsPeerKnown() const override { return m_bAccepted; }
    void SetReverseClient(int32_t nServerId, const CRegistration& registration,
                          const AX_OS::CRefPtr<CSDKTcpClient>& link, uint8_t nLinkType, uint16_t nChannel) override;
    bool IsThere() const override;

    CDeviceCommInfo GetDeviceInfo() const override;

    // The bytes received as media since the last call. They are counted from the first call on.
    void AddFlux(uint32_t nBytes) override;
    uint32_t GetFlux();

    // Packs a message and sends it over a link; the result is the link's.
    static int32_t SendFrame(ISDKConnection& link, CDvripPDU& message);

  private:
    using Clock = std::chrono::steady_clock;
    using Frame = AX_OS::CRefPtr<CAutoBuffer>;

    enum EConnection : int32_t { kTcpConnection = 0, kNatConnection = 3, kP2PConnection = 4 };
    enum ELogin { kLoggedOut, kConnecting, kChallenged, kAnswering, kOpening, kLoggedIn };
    enum ELinkWork : uint32_t { kOpenMainLink = CDeviceWork::kFirstEvent, kOpenSubLinks };

    // --- What the features see

    int32_t SendToConnection(const Request& request, ESendMode eMode, uint8_t nTypeByte = 0) override;
    void SendF6Request(const InnerMessage& message) override;
    bool NormalAck(const Answer& answer, uint32_t nRequest, uint8_t nTypeByte) override;
    void AnswerItself(const Request& request, int32_t nSubId) override;
    void RefuseF6Request(const InnerMessage& message) override;
    bool OpenSecondSubLink() override;
    int32_t Post(const CoreFrame::CPduRef& message, const CoreFrame::CPduRef& request) override;
    void PostToApi(const CoreFrame::CPduRef& message) override;
    bool IsLoggedIn() const override;
    bool IsP2P() const override;
    CPendingRequests& GetPending() override { return m_pending; }
    CFragmentJoiner& GetFragments() override { return m_fragments; }
    Link GetLink(ESlot eSlot) const override;
    Channel GetChannel(uint32_t nChannel) override;
    std::vector<Channel> GetChannels() const override;
    AX_OS::CRefPtr<CDeviceWork> MakeWork(CDeviceWork::Handler handler) override;

    // True when a feature has taken the message.
    template <class Handler, class... Args>
    bool Offer(Handler pHandler, const Args&... args) {
        return std::ranges::any_of(m_features, [&](const auto& pFeature) { return (*pFeature.*pHandler)(args...); });
    }

    // --- Sending (device_comm_mdl.cpp)

    int32_t SendToMainLink(const CoreFrame::CInnerProtocolStack& message, const Frame& frame);
    bool SendPending(const CoreFrame::CPduRef& request, const Frame& frame);
    void ForgetSession();

    // --- Links (device_links.cpp)

    int32_t OnLinkWork(uint32_t nEvent, EEventKind eKind);
    int32_t ConnectNetConnection(EConnection eKind, ESlot eSlot, const std::string& strAddress, uint32_t nPort,
                                 bool bWait);
    int32_t ConnectTcp(ESlot eSlot, const std::string& strAddress, uint32_t nPort, bool bWait);
    int32_t ConnectNat(ESlot eSlot, const std::string& strSerial);
    int32_t ConnectP2P(const std::string& strId);
    void AnnounceSubLink(ISDKConnection& link, ESlot eSlot, uint32_t nChannel);
    int32_t StartSubConnections();
    void StartVideoChannels(const CDeviceCommInfo& info);
    void CloseAllConnections(bool bForGood);
    void SendLastOrders();

    bool PlaceLink(ESlot eSlot, Link link);
    void DropLink(ESlot eSlot, const Link& link);

    struct ReverseLink {
        AX_OS::CRefPtr<CSDKTcpClient> link;
        uint8_t nType = 0;
        uint16_t nChannel = 0;  // from 1; 0 for any
    };
    void SetReverseMainLink(int32_t nServerId, const CRegistration& registration,
                            const AX_OS::CRefPtr<CSDKTcpClient>& link);
    void QueueReverseLink(const ReverseLink& reverse);
    void HandleReverseClient();
    bool PlaceReverseLink(const ReverseLink& reverse);
    bool PlaceReverseSubLink(ESlot eSlot, const AX_OS::CRefPtr<CSDKTcpClient>& link);
    bool GiveToChannel(const ReverseLink& reverse);
    Channel MakeReverseChannel(uint16_t nChannel, uint32_t nChannelCount);

    void CInterOnDisconnect(const CoreFrame::CPduRef& event);
    void OnLinkLost(uint32_t nSlot);
    void ReportHeldLoss();
    bool NeedsMainLink();

    // --- Logging in (device_login.cpp)

    void LoginReq(const Request& request);
    void Reconnect(const AX_OS::CRefPtr<CInterPdu>& message);
    bool BeginLogin(const AX_OS::CRefPtr<CDvripLogin>& request);
    int32_t OpenForLogin(bool bBegin);
    int32_t OpenLoginLink(const CDvripLogin& request, bool& bConnecting);
    bool OpenLinkByName();
    bool OpenLinkBySerial(const CDvripLogin& request);
    bool OpenDirectLink(const std::string& strAddress, uint16_t nPort);
    bool OpenNatLink(const CDvripLogin& request);
    void FailLogin();
    void OnMainLinkConnect(bool bConnected);
    void BuildLoginPdu(bool bFirst, const std::string* pRealm = nullptr);
    void LoginPop(const Answer& answer);
    bool AnswerChallenge(const CDvripLoginAck& answer);
    void AcceptLogin(const AX_OS::CRefPtr<CDvripLoginAck>& answer);
    void FinishLogin();
    bool OpenSubLinks();
    static void RefuseSubLinks(CDvripLoginAck& answer);
    void EndLogin(const AX_OS::CRefPtr<CDvripLoginAck>& answer);
    void ReportReconnection(uint32_t nLosses);
    static bool ParseLoginExtra(std::string_view strText, std::string& strAuthKind, std::string& strRealm);

    // --- Dispatch (device_dispatch.cpp)

    struct RequestRow;
    struct AnswerRow;
    struct InnerRow;
    void SendOut(const Request& request);
    void DealInterPdu(const AX_OS::CRefPtr<CInterPdu>& message);
    void AckDispatch(const Answer& frame, uint32_t nSlot);

    // --- Answers that need more than a row (device_answers.cpp)

    void OnDevStatusAck(const Answer& answer);
    void OnSubLinkStatus(uint32_t nSlot);
    void OnRelateLoginAck(const Answer& answer);
    void OnQueryLogAck(const Answer& answer);
    void OnNVRSearchAck(const Answer& answer) { PostToApi(answer); }
    void OnIPCOperateAck(const Answer& answer);

    // --- F6 calls (device_f6.cpp)

    bool SendF6Pieces(const AX_OS::CRefPtr<CInterPdu>& message);
    int32_t OnPieceWork(EEventKind eKind);
    bool SendNextF6Piece();
    void OnF6ProtocolAck(const Answer& answer);
    bool CheckF6AckSeq(const AX_OS::CRefPtr<CF6ProtocolAck>& piece, std::vector<uint8_t>& joined);
    void OnF6Message(const CF6ProtocolAck& frame, const AX_OS::CRefPtr<CInterPdu>& message);

    CPendingRequests m_pending;
    CFragmentJoiner m_fragments;
    const AX_OS::CRefPtr<CDeviceWork> m_linkWork;   // may wait for the device
    const AX_OS::CRefPtr<CDeviceWork> m_pieceWork;  // never waits
    const std::vector<std::unique_ptr<CDeviceFeature>> m_features;

    Clock::time_point m_nextCheck;  // of the links; for the polling thread only

    // For the link work only, of a login by serial or by host name.
    Clock::time_point m_openingFor;                  // the begin of that login
    std::optional<CHostLookup> m_hostLookup;         // until it is answered, or a login succeeds
    std::optional<CNatAddressQuery> m_addressQuery;  // until it is answered
    Clock::time_point m_directEnd;                   // when the device's own address is given up

    mutable std::mutex m_infoMutex;
    CDeviceCommInfo m_info;

    struct Login {
        ELogin eState = kLoggedOut;
        Clock::time_point begin;
        AX_OS::CRefPtr<CDvripLogin> request;    // of the first login; the later ones are made from it
        AX_OS::CRefPtr<CDvripLoginAck> answer;  // that is being completed
        bool bReconnect = false;
        bool bRefused = false;     // by the device, whose link may still be open
        int32_t nUserRefused = 0;  // so many times in a row: each may bring the device closer to locking the account
        bool bReported = false;    // the device is known to be there
        uint32_t nLosses = 0;      // that have been reported
        std::string strRequester;
        std::vector<int32_t> operations;  // the handles of what the sessions before have left
    };
    mutable std::mutex m_loginMutex;
    Login m_login;
    std::atomic<bool> m_bAccepted{false};          // the device has taken a login, now or earlier
    std::atomic<uint32_t> m_nHeldLoss{kMainLink};  // the slot of a loss that a feature has expected; kMainLink for none

    mutable std::mutex m_linkMutex;
    bool m_bStopped = false;
    std::array<Link, kSlots> m_links;
    Link m_lastLink;  // closes with this module
    std::map<uint32_t, Channel> m_channels;
    std::deque<ReverseLink> m_reverseLinks;  // that came before the login

    std::mutex m_f6Mutex;
    std::deque<Frame> m_f6Pieces;  // that follow each other with a pause

    std::mutex m_fluxMutex;
    std::optional<uint32_t> m_nFlux;  // none until somebody asks
};
