// Blocks of typed bytes on a link without a stream, as older peers use it.
//
// A block is cut into messages, a message into up to 8 fragments. A message that is to be acknowledged is followed by
// an end marker, again and again until the peer tells which fragments it has; the missing ones are sent again. How
// large a message may be and how long the sender waits between markers follows what the acknowledgements show.
//
// Both classes belong to the link's thread.
#pragma once

#include <array>
#include <functional>
#include <memory>

#include "transport/nat/outbox.h"
#include "transport/nat/packet.h"
#include "transport/nat/records.h"
#include "transport/nat/socket.h"

inline constexpr size_t kWQMaxFragments = 8;
inline constexpr size_t kWQFragmentData = 1300;
inline constexpr size_t kWQFragmentHeader = 20;

// What a link has learnt about its path.
struct CWQPacing {
    uint32_t nAveragePacketUs = 50000;
    uint32_t nRate = 0;  // KiB per second
    size_t nMaxMessage = 10400;
    uint32_t nFragmentUs = 100000;
    uint32_t nPacketsSent = 0;
    uint32_t nPacketsSentAgain = 0;
    uint64_t nTotalUs = 0;

    // After a message of so many fragments has been acknowledged.
    void Update(int64_t nElapsedUs, uint32_t nFragments);
};

class CWQFragmentSender {
  public:
    static constexpr int32_t kFailed = -3;
    using Send = std::function<bool(std::span<const uint8_t> datagram)>;

    CWQFragmentSender(std::shared_ptr<CWQOutbox> outbox, Send send)
        : m_outbox(std::move(outbox)), m_send(std::move(send)) {}

    // Sends what is due. Returns when it wants to be called again at the latest.
    CWQClock::time_point Step(CWQClock::time_point now);
    void OnAcknowledgement(const CWQPacket& packet);

    const CWQPacing& GetPacing() const { return m_pacing; }

  private:
    void StartMessage(const CWQOutbox::Block& block, CWQClock::time_point now);
    void SendFragment(size_t nIndex);
    void SendEndMarker(uint8_t nResends);
    void SendCounted(std::span<uint8_t> datagram);
    std::chrono::microseconds GetMarkerInterval() const;

    const std::shared_ptr<CWQOutbox> m_outbox;
    const Send m_send;
    CWQPacing m_pacing;

    // The message under way.
    enum class EState { kNone, kSent, kArrived, kFailed } m_eState = EState::kNone;
    uint16_t m_nNumber = 0;
    size_t m_nFragments = 0;
    size_t m_nTotal = 0;
    CWQClock::time_point m_start;
    CWQClock::time_point m_nextMarker;
    std::array<uint8_t, kWQFragmentHeader + kWQFragmentData> m_fragments[kWQMaxFragments];
};

class CWQFragmentReceiver {
  public:
    // A fragment or an end marker; answer sends back to where it came from.
    void OnFragment(const CWQPacket& packet, const CWQDeliver& deliver,
                    const std::function<void(const CWQMessage&)>& answer);

  private:
    bool TakeHeader(const CWQPacket& packet);
    void StoreFragment(const CWQPacket& packet, size_t nIndex);
    void DeliverOnce(const CWQDeliver& deliver);

    bool m_bStarted = false;
    uint16_t m_nNumber = 0;
    size_t m_nFragments = 0;
    size_t m_nTotal = 0;
    CWQBlockType m_type;
    bool m_bDelivered = false;
    std::array<uint8_t, kWQMaxFragments> m_held{};
    std::array<uint8_t, kWQMaxFragments * kWQFragmentData> m_data;
};
