// A TCP connection: one that the library opens, or one that a listening socket has accepted.
//
// It doesn't reconnect by itself.
#pragma once

#include "transport/port_context.h"

class TPTCPClient : public TPPortContext {
  public:
    TPTCPClient(ITPListener* pOwner, uint32_t nEngineId);
    TPTCPClient(ITPListener* pOwner, uint32_t nEngineId, int32_t nConnId, CFileDescriptor socket,
                const CNetAddress& peer);

    // Starts to connect. The owner hears the outcome through onConnect.
    int32_t Open(const char* szPeer, uint16_t nPeerPort) override;

    // Connects, and waits for it: 0 when connected.
    virtual int32_t Connect(const char* szPeer, uint16_t nPeerPort, int32_t nWaitMs);
    // The same from a local address, with a wait of 1500 ms.
    int32_t BindConnect(const char* szLocal, uint16_t nLocalPort, const char* szPeer, uint16_t nPeerPort);

  private:
    // A socket that is connecting to the peer, or the reason why there is none.
    int32_t BeginConnect(const CNetAddress& peer, int32_t nConnectFailed, CFileDescriptor& socket);
};
