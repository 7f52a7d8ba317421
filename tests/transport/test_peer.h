// What the transport's tests share: frames with a parser for them, a listener that remembers, and a plain peer.
#pragma once

#include <arpa/inet.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/stat.h>

#include <algorithm>
#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "message/inner_messages.h"
#include "message/inner_parser.h"
#include "simulator/await.h"
#include "simulator/test_files.h"
#include "transport/connection.h"
#include "transport/socket_calls.h"
#include "transport/socket_engine.h"

using namespace std::chrono_literals;
using Bytes = std::vector<uint8_t>;

inline constexpr int32_t kTestParser = 100;

// A frame: a 32-byte header with the body's length at offset 4, and the body, all of it one letter.
inline Bytes MakeFrame(char cLetter, size_t nBody) {
    Bytes frame(32 + nBody, static_cast<uint8_t>(cLetter));
    for (int i = 0; i < 4; ++i)
        frame[4 + i] = static_cast<uint8_t>(nBody >> 8 * i);
    return frame;
}

inline Bytes Join(std::initializer_list<Bytes> frames) {
    Bytes joined;
    for (const Bytes& frame : frames)
        joined.insert(joined.end(), frame.begin(), frame.end());
    return joined;
}

// While it lives another thread loads a library, and holds the dynamic loader's lock.
class CLibraryBeingLoaded {
  public:
    CLibraryBeingLoaded() {
        const std::string strPath = m_folder / "plugin.so";
        EXPECT_EQ(mkfifo(strPath.c_str(), 0600), 0);
        m_loading = std::thread([strPath] { EXPECT_FALSE(dlopen(strPath.c_str(), RTLD_NOW)); });
        m_file = CFileDescriptor(open(strPath.c_str(), O_WRONLY));  // from here on the loader waits for the first byte
    }
    ~CLibraryBeingLoaded() {
        m_file.Reset();
        m_loading.join();
    }

  private:
    const media_test::TestFolder m_folder;
    std::thread m_loading;
    CFileDescriptor m_file;
};

class CTestPdu : public CoreFrame::CInnerProtocolStack {
  public:
    CTestPdu(const uint8_t* pFrame, size_t nBody) : m_strText(1, static_cast<char>(*pFrame)) {
        const bool bWhole = std::all_of(pFrame + 32, pFrame + 32 + nBody, [&](uint8_t n) { return n == *pFrame; });
        m_strText += bWhole ? std::to_string(nBody) : "damaged";
    }
    std::string GetProtocolType() const override { return "test"; }
    std::string GetCmdId() const override { return m_strText; }  // the letter and the length: "a100"
    std::string GetSubId() const override { return "0"; }
    int32_t GetPduKind() const override { return 0; }
    std::string GetContentType() const override { return {}; }

  private:
    std::string m_strText;
};

class CTestParser : public IInnerParser {
  public:
    int32_t Parse(const uint8_t* pData, int32_t nLength, IPduReceiver& receiver) override {
        auto nLeft = static_cast<size_t>(nLength);
        while (nLeft >= 32) {
            size_t nBody = 0;
            for (int i = 0; i < 4; ++i)
                nBody |= size_t{pData[4 + i]} << 8 * i;
            if (nLeft - 32 < nBody) break;
            receiver.OnRecvPdu(AX_OS::MakeRef<CTestPdu>(pData, nBody));
            pData += 32 + nBody;
            nLeft -= 32 + nBody;
        }
        return static_cast<int32_t>(nLeft);
    }
};

// Remembers what it gets: "a100" for a frame, "connected", "refused" or "lost" for an event.
class CRecorder : public ISDKTPListener {
  public:
    using Action = std::function<void(const std::string&, ISDKConnection*)>;

    explicit CRecorder(Action action = {}) : m_action(std::move(action)) {}

