#include "transport/nat/service.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <utility>

#include "platform/host_address.h"
#include "runtime/address.h"
#include "runtime/md5.h"
#include "runtime/settings.h"
#include "runtime/text.h"
#include "runtime/threads.h"
#include "transport/socket_calls.h"

using namespace std::chrono_literals;

namespace {

constexpr size_t kMaxServers = 10;
constexpr size_t kAddressField = 16;
constexpr size_t kKeyField = 32;
constexpr int32_t kMaxUnanswered = 5;
constexpr uint32_t kMaxKeepalive = 120;
constexpr auto kMinStatisticsInterval = 3600s;
constexpr uint16_t kStatisticsPort = 8000;
constexpr uint32_t kFirstPort = 1000;
constexpr uint32_t kEndPort = 2000;

std::string HexText(const std::array<uint8_t, 16>& digest) {
    constexpr char kDigits[] = "0123456789abcdef";
    std::string strText;
    for (const uint8_t nByte : digest) {
        strText += kDigits[nByte >> 4];
        strText += kDigits[nByte & 15];
    }
    return strText;
}

bool IsOwnAddress(const std::string& strAddress) {
    const auto addresses = GetHostAddresses();
    return std::any_of(addresses.begin(), addresses.end(),
                       [&](uint32_t nAddress) { return Ipv4ToText(nAddress) == strAddress; });
}

bool HoldsAddress(std::string_view strList, std::string_view strAddress) {
    std::string_view strItem;
    while (SplitAtSeparator(strList, ",", strItem, strList)) {
        if (strItem == strAddress) return true;
    }
    return false;
}

// The service proves itself: it has enciphered the number that stands beside.
bool HasCheckValue(const CWQPacket& packet) {
    const std::string strValue = packet.CipherTextAt(16, 24);
    return strValue == std::to_string(packet.U32At(12)) || strValue == std::to_string(packet.I32At(12));
}

// A line such as "10.0.0.1:8000".
std::optional<CNetAddress> ParseServer(std::string_view strLine, std::string& strAddress) {
    const size_t nColon = strLine.find_first_not_of("0123456789,.");
    if (nColon == 0 || nColon == std::string_view::npos || strLine[nColon] != ':') return std::nullopt;
    uint16_t nPort = 0;
    const char* pPort = strLine.data() + nColon + 1;
    if (std::from_chars(pPort, strLine.data() + strLine.size(), nPort).ec != std::errc{}) return std::nullopt;
    strAddress = strLine.substr(0, std::min(nColon, kAddressField - 1));
    return CNetAddress{TextToIpv4(strAddress.c_str()), nPort};
}

}  // namespace

CWQService::CWQService(Settings settings, Events events)
    : m_settings(std::move(settings)), m_events(std::move(events)) {
    m_self.strLocalId = m_settings.strLocalId.substr(0, kWQTextField - 1);
    if (m_self.strLocalId.empty()) return;
    m_nMode = -1;
    m_reportInterval = 3600s;
    m_statisticsInterval = std::chrono::seconds(RandomBetween(3600, 7200));
    m_lastStatistics = CWQClock::now();
}

bool CWQService::Start() {
    m_socket = m_settings.nLocalPort ? BindUdpPort(m_settings.nLocalPort) : BindRandomUdpPort(kFirstPort, kEndPort);
    if (!m_socket) return false;
    m_thread = AX_OS::StartThread("qvnet_wq", [this] { Run(); });
    return true;
}

void CWQService::Stop() {
    m_bStopping = true;
    m_wake.Set();
    if (m_thread.joinable()) m_thread.join();
    std::lock_guard lock(m_mutex);
    m_socket = {};
}

void CWQService::SetKey(std::string_view strKey) {
    std::lock_guard lock(m_mutex);
    m_strKey = strKey.substr(0, kKeyField - 1);
    m_bKeyRefused = false;
}

int32_t CWQService::GetStatus() const {
    std::lock_guard lock(m_mutex);
    if (!m_socket) return -1;
    if (m_bKeyRefused) return -2;
    if (m_nMode == 0) return -3;
    return m_nMode > 0 && !IsDue(m_lastConfirmation, m_keepalive + 15s) ? 1 : 0;
}

CWQSelf CWQService::GetSelf() const {
    std::lock_guard lock(m_mutex);
    return m_self;
}

uint16_t CWQService::GetLocalPort() const {
    std::lock_guard lock(m_mutex);
    return ::GetLocalPort(m_socket);
}

