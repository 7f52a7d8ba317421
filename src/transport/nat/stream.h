// A reliable, ordered stream with message boundaries over a datagram socket.
//
// Each packet has a sequence number. The receiver acknowledges what has come and lists what is missing; the sender
// sends that again. How much may be under way is limited by the window, which grows and shrinks with loss, and by the
// credit, the free blocks that the peer has reported. Handshakes keep the path open, measure it, and follow the peer
// when its address changes among those it is known by. Path-size packets find out how large a packet may be: until one
// has been answered, nothing can be written.
//
// One thread, the engine's, serves all streams: it alone reads and closes their sockets. Anybody may write, read and
// close. Each stream has one lock, m_mutex, for all its state; it is not held while anybody waits or is called. Blocks
// are made with the stream, none while data flows.
//
// The packets' fields are big-endian.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <optional>
#include <span>
#include <thread>
#include <vector>

#include "transport/connection.h"
#include "transport/nat/socket.h"

class CWQStreamEngine;

class CWQStream {
  public:
    static constexpr size_t kMaxPayload = 1384;
    static constexpr size_t kBufferSize = 65536;

    // The peer may write from any port of its addresses. As long as it doesn't answer, it gets the call again, which
    // tells it that the path is open.
    CWQStream(CFileDescriptor socket, const CNetAddress& peer, std::vector<uint32_t> peerAddresses,
              std::vector<uint8_t> call = {});
    virtual ~CWQStream() = default;

    // Queues data as one message, as much of it as fits. The bytes queued; 0 when nothing fits now; -1 when the stream
    // is closed.
    int32_t Write(std::span<const uint8_t> data);
    // What Write would take now, and the largest payload of a packet; -1 when the stream is closed.
    int32_t GetFreeSpace(uint16_t& nPayload) const;
    // Whether all that was written has arrived, also of a closed stream.
    bool HasPeerTakenAll() const;
    // Waits for data that is next in order. The bytes read, not beyond the end of a message; -1 when the stream is
    // closed and nothing is left.
    int32_t Read(std::span<uint8_t> buffer);
    // Tells the peer, and ends all waits. What was queued is not sent any more.
    void Close();

    // A datagram beside the stream.
    bool SendDatagramToPeer(std::span<const uint8_t> data);

  protected:
    // Called by the engine when there is room to write again.
    virtual void OnSpace() {}

  private:
    friend class CWQStreamEngine;
    using Lock = std::unique_lock<std::mutex>;
    using Time = CWQClock::time_point;

    static constexpr size_t kHeader = 16;
    static constexpr size_t kBlockSize = 1412;  // a packet, and what its neighbours in the protocol keep beside it
    static constexpr size_t kBlocks = kBufferSize / kBlockSize;
    static constexpr size_t kMaxMissing = kMaxPayload / 4;  // numbers in one acknowledgement

    // Packets between two sequence numbers, each in its own place of a ring.
    template <class Block>
    class CRing {
      public:
        // The block that lies n places after the first.
        Block& operator[](size_t n) { return m_blocks[(m_nFirst + n) % kBlocks]; }
        void DropFirst() { m_nFirst = (m_nFirst + 1) % kBlocks; }

      private:
        std::vector<Block> m_blocks = std::vector<Block>(kBlocks);
        size_t m_nFirst = 0;
    };
    struct SendBlock {
        bool bArrived = false;
        bool bMissing = false;  // to be sent again
        bool bListed = false;   // by the acknowledgement being read
        size_t nSize = 0;
        uint8_t packet[kHeader + kMaxPayload];
    };
    struct ReceiveBlock {
        bool bHeld = false;
        bool bLast = false;  // of a message
        uint16_t nSize = 0;
        uint8_t data[kMaxPayload];
    };

    // --- On the engine's thread

    // Reads what has come, sends what may be sent, and does what is due. Returns when it wants to be served again; none
    // when the stream has ended.
    std::optional<Time> Serve(bool bReadable);
    pollfd GetPollItem() const { return {.fd = m_socket.Get(), .events = POLLIN, .revents = 0}; }

