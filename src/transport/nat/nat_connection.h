// Connections to devices behind a NAT router, through the NAT-traversal service.
//
// The library has one NAT-traversal client (nat.h). It knows its links by small numbers and reports on all of them
// through one set of callbacks; here each link becomes a connection that the device sessions use like any other.
//
// Settings: "nat.key" is the access key that the service may ask for. Without one, as the library comes, the client
// registers without.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <span>
#include <string>

#include "transport/connection.h"
#include "transport/delivery_gate.h"
#include "transport/nat/service.h"
#include "transport/pdu_delivery.h"

// Starts the client and waits until the service knows it. Negative when it doesn't.
int32_t WQNatGlobalInit(const char* szService, uint16_t nPort);
// Closes all connections, without a word to their listeners, and stops the client.
void WQNatGlobalCleanup();

// What the library asks of the client itself.
struct TPWQNat {
    // The service's status once it is positive; 0 without an address or port; -1 when the client can't register in
    // time.
    static int32_t Init(const char* szService, uint16_t nPort, uint16_t nLocalPort);
    static int32_t Exit();

    // Asks the service for a device. The first text is what the service says of it, "address:port" for one that is
    // there; the second and the port are its public address. What has no room, or isn't wanted, is left out. Returns 0,
    // or the last error to report.
    static int32_t QueryDeviceNat(const char* szDeviceId, char* szState, size_t nStateSize, char* szAddress = nullptr,
                                  size_t nAddressSize = 0, uint16_t* pPort = nullptr);
};

// Asks for the public address of a device, and never waits.
class CNatAddressQuery {
  public:
    explicit CNatAddressQuery(const std::string& strDeviceId);

    // False as long as the answer may still come. The port is 0 for a device that has no such address.
    bool Poll(std::string& strAddress, uint16_t& nPort) const;

  private:
    CWQQuestion m_question;
    CWQClock::time_point m_end;  // when the answer is given up; at once when nothing could be asked
};

// A link as a connection that carries bytes to a listener.
//
// The client reports on the link's own thread, so nothing is delivered twice at a time. One lock, m_mutex, guards which
// link it is and who hears of its loss.
class TPWQNatClient : public ISDKConnection {
  public:
    ~TPWQNatClient() override;

    // The number of the link, or -1. Without a wait the outcome is a disconnect or nothing. Not from inside a call to
    // the listener.
    int32_t Connect(const char* szDeviceId, bool bWait);
    // The same without holding the caller's thread: false when it has failed at once, and then 0 as long as the outcome
    // is open. Whoever polls hears of a failure that way only.
    bool BeginConnect(const char* szDeviceId);
    int32_t PollConnect();
    // Queues the data; the peer gets it in order.
    int32_t Send(int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer) override;
    // One datagram to a port of the device; 0 when it isn't sent.
    int32_t SendToPort(uint16_t nPort, std::span<const uint8_t> data);
    int32_t Close() override;

    bool IsConnected() const override;
    bool HasPeerTakenAll() const override;
    std::string GetPeerAddress() const;  // what the service says of the device; empty until then

    // What the client reports.
    static void WQNatOnConnect(int32_t nLinkId);
    static void WQNatOnDisconnect(int32_t nLinkId, int32_t nReason);
    static void WQNatDispatchData(int32_t nLinkId, std::span<const uint8_t> data);
    static void WQNatOnRecv(int32_t nLinkId, uint16_t nType, std::span<const uint8_t> data);

  protected:
    explicit TPWQNatClient(ITPListener* pListener) : m_pListener(pListener) {}

    // Gives the link up from inside a call to the listener, which is told.
    void Disconnect(int32_t nLinkId);

  private:
    struct Link {
        int32_t nId = 0;  // 0 for none
        uint32_t nSessionId = 0;
    };

    bool StartConnecting(const char* szDeviceId, bool bHearsOutcome);
    int32_t RequestLink(const char* szDeviceId, bool bWait);
    Link GetLink() const;
    void CloseLink(const Link& link);
    void TakeLink(const Link& link);
    void NoteUp(int32_t nLinkId);
    int32_t FinishConnect(int32_t nResult);
    Link ForgetLink();
    void LoseLink(int32_t nLinkId);

    ITPListener* const m_pListener;
    CDeliveryGate m_gate;

    mutable std::mutex m_mutex;
    Link m_link;
    bool m_bUp = false;
    bool m_bLostSends = false;   // with the last link
    bool m_bConnecting = false;  // somebody waits for the outcome, and hears of a loss that way
    CWQClock::time_point m_connectEnd;
    bool m_bClosed = false;
    std::string m_strPeerAddress;
};

// The connection that the device sessions use.
class CSDKWQClient : public TPWQNatClient, private ITPListener {
  public:
    CSDKWQClient(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId)
        : TPWQNatClient(this), m_delivery(this, pListener, nClientId, nParserId) {}

    int32_t Close() override;
    void SetListener(ISDKTPListener* pListener, uint32_t nClientId) { m_delivery.SetListener(pListener, nClientId); }

    uint32_t GetConState() const override { return IsConnected() ? m_nConState.load() : 0; }
    void SetConState(uint32_t nState) override { m_nConState = nState; }

  private:
    int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data,
                   const CNetAddress& source) override;
    int32_t onDisconnect(uint32_t nEngineId, int32_t nConnId) override;

    CPduDelivery m_delivery;
    std::atomic<uint32_t> m_nConState{1};
};
