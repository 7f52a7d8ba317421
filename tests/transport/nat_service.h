// A NAT-traversal service for tests: two servers and a relay on loopback addresses, which know the clients of the same
// process and introduce them to each other.
//
// Clients reach each other through a path of the service's, which loses, doubles, swaps and changes datagrams on
// demand.
#pragma once

#include <arpa/inet.h>
#include <unistd.h>

#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "runtime/address.h"
#include "runtime/intervals.h"
#include "transport/nat/nat.h"
#include "transport/socket_calls.h"
#include "transport/test_peer.h"

// How long a second of the NAT protocol lasts, until the end of the test.
class CNatSeconds {
  public:
    explicit CNatSeconds(uint32_t nMilliseconds) { Intervals().nNatSecondMs = nMilliseconds; }
    ~CNatSeconds() { Intervals().nNatSecondMs = 1000; }
};

class CNatService {
  public:
    static constexpr const char* kServers[] = {"127.0.0.2", "127.0.0.3"};
    static constexpr const char* kKey = "0123456789abcdef0123456789abcd";

    CNatService() {
        for (size_t i = 0; i < 2; ++i)
            m_servers[i] = Bind(kServers[i]);
        m_relay = Bind(m_strRelay.c_str());
        m_thread = std::thread([this] { Run(); });
    }
    ~CNatService() {
        m_bStopping = true;
        m_wake.Set();
        m_thread.join();
    }

    const char* GetAddress() const { return kServers[0]; }
    uint16_t GetPort() const { return GetLocalPort(m_servers[0]); }
    CNetAddress GetServer(size_t i) const { return GetSocketAddress(m_servers[i].Get()); }

    // What it does, from now on.
    std::atomic<bool> m_bSilent{false};         // towards those who register or ask
    std::atomic<bool> m_bCipherList{false};     // the server list
    std::atomic<uint32_t> m_nKeepalive{30};     // for confirmations
    std::atomic<int32_t> m_nLinkState{1};       // the answer to a link request; 0: none
    std::atomic<bool> m_bIntroduce{true};       // bring link requests to the peer
    std::atomic<uint32_t> m_nVersion{0};        // what clients take each other for; 0: what they are
    std::atomic<uint16_t> m_nPublicPort{0};     // that devices tell; 0: the port of their client of the service
    std::atomic<bool> m_bRelay{false};          // offer the relay
    std::atomic<bool> m_bDropAnswers{false};    // to the probes of the side that was asked
    std::atomic<int32_t> m_nLostKeepalives{0};  // the first ones
    std::atomic<int32_t> m_nLostQueries{0};     // the same
    std::atomic<int32_t> m_nLossPercent{0};     // of what goes over the path
    std::atomic<int32_t> m_nDoublePercent{0};
    std::atomic<int32_t> m_nSwapPercent{0};
    std::atomic<int32_t> m_nPathDatagrams{0};  // that came to the path

    // The last message of a type that any server or the relay got.
    Bytes Await(uint16_t nType) {
        EXPECT_TRUE(::Await([&] { return GetCount(nType) > 0; })) << "message " << nType;
        std::lock_guard lock(m_mutex);
        return m_received[nType].empty() ? Bytes{} : m_received[nType].back();
    }
    size_t GetCount(uint16_t nType) {
        std::lock_guard lock(m_mutex);
        return m_received[nType].size();
    }
    void Forget() {
        std::lock_guard lock(m_mutex);
        m_received.clear();
    }
    // Where the client with that id has registered from.
    CNetAddress FindClient(const std::string& strId) {
        std::lock_guard lock(m_mutex);
        const auto it = m_clients.find(strId);
        return it == m_clients.end() ? CNetAddress{} : it->second;
    }
    void SendAsServer(size_t i, const CWQMessage& message, const CNetAddress& target) {
        SendTo(m_servers[i].Get(), message.GetBytes(), &target);
    }