    // All that follows is called with the lock held.
    void Receive();
    void Dispatch(std::span<const uint8_t> packet, const CNetAddress& source);
    void OnHandshake(std::span<const uint8_t> packet, const CNetAddress& source);
    void OnHandshakeAnswer(std::span<const uint8_t> packet, const CNetAddress& source);
    void OnData(std::span<const uint8_t> packet);
    void OnAcknowledgement(std::span<const uint8_t> packet);
    void OnSizeAnswer(std::span<const uint8_t> packet);

    Time SendData(Time now);
    Time SendKeepalive(Time now);
    void SendPacket(SendBlock& block);
    void SendStallProbe();
    void SendHandshake(const CNetAddress& target);
    void SendSizeProbe();
    void SendAcknowledgement();
    void AdjustWindow(bool bLoss);
    void Send(std::span<const uint8_t> packet, const CNetAddress& target);
    void End();
    size_t GetFreeBlocks() const { return kBlocks - (m_nNext - m_nFirst); }

    CFileDescriptor m_socket;
    const std::vector<uint32_t> m_peerAddresses;
    const std::vector<uint8_t> m_call;
    CWQStreamEngine* m_pEngine = nullptr;
    std::atomic<bool> m_bWaiting{false};  // for the engine

    mutable std::mutex m_mutex;  // guards all that follows
    std::condition_variable m_readable;
    bool m_bOpen = true;
    CNetAddress m_peer;

    // Sending. The ring starts with the first packet that hasn't arrived as far as is known.
    CRing<SendBlock> m_outgoing;
    uint32_t m_nFirst = 1;       // its number
    uint32_t m_nNextToSend = 1;  // the first one's that hasn't been sent at all
    uint32_t m_nNext = 1;        // the one that the next block written gets
    uint32_t m_nUnanswered = 0;  // packets sent and not known to have arrived
    uint16_t m_nWindow = 5;
    uint16_t m_nMaxWindow = 0;
    uint32_t m_nCredit = 0;
    uint16_t m_nClean = 0;  // acknowledgements in a row without a missing packet, and with one
    uint16_t m_nLossy = 0;
    uint16_t m_nStallProbes = 0;
    Time m_lastSend;
    bool m_bSpace = false;   // to be told to whoever writes
    bool m_bServed = false;  // the engine is here, and will look for something to send before it leaves

    // Receiving. The ring starts with the next packet to be read.
    CRing<ReceiveBlock> m_incoming;
    uint32_t m_nDelivered = 0;
    uint32_t m_nHighest = 0;
    uint32_t m_nHeld = 0;
    size_t m_nReadOffset = 0;  // in the first block
    uint32_t m_nHighestAcknowledged = 0;
    uint32_t m_nUnacknowledged = 0;  // packets since the last acknowledgement
    uint32_t m_nAnnounced = 0;       // the peer's last packet, as a stall probe told

    // The path.
    uint32_t m_nHandshakeAnswers = 0;
    uint32_t m_nOpenHandshakes = 0;
    std::optional<Time> m_lastHandshake;
    Time m_lastAnswer;
    uint32_t m_nRoundTripUs = 0;
    uint16_t m_nPayload = 0;  // 0 until it is known
    uint16_t m_nSizeProbes = 0;
    std::optional<Time> m_lastSizeProbe;
};

// The thread that serves the streams. It starts with the first one.
class CWQStreamEngine {
  public:
    ~CWQStreamEngine() { Stop(); }

    bool Add(std::shared_ptr<CWQStream> stream);  // false when the thread can't be made, or is stopped
    void Wake();
    void Stop();  // for good; closes all streams

  private:
    struct Served {
        std::shared_ptr<CWQStream> stream;
        CWQClock::time_point due;
    };

    void Run();
    bool TakeAdded(std::vector<Served>& streams);  // false to stop
    void Serve(std::vector<Served>& streams, std::vector<pollfd>& items);

    CWakeSignal m_wake;
    std::atomic<bool> m_bWoken{false};
    std::mutex m_mutex;  // guards all that follows
    std::thread m_thread;
    std::vector<std::shared_ptr<CWQStream>> m_added;
    bool m_bStopping = false;
};
