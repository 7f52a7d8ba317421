#include "api/p2p/p2p_api_server.h"

#include <algorithm>

#include "framework/sdk_data_center.h"
#include "runtime/callback_wait.h"
#include "runtime/text.h"
#include "runtime/threads.h"
#include "transport/nat/nat_connection.h"

namespace {

constexpr uint32_t kWatchEvent = 1;
constexpr int32_t kUntold = -1;

}  // namespace

int32_t CP2PApiServer::GetP2PDevState(const char* szSerial, char* szState, int32_t nSize) {
    return ToResult(
        static_cast<uint32_t>(TPWQNat::QueryDeviceNat(szSerial, szState, static_cast<size_t>(std::max(nSize, 0)))));
}

int32_t CP2PApiServer::GetP2PNetState(int32_t lLoginID, int32_t lPlayHandle, int32_t* pnState, int32_t* pnSecondState) {
    auto& dataCenter = CSDKDataCenter::GetInstance();
    const bool bKnown = lPlayHandle <= 0 ? lLoginID > 0
                                         : dataCenter.GetHandleCommMdl(kLiveViewModule, lPlayHandle) ||
                                               dataCenter.GetHandleCommMdl(kPlaybackModule, lPlayHandle);
    if (!bKnown || !pnState || !pnSecondState) return ToResult(QVNET_ERROR_PARAMETER);
    *pnState = lPlayHandle <= 0;  // no session travels over a P2P link
    *pnSecondState = 0;
    return 1;
}

// --- The watch

void CP2PApiServer::P2PSetStateCallBack(P2PStateCallBack pCallBack, void* pUser, uint32_t nPeriodMs) {
    if (!pCallBack) {
        P2PStopListen(nullptr, 1);
        return;
    }
    nPeriodMs = std::min<uint32_t>(nPeriodMs, INT32_MAX);
    {
        std::lock_guard lock(m_mutex);
        m_callback = {pCallBack, pUser};
        m_nPeriodMs = static_cast<int32_t>(nPeriodMs);
    }
    Start();
    AddEvent(kWatchEvent, nPeriodMs);
}

int32_t CP2PApiServer::P2PListen(const char* szSerial) {
    if (!szSerial || !IsValidDeviceSerial(szSerial)) return ToResult(QVNET_ERROR_PARAMETER);
    std::lock_guard lock(m_mutex);
    return m_states.try_emplace(szSerial, kUntold).second;
}

int32_t CP2PApiServer::P2PStopListen(const char* szSerial, int32_t bStopAll) {
    std::unique_lock lock(m_mutex);
    if (bStopAll) {
        m_callback = {};
        m_states.clear();  // so a running pass finds nothing more to ask for
        lock.unlock();
        Stop();
    } else if (szSerial) {
        m_states.erase(szSerial);
        CCallbackWait::Until(m_told, lock, [&] { return m_telling != szSerial; });
    }
    return 1;
}

int32_t CP2PApiServer::OnEvent(uint32_t nId, EEventKind eKind) {
    if (nId != kWatchEvent || eKind != kDueEvent) return 0;
    std::unique_lock lock(m_mutex);
    const auto states = m_states;
    lock.unlock();
    for (const auto& [strSerial, nFormer] : states) {
        if (IsWatched(strSerial)) Tell(strSerial, TPWQNat::QueryDeviceNat(strSerial.c_str(), nullptr, 0) == 0);
    }
    lock.lock();
    return m_nPeriodMs;
}

bool CP2PApiServer::IsWatched(const std::string& strSerial) {
    std::lock_guard lock(m_mutex);
    return m_states.contains(strSerial);
}

void CP2PApiServer::Tell(const std::string& strSerial, int32_t nState) {
    std::unique_lock lock(m_mutex);
    const auto it = m_states.find(strSerial);
    const auto callback = m_callback;
    if (!callback || it == m_states.end() || it->second == nState) return;
    it->second = nState;
    m_telling = strSerial;
    lock.unlock();
    callback(strSerial.c_str(), nState);
    lock.lock();
    m_telling.reset();
    m_told.notify_all();
}
