// A connection of the socket engine: the socket, what waits to be sent on it, and how its events reach its owner.
//
// One lock, m_mutex, guards everything that can change: the state, the socket, the owner, the queue, the times. It is
// held for moments only, never while the owner is called and never while bytes are read or written. At most one thread
// reads (the one that serves) and at most one writes (m_bWriting), each with a share in the socket: a socket that is
// dropped meanwhile closes when their call returns, and what the call brought is forgotten.
//
// Who owns it. Whoever holds a CRefPtr; the engine knows the connection only by its id. A worker that serves it holds
// it for that time, so no delivery ever meets a destroyed connection, and the owner may drop its last reference
// anywhere, inside a delivery too.
//
// How events are delivered. The port reports that the socket is ready, or that somebody has posted something, and a
// worker comes to Serve. If another one is inside already, it leaves its news in m_nEvents and goes: so there is one
// delivery at a time, and the one inside looks again before it leaves. It takes one step after another, each under the
// lock up to the call of the owner, and arms the socket when nothing is left to do. While somebody is inside nobody
// else arms it.
//
// How a close meets a delivery. Close takes the owner and the socket away under the lock: from then on no step finds
// anything to deliver. What remains is the call that is already under way, and Close waits for that at the gate, unless
// it is itself called from there.
#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "platform/file_descriptor.h"
#include "transport/connection.h"
#include "transport/delivery_gate.h"
#include "transport/tp_object.h"

enum class ETransport { kTcp, kUdp, kMulticast, kBroadcast };

// Why a connection was lost.
enum EDisconnectReason : int32_t {
    kPeerGone = 0,
    kServerTimeout = 1,  // found silent by the listening socket that accepted it
    kTcpTimeout = 2,
    kUdpTimeout = 3,
};

class TPPortContext : public ISDKConnection, public ITPObject {
  public:
    ~TPPortContext() override;

    // Opens towards a peer: 0, or a negative ETransportResult. How, depends on the kind of socket.
    virtual int32_t Open(const char* szPeer, uint16_t nPeerPort) = 0;
    // The same from a local address (none: any) and port (0: any).
    int32_t BindOpen(const char* szLocal, uint16_t nLocalPort, const char* szPeer, uint16_t nPeerPort);

    int32_t Send(int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer) override;
    int32_t Close() override;
    bool IsConnected() const override;
    bool HasPeerTakenAll() const override;  // what its system has taken counts

    // What to send whenever an interval has passed. A peer that is silent for a few of them counts as lost.
    int32_t SetHeartbeat(const void* pPacket, int32_t nLength, std::chrono::milliseconds interval);
    int32_t DoHeartbeat() override;
    bool IsTimeout() const;

    // A paused connection leaves what arrives to the system, which in the end holds the peer back. One
    // that is opened again isn't paused.
    void SetRecvPaused(bool bPaused);

    // Any close takes back what the peer hasn't taken yet. This ends the connection behind it: the peer then closes it,
    // so it is to be held for a while. False when there is nothing to wait for.
    bool EndBehindSends();

    // Gives the connection up as lost: the owner is told on a worker, once what has been received is delivered.
    void Disconnect(EDisconnectReason eReason);

    int32_t GetConnId() const { return m_nConnId; }
    CNetAddress GetPeerAddress() const;
    CNetAddress GetLocalAddress() const;

  protected:
    TPPortContext(ETransport eTransport, ITPListener* pOwner, uint32_t nEngineId);
    // For a connection that a listening socket has accepted.
    TPPortContext(ITPListener* pOwner, uint32_t nEngineId, int32_t nConnId, CFileDescriptor socket,
                  const CNetAddress& peer);

    // 0 when a socket may be opened now; else the reason why not.
    int32_t CheckOpen() const;
    // Take a new socket over. It is closed when they fail.
    int32_t StartConnecting(CFileDescriptor socket, const CNetAddress& peer);  // its connect is under way
    int32_t StartReceiving(CFileDescriptor socket, const CNetAddress& peer);   // it can send and receive

    CNetAddress GetBindAddress() const;
    void SetBindAddress(const CNetAddress& address);

