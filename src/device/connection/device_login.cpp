// Logging in to a device, for the first time and again after its connection was lost.
#include <algorithm>
#include <ctime>
#include <iterator>
#include <utility>
#include <vector>

#include "device/connection/device_comm_mdl.h"
#include "framework/sdk_data_center.h"
#include "runtime/data_center_ex.h"
#include "runtime/intervals.h"
#include "runtime/log_writer.h"
#include "runtime/md5.h"

using AX_OS::CRefPtr;

namespace {

constexpr size_t kMaxText = 255;

// The digest as devices expect it: its bytes up to the first zero.
std::string GetDigest(const std::string& strText) {
    const auto digest = MD5Digest(strText.substr(0, kMaxText));
    const std::string strDigest(digest.begin(), digest.end());
    return strDigest.substr(0, strDigest.find('\0'));
}

// For the password or the name, or because the account is locked.
bool IsUserRefused(const CDvripLoginAck& answer) {
    return answer.m_nResult == 1 && (answer.m_nReason == 0 || answer.m_nReason == 1 || answer.m_nReason == 4);
}

// The handles of all but the live views, which go on.
std::vector<int32_t> GetOperations(int32_t nLoginID) {
    std::vector<int32_t> operations;
    const auto record = CSDKDataCenterEx::GetInstance().GetDeviceInfo(nLoginID);
    for (int32_t nKind = kPlaybackModule; record && nKind <= kLocalPlaybackModule; ++nKind)
        std::ranges::copy(record->GetCommModules(nKind), std::back_inserter(operations));
    return operations;
}

}  // namespace

void CDeviceCommMdl::LoginReq(const Request& request) {
    const auto login = request.Cast<CDvripLogin>();
    if (!login || !BeginLogin(login)) return;
    {
        std::lock_guard lock(m_infoMutex);
        m_info.strAddress = login->m_strAddress;
        m_info.nPort = login->m_nPort;
        m_info.nLoginKind = login->m_nLoginKind;
        m_info.nLoginId = login->m_nLoginId;
    }
    WriteLog("CDeviceCommMdl Login Req, %s:%u, bReconnect = %d", login->m_strAddress.c_str(), login->m_nPort, 0);
    m_linkWork->UpdateEvent(kOpenMainLink, 0);
}

void CDeviceCommMdl::Reconnect(const CRefPtr<CInterPdu>&) {
    std::unique_lock lock(m_loginMutex);
    const bool bBack = m_login.eState == kLoggedIn;
    const uint32_t nLosses = m_login.nLosses;
    lock.unlock();
    // It has come back on an earlier order, at a time when nobody was waiting for that.
    if (bBack) return ReportReconnection(nLosses);
    if (NeedsMainLink()) return;  // the order comes again
    if (!BeginLogin(nullptr)) return;
    const auto info = GetDeviceInfo();
    WriteLog("CDeviceCommMdl Login Req, %s:%u, bReconnect = %d", info.strAddress.c_str(), info.nPort, 1);
    m_linkWork->UpdateEvent(kOpenMainLink, 0);
}

// Without a request it is a reconnection. False when a login is under way or done. But a device that falls silent in
// the middle of a reconnection must not keep the next attempt away.
bool CDeviceCommMdl::BeginLogin(const CRefPtr<CDvripLogin>& request) {
    const auto now = Clock::now();
    const std::chrono::milliseconds wait(CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime);
    std::lock_guard lock(m_loginMutex);
    if (!request && !m_login.request) return false;
    if (m_login.eState != kLoggedOut) {
        if (request || m_login.eState >= kOpening) return false;
        if (now - m_login.begin < wait) return false;
    }
    const bool bLocksAccount = m_login.bRefused && m_login.nUserRefused > 1;
    if (bLocksAccount && now - m_login.begin < std::chrono::milliseconds(Intervals().nRefusedUserMs)) return false;
    if (request) {
        m_login.request = request;
        m_login.strRequester = request->GetSrcCommMdl();
    }
    m_login.answer = nullptr;
    m_login.bReconnect = !request;
    m_login.bRefused = false;
    m_login.begin = now;
    m_login.eState = kConnecting;
    return true;
}

