// A link: one path between this party and a peer of the NAT-traversal service.
//
// The states of a link, in order:
// - requesting: the service is asked for the peer, until it accepts or refuses.
// - accepted: the peer's side of the introduction is awaited. It tells where the peer may be reached.
// - probing: both sides send probes to all these addresses, and in the end through a relay, until one is answered.
// - connected: data flows, over a reliable stream or, with an older peer, as datagrams with keepalives.
// - ended: for good. Whoever wants another path makes another link.
//
// Each link has a thread, which owns its sockets and does all of the above. Callbacks run on it. Anybody may send,
// close or wait; what the service says may arrive on its session's thread. One lock, m_mutex, guards what these share;
// it is not held while anybody waits or is called.
//
// Who is listened to. Probes name their sender and its session. The messages that don't are taken only from addresses
// that the introduction has named or that a probe has come from; ports may change.
#pragma once

#include <atomic>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "transport/nat/fragments.h"
#include "transport/nat/introduction.h"
#include "transport/nat/outbox.h"
#include "transport/nat/packet.h"
#include "transport/nat/records.h"
#include "transport/nat/service.h"
#include "transport/nat/stream.h"

// Why a link has ended, or has never come up.
enum EWQReason : int32_t {
    kWQPeerOffline = 1,  // says the service
    kWQLost = 2,         // the peer has fallen silent
    kWQNoPath = 3,       // no probe got through
    kWQPeerClosed = 4,
    kWQNoStream = 5,       // the stream couldn't be made
    kWQNotAccepted = 6,    // the service has given no answer
    kWQNotIntroduced = 7,  // the peer hasn't answered the service
    kWQRefused = 8,        // by the peer
};

// What the client tells its owner. Any may be missing. Those of a link run on the link's thread, one at a time.
struct CWQCallbacks {
    std::function<void(int32_t nLinkId)> onConnected = {};
    std::function<void(int32_t nLinkId, int32_t nReason)> onDisconnected = {};
    // Data of type 0, and of all other types.
    std::function<void(int32_t nLinkId, std::span<const uint8_t> data)> onData = {};
    std::function<void(int32_t nLinkId, const CWQBlockType& type, std::span<const uint8_t> data)> onRecord = {};
    std::function<void(int32_t nLinkId, uint16_t nPort, std::span<const uint8_t> data)> onPortData = {};
    // A peer's request, whose parts start at offsets 4 and 36. What it returns goes back to the peer.
    std::function<int32_t(int32_t nLinkId, std::span<const uint8_t> first, std::span<const uint8_t> second)> onRequest =
        {};
    std::function<void(int32_t nLinkId, int32_t nResult)> onRequestResult = {};
    std::function<void(std::string_view strText, uint32_t nValue)> onQueryAnswer = {};
    // A peer wanted the path only: it belongs to the owner now, and the link is gone.
    std::function<void(CFileDescriptor socket, const std::string& strPeer, uint16_t nPeerPort)> onSocket = {};
};

// What all links share.
struct CWQLinkContext {
    CWQService& service;
    CWQStreamEngine& streams;
    const CWQCallbacks& callbacks;
    std::function<void(const CWQPacket&)> onServiceMessage;  // an introduction or link state that came to a link
};

class CWQLink {
  public:
    struct Party {
        int32_t nLinkId = 0;
        uint32_t nSessionId = 0;      // this side's
        uint32_t nPeerSessionId = 0;  // 0 when this side asks for the link
        std::string strPeerId;
        uint8_t nMode = 0;  // 0 carries data; 1 hands the socket over
    };

    CWQLink(const CWQLinkContext& context, Party party);
    ~CWQLink() { Join(); }

    bool Bind(uint16_t nLocalPort);  // its sockets, near that port if possible
    bool Start();                    // false when no thread can be made, or after Close
    void Close();
    void Join();  // waits for the thread; Close first

    int32_t GetId() const { return m_party.nLinkId; }
    bool HasEnded() const;  // its thread does nothing any more
    // The link's number once it is connected, 0 when it has failed, -3 after the limit (0: none), which closes it.
    int32_t AwaitConnected(std::chrono::microseconds limit);

    // The bytes sent, or that wait to be sent if the caller doesn't; 0 when not connected; below 0 when they couldn't
    // be.
    int32_t Send(const CWQBlockType& type, std::span<const uint8_t> data, bool bWait);
    bool SendPortData(uint16_t nPort, std::span<const uint8_t> data);
    bool HasPeerTakenAll() const;  // what was sent, but for port data