bool CWQService::AcceptsLinks() const {
    std::lock_guard lock(m_mutex);
    return m_bAcceptsLinks;
}

bool CWQService::IsServer(const CNetAddress& source) const {
    std::lock_guard lock(m_mutex);
    return source.nAddress == m_self.service.nAddress ||
           std::any_of(m_servers.begin(), m_servers.end(),
                       [&](const Server& server) { return server.address.nAddress == source.nAddress; });
}

void CWQService::SendToService(const CWQMessage& message) {
    Lock lock(m_mutex);
    SendDatagramAndUnlock(lock, m_socket.Get(), message.GetBytes(), m_self.service);
}

int32_t CWQService::Query(std::string_view strDeviceId, std::span<char> reply, std::string& strServiceText) const {
    constexpr int kQuestions = 4;  // datagrams get lost
    CWQQuestion question;
    std::string strAddress;
    if (reply.empty() || strDeviceId.empty()) return -3;
    if (!ResolveHostName(m_settings.strAddress.c_str(), strAddress)) return -2;
    question.service = {TextToIpv4(strAddress.c_str()), m_settings.nPort};
    std::optional<int32_t> nReply;
    for (int i = 0; i < kQuestions && !nReply; ++i) {
        if (const int32_t nResult = SendQuestion(strDeviceId, question)) return nResult;
        nReply = TakeAnswer(question, NatTime(2s) / kQuestions, reply, strServiceText);
    }
    return nReply.value_or(-2);
}

// Where the service's thread has last found it: the name servers may be as silent as the service.
int32_t CWQService::Ask(std::string_view strDeviceId, CWQQuestion& question) const {
    {
        std::lock_guard lock(m_mutex);
        question.service = m_resolved;
    }
    return question.service.nAddress != 0 ? SendQuestion(strDeviceId, question) : -2;
}

int32_t CWQService::SendQuestion(std::string_view strDeviceId, CWQQuestion& question) {
    if (!question.socket) question.socket = MakeUdpSocket();
    if (strDeviceId.empty() || !question.socket) return -3;
    CWQMessage query(kWQQuery, 104);
    query.TextAt(4, kWQTextField, strDeviceId);
    return SendDatagram(question.socket.Get(), query.GetBytes(), question.service) ? 0 : -2;
}

std::optional<int32_t> CWQService::TakeAnswer(const CWQQuestion& question, std::chrono::microseconds wait,
                                              std::span<char> reply, std::string& strServiceText) const {
    const auto end = CWQClock::now() + wait;
    uint8_t buffer[kWQMaxDatagram];
    pollfd readable{.fd = question.socket.Get(), .events = POLLIN, .revents = 0};
    while (WaitReadable({&readable, 1}, end - CWQClock::now())) {
        CNetAddress source;
        const ssize_t n = ReceiveFrom(question.socket.Get(), buffer, &source);
        if (n < 0 || (source.nAddress != question.service.nAddress && !IsServer(source))) continue;
        const CWQPacket answer({buffer, static_cast<size_t>(n)}, source);
        if (!answer.IsValid() || answer.GetType() != kWQQueryAnswer) return -2;
        if (answer.U16At(104) == 0) return -1;
        strServiceText = answer.TextAt(108, 36);
        const auto data = answer.BytesAt(148, std::min<size_t>(answer.U16At(144), reply.size()));
        std::copy(data.begin(), data.end(), reply.begin());
        return static_cast<int32_t>(data.size());
    }
    return std::nullopt;
}

void CWQService::Run() {
    while (!m_bStopping && !Resolve())
        Pause(2s);
    while (!m_bStopping) {
        SendDue();
        Receive();
    }
}

void CWQService::Pause(std::chrono::milliseconds time) {
    pollfd wake = m_wake.GetPollItem();
    WaitReadable({&wake, 1}, NatTime(time));
}

// Starts the session anew at the address that the service's name has now.
bool CWQService::Resolve() {
    std::string strAddress;
    if (!ResolveHostName(m_settings.strAddress.c_str(), strAddress)) return false;
    std::lock_guard lock(m_mutex);
    m_resolved = {TextToIpv4(strAddress.c_str()), m_settings.nPort};
    m_self.service = m_resolved;
    m_self.nNatType = 0;
    m_self.strPublicAddresses.clear();
    m_servers.clear();
    m_nPingAnswers = 0;
    m_nUnanswered = 0;
    m_lastConfirmation.reset();
    return true;
}