// --- The main link

// Link work. Returns the pause before it goes on: a link by serial is opened in steps.
int32_t CDeviceCommMdl::OpenForLogin(bool bBegin) {
    std::unique_lock lock(m_loginMutex);
    if (m_login.eState != kConnecting) return kWhenRequested;
    const auto request = m_login.request;
    const bool bReconnect = m_login.bReconnect;
    const auto begin = m_login.begin;
    lock.unlock();
    if (!bBegin) {
        const auto elapsed = std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - begin);
        if (begin != m_openingFor) return kWhenRequested;  // a newer login begins by itself
        const bool bGoesOn = IsSerialLogin(request->m_nLoginKind) ? OpenLinkBySerial(*request) : OpenLinkByName();
        return bGoesOn ? static_cast<int32_t>(5 + elapsed.count() / 20) : kWhenRequested;
    }
    m_openingFor = begin;
    if (bReconnect) {
        CloseAllConnections(false);
        ForgetSession();
        const auto apiMdl = CSDKDataCenter::GetInstance().GetApiCommMdl(request->m_nLoginId);
        if (apiMdl) apiMdl->OnSessionOver();
        auto operations = GetOperations(request->m_nLoginId);  // none of the new session: the device can't be asked yet
        // One of the old links may have reported its end meanwhile.
        lock.lock();
        m_login.eState = kConnecting;
        m_login.operations = std::move(operations);
        lock.unlock();
        if (!request->m_strHostName.empty()) {
            std::string strLate;  // a question that has failed since the last attempt is asked again
            if (!m_hostLookup || (m_hostLookup->Poll(strLate) && strLate.empty())) {
                m_hostLookup.emplace(request->m_strHostName);
            }
            return 1;
        }
    }
    bool bConnecting = false;
    if (OpenLoginLink(*request, bConnecting) < 0) {
        FailLogin();
    } else if (!bConnecting) {
        BuildLoginPdu(true);
    } else if (IsSerialLogin(request->m_nLoginKind)) {
        return 1;
    }
    return kWhenRequested;
}

int32_t CDeviceCommMdl::OpenLoginLink(const CDvripLogin& request, bool& bConnecting) {
    switch (request.m_nLoginKind) {
        case QVNET_LOGIN_REGISTERED:
        case QVNET_LOGIN_REGISTERED_OLD:
            return GetLink(kMainLink) ? 0 : -1;
        case QVNET_LOGIN_SERIAL:
        case QVNET_LOGIN_SERIAL_OLD:
            bConnecting = true;
            m_addressQuery.emplace(request.m_strAddress);
            return 0;
        case QVNET_LOGIN_P2P:
            return ConnectNetConnection(kP2PConnection, kMainLink, request.m_strAddress, request.m_nPort, true);
        default:
            bConnecting = true;
            return ConnectNetConnection(kTcpConnection, kMainLink, request.m_strAddress, request.m_nPort, false);
    }
}

// A step of the link work; false after the last. The name may have another address than before. Without an answer the
// last one is tried, and what comes later is for the next attempt.
bool CDeviceCommMdl::OpenLinkByName() {
    if (!m_hostLookup) return false;  // a step more than were needed
    std::string strAddress;
    const bool bAnswered = m_hostLookup->Poll(strAddress);
    const auto end = m_openingFor + std::chrono::milliseconds(Intervals().nSubConnectMs);
    if (!bAnswered && Clock::now() < end) return true;
    if (bAnswered) m_hostLookup.reset();
    if (!strAddress.empty()) {
        std::lock_guard lock(m_infoMutex);
        m_info.strAddress = strAddress;
    }
    const auto info = GetDeviceInfo();
    if (ConnectNetConnection(kTcpConnection, kMainLink, info.strAddress, info.nPort, false) < 0) FailLogin();
    return false;
}

