// The media side of one channel of a device: the links over which its pictures come.
//
// Who opens a connection claims it for the channel: the device is told the login and the channel, and confirms.
// Datagram links need no claim; each stream has one, and streams with the same target share it.
//
// What arrives goes to the owner, as from the slot kFirstSlot + channel.
//
// One lock guards what can change. It is never held while a connection is opened, used or closed.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <mutex>
#include <string>

#include "runtime/threads.h"
#include "transport/sdk_clients.h"

class CDeviceCommMdl;

class CVideoChannel final : public AX_OS::IReferable, public ISDKTPListener {
  public:
    static constexpr uint32_t kStreams = 4;  // the main stream and three others
    static constexpr uint32_t kFirstSlot = 100;
    using Clock = std::chrono::steady_clock;

    // Of the connection.
    enum EState : uint32_t {
        kNoLink = 0,
        kConnected = 1,
        kRefused = 2,  // the device doesn't take the claim
        kClaimed = 3,
    };
    struct Target {
        bool bNat = false;       // through the NAT-traversal service
        std::string strAddress;  // the device's serial there
        uint32_t nPort = 0;
        uint32_t nSessionId = 0;  // of the login
    };
    struct DatagramTarget {
        bool bMulticast = false;
        std::string strAddress;  // of the group, or of the device
        uint32_t nPort = 0;
        std::string strLocal{};   // where it receives
        std::string strSource{};  // the only one that a multicast link listens to
        bool operator==(const DatagramTarget&) const = default;
    };

    // The owner closes the channel before it goes.
    CVideoChannel(CDeviceCommMdl* pOwner, uint32_t nChannel) : m_pOwner(pOwner), m_nChannel(nChannel) {}
    ~CVideoChannel() override { CloseConnections(); }

    uint32_t GetChannel() const { return m_nChannel; }

    // Opens the connection unless there is one, and claims it unless that is done. 0, or -1. Waits for the device, but
    // for its confirmation only when told to: some devices give none.
    int32_t Connect(const Target& target, bool bWaitClaim, uint32_t nTimeoutMs);
    // The same in steps, none of which waits for a connection: 0 as long as it is being opened, then 1, or -1. For one
    // thread at a time. The stream relies on the connection until it releases it.
    int32_t PollConnect(uint32_t nStream, const Target& target, bool bWaitClaim, Clock::time_point end);
    void UseConnection(uint32_t nStream) { m_nUsers |= 1U << nStream; }  // if there is one
    void ReleaseConnection(uint32_t nStream) { m_nUsers &= ~(1U << nStream); }
    Clock::time_point GetOpeningTime() const { return m_openingTime; }  // when the steps began; for that thread
    void StopOpening();  // a connection that nobody claims may cost the login
    EState GetState() const;

    // Takes a connection that the device has opened, if somebody waits for it or it is forced, and there is none yet.
    bool SetReverseTcpClient(const AX_OS::CRefPtr<CSDKTcpClient>& link, bool bForce);
    void MarkWaitingReverse();
    void DropLink();  // makes room for another connection

    // For one thread at a time.
    bool OpenDatagramLink(uint32_t nStream, const DatagramTarget& target);
    void CloseDatagramLink(uint32_t nStream);
    // Where a stream is received: of its datagram link, else of the TCP connection, else zeros.
    CNetAddress GetLocalAddress(uint32_t nStream) const;

    void CloseConnections();
    void CheckConnections();  // to be called often

    void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) override;

  private:
    using Link = AX_OS::CRefPtr<ISDKConnection>;
    struct DatagramLink {
        DatagramTarget target;
        AX_OS::CRefPtr<TPUDPClient> link;
    };
    using DatagramLinks = std::array<DatagramLink, kStreams>;

    Link PlaceNewLink(const Target& target);
    int32_t Open(const Target& target, uint32_t nTimeoutMs);
    int32_t PollOpen(const Target& target);
    int32_t Claim(const Target& target, bool bWait);
    Link GetLink() const;
    Link ExchangeLink(Link link);
    DatagramLinks GetDatagramLinks() const;
    bool PlaceDatagramLink(uint32_t nStream, DatagramLink datagrams);
    void OnClaimed(uint8_t nResult);

    CDeviceCommMdl* const m_pOwner;
    const uint32_t m_nChannel;
    std::atomic<bool> m_bHeartbeatArmed{false};
    static constexpr uint32_t kDevice = 1U << kStreams;  // it has opened the connection, and won't do so again unasked
    std::atomic<uint32_t> m_nUsers{0};                   // of the connection: a bit for each stream, or the device
    AX_OS::CEventObject m_claimed;
    bool m_bOpening = false;                 // in steps
    Clock::time_point m_openingTime;         // when that began
    std::atomic<bool> m_bOpenFailed{false};  // that TCP connection

    mutable std::mutex m_mutex;
    Link m_link;
    DatagramLinks m_datagramLinks;
    bool m_bWaitingReverse = false;
    bool m_bClosed = false;
};
