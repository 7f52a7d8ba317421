#include "transport/tcp_server.h"

#include <fcntl.h>
#include <sys/socket.h>

#include <cerrno>
#include <string>
#include <string_view>
#include <system_error>

#include "runtime/address.h"
#include "runtime/diagnostics.h"
#include "runtime/intervals.h"
#include "transport/socket_calls.h"
#include "transport/socket_engine.h"
#include "transport/tcp_client.h"

namespace {

// How far an accepted connection has come, for the diagnostic line.
enum EStep : int32_t {
    kNoOwner = 0,
    kRefused = 1,
    kTaken = 7,
    kNoClient = -10,
    kNotRegistered = -8,
};

// Anybody may connect. The last descriptors are the application's, for its files and the devices that it logs in to.
// Free ones may lie anywhere below the limit, so they are counted.
bool MayAccept(int nSocket) {
    constexpr int kReserve = 16;
    int nFree = -1;
    for (int i = 0; i <= kReserve; ++i) {
        const CFileDescriptor next(fcntl(nSocket, F_DUPFD_CLOEXEC, nFree + 1));
        if (!next) return false;
        nFree = next.Get();
    }
    return true;
}

}  // namespace

int32_t TPTCPServer::Listen(const char* szLocal, uint16_t nPort) {
    constexpr int kBacklog = 64;
    if (m_socket) return kTransportFailed;
    constexpr std::string_view kAll = "0.0.0.0";
    std::string strLocal(kAll);
    if (szLocal && *szLocal != '\0' && szLocal != kAll) {
        // Whatever else is no address must not open the port to everyone.
        if (!ResolveHostName(szLocal, strLocal) || strLocal == kAll) return kTransportFailed;
    }
    CFileDescriptor socket(::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    // Lets a server listen again while connections of the one before it are still dying away.
    if (!socket || !SetOption(socket.Get(), SOL_SOCKET, SO_REUSEADDR, 1) ||
        !BindSocket(socket.Get(), {TextToIpv4(strLocal.c_str()), nPort}) || listen(socket.Get(), kBacklog) != 0) {
        return kTransportFailed;
    }
    m_socket = std::move(socket);
    m_stopped.Reset();
    try {
        m_acceptThread = AX_OS::StartThread("qvnet-accept", [this] { AcceptLoop(); });
    } catch (const std::system_error&) {
        m_socket.Reset();
        return kTransportFailed;
    }
    return 1;
}

uint16_t TPTCPServer::GetLocalPort() const {
    return GetSocketAddress(m_socket.Get()).nPort;
}

int32_t TPTCPServer::Stop() {
    m_stopped.Set();
    if (m_acceptThread.joinable()) {
        shutdown(m_socket.Get(), SHUT_RDWR);  // wakes the accept, and fails the next one
        m_acceptThread.join();
    }
    m_socket.Reset();
    for (const auto& [nConnId, client] : m_clients.TakeAll())
        client->Close();
    return 1;
}

void TPTCPServer::AcceptLoop() {
    while (m_stopped.Wait(0) != 0) {
        if (!MayAccept(m_socket.Get())) {
            m_stopped.Wait(Intervals().nAcceptPauseMs);
            continue;
        }
        CNetAddress peer;
        CFileDescriptor socket = AcceptSocket(m_socket.Get(), peer);
        if (socket) {
            OnNewClient(std::move(socket), peer);
        } else if (errno != ECONNABORTED) {
            // Most likely there are no descriptors left. The connection waits in the backlog until there are.
            m_stopped.Wait(Intervals().nAcceptPauseMs);
        }
    }
}

void TPTCPServer::OnNewClient(CFileDescriptor socket, const CNetAddress& peer) {
    const int32_t nConnId = NextConnectionId();
    int32_t nStep = kNoOwner;
    if (m_pOwner) {
        nStep = m_pOwner->onConnect(GetEngineId(), nConnId, peer, true) == 0
                    ? TakeClient(nConnId, std::move(socket), peer)
                    : int32_t{kRefused};
        if (nStep < 0) m_pOwner->onClose(GetEngineId(), nConnId);
    }
    DebugLine("~~~~$$$$***~~~~$$$$***~~~~$$$$***~~~~$$$$***new client connected, step=%d, step2=%d, connid=%d\n", nStep,
              nStep < 0 ? -2 : 0, nConnId);
}

int32_t TPTCPServer::TakeClient(int32_t nConnId, CFileDescriptor socket, const CNetAddress& peer) {
    const auto client = CreateClient(nConnId, std::move(socket), peer);
    if (!client) return kNoClient;
    // Known before its first event: an owner may act on the connection from there.
    m_clients.Set(nConnId, client);
    if (client->StartAccepted() != kTransportDone) {
        m_clients.Take(nConnId);
        client->Close();
        return kNotRegistered;
    }
    ++m_nAccepted;
    return kTaken;
}

AX_OS::CRefPtr<TPPortContext> TPTCPServer::CreateClient(int32_t nConnId, CFileDescriptor socket,
                                                        const CNetAddress& peer) {
    auto client = AX_OS::MakeRef<TPTCPClient>(m_pOwner, GetEngineId(), nConnId, std::move(socket), peer);
    client->SetSendQueueMax(GetSendQueueMax());
    return client;
}

AX_OS::CRefPtr<TPPortContext> TPTCPServer::FindOpen(int32_t nConnId) const {
    const auto client = m_clients.Find(nConnId).value_or(nullptr);
    return client && client->IsConnected() ? client : nullptr;
}

int32_t TPTCPServer::CloseClient(int32_t nConnId) {
    const auto client = FindOpen(nConnId);
    if (!client) return 1;
    client->Close();
    if (m_clients.Take(nConnId)) ++m_nRemoved;
    return 0;
}

int32_t TPTCPServer::SendToClient(int32_t nConnId, int32_t nSendId, AX_OS::CRefPtr<CAutoBuffer> buffer) {
    const auto client = FindOpen(nConnId);
    return client ? client->Send(nSendId, std::move(buffer)) : int32_t{kTransportFailed};
}

void TPTCPServer::SetClientRecv(int32_t nConnId, bool bPaused) {
    if (const auto client = FindOpen(nConnId)) client->SetRecvPaused(bPaused);
}

int32_t TPTCPServer::CheckClients() {
    for (const auto& [nConnId, client] : m_clients.GetAll()) {
        if (client->IsOver()) {
            if (m_clients.Take(nConnId)) ++m_nRemoved;
        } else if (IsHeartbeatEnabled() && client->IsHeartbeatEnabled() && client->IsTimeout()) {
            client->Disconnect(kServerTimeout);
        }
    }
    LogStatistics();
    return 0;
}

void TPTCPServer::LogStatistics() {
    constexpr uint32_t kIntervalMs = 60000;
    static std::atomic<uint32_t> s_nLast{0};  // one line for all servers
    const uint32_t nNow = AX_OS::GetTickCountMs();
    uint32_t nLast = s_nLast;
    if (nNow - nLast <= kIntervalMs || !s_nLast.compare_exchange_strong(nLast, nNow)) return;
    const auto statistics = CSocketEngine::GetInstance().GetStatistics();
    const uint32_t nOpen = statistics.nAdded - statistics.nRemoved;
    DebugLine(
        ">>>>>>>>>>>>>>>>>>>> ============ %u of CPerHandleData created : %u, destroyed : %u, include %u valid, "
        "Connected Client : %zu (add:%u/del:%u) ===\n",
        nOpen, statistics.nAdded, statistics.nRemoved, nOpen, m_clients.GetSize(), m_nAccepted.load(),
        m_nRemoved.load());
}