// A step of the link work; false after the last. The device may be reachable where the NAT-traversal service sees it,
// and from then on is like any other. No step waits: the threads are those of all logins, and many devices may be gone.
bool CDeviceCommMdl::OpenLinkBySerial(const CDvripLogin& request) {
    const Link link = GetLink(kMainLink);
    int32_t nResult = 0;
    if (m_addressQuery) {
        std::string strAddress;
        uint16_t nPort = 0;
        if (!m_addressQuery->Poll(strAddress, nPort)) return true;
        m_addressQuery.reset();
        if (OpenDirectLink(strAddress, nPort) || OpenNatLink(request)) return true;
        nResult = -1;
    } else if (const auto natLink = link.Cast<CSDKWQClient>()) {
        nResult = natLink->PollConnect();
    } else if (!link || Clock::now() >= m_directEnd) {
        nResult = OpenNatLink(request) ? 0 : -1;
    }
    if (nResult > 0) BuildLoginPdu(true);
    if (nResult < 0) {
        if (const Link failed = GetLink(kMainLink)) DropLink(kMainLink, failed);
        FailLogin();
    }
    return nResult == 0;
}

bool CDeviceCommMdl::OpenDirectLink(const std::string& strAddress, uint16_t nPort) {
    if (strAddress.empty() || nPort == 0) return false;
    {
        std::lock_guard lock(m_infoMutex);
        m_info.strAddress = strAddress;
        m_info.nPort = nPort;
        m_info.nLoginKind = QVNET_LOGIN_ADDRESS;
    }
    m_directEnd = Clock::now() + std::chrono::milliseconds(Intervals().nSubConnectMs);
    return ConnectNetConnection(kTcpConnection, kMainLink, strAddress, nPort, false) >= 0;
}

bool CDeviceCommMdl::OpenNatLink(const CDvripLogin& request) {
    {
        std::lock_guard lock(m_infoMutex);
        m_info.strAddress = request.m_strAddress;
        m_info.nPort = request.m_nPort;
        m_info.nLoginKind = request.m_nLoginKind;
    }
    const auto link = AX_OS::MakeRef<CSDKWQClient>(this, kMainLink, kDvripParser);
    return PlaceLink(kMainLink, link) && link->BeginConnect(request.m_strAddress.c_str());
}

void CDeviceCommMdl::OnMainLinkConnect(bool bConnected) {
    if (bConnected) return BuildLoginPdu(true);
    if (const Link link = GetLink(kMainLink)) DropLink(kMainLink, link);
    std::unique_lock lock(m_loginMutex);
    const bool bBySerial = m_login.request && IsSerialLogin(m_login.request->m_nLoginKind);
    lock.unlock();
    if (!bBySerial) FailLogin();  // else there is another way, which the link work takes next
}

// There is no connection. A reconnection is simply tried again.
void CDeviceCommMdl::FailLogin() {
    constexpr int32_t kNotConnected = -2;
    std::unique_lock lock(m_loginMutex);
    if (m_login.eState != kConnecting) return;
    m_login.eState = kLoggedOut;
    const Request request = m_login.bReconnect ? nullptr : m_login.request;
    lock.unlock();
    if (request) AnswerItself(request, kNotConnected);
}

// --- The exchange

// First asks for a challenge. Then logs in, with a digest when the device has given its realm, else plainly.
void CDeviceCommMdl::BuildLoginPdu(bool bFirst, const std::string* pRealm) {
    constexpr size_t kFieldSize = 8;
    constexpr uint8_t kPlainForm = 0, kChallengeForm = 2;
    const uint32_t nLoginKind = GetDeviceInfo().nLoginKind;
    std::unique_lock lock(m_loginMutex);
    if (m_login.eState != (bFirst ? kConnecting : kChallenged)) return;
    m_login.eState = bFirst ? kChallenged : kAnswering;
    const auto request = m_login.request;
    lock.unlock();

    if (nLoginKind == QVNET_LOGIN_P2P) {
        // There is nobody to ask.
        const auto answer = CDvripLoginAck::Create();
        answer->m_nChannelCount = 1;
        return AcceptLogin(answer);
    }
    const std::string& strUser = request->m_strUserName;
    const std::string& strPassword = request->m_strPassword;
    const auto login = CDvripLogin::Create(0, IsOldLogin(nLoginKind) ? 3 : 6);
    login->m_nLoginCommand = request->m_nLoginCommand;
    login->m_nReverse = nLoginKind == QVNET_LOGIN_REGISTERED ? 2 : 0;
    login->m_nAuthForm = bFirst || pRealm ? kChallengeForm : kPlainForm;
    if (bFirst) {
        login->m_strPasswordField = "********";
    } else if (pRealm) {
        login->m_strLoginText = (strUser + "&&" + GetDigest(strUser + *pRealm + strPassword)).substr(0, kMaxText);
    } else if (strUser.size() < kFieldSize && strPassword.size() < kFieldSize) {
        login->m_strUserField = strUser;
        login->m_strPasswordField = strPassword;
    } else {
        login->m_strLoginText = (strUser + "&&" + strPassword).substr(0, kMaxText);
    }
    SendToConnection(login, kPlain);
}

