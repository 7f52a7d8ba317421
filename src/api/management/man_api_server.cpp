#include "api/management/man_api_server.h"

#include <array>
#include <cstdlib>
#include <cstring>

#include "api/f6/log_searches.h"
#include "api/login/new_login.h"
#include "api/media/media_api_server.h"
#include "api/p2p/p2p_api_server.h"
#include "device/device_modules.h"
#include "media/codecs/aac_encoder.h"
#include "media/media_modules.h"
#include "platform/player_loader.h"
#include "runtime/callback_slots.h"
#include "runtime/log_writer.h"
#include "runtime/threads.h"
#include "transport/nat/nat_connection.h"
#include "transport/p2p_connection.h"

static_assert(sizeof(SDKSwitchInfo) == 256);

namespace {

bool StartNatClient(const char* szServer, uint32_t nPort) {
    if (!szServer || nPort == 0) return true;
    return nPort <= UINT16_MAX && WQNatGlobalInit(szServer, static_cast<uint16_t>(nPort)) >= 0;
}

}  // namespace

int32_t CManApiServer::InitEx(DisConnectCallBack pCallBack, void* pUser, const char* szServer, uint32_t nPort) {
    if (AX_OS::IsLibraryThread()) return CountInit() ? 1 : ToResult(QVNET_ERROR_BUSY);
    std::lock_guard life(m_lifeMutex);
    if (CountInit()) return 1;
    if (!Start(pCallBack, pUser)) return ToResult(QVNET_ERROR_FAILED);
    if (!StartNatClient(szServer, nPort)) return ToResult(QVNET_ERROR_NAT_SERVICE);
    CSDKDataCenterEx::SetLastError(kSuccess);
    return 1;
}

// False when the library doesn't run, or is about to stop.
bool CManApiServer::CountInit() {
    std::lock_guard lock(m_mutex);
    if (m_nInitCount > 0) ++m_nInitCount;
    return m_nInitCount > 0;
}

bool CManApiServer::Start(DisConnectCallBack pCallBack, void* pUser) {
    RegisterDeviceModules();
    RegisterMediaModules();
    auto manage = std::make_unique<CSDKManage>();
    const int32_t nResult = manage->Start();
    WriteLog("INIT");
    if (nResult != 0) return false;
    m_manage = std::move(manage);
    CSDKDataCenterEx::GetInstance().SetCallback(kDisconnectCallback, pCallBack, pUser);
    std::lock_guard lock(m_mutex);
    m_nInitCount = 1;
    return true;
}

void CManApiServer::Cleanup() {
    if (AX_OS::IsLibraryThread()) {
        CSDKDataCenterEx::SetLastError(QVNET_ERROR_BUSY);
        return;
    }
    std::lock_guard life(m_lifeMutex);
    {
        std::lock_guard lock(m_mutex);
        if (m_nInitCount > 0 && --m_nInitCount > 0) return;
    }
    Stop();
}

void CManApiServer::Stop() {
    CP2PApiServer::GetInstance().P2PStopListen(nullptr, 1);
    UdxEngineCleanup();
    if (m_manage) {
        m_manage->Stop();
        CNewLogin::WaitForAll();
        m_manage.reset();
        CSDKDataCenterEx::DestroyInstance();
    }
    ShutdownPlayer();
    // Not yet: they serve the next start. Only leak checkers need it, which don't find what encoders hold.
    [[maybe_unused]] static const int nRegistered = std::atexit(AAC_EncFreeIdle);
    CMediaApiServer::GetInstance().Reset();
    CLogSearches::GetInstance().Reset();
    CloseLogFile();
}

int32_t CManApiServer::SDKSwitch(const SDKSwitchInfo* pSwitches) {
    if (!pSwitches) return ToResult(QVNET_ERROR_PARAMETER);
    std::array<uint32_t, CSDKDataCenterEx::kSwitches> words;
    std::memcpy(words.data(), pSwitches, sizeof(words));
    CSDKDataCenterEx::GetInstance().SetSwitches(words);
    return 1;
}
