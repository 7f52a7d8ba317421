// The other side of the simulated device, by hand: a socket and frames. For the device's own tests.
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <poll.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstdint>
#include <stdexcept>
#include <string>
#include <utility>

#include "platform/file_descriptor.h"
#include "runtime/md5.h"
#include "simulator/device_frame.h"
#include "simulator/device_settings.h"

class CRawClient {
  public:
    explicit CRawClient(uint16_t nPort) : m_socket(socket(AF_INET, SOCK_STREAM, 0)) {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_port = htons(nPort);
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        if (connect(m_socket.Get(), reinterpret_cast<const sockaddr*>(&address), sizeof(address)) != 0)
            throw std::runtime_error("refused");
    }
    explicit CRawClient(CFileDescriptor socket) : m_socket(std::move(socket)) {}

    void SendBytes(const std::string& strBytes) {
        size_t nSent = 0;
        while (nSent < strBytes.size()) {
            const ssize_t n = send(m_socket.Get(), strBytes.data() + nSent, strBytes.size() - nSent, MSG_NOSIGNAL);
            if (n < 0) throw std::runtime_error("the device is gone");
            nSent += static_cast<size_t>(n);
        }
    }
    void Send(const CDeviceFrame& frame) { SendBytes(frame.Encode()); }

    // Whatever comes next, up to a number of bytes; none at the end of the connection.
    std::string ReceiveSome(size_t nBytes) {
        pollfd event{.fd = m_socket.Get(), .events = POLLIN, .revents = 0};
        if (poll(&event, 1, 30000) != 1) throw std::runtime_error("nothing came");
        std::string strBytes(nBytes, '\0');
        strBytes.resize(static_cast<size_t>(std::max<ssize_t>(recv(m_socket.Get(), strBytes.data(), nBytes, 0), 0)));
        return strBytes;
    }
    std::string ReceiveBytes(size_t nBytes) {
        while (m_strReceived.size() < nBytes)
            ReceiveMore();
        const std::string strBytes = m_strReceived.substr(0, nBytes);
        m_strReceived.erase(0, nBytes);
        return strBytes;
    }
    CDeviceFrame Receive() {
        CDeviceFrame frame;
        size_t nUsed = 0;
        while ((nUsed = frame.Decode(m_strReceived)) == 0)
            ReceiveMore();
        m_strReceived.erase(0, nUsed);
        return frame;
    }
    bool IsAtEnd() { return m_strReceived.empty() && ReceiveSome(1).empty(); }

    CDeviceFrame Ask(const CDeviceFrame& question) {
        Send(question);
        return Receive();
    }

    // The digest login, both steps. Returns its answer.
    CDeviceFrame Login(const CDeviceSettings& settings, uint8_t nDialled = 0) {
        CDeviceFrame login = MakeLogin(2).Set8(29, nDialled);
        Ask(CDeviceFrame(login).SetHeader(16, "********"));
        const auto digest = MD5Digest(settings.strUser + settings.strRealm + settings.strPassword);
        std::string strDigest(digest.begin(), digest.end());
        const CDeviceFrame answer =
            Ask(login.SetBody(settings.strUser + "&&" + strDigest.substr(0, strDigest.find('\0'))));
        m_nSession = answer.Get32(16);
        return answer;
    }
    // Ties this connection to another one's login.
    CDeviceFrame Claim(uint32_t nSession, uint8_t nType, uint8_t nChannel) {
        return Ask(CDeviceFrame(0xF1).Set32(8, nSession).Set8(12, nType).Set8(13, nChannel));
    }
    CDeviceFrame Call(std::string strMethod, const std::string& strParams = "null") {
        CJson call;
        CJson params;
        params.Parse(strParams);
        call["id"] = ++m_nLastCall;
        call["method"] = strMethod;
        call["params"] = params.View();
        call["session"] = m_nSession;
        SendBytes(F6Message(call.ToText(), "", {.nId = m_nLastCall, .nSession = m_nSession}).Encode());
        return Receive();
    }

    static CDeviceFrame MakeLogin(uint8_t nForm, std::string strBody = "") {
        CDeviceFrame login(0xD2, std::move(strBody));
        return login.SetHeader(24, "\x04\x01").Set8(27, nForm).SetHeader(30, "\xA1\xAA");
    }

    uint32_t m_nSession = 0;

  private:
    void ReceiveMore() {
        const std::string strMore = ReceiveSome(16384);
        if (strMore.empty()) throw std::runtime_error("the device has closed");
        m_strReceived += strMore;
    }

    CFileDescriptor m_socket;
    std::string m_strReceived;
    uint32_t m_nLastCall = 0;
};