void CDeviceCommMdl::LoginPop(const Answer& frame) {
    const auto answer = frame.Cast<CDvripLoginAck>();
    std::unique_lock lock(m_loginMutex);
    const ELogin eState = m_login.eState;
    lock.unlock();
    if (!answer || (eState != kChallenged && eState != kAnswering)) return;
    if (answer->m_nResult == 0) {
        AcceptLogin(answer);
    } else if (eState == kAnswering || !AnswerChallenge(*answer)) {
        EndLogin(answer);
    }
}

// False when the login ends here.
bool CDeviceCommMdl::AnswerChallenge(const CDvripLoginAck& answer) {
    constexpr uint8_t kChallenge = 0x7F;
    if (answer.m_nReason != kChallenge) {
        BuildLoginPdu(false);
        return true;
    }
    std::string strAuthKind, strRealm;
    if (!ParseLoginExtra(answer.ReadExtText(0, answer.GetExtBuffer().size()), strAuthKind, strRealm)) return false;
    if (strAuthKind.starts_with("HttpDigest") || strAuthKind.starts_with("Basic")) return false;
    // What is none of these is left to the caller's time-out.
    if (strAuthKind.starts_with("Default")) BuildLoginPdu(false, &strRealm);
    return true;
}

// "first&&name=realm&&name=kind": the first part and the names mean nothing.
bool CDeviceCommMdl::ParseLoginExtra(std::string_view strText, std::string& strAuthKind, std::string& strRealm) {
    constexpr size_t kMaxValue = 127;
    const auto skip = [&strText](std::string_view strMark) {
        const size_t nMark = strText.find(strMark);
        if (nMark == std::string_view::npos) return false;
        strText.remove_prefix(nMark + strMark.size());
        return true;
    };
    if (!skip("&&") || !skip("=")) return false;
    strRealm = strText.substr(0, std::min(strText.find("&&"), kMaxValue));
    if (!skip("&&") || !skip("=")) return false;
    strAuthKind = strText.substr(0, kMaxValue);
    return true;
}

// --- After the exchange

bool CDeviceCommMdl::IsThere() const {
    std::lock_guard lock(m_loginMutex);
    return m_login.bReported;
}

void CDeviceCommMdl::AcceptLogin(const CRefPtr<CDvripLoginAck>& answer) {
    constexpr uint8_t kClaimWait = 8;
    const bool bAnalytics = answer->m_nDeviceType >= 141 && answer->m_nDeviceType <= 159;
    {
        std::lock_guard lock(m_infoMutex);
        m_info.nVersion = answer->GetVersion();
        m_info.nDeviceType = answer->m_nDeviceType;
        m_info.strSerial = answer->m_strSerial;
        m_info.nSessionId = answer->m_nSessionId;
        m_info.nChannelCount = answer->m_nChannelCount;
        m_info.bQuick = answer->m_nSubLinks != 0 && !bAnalytics;
        m_info.bClaimWait = answer->m_nReason == kClaimWait;
    }
    {
        std::lock_guard lock(m_loginMutex);
        if (m_login.eState != kChallenged && m_login.eState != kAnswering) return;
        m_login.eState = kOpening;
        m_bAccepted = true;
        m_login.answer = answer;
    }
    m_linkWork->UpdateEvent(kOpenSubLinks, 0);
}

