// The media side of one channel of a device: the connection over which its pictures come.
//
// Who opens the connection claims it for the channel: the device is told the login and the channel, and confirms.
//
// One lock guards what can change. It is never held while a connection is opened, used or closed.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>
#include <string>

#include "runtime/threads.h"
#include "transport/sdk_clients.h"

class CDeviceCommMdl;

class CVideoChannel final : public AX_OS::IReferable, public ISDKTPListener {
  public:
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

    // The owner closes the channel before it goes.
    CVideoChannel(CDeviceCommMdl* pOwner, uint32_t nChannel) : m_pOwner(pOwner), m_nChannel(nChannel) {}
    ~CVideoChannel() override { CloseConnections(); }

    uint32_t GetChannel() const { return m_nChannel; }

    // Opens the connection unless there is one, and claims it unless that is done. 0, or -1. Waits for the device, but
    // for its confirmation only when told to: some devices give none.
    int32_t Connect(const Target& target, bool bWaitClaim, uint32_t nTimeoutMs);
    EState GetState() const;

    // Takes a connection that the device has opened, if somebody waits for it or it is forced, and there is none yet.
    bool SetReverseTcpClient(const AX_OS::CRefPtr<CSDKTcpClient>& link, bool bForce);
    void MarkWaitingReverse();

    void CloseConnections();
    void CheckConnections();  // to be called often

    void OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection* pConnection, uint32_t nClientId) override;

  private:
    using Link = AX_OS::CRefPtr<ISDKConnection>;

    int32_t Open(const Target& target, uint32_t nTimeoutMs);
    int32_t Claim(const Target& target, bool bWait);
    Link GetLink() const;
    Link ExchangeLink(Link link);
    void OnClaimed(uint8_t nResult);

    CDeviceCommMdl* const m_pOwner;
    const uint32_t m_nChannel;
    std::atomic<bool> m_bHeartbeatArmed{false};
    AX_OS::CEventObject m_claimed;

    mutable std::mutex m_mutex;
    Link m_link;
    bool m_bWaitingReverse = false;
    bool m_bClosed = false;
};