    // What the service says.
    bool IsAnsweredBy(const CWQIntroduction& introduction) const;
    bool IsRequestedBy(const CWQIntroduction& introduction) const;
    uint32_t GetSessionId() const { return m_party.nSessionId; }
    void Introduce(const CWQIntroduction& introduction);
    void SetServiceState(int32_t nState);

  private:
    using Time = CWQClock::time_point;
    enum class EState { kSettingUp, kConnected, kEnded };
    enum ESocket { kDirect = 0, kRelayed = 1 };
    struct Peer {
        int32_t nServiceState = 0;  // above 0 once the service has accepted the request, below when it refuses
        uint32_t nSessionId = 0;    // 0 until it is introduced
        CNetAddress address;        // as the service sees it
        std::vector<uint32_t> localAddresses;
        uint16_t nLocalPort = 0;
        uint32_t nVersion = 0;
        CNetAddress relay;
        int32_t nRefusal = 0;
        std::vector<uint32_t> known;  // all of the addresses above, and those that its probes came from

        void AddKnown(uint32_t nAddress);
    };

    bool IsConnected() const { return m_eState == EState::kConnected && !m_bClosing; }  // with the lock held
    void SetState(EState eState);
    Peer GetPeer() const;
    bool IsPeer(uint32_t nAddress) const;
    void NoteChange();

    // --- On the link's thread
    void Run();
    void Turn();
    void RequestLink();
    void Probe(const Peer& peer);
    void KeepAlive();
    void End(EWQReason eReason) { m_nReason = eReason; }
    void Finish();
    bool IsOver() const { return m_bClosing || m_nReason != 0; }

    // Serves what arrives until that time; the first until something has changed, the second while a condition holds.
    void ServeUntil(Time end);
    template <class Condition>
    void ServeWhile(Condition condition, Time end);
    void Receive(ESocket eSocket);
    void Dispatch(const CWQPacket& packet, ESocket eSocket);
    void DispatchFromPeer(const CWQPacket& packet, ESocket eSocket);
    void OnProbe(const CWQPacket& packet, ESocket eSocket);
    void OnProbeAnswer(const CWQPacket& packet, ESocket eSocket);
    void OnKeepalive(const CWQPacket& packet, ESocket eSocket);
    void OnRequest(const CWQPacket& packet, ESocket eSocket);
    void OnPortData(const CWQPacket& packet);

    void Establish(ESocket eSocket, const CNetAddress& source);
    bool MakeCarrier();
    void HandOver();
    void Deliver(const CWQBlockType& type, std::span<const uint8_t> data);

    void SendLinkRequest();
    void SendProbes(const Peer& peer);
    void SendToRelay(EWQType eType, const Peer& peer);
    CWQMessage MakeKeepalive();
    void SendKeepalive();
    void SendFrom(ESocket eSocket, std::span<const uint8_t> data, const CNetAddress& target);
    bool SendToPeer(std::span<const uint8_t> data);

    const CWQLinkContext& m_context;
    const Party m_party;
    const bool m_bInitiator;
    CWakeSignal m_wake;
    std::atomic<bool> m_bClosing{false};
    std::atomic<uint32_t> m_nChanges{0};
    std::atomic<uint32_t> m_nThread{0};

    mutable std::mutex m_mutex;  // guards what follows, up to the thread's own part
    std::condition_variable m_changed;
    std::thread m_thread;
    EState m_eState = EState::kSettingUp;
    Peer m_peer;
    CFileDescriptor m_sockets[2];  // direct, and by way of the relay
    ESocket m_ePath = kDirect;
    CNetAddress m_endpoint;  // where the peer is, once connected
    std::shared_ptr<CWQOutbox> m_outbox;
    std::shared_ptr<CWQRecords> m_records;  // on a link with a stream

    // Used by the link's thread alone.
    int32_t m_nReason = 0;
    uint32_t m_nSeenChanges = 0;
    int32_t m_nRounds = 0;
    uint32_t m_nProbes = 0;  // and keepalives
    Time m_lastProbe;
    bool m_bRelayReady = false;
    Time m_lastRelayRequest;
    CNetAddress m_mapped;  // how a server saw the direct socket
    bool m_bConnected = false;
    Time m_lastKeepalive;
    int32_t m_nUnansweredKeepalives = 0;
    std::unique_ptr<CWQFragmentSender> m_sender;  // on a link without a stream
    std::unique_ptr<CWQFragmentReceiver> m_receiver;
};