// Link work.
void CDeviceCommMdl::FinishLogin() {
    std::unique_lock lock(m_loginMutex);
    const bool bLost = m_login.eState != kOpening;  // the device is gone again
    const auto answer = std::exchange(m_login.answer, nullptr);
    lock.unlock();
    if (!answer) return;
    m_hostLookup.reset();  // the next loss may be days away
    if (bLost || !OpenSubLinks()) RefuseSubLinks(*answer);
    EndLogin(answer);
}

bool CDeviceCommMdl::OpenSubLinks() {
    constexpr uint32_t kNewVersion = 6;
    const auto info = GetDeviceInfo();
    if (info.nListenServerId > 0) {
        HandleReverseClient();
        return info.bQuick || !GetLink(kMainLink).IsNull();
    }
    if (info.nLoginKind == QVNET_LOGIN_P2P) return true;
    const bool bOldKind = info.nLoginKind == QVNET_LOGIN_ADDRESS_OLD || info.nLoginKind == QVNET_LOGIN_SERIAL_OLD;
    if (bOldKind && info.nVersion == kNewVersion) return true;
    if (bOldKind) {
        std::lock_guard lock(m_infoMutex);
        m_info.nLoginKind = info.nLoginKind == QVNET_LOGIN_ADDRESS_OLD ? QVNET_LOGIN_ADDRESS : QVNET_LOGIN_SERIAL;
    }
    return StartSubConnections() >= 0;
}

void CDeviceCommMdl::RefuseSubLinks(CDvripLoginAck& answer) {
    answer.m_nResult = 1;
    answer.m_nReason = 8;
}

// Tells whoever waits for the login how it has ended.
void CDeviceCommMdl::EndLogin(const CRefPtr<CDvripLoginAck>& answer) {
    std::unique_lock lock(m_loginMutex);
    const bool bLost = m_login.eState <= kConnecting;  // a link, while the others were being opened
    if (bLost) RefuseSubLinks(*answer);
    const bool bAccepted = answer->m_nResult == 0;
    if (!bLost) {
        m_login.eState = bAccepted ? kLoggedIn : kLoggedOut;
        m_login.bRefused = !bAccepted;
        m_login.nUserRefused = IsUserRefused(*answer) ? m_login.nUserRefused + 1 : 0;
    }
    m_login.bReported |= bAccepted;
    const bool bReconnect = m_login.bReconnect;
    const uint32_t nLosses = m_login.nLosses;
    const auto request = m_login.request;
    lock.unlock();

    const auto info = GetDeviceInfo();
    const bool bQuick = info.bQuick || info.nSessionId == 0;  // also of a device that has never taken a login
    if (!bReconnect) {
        PostPdu(answer, request);
        WriteLog("CDeviceCommMdl Login Pop, %s:%u, loginResult = %d, bQuick = %d, birthtime = %lld, now = %lld.",
                 info.strAddress.c_str(), info.nPort, answer->m_nResult, bQuick,
                 static_cast<long long>(request->GetBirthTime()), static_cast<long long>(std::time(nullptr)));
    } else if (bAccepted) {
        ReportReconnection(nLosses);
    }
}

void CDeviceCommMdl::ReportReconnection(uint32_t nLosses) {
    const auto info = GetDeviceInfo();
    const auto message = AX_OS::MakeRef<CInterDeviceConnect>();
    message->m_event.strAddress = info.strAddress;
    message->m_event.nPort = info.nPort;
    message->m_event.nLoginId = info.nLoginId;
    message->m_event.nLosses = nLosses;
    {
        std::lock_guard lock(m_loginMutex);
        message->m_event.operations = m_login.operations;
    }
    message->m_event.strSerial = info.strSerial;
    message->m_event.nDeviceType = info.nDeviceType;
    message->m_event.nVersion = info.nVersion;
    PostPdu(message);
}

int32_t CDeviceCommMdl::OnLinkWork(uint32_t nEvent, EEventKind eKind) {
    if (nEvent == kOpenMainLink) return OpenForLogin(eKind == kRequestedEvent);
    FinishLogin();
    return kWhenRequested;
}