void CWQService::SendDue() {
    Lock lock(m_mutex);
    if (m_nUnanswered >= kMaxUnanswered) {
        lock.unlock();
        Resolve();
        lock.lock();
    }
    if (m_servers.empty()) return SendHello();
    if (m_nPingAnswers >= 2 && m_self.nNatType == 0) return DetectNatType(lock);
    if (m_self.strLocalId.empty()) return;

    const bool bReport = m_reportInterval > 0s && IsDue(m_lastReportAnswer, m_reportInterval);
    if (bReport && IsDue(m_lastReport, 10s)) return SendReport();
    if (m_statisticsInterval > 0s && IsDue(m_lastStatistics, m_statisticsInterval)) return SendStatistics(lock);
    const bool bRegister = m_nMode > 0 && IsDue(m_lastConfirmation, m_keepalive);
    if (bRegister && IsDue(m_lastRegistration, std::chrono::seconds(m_nUnanswered + 5))) SendRegistration();
}

void CWQService::SendHello() {
    CWQMessage hello(kWQHello, 12);
    hello.U32At(4, CWQTime::Now().nSeconds);
    hello.U16At(8, 1);
    hello.U16At(10, 50);
    Send(hello, m_self.service);
    ++m_nUnanswered;
}

void CWQService::SendReport() {
    const uint32_t nCheck = RandomBetween(1, 0xFFFFFF);
    CWQMessage report(kWQReport, 37 + m_self.strLocalId.size());
    report.U32At(4, CWQTime::Now().nSeconds);
    report.U32At(8, kWQVersion);
    report.U32At(12, nCheck);
    report.CipherTextAt(16, 20, std::to_string(nCheck));
    report.TextAt(36, m_self.strLocalId.size() + 1, m_self.strLocalId);
    Send(report, m_self.service);
    m_lastReport = CWQClock::now();
}

void CWQService::SendStatistics(Lock& lock) {
    m_lastStatistics = CWQClock::now();
    const std::string strText = m_self.strLocalId + '|' + m_settings.strAddress + '|' +
                                Ipv4ToText(m_self.service.nAddress) + '|' + std::to_string(m_settings.nPort);
    lock.unlock();
    const std::string strHost = GetSetting("nat.statistics_host", "");
    std::string strAddress;
    if (strHost.empty() || !ResolveHostName(strHost.c_str(), strAddress)) return;

    const size_t nLength = CWQMessage::GetCipherLength(strText);
    CWQMessage statistics(kWQStatistics, 16 + nLength);
    statistics.U32At(4, CWQTime::Now().nSeconds);
    statistics.U32At(8, kWQVersion);
    statistics.U32At(12, RandomBetween(1, 0xFFFFFF));
    statistics.CipherTextAt(16, nLength, strText);
    lock.lock();
    Send(statistics, {TextToIpv4(strAddress.c_str()), kStatisticsPort});
}

void CWQService::SendRegistration() {
    const std::string& strId = m_self.strLocalId;
    if (m_strKey.empty()) {
        const size_t nLength = CWQMessage::GetCipherLength(strId);
        CWQMessage registration(kWQRegistration, 20 + nLength);
        registration.U32At(4, CWQTime::Now().nSeconds);
        registration.U32At(8, kWQVersion);
        registration.U32At(12, static_cast<uint32_t>(m_self.nNatType));
        registration.U32At(16, static_cast<uint32_t>(nLength));
        registration.CipherTextAt(20, nLength, strId);
        Send(registration, m_self.service);
    } else {
        if (m_bKeyRefused) return;
        CWQMessage registration(kWQKeyRegistration, 49 + strId.size());
        registration.U32At(4, CWQTime::Now().nSeconds);
        registration.U32At(8, RandomBetween(0, UINT32_MAX));
        registration.U32At(12, RandomBetween(0, UINT32_MAX));
        registration.CipherTextAt(16, kKeyField, m_strKey);
        registration.TextAt(48, strId.size() + 1, strId);
        Send(registration, m_self.service);
    }
    ++m_nUnanswered;
    m_lastRegistration = CWQClock::now();
}