    static CFileDescriptor Bind(const char* szAddress) {
        CFileDescriptor socket = MakeUdpSocket();
        EXPECT_TRUE(BindSocket(socket.Get(), {TextToIpv4(szAddress), 0}));
        return socket;
    }

  private:
    struct Path {
        CFileDescriptor sockets[2];  // what each end takes for the other one
        CNetAddress ends[2];
        Bytes held[2];  // to be overtaken by the next
    };

    void Run() {
        while (!m_bStopping) {
            std::vector<pollfd> items{m_wake.GetPollItem()};
            const auto add = [&](const CFileDescriptor& socket) { items.push_back({socket.Get(), POLLIN, 0}); };
            add(m_servers[0]);
            add(m_servers[1]);
            add(m_relay);
            const size_t nPaths = m_paths.size();
            for (const auto& path : m_paths) {
                add(path->sockets[0]);
                add(path->sockets[1]);
            }
            WaitReadable(items, 1h);
            for (size_t i = 0; i < 2; ++i)
                ReadAll(m_servers[i], [&](Bytes& data, const CNetAddress& source) { Serve(i, data, source); });
            ReadAll(m_relay, [&](Bytes& data, const CNetAddress& source) { Relay(data, source); });
            for (size_t i = 0; i < nPaths * 2; ++i) {
                Path& path = *m_paths[i / 2];
                ReadAll(path.sockets[i % 2],
                        [&](Bytes& data, const CNetAddress& source) { Forward(path, i % 2, data, source); });
            }
        }
    }

    template <class Function>
    static void ReadAll(const CFileDescriptor& socket, Function serve) {
        for (;;) {
            Bytes data(2048);
            CNetAddress source;
            const ssize_t n = ReceiveFrom(socket.Get(), data, &source);
            if (n < 0) return;
            data.resize(static_cast<size_t>(n));
            serve(data, source);
        }
    }

    void Serve(size_t nServer, const Bytes& data, const CNetAddress& source) {
        const CWQPacket packet(data, source);
        if (!packet.IsValid()) return;
        {
            std::lock_guard lock(m_mutex);
            m_received[packet.GetType()].push_back(data);
        }
        if (m_bSilent && packet.GetType() != kWQIntroduction) return;
        const auto answer = [&](const CWQMessage& message) { SendAsServer(nServer, message, source); };
        switch (packet.GetType()) {
            case kWQHello:
                return answer(MakeServerList());
            case kWQPing: {
                CWQMessage pong(kWQPingAnswer, 32);
                pong.TextAt(4, 16, Ipv4ToText(source.nAddress));
                pong.U16At(20, source.nPort);
                pong.BytesAt(24, packet.BytesAt(4, 8));
                return answer(pong);
            }
            case kWQDetection:
                return SendAsServer(1 - nServer, CWQMessage(kWQDetection, 4), source);
            case kWQRegistration:
                return Register(packet.CipherTextAt(20, packet.U32At(16)), source, answer);
            case kWQKeyRegistration:
                return RegisterKey(packet, source, answer);
            case kWQReport:
                return answer(MakeReportAnswer());
            case kWQQuery:
                if (m_nLostQueries > 0) {
                    --m_nLostQueries;
                    return;
                }
                return answer(MakeQueryAnswer(packet.TextAt(4, 100)));
            case kWQIntroduction:
                return Introduce(packet, answer);
            default:
                return;
        }
    }

    CWQMessage MakeServerList() const {
        std::string strList;
        for (size_t i = 0; i < 2; ++i)
            strList += std::string(kServers[i]) + ':' + std::to_string(GetLocalPort(m_servers[i])) + '\n';
        CWQMessage list(kWQServerList, 20 + 64);
        if (m_bCipherList) {
            list.U32At(16, static_cast<uint32_t>(strList.size() + 1));
            // The length is no part of the key.
            list.CipherTextAt(20, 64, strList);
        } else {
            list.TextAt(20, 64, strList);
        }
        return list;
    }

