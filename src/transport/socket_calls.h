// The system's socket calls as the transport uses them: IPv4, never blocking, never interrupted, and never a signal.
//
// Results and errno are the system's.
#pragma once

#include <sys/types.h>

#include <chrono>
#include <cstdint>
#include <span>

#include "platform/file_descriptor.h"
#include "transport/connection.h"

CFileDescriptor MakeTcpSocket();  // closing it resets the connection at once
// Closing it then leaves the system ten seconds to deliver what was sent, unless the peer sends something, too.
void LeaveToSystem(int nSocket);
CFileDescriptor MakeUdpSocket();
// Sends to a group without hearing itself, and may share its port. None when that can't be set.
CFileDescriptor MakeMulticastSender(const CNetAddress& group, int nTimeToLive);
void PrepareTcpSocket(int nSocket);  // an accepted one becomes what MakeTcpSocket makes

bool SetOption(int nSocket, int nLevel, int nOption, int nValue);
bool BindSocket(int nSocket, const CNetAddress& address);
// True when the connect has succeeded or is under way.
bool StartConnect(int nSocket, const CNetAddress& peer);
bool WaitConnected(int nSocket, std::chrono::milliseconds wait);
int32_t GetSocketError(int nSocket);  // the error that the socket holds; reading it clears it

// Without an address, on a connected socket.
ssize_t ReceiveFrom(int nSocket, std::span<uint8_t> buffer, CNetAddress* pSource);
ssize_t SendTo(int nSocket, std::span<const uint8_t> data, const CNetAddress* pTarget);

CNetAddress GetSocketAddress(int nSocket);
CFileDescriptor AcceptSocket(int nSocket, CNetAddress& peer);
