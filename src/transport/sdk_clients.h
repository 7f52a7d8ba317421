// The connections that the device sessions use: each joins a socket with a parser and with a listener for what the
// parser cuts out.
#pragma once

#include <atomic>
#include <chrono>
#include <mutex>
#include <string>
#include <utility>
#include <vector>

#include "transport/pdu_delivery.h"
#include "transport/tcp_client.h"
#include "transport/udp_client.h"

// A socket of the engine that is its own owner: what it receives goes through a parser to a listener.
template <class Socket>
class CPduSocket : public Socket, protected ITPListener {
  public:
    template <class... Args>
    CPduSocket(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId, Args&&... args)
        : Socket(this, std::forward<Args>(args)...), m_delivery(this, pListener, nClientId, nParserId) {
        Socket::ReportFailedSendsOnly();
    }

    int32_t Close() override {
        m_delivery.SetListener(nullptr, 0);
        return Socket::Close();
    }
    void SetListener(ISDKTPListener* pListener, uint32_t nClientId) { m_delivery.SetListener(pListener, nClientId); }

  protected:
    int32_t onData(uint32_t, int32_t, std::span<const uint8_t> data, const CNetAddress&) override {
        DeliverDatagram(data);
        return 0;
    }
    int32_t onDisconnect(uint32_t, int32_t) override {
        m_delivery.Reset();  // the socket may be opened again
        return 0;
    }
    // Datagrams get lost, and then a length may be read where there is none: it mustn't cost what comes later.
    void DeliverDatagram(std::span<const uint8_t> data) {
        if (m_delivery.OnData(data) == CCommHelper::kTooLarge) m_delivery.Reset();
    }

    CPduDelivery m_delivery;
};

// A TCP connection to a device. Its listener also gets its connects and disconnects, as inner messages.
class CSDKTcpClient : public CPduSocket<TPTCPClient> {
  public:
    CSDKTcpClient(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId)
        : CPduSocket(pListener, nClientId, nParserId, 0) {}
    // Accepted by a listening socket.
    CSDKTcpClient(ISDKTPListener* pListener, uint32_t nEngineId, int32_t nConnId, CFileDescriptor socket,
                  const CNetAddress& peer, int32_t nParserId)
        : CPduSocket(pListener, 0, nParserId, nEngineId, nConnId, std::move(socket), peer) {}

    uint32_t GetConState() const override { return IsConnected() ? m_nConState.load() : 0; }
    void SetConState(uint32_t nState) override { m_nConState = nState; }

  private:
    int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data,
                   const CNetAddress& source) override;
    int32_t onSendDataAck(uint32_t nEngineId, int32_t nConnId, int32_t nSendId, bool bSuccess) override;
    int32_t onConnect(uint32_t nEngineId, int32_t nConnId, const CNetAddress& peer, bool bSuccess) override;
    int32_t onDisconnect(uint32_t nEngineId, int32_t nConnId) override;

    std::atomic<uint32_t> m_nConState{1};
};

// A datagram socket for media. Each datagram starts with 8 bytes that are not part of the frames.
class CSDKUdpClient : public CPduSocket<TPUDPClient> {
  public:
    CSDKUdpClient(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId)
        : CPduSocket(pListener, nClientId, nParserId, 0) {}

  private:
    int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data,
                   const CNetAddress& source) override;
};

// Sends to everybody on the local network, and gets the answers as messages.
class CSDKBroadcast : public CPduSocket<TPBroadcast> {
  public:
    CSDKBroadcast(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId)
        : CPduSocket(pListener, nClientId, nParserId, 0) {}

    void Stop() { Close(); }

  private:
    int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data,
                   const CNetAddress& source) override;
};

// Scrambles a plug-and-play datagram, or undoes it. The devices' key is the setting "pnp.key".
void ScramblePnp(std::span<uint8_t> data);

// Gets plug-and-play datagrams and keeps them, unscrambled, until they are fetched.
class CPNPBroadcast : public CSDKBroadcast {
  public:
    using CSDKBroadcast::CSDKBroadcast;
    using Datagrams = std::vector<AX_OS::CRefPtr<CAutoBuffer>>;

    Datagrams GetDevices();  // those that came since the last call, in order

  private:
    int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data,
                   const CNetAddress& source) override;

    std::mutex m_mutex;
    Datagrams m_datagrams;
};

// Receives media from one device through a multicast group, and ignores all others. Each datagram starts with 8 bytes
// that are not part of the frames.
class CSDKMulticast : public CPduSocket<TPMulticastClient> {
  public:
    CSDKMulticast(ISDKTPListener* pListener, uint32_t nClientId, int32_t nParserId, std::string strSource)
        : CPduSocket(pListener, nClientId, nParserId, 0), m_strSource(std::move(strSource)) {
        m_bSharePort = true;
    }

  private:
    int32_t onData(uint32_t nEngineId, int32_t nConnId, std::span<const uint8_t> data,
                   const CNetAddress& source) override;

    const std::string m_strSource;
};