    template <class Answer>
    void Register(const std::string& strId, const CNetAddress& source, const Answer& answer) {
        {
            std::lock_guard lock(m_mutex);
            m_clients[strId] = source;
        }
        CWQMessage confirmation(kWQRegistrationAnswer, 8);
        confirmation.U32At(4, m_nKeepalive);
        answer(confirmation);
    }

    template <class Answer>
    void RegisterKey(const CWQPacket& packet, const CNetAddress& source, const Answer& answer) {
        const bool bRight = packet.CipherTextAt(16, 32) == kKey;
        if (bRight) {
            std::lock_guard lock(m_mutex);
            m_clients[packet.TextAt(48, 100)] = source;
        }
        CWQMessage result(kWQKeyRegistrationAnswer, 48);
        result.U32At(4, bRight);
        result.U32At(8, m_nKeepalive);
        result.U32At(12, CWQTime::Now().nSeconds + 3);  // the party's clock is a little slow
        result.CipherTextAt(16, 32, kKey);
        answer(result);
    }

    CWQMessage MakeReportAnswer() const {
        CWQMessage answer(kWQReportAnswer, 40);
        answer.U32At(4, 1);
        answer.U32At(8, 3600);
        answer.U32At(12, 4000000000);
        answer.CipherTextAt(16, 24, "4000000000");
        return answer;
    }

