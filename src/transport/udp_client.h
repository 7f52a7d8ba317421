// Datagram sockets: towards one peer, to everybody on the local network, or from a multicast group.
#pragma once

#include "transport/port_context.h"

// Sends to its peer and receives from anyone. When no peer was named, whoever wrote last is the peer; a named one is
// followed when it changes its port.
class TPUDPClient : public TPPortContext {
  public:
    TPUDPClient(ITPListener* pOwner, uint32_t nEngineId) : TPUDPClient(ETransport::kUdp, pOwner, nEngineId) {}

    // Without a local port, takes the next free one from 10000 to 20000.
    int32_t Open(const char* szPeer, uint16_t nPeerPort) override;

  protected:
    TPUDPClient(ETransport eTransport, ITPListener* pOwner, uint32_t nEngineId)
        : TPPortContext(eTransport, pOwner, nEngineId) {}

  private:
    int32_t BindToFreePort(int nSocket);
};

// Receives on the port that it sends to, unless a local port is given. Without a target it sends to 255.255.255.255.
//
// The setting "broadcast.target" replaces that address, for tests on one machine; only then do sockets share a port.
class TPBroadcast : public TPUDPClient {
  public:
    TPBroadcast(ITPListener* pOwner, uint32_t nEngineId) : TPUDPClient(ETransport::kBroadcast, pOwner, nEngineId) {}

    int32_t Open(const char* szTarget, uint16_t nTargetPort) override;
};

// Receives what is sent to a group, and nothing that is sent to other groups.
class TPMulticastClient : public TPUDPClient {
  public:
    TPMulticastClient(ITPListener* pOwner, uint32_t nEngineId)
        : TPUDPClient(ETransport::kMulticast, pOwner, nEngineId) {}

    // The local address, if any, names the network interface.
    int32_t Open(const char* szGroup, uint16_t nGroupPort) override;

  protected:
    bool m_bSharePort = false;  // with other receivers
};