// Another server is asked, through the one in use, to write to three sockets. One of them hasn't written to anybody
// else, one has written to another port of that server, one to the very port: what gets through tells the kind of NAT.
void CWQService::DetectNatType(Lock& lock) {
    const auto setType = [this](int32_t nType) { m_self.nNatType = nType; };
    if (m_servers.size() < 2) return setType(-1);
    uint16_t nMapped = 0;
    const Server* pOther = nullptr;
    for (const Server& server : m_servers) {
        if (nMapped && server.nMappedPort && server.nMappedPort != nMapped) return setType(5);
        if (server.nMappedPort) nMapped = server.nMappedPort;
        if (server.address.nAddress == m_self.service.nAddress) continue;
        const bool bFaster = pOther && server.nRoundTripUs > 0 &&
                             (pOther->nRoundTripUs == 0 || server.nRoundTripUs < pOther->nRoundTripUs);
        if (!pOther || bFaster) pOther = &server;
    }
    const Server other = pOther ? *pOther : m_servers.front();
    const CNetAddress service = m_self.service;
    lock.unlock();

    constexpr uint8_t kHello[] = "HELLO";
    CFileDescriptor sockets[3];
    pollfd readable[3];
    for (uint16_t i = 0; i < 3; ++i) {
        sockets[i] = MakeUdpSocket();
        readable[i] = {.fd = sockets[i].Get(), .events = POLLIN, .revents = 0};
        const CNetAddress target{other.address.nAddress, static_cast<uint16_t>(other.address.nPort + (i == 1))};
        if (i > 0) SendDatagram(sockets[i].Get(), kHello, target);
        CWQMessage detection(kWQDetection, 24);
        detection.TextAt(4, kAddressField, other.strAddress);
        detection.U16At(20, other.address.nPort);
        detection.U16At(22, i);
        SendDatagram(sockets[i].Get(), detection.GetBytes(), service);
    }

    int32_t nType = -1;
    const auto end = CWQClock::now() + NatTime(500ms);
    while (nType != 2 && !m_bStopping && WaitReadable(readable, end - CWQClock::now())) {
        for (int32_t i = 0; i < 3; ++i) {
            uint8_t buffer[100];
            CNetAddress source;
            const ssize_t n = ReceiveFrom(sockets[i].Get(), buffer, &source);
            if (n < 0 || !CWQPacket({buffer, static_cast<size_t>(n)}, source).IsValid()) continue;
            if (nType < 0 || i + 2 < nType) nType = i + 2;
        }
    }
    lock.lock();
    setType(nType);
}

void CWQService::Receive() {
    Lock lock(m_mutex);
    pollfd items[] = {{.fd = m_socket.Get(), .events = POLLIN, .revents = 0}, m_wake.GetPollItem()};
    const auto outgoing = std::exchange(m_outgoing, {});
    lock.unlock();
    for (const auto& [message, target] : outgoing)
        SendDatagram(items[0].fd, message.GetBytes(), target);
    if (!WaitReadable(items, NatTime(2s)) || m_bStopping) return;

    uint8_t buffer[kWQMaxDatagram];
    CNetAddress source;
    const ssize_t n = ReceiveFrom(items[0].fd, buffer, &source);
    if (n < 0 && errno != EAGAIN) return Rebind();
    if (n < 0) return;
    const CWQPacket packet({buffer, static_cast<size_t>(n)}, source);
    if (packet.IsValid() && IsServer(source)) Dispatch(packet);
}

void CWQService::Rebind() {
    auto socket = BindRandomUdpPort(kFirstPort, kEndPort);
    if (!socket) return Pause(2s);
    std::lock_guard lock(m_mutex);
    std::swap(m_socket, socket);
}

void CWQService::Dispatch(const CWQPacket& packet) {
    const auto type = packet.GetType();
    if (type == kWQIntroduction || type == kWQLinkState) return m_events.onLinkMessage(packet);
    if (type == kWQQueryAnswer) {
        if (m_events.onQueryAnswer) m_events.onQueryAnswer(packet.TextAt(4, kWQTextField), packet.U32At(104));
        return;
    }
    bool bPause = false;
    {
        std::lock_guard lock(m_mutex);
        switch (type) {
            case kWQPingAnswer:
                OnPingAnswer(packet);
                break;
            case kWQConfirmation:
            case kWQRegistrationAnswer:
                TakeKeepalive(packet.U32At(4));
                Confirm();
                break;
            case kWQLocalId:
                m_self.strLocalId = packet.TextAt(4, kWQTextField);
                break;
            case kWQKeyRegistrationAnswer:
                OnKeyAnswer(packet);
                break;
            case kWQReportAnswer:
                OnReportAnswer(packet, bPause);
                break;
            case kWQStatisticsSetting:
                OnStatisticsSetting(packet);
                break;
            case kWQServerList:
                OnServerList(packet);
                break;
            default:
                break;
        }
    }
    if (bPause) Pause(2s);
}