    void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) override {
        EXPECT_FALSE(m_bInside.exchange(true)) << "two deliveries at once";
        std::string strText = pdu->GetCmdId();
        if (const auto connect = pdu.Cast<CInterOnConnect>()) strText = connect->m_bConnected ? "connected" : "refused";
        if (pdu.Cast<CInterOnDisconnect>()) strText = "lost";
        if (m_action) m_action(strText, pConnection);
        m_bInside = false;
        std::lock_guard lock(m_mutex);
        m_nClientId = nClientId;
        m_texts.push_back(strText);
        m_changed.notify_all();
    }
    // Whether exactly these have come, in this order.
    bool Await(const std::vector<std::string>& texts) {
        std::unique_lock lock(m_mutex);
        m_changed.wait_for(lock, kPatience, [&] { return m_texts.size() >= texts.size(); });
        EXPECT_EQ(m_texts, texts);
        return m_texts == texts;
    }
    // Waits until the last thing that has come is this.
    bool AwaitLast(const std::string& strText) {
        std::unique_lock lock(m_mutex);
        return m_changed.wait_for(lock, kPatience, [&] { return !m_texts.empty() && m_texts.back() == strText; });
    }
    size_t GetCount() {
        std::lock_guard lock(m_mutex);
        return m_texts.size();
    }
    std::atomic<uint32_t> m_nClientId{0};

  private:
    const Action m_action;
    std::atomic<bool> m_bInside{false};
    std::mutex m_mutex;
    std::condition_variable m_changed;
    std::vector<std::string> m_texts;
};

// One accepted connection, handled with plain blocking calls.
class CTestLink {
  public:
    explicit CTestLink(CFileDescriptor socket) : m_socket(std::move(socket)) {
        const timeval limit{60, 0};
        setsockopt(m_socket.Get(), SOL_SOCKET, SO_RCVTIMEO, &limit, sizeof(limit));
    }
    void Write(const Bytes& bytes) {
        for (size_t n = 0; n < bytes.size();) {
            const ssize_t nSent = send(m_socket.Get(), &bytes[n], bytes.size() - n, MSG_NOSIGNAL);
            if (nSent <= 0) return;
            n += static_cast<size_t>(nSent);
        }
    }
    // What comes, until so many bytes have come or the link ends.
    Bytes Read(size_t nSize) {
        Bytes bytes(nSize);
        const ssize_t n = recv(m_socket.Get(), bytes.data(), nSize, MSG_WAITALL);
        bytes.resize(static_cast<size_t>(std::max<ssize_t>(n, 0)));
        return bytes;
    }
    bool HasEnded() { return Read(1).empty(); }
    void ResetNow() {
        const linger reset{1, 0};
        setsockopt(m_socket.Get(), SOL_SOCKET, SO_LINGER, &reset, sizeof(reset));
        m_socket.Reset();
    }
    void Finish() { m_socket.Reset(); }
    int Get() const { return m_socket.Get(); }

  private:
    CFileDescriptor m_socket;
};

class CTestPeer {
  public:
    explicit CTestPeer(int nBacklog = 64) {
        EXPECT_TRUE(BindSocket(m_socket.Get(), {htonl(INADDR_LOOPBACK), 0}));
        EXPECT_EQ(listen(m_socket.Get(), nBacklog), 0);
    }
    uint16_t GetPort() const { return GetSocketAddress(m_socket.Get()).nPort; }
    CTestLink Accept() {
        pollfd readable{m_socket.Get(), POLLIN, 0};
        EXPECT_EQ(poll(&readable, 1, 60000), 1);
        return CTestLink(CFileDescriptor(accept(m_socket.Get(), nullptr, nullptr)));
    }

  private:
    CFileDescriptor m_socket{socket(AF_INET, SOCK_STREAM, 0)};
};

// Starts the engine for each test, and sees to it that nothing is left of it.
class TransportTest : public testing::Test {
  protected:
    TransportTest() {
        SetProtocolParser(kTestParser, &m_parser);
        EXPECT_EQ(IOCPStartup(), 0);
    }
    ~TransportTest() override {
        EXPECT_EQ(IOCPCleanup(), 1);
        const auto statistics = CSocketEngine::GetInstance().GetStatistics();
        EXPECT_EQ(statistics.nAdded, statistics.nRemoved);
        SetProtocolParser(kTestParser, nullptr);
    }

  private:
    CTestParser m_parser;
};

inline AX_OS::CRefPtr<CAutoBuffer> MakeBuffer(const Bytes& bytes) {
    return CAutoBuffer::CreateCopy(static_cast<int32_t>(bytes.size()), bytes.data());
}