    // A device is there when its client has registered.
    CWQMessage MakeQueryAnswer(const std::string& strId) {
        const CNetAddress client = FindClient(strId);
        const std::string strAddress = Ipv4ToText(client.nAddress);
        const std::string strData = R"({"wanport":)" +
                                    std::to_string(m_nPublicPort != 0 ? m_nPublicPort.load() : client.nPort) +
                                    R"(,"ip4address":")" + strAddress + "\"}";
        CWQMessage answer(kWQQueryAnswer, 148 + strData.size());
        answer.U16At(104, client.nPort != 0);
        answer.TextAt(108, 36, strAddress + ":8000");
        answer.U16At(144, static_cast<uint16_t>(strData.size()));
        answer.BytesAt(148, std::span(reinterpret_cast<const uint8_t*>(strData.data()), strData.size()));
        return answer;
    }

    // Both sides ask for the link; each request goes to the other side, with the path in place of the sender.
    template <class Answer>
    void Introduce(const CWQPacket& packet, const Answer& answer) {
        if (m_nLinkState != 0) {
            CWQMessage state(kWQLinkState, 12);
            state.U32At(4, packet.U32At(4));
            state.U32At(8, static_cast<uint32_t>(m_nLinkState.load()));
            answer(state);
        }
        const std::string strPeer = packet.TextAt(108, 100);
        if (!m_bIntroduce || m_nLinkState < 0 || FindClient(strPeer).nPort == 0) return;
        const uint32_t nRequest = packet.U32At(328);  // 0 for the one who began
        const size_t nEnd = nRequest == 0 ? 0 : 1;
        auto& pPath = m_links[nRequest == 0 ? packet.U32At(4) : nRequest];
        if (!pPath) {
            m_paths.push_back(std::make_unique<Path>());
            pPath = m_paths.back().get();
            for (auto& socket : pPath->sockets)
                socket = Bind(m_strPath.c_str());
        }
        pPath->ends[nEnd] = packet.GetSource();

        Bytes forwarded(packet.GetBytes().begin(), packet.GetBytes().end());
        CFieldWriter fields(forwarded.data(), forwarded.size());
        fields.TextAt(208, 16, m_strPath);
        fields.U16At(224, GetLocalPort(pPath->sockets[1 - nEnd]));
        fields.TextAt(228, 100, "");
        fields.TextAt(364, 100, "");
        if (m_nVersion) fields.U32At(356, m_nVersion);
        if (m_bRelay) {
            fields.TextAt(332, 16, m_strRelay);
            fields.U16At(348, GetLocalPort(m_relay));
        }
        // A request goes to where the peer has registered, an answer to where the request came from.
        const CNetAddress target = nEnd == 0 ? FindClient(strPeer) : pPath->ends[0];
        SendTo(m_servers[0].Get(), forwarded, &target);
    }

    void Forward(Path& path, size_t nSocket, Bytes& data, const CNetAddress& source) {
        if (source != path.ends[nSocket]) return;
        ++m_nPathDatagrams;
        const uint16_t nType = CWQPacket(data, source).IsValid() ? CWQPacket(data, source).GetType() : 0;
        if (nType == kWQProbeAnswer && nSocket == 0 && m_bDropAnswers) return;
        if (nType == kWQKeepalive && m_nLostKeepalives > 0) {
            --m_nLostKeepalives;
            return;
        }
        const auto happens = [this](int32_t nPercent) { return m_chance() % 100 < static_cast<uint32_t>(nPercent); };
        const auto send = [&](const Bytes& bytes) {
            SendTo(path.sockets[1 - nSocket].Get(), bytes, &path.ends[1 - nSocket]);
        };
        if (happens(m_nLossPercent)) return;
        ChangeVersion(data);
        Bytes held;
        std::swap(held, path.held[nSocket]);
        if (held.empty() && happens(m_nSwapPercent)) {
            path.held[nSocket] = data;
            return;
        }
        send(data);
        if (happens(m_nDoublePercent)) send(data);
        if (!held.empty()) send(held);
    }

    void ChangeVersion(Bytes& data) const {
        const uint32_t nVersion = m_nVersion;
        if (nVersion == 0 || data.size() < 24) return;
        CFieldWriter fields(data.data(), data.size());
        const uint16_t nType = CByteReader(data).U16At(2);
        if (nType == kWQProbeAnswer) fields.U32At(112, nVersion);
        if (nType == kWQKeepalive) fields.U32At(8, nVersion);
    }

    void Relay(const Bytes& data, const CNetAddress& source) {
        const CWQPacket packet(data, source);
        if (packet.IsValid()) {
            std::lock_guard lock(m_mutex);
            m_received[packet.GetType()].push_back(data);
        }
        if (packet.IsValid() && packet.GetType() == kWQRelayRequest) {
            m_relayed[packet.TextAt(4, 100) + packet.TextAt(108, 100)] = source;
            const auto peer = m_relayed.find(packet.TextAt(108, 100) + packet.TextAt(4, 100));
            if (peer != m_relayed.end()) {
                m_partners[source] = peer->second;
                m_partners[peer->second] = source;
            }
            SendTo(m_relay.Get(), CWQMessage(kWQRelayReady, 4).GetBytes(), &source);
        } else if (m_partners.contains(source)) {
            SendTo(m_relay.Get(), data, &m_partners[source]);
        }
    }

    // An address of this process alone, whose number is below 1 << 22. Nothing in a stream's packets tells whose they
    // are, so a link would take what another process's service still sends to the port that it has got.
    static std::string MakeOwnAddress(uint32_t nFirst) {
        return Ipv4ToText(htonl(127U << 24 | nFirst << 16 | static_cast<uint32_t>(getpid())));
    }

    struct Less {
        bool operator()(const CNetAddress& a, const CNetAddress& b) const {
            return std::pair(a.nAddress, a.nPort) < std::pair(b.nAddress, b.nPort);
        }
    };

    const std::string m_strRelay = MakeOwnAddress(64);
    const std::string m_strPath = MakeOwnAddress(128);
    CFileDescriptor m_servers[2];
    CFileDescriptor m_relay;
    CWakeSignal m_wake;
    std::atomic<bool> m_bStopping{false};
    std::thread m_thread;

    // The thread's own.
    std::mt19937 m_chance{1};
    std::vector<std::unique_ptr<Path>> m_paths;
    std::map<uint32_t, Path*> m_links;  // by the session of the side that began
    std::map<std::string, CNetAddress> m_relayed;
    std::map<CNetAddress, CNetAddress, Less> m_partners;

    std::mutex m_mutex;
    std::map<uint16_t, std::vector<Bytes>> m_received;
    std::map<std::string, CNetAddress> m_clients;
};