void CWQService::OnServerList(const CWQPacket& packet) {
    const size_t nCipher = (size_t{packet.U32At(16)} + 7) / 8 * 8;
    const std::string strText = nCipher ? packet.CipherTextAt(20, nCipher) : packet.TextAt(20, kWQMaxDatagram);
    std::string_view strLeft = strText;
    std::string_view strLine;
    m_servers.clear();
    while (m_servers.size() < kMaxServers && SplitAtSeparator(strLeft, "\n", strLine, strLeft)) {
        Server server;
        const auto address = ParseServer(strLine, server.strAddress);
        if (!address) continue;
        server.address = *address;
        const CWQTime now = CWQTime::Now();
        CWQMessage ping(kWQPing, 12);
        ping.U32At(4, now.nSeconds);
        ping.U32At(8, now.nMicroseconds);
        Send(ping, server.address);
        m_servers.push_back(std::move(server));
    }
}

void CWQService::OnPingAnswer(const CWQPacket& packet) {
    const CWQTime sent{packet.U32At(24), packet.U32At(28)};
    const int64_t nElapsed = sent.nSeconds > 0 ? std::max<int64_t>(sent.GetElapsedUs(), 0) : 0;
    const auto nRoundTrip = static_cast<uint32_t>(std::min<int64_t>(nElapsed, INT32_MAX));
    if (m_self.nNatType <= 0 && IsOwnAddress(packet.TextAt(4, kAddressField))) m_self.nNatType = 1;
    for (Server& server : m_servers) {
        if (server.address.nAddress == packet.GetSource().nAddress) OnServerAnswer(server, packet, nRoundTrip);
    }
}

void CWQService::OnServerAnswer(Server& server, const CWQPacket& packet, uint32_t nRoundTripUs) {
    server.strMappedAddress = packet.TextAt(4, kAddressField);
    server.nMappedPort = packet.U16At(20);
    server.nRoundTripUs = nRoundTripUs;
    std::string& strPublic = m_self.strPublicAddresses;
    const bool bFits = strPublic.size() + server.strMappedAddress.size() + 1 < kWQTextField;
    if (bFits && !HoldsAddress(strPublic, server.strMappedAddress)) strPublic += server.strMappedAddress + ',';
    if (m_nPingAnswers++ > 0) return;
    // The fastest server is the one to use.
    m_self.service = server.address;
    if (!m_self.strLocalId.empty()) return;
    m_self.strLocalId =
        HexText(MD5Digest(server.strMappedAddress + ':' + std::to_string(server.nMappedPort) + ':' +
                          std::to_string(nRoundTripUs) + ':' + std::to_string(CWQTime::Now().nSeconds)));
}

void CWQService::OnKeyAnswer(const CWQPacket& packet) {
    if (packet.U32At(4) == 0) {
        m_bKeyRefused = true;
        return;
    }
    const int64_t nAge = int64_t{CWQTime::Now().nSeconds} - packet.U32At(12);
    if (std::abs(nAge) > 10 || packet.CipherTextAt(16, kKeyField) != m_strKey) return;
    TakeKeepalive(packet.U32At(8));
    Confirm();
}

void CWQService::OnReportAnswer(const CWQPacket& packet, bool& bPause) {
    bPause = !HasCheckValue(packet);
    if (bPause) return;
    m_nMode = packet.I32At(4);
    m_reportInterval = std::chrono::seconds(std::max(packet.I32At(8), 0));
    m_lastReportAnswer = CWQClock::now();
}

void CWQService::OnStatisticsSetting(const CWQPacket& packet) {
    if (!HasCheckValue(packet)) return;
    m_bAcceptsLinks = packet.U32At(4) != 0;
    m_statisticsInterval =
        std::max<std::chrono::seconds>(std::chrono::seconds(packet.I32At(8)), kMinStatisticsInterval);
}

void CWQService::TakeKeepalive(uint32_t nSeconds) {
    if (nSeconds >= 1 && nSeconds <= kMaxKeepalive) m_keepalive = std::chrono::seconds(nSeconds);
}

void CWQService::Confirm() {
    m_lastConfirmation = CWQClock::now();
    m_nUnanswered = 0;
}

bool CWQService::IsDue(const std::optional<Time>& last, std::chrono::seconds interval) const {
    return !last || CWQClock::now() - *last >= NatTime(interval);
}

// Under the lock, on the session's thread. It goes out before that thread waits for the next datagram.
void CWQService::Send(const CWQMessage& message, const CNetAddress& target) {
    m_outgoing.emplace_back(message, target);
}
