/*
 * Plays devices that answer UDP searches on four fixed ports of a loopback address. The
 * constructor takes a machine-wide lock, binds the ports, points the library's settings there and
 * starts a thread. In that thread Run receives a datagram, and Answer records it and collects the
 * replies: those of the test's own function and, at the two search ports, those of the added
 * devices. The mutex guards devices, functions and recorded requests, while the sockets stay
 * unchanged once the thread runs.
 */
#include "simulator/local_network.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/file.h>

#include <filesystem>
#include <optional>
#include <stdexcept>
#include <utility>

#include "runtime/settings.h"

namespace {

constexpr char kAddress[] = "127.0.0.9";
constexpr std::string_view kPnpKey = "a key of 22 characters";
constexpr const char* kSettings[] = {"broadcast.target", "probe.target"};

sockaddr_in MakeAddress(const char* szAddress, uint16_t nPort) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(nPort);
    inet_pton(AF_INET, szAddress, &address.sin_addr);
    return address;
}

void SendText(int nSocket, const std::string& strText, const sockaddr_in& target) {
    sendto(nSocket, strText.data(), strText.size(), 0, reinterpret_cast<const sockaddr*>(&target), sizeof(target));
}

// XOR with a repeating key undoes itself, so Run uses this in both directions. Character 22 meets
// key character 0 again. Other ports pass unchanged.
std::string Scramble(uint16_t nPort, std::string strText) {
    for (size_t i = 0; nPort == CLocalNetwork::kPnpPort && i < strText.size(); ++i)
        strText[i] ^= kPnpKey[i % kPnpKey.size()];
    return strText;
}

// A frame like those of a connection, with an extra part behind it.
std::optional<std::string> AnswerSearchFrame(CLocalDevice& device, const std::string& strRequest) {
    CDeviceFrame request;
    const size_t nUsed = request.Decode(strRequest);
    if (nUsed == 0 || strRequest.size() - nUsed != request.Get8(2)) return std::nullopt;
    const std::string strExtra = device.strMac + device.strRest;
    if (request.GetCommand() == 0xA3) {
        CDeviceFrame answer(0xB3, device.strBlock);
        answer.Set8(2, static_cast<uint8_t>(strExtra.size())).Set8(8, device.nType).Set8(16, request.Get8(16));
        return answer.Set8(20, device.nFlags).Encode() + strExtra;
    }
    // Every command but the search is for one device, and the others stay silent. c_str ends the
    // expected text at its first zero, so what stands behind a zero-padded identity isn't
    // compared.
    if (strRequest.substr(nUsed) != strExtra.c_str()) return std::nullopt;
    if (request.GetCommand() == 0xC1) {
        if (device.bTakesSettings) device.strBlock = request.GetBody();
        return CDeviceFrame(0xC1).Set8(8, !device.bTakesSettings).Encode();
    }
    // Credentials come in the body or, without one, in two zero-padded header fields: admin and
    // secret there become admin&&secret.
    const std::string strFields =
        std::string(request.GetHeader(8, 8).c_str()) + "&&" + request.GetHeader(16, 8).c_str();
    const bool bRight =
        (request.GetBody().empty() ? strFields : request.GetBody()) == device.strUser + "&&" + device.strPassword;
    return CDeviceFrame(0xB0).Set8(8, !bRight).Set8(9, device.nRefusalReason).Encode();
}

}  // namespace

CLocalNetwork::CLocalNetwork()
    : m_turn(open((std::filesystem::temp_directory_path() / "qvnet-local-network").c_str(),
                  O_RDONLY | O_CREAT | O_CLOEXEC, 0644)),
      m_end(eventfd(0, EFD_CLOEXEC)) {
    // Waits for the holder before. m_turn is the first member and so the last destroyed, after the
    // sockets that it protects.
    flock(m_turn.Get(), LOCK_EX);
    for (const uint16_t nPort : {kSearchPort, kOtherSearchPort, kPnpPort, kProbePort}) {
        const int nSocket = (m_sockets[nPort] = CFileDescriptor(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0))).Get();
        const int nOn = 1;
        setsockopt(nSocket, SOL_SOCKET, SO_REUSEADDR, &nOn, sizeof(nOn));
        const sockaddr_in address = MakeAddress(kAddress, nPort);
        if (bind(nSocket, reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0) {
            throw std::runtime_error("port " + std::to_string(nPort) + " is taken");
        }
    }
    // Only once every port is bound: a constructor that throws gets no destructor call, and the
    // settings would stay.
    for (const char* szSetting : kSettings)
        SetSetting(szSetting, kAddress);
    SetSetting("pnp.key", kPnpKey);
    // Last, because the thread walks m_sockets without the mutex.
    m_thread = std::thread([this] { Run(); });
}

CLocalNetwork::~CLocalNetwork() {
    eventfd_write(m_end.Get(), 1);
    m_thread.join();
    for (const char* szSetting : kSettings)
        ClearSetting(szSetting);
    ClearSetting("pnp.key");
}

void CLocalNetwork::Add(CLocalDevice device) {
    std::lock_guard lock(m_mutex);
    m_devices.push_back(std::move(device));
}

// The function runs in the network's thread with the mutex held, so it must not call Add, On or
// GetRequests.
void CLocalNetwork::On(uint16_t nPort, std::function<Datagrams(const std::string&)> answer) {
    std::lock_guard lock(m_mutex);
    m_answers[nPort] = std::move(answer);
}

CLocalNetwork::Datagrams CLocalNetwork::GetRequests(uint16_t nPort) const {
    std::lock_guard lock(m_mutex);
    return m_requests.contains(nPort) ? m_requests.at(nPort) : Datagrams();
}

// Sent as it stands: unlike Run's answers, nothing is scrambled here.
void CLocalNetwork::Push(uint16_t nPort, const std::string& strDatagram) const {
    SendText(m_sockets.at(nPort).Get(), strDatagram, MakeAddress("127.0.0.1", nPort));
}

void CLocalNetwork::Run() {
    std::vector<pollfd> items{{m_end.Get(), POLLIN, 0}};
    for (const auto& [nPort, socket] : m_sockets)
        items.push_back({socket.Get(), POLLIN, 0});
    while (poll(items.data(), items.size(), -1) < 0 || items.front().revents == 0) {
        for (const auto& [nPort, socket] : m_sockets) {
            char szRequest[4096];
            sockaddr_in source{};
            socklen_t nSize = sizeof(source);
            // Every socket is tried on each wake, and MSG_DONTWAIT passes over the quiet ones. One
            // datagram is taken at a time; poll returns at once while more are waiting.
            const ssize_t n = recvfrom(socket.Get(), szRequest, sizeof(szRequest), MSG_DONTWAIT,
                                       reinterpret_cast<sockaddr*>(&source), &nSize);
            if (n < 0) continue;
            for (const std::string& strAnswer : Answer(nPort, Scramble(nPort, {szRequest, static_cast<size_t>(n)})))
                SendText(socket.Get(), Scramble(nPort, strAnswer), source);
        }
    }
}

CLocalNetwork::Datagrams CLocalNetwork::Answer(uint16_t nPort, const std::string& strRequest) {
    std::lock_guard lock(m_mutex);
    m_requests[nPort].push_back(strRequest);
    Datagrams answers = m_answers[nPort] ? m_answers[nPort](strRequest) : Datagrams();
    if (nPort != kSearchPort && nPort != kOtherSearchPort) return answers;
    for (CLocalDevice& device : m_devices) {
        if (auto strAnswer = AnswerSearchFrame(device, strRequest)) answers.push_back(std::move(*strAnswer));
    }
    return answers;
}