// A client that remembers what it is told.
class CNatParty {
  public:
    explicit CNatParty(CNatService& service, const char* szId = nullptr) : m_service(service) {
        m_callbacks.onConnected = [this](int32_t nLink) { Note("up " + std::to_string(nLink)); };
        m_callbacks.onDisconnected = [this](int32_t nLink, int32_t nReason) {
            Note("down " + std::to_string(nLink) + " " + std::to_string(nReason));
        };
        m_callbacks.onData = [this](int32_t, auto data) {
            std::lock_guard lock(m_mutex);
            m_data.insert(m_data.end(), data.begin(), data.end());
        };
        m_callbacks.onRecord = [this](int32_t, const CWQBlockType& type, auto data) {
            Note("record " + std::to_string(type.nType) + " " + std::to_string(type.nSecondWord) + " " +
                 std::to_string(data.size()));
        };
        m_callbacks.onPortData = [this](int32_t, uint16_t nPort, auto data) {
            Note("port " + std::to_string(nPort) + " " + std::to_string(data.size()));
        };
        m_strId = szId ? szId : "";
    }

    bool Start(const char* szKey = nullptr) {
        const char* szId = m_strId.empty() ? nullptr : m_strId.c_str();
        m_nat.wq_nat_exit();
        ForgetNotes();
        if (m_nat.wq_nat_init(m_service.GetAddress(), m_service.GetPort(), szId, 0, m_callbacks) != 1) return false;
        if (szKey) m_nat.wq_nat_set_key(szKey);
        return ::Await([this] { return m_nat.wq_nat_get_status() > 0; });
    }

    void Note(const std::string& strText) {
        std::lock_guard lock(m_mutex);
        m_notes.push_back(strText);
    }
    bool Await(const std::string& strText) {
        const bool bCame = ::Await([&] {
            std::lock_guard lock(m_mutex);
            return std::find(m_notes.begin(), m_notes.end(), strText) != m_notes.end();
        });
        std::lock_guard lock(m_mutex);
        EXPECT_TRUE(bCame) << "missing \"" << strText << "\" in " << testing::PrintToString(m_notes);
        return bCame;
    }
    // The number of the link that has come up last.
    int32_t AwaitLink() {
        int32_t nLink = 0;
        EXPECT_TRUE(::Await([&] {
            for (const auto& strNote : GetNotes()) {
                if (strNote.starts_with("up ")) nLink = std::stoi(strNote.substr(3));
            }
            return nLink > 0;
        }));
        return nLink;
    }
    bool AwaitData(const Bytes& data) {
        const bool bCame = ::Await([&] {
            std::lock_guard lock(m_mutex);
            return m_data.size() >= data.size();
        });
        std::lock_guard lock(m_mutex);
        const bool bSame = m_data == data;
        EXPECT_TRUE(bCame && bSame) << m_data.size() << " of " << data.size() << " bytes";
        m_data.clear();
        return bSame;
    }
    void ForgetNotes() {
        std::lock_guard lock(m_mutex);
        m_notes.clear();
    }
    std::vector<std::string> GetNotes() {
        std::lock_guard lock(m_mutex);
        return m_notes;
    }

    CNatService& m_service;
    CWQCallbacks m_callbacks;
    std::string m_strId;

  private:
    std::mutex m_mutex;
    std::vector<std::string> m_notes;
    Bytes m_data;

  public:
    CWQNat m_nat;  // the last one to be made, and the first to go
};

inline Bytes MakeBytes(size_t nSize, uint32_t nSeed = 1) {
    std::mt19937 random(nSeed);
    Bytes bytes(nSize);
    for (uint8_t& nByte : bytes)
        nByte = static_cast<uint8_t>(random());
    return bytes;
}