    // For owners that only care about sends that fail: each acknowledgement wakes a worker.
    void ReportFailedSendsOnly() { m_bReportSent = false; }

  private:
    friend class CSocketEngine;
    friend class TPTCPServer;
    using Clock = std::chrono::steady_clock;
    using Lock = std::unique_lock<std::mutex>;

    enum class EState { kNew, kConnecting, kConnected, kLost, kClosed };
    enum class EWrite { kDone, kFull, kFailed, kDropped };
    struct QueuedSend {
        int32_t nId;
        AX_OS::CRefPtr<CAutoBuffer> buffer;
    };
    struct SendAck {
        int32_t nId;
        bool bSuccess;
    };

    int32_t StartAccepted();
    bool IsOver() const;  // closed, or lost and the owner told

    // A worker serves what the port has reported of the connection that had this id.
    void Serve(int32_t nConnId, uint32_t nEvents);
    bool ServeNext(Lock& lock);  // one step; false when there is nothing to do
    void FinishConnect(Lock& lock, bool bSuccess);
    void Receive(Lock& lock);
    ssize_t ReadPiece(Lock& lock, std::span<uint8_t> buffer, CNetAddress& source);
    void DeliverData(Lock& lock, std::span<const uint8_t> data, const CNetAddress& source);
    void DeliverAcks(Lock& lock);
    void DeliverLoss(Lock& lock);

    int32_t Queue(Lock& lock, int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer);
    void WriteQueue(Lock& lock);
    EWrite WriteFront(Lock& lock);
    void LogOutage(Lock& lock, Clock::time_point now);

    // All that follows is called with the lock held.
    int32_t TakeSocket(CFileDescriptor socket, const CNetAddress& peer, EState eState);
    int32_t Register(EState eState);
    void DropSocket();
    bool Arm();
    void WakeWorker();
    void GiveUp(EDisconnectReason eReason);

    void Acknowledge(int32_t nSendId, bool bSuccess);
    void NoteReceived(const CNetAddress& source);
    void NoteHeartbeatTaken(Clock::time_point now);
    bool IsAllTaken() const;
    bool IsSilent(Clock::time_point now) const { return now - m_lastActivity > m_timeout; }
    bool IsStream() const { return m_eTransport == ETransport::kTcp; }
    bool IsUsable() const { return m_eState == EState::kConnected && m_nLossReason < 0; }

    const ETransport m_eTransport;
    const bool m_bAccepted;
    std::atomic<int32_t> m_nConnId{0};
    CDeliveryGate m_gate;

    mutable std::mutex m_mutex;
    EState m_eState = EState::kNew;
    ITPListener* m_pOwner;
    std::shared_ptr<const CFileDescriptor> m_socket;
    CNetAddress m_local;  // to bind to
    CNetAddress m_peer;
    bool m_bPeerNamed = false;  // by the owner; without a name whoever wrote last is the peer
    bool m_bReceiving = true;
    uint32_t m_nEvents = 0;      // reported and not yet served
    int32_t m_nLossReason = -1;  // an EDisconnectReason once the connection has been given up

    // The front one is on its way: somebody writes it, or the socket is armed for the time when there is room.
    std::deque<QueuedSend> m_queue;
    size_t m_nFrontSent = 0;
    bool m_bWriting = false;
    bool m_bLostSends = false;    // with the connection
    std::vector<SendAck> m_acks;  // to be delivered
    std::atomic<bool> m_bReportSent{true};

    Clock::time_point m_lastActivity = Clock::now();  // when the peer last gave a sign of life
    Clock::time_point m_connectDeadline;
    std::chrono::milliseconds m_timeout;
    std::chrono::milliseconds m_heartbeatInterval{0};
    AX_OS::CRefPtr<CAutoBuffer> m_heartbeat;
    Clock::time_point m_lastHeartbeat;
    bool m_bHeartbeatSent = false;      // at least one
    bool m_bHeartbeatUntaken = false;   // the last one, so far
    bool m_bHeartbeatAnswered = false;  // something came after one was sent
    bool m_bOutageLogged = false;
};
