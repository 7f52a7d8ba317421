// What the device sessions see of a connection, and what a connection tells them.
//
// A connection may be a TCP link, a datagram socket, or a path through a NAT-traversal or P2P service: all of them are
// an ISDKConnection, and all of them hand over what arrives through an ISDKTPListener.
#pragma once

#include <cstdint>
#include <span>

#include "message/protocol_message.h"
#include "runtime/auto_buffer.h"
#include "runtime/ref_ptr.h"

// What the operations of connections and listening sockets return. 0 and above is success.
enum ETransportResult : int32_t {
    kTransportDone = 0,
    kTransportSent = 1,  // also of other operations that report success with 1
    kTransportFailed = -1,
    kTransportWrongState = -2,  // the socket exists already; not connected
    kTransportQueueFull = -3,
    kTransportBindFailed = -4,
    kTransportNoAddress = -5,
    kTransportPostFailed = -6,
    kTransportNothingToSend = -9,
    kTransportPortFailed = -13,
    kTransportThreadFailed = -16,
    kTransportStarted = -12,
    kTransportAccepted = -18,  // a connection that a listening socket accepted can't connect
    kTransportJoinFailed = -19,
    kTransportNotConnected = -20,  // within the wait
    kTransportSendFailed = kTransportPostFailed - 1000,
};

// A send that goes ahead of all waiting ones, is never refused for a full queue and is not acknowledged.
inline constexpr int32_t kPrioritySend = -1;

class ISDKConnection : public AX_OS::IReferable {
  public:
    // Sends the buffer now or queues it: kTransportSent, or the reason why not. Never blocks.
    virtual int32_t Send(int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer) = 0;

    // Closes for good. When it returns, no other thread is inside a call to the listener, and none will be; so don't
    // close while holding a lock that the listener takes. A listener may close any connection, its own included.
    virtual int32_t Close() = 0;

    virtual bool IsConnected() const = 0;

    // Whether the peer has taken all that was sent. A lost connection tells how it was in the end.
    virtual bool HasPeerTakenAll() const { return true; }

    // 0 while not connected. Then 1, or what the owner has made of it: the meaning of other values is its own.
    virtual uint32_t GetConState() const { return IsConnected() ? 1 : 0; }
    virtual void SetConState(uint32_t /*nState*/) {}

    // The owner calls it every few milliseconds while it uses the connection: it sends the heartbeat that is due and
    // finds out when the peer has fallen silent.
    virtual int32_t DoHeartbeat() { return 0; }
};

// Gets the messages of a connection and, as inner messages, its connects and disconnects: in order, and one at a time.
//
// A listener closes its connections before it goes, in its destructor at the latest. One that is reference-counted (it
// derives from AX_OS::IReferable) is held while it is called, and not called any more once its last reference is gone;
// so it belongs into a CRefPtr before it opens a connection.
class ISDKTPListener {
  public:
    virtual ~ISDKTPListener() = default;
    // The client id is what the listener calls the connection.
    virtual void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) = 0;
    virtual bool IsPeerKnown() const { return true; }  // see IPduReceiver
};

// --- Below the messages: bytes and events of a socket

struct CNetAddress {
    uint32_t nAddress = 0;  // IPv4 as it lies in memory in network byte order
    uint16_t nPort = 0;

    bool operator==(const CNetAddress&) const = default;
};

// The owner of a socket. It is called by one thread at a time for each connection, and stays until the connection is
// closed.
class ITPListener {
  public:
    virtual ~ITPListener() = default;
    // A zero byte follows the data. A negative result refuses the data for now: it is offered again every millisecond,
    // a thousand times at most.
    virtual int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data,
                           const CNetAddress& source) = 0;
    // The system has taken a whole buffer, or has failed to.
    virtual int32_t onSendDataAck(uint32_t /*nEngineId*/, int32_t /*nConnId*/, int32_t /*nSendId*/, bool /*bSuccess*/) {
        return 0;
    }
    // The outcome of a connect that nobody waited for. A listening socket asks here whether to take a connection: 0
    // takes it, 1 closes it.
    virtual int32_t onConnect(uint32_t /*nEngineId*/, int32_t /*nConnId*/, const CNetAddress& /*peer*/,
                              bool /*bSuccess*/) {
        return 0;
    }
    // A connection that was taken, but couldn't be used.
    virtual int32_t onClose(uint32_t /*nEngineId*/, int32_t /*nConnId*/) { return 0; }
    // The connection is lost. Once for each loss, and never after Close.
    virtual int32_t onDisconnect(uint32_t /*nEngineId*/, int32_t /*nConnId*/) { return 0; }
};
