#include "api/man_api_server.h"

#include <array>
#include <cstring>

#include "api/new_login.h"
#include "device/device_modules.h"
#include "runtime/callback_slots.h"
#include "runtime/log_writer.h"
#include "runtime/threads.h"
#include "transport/sdk_udx_client.h"
#include "transport/sdk_wq_client.h"

static_assert(sizeof(SDKSwitchInfo) == 256);

namespace {

constexpr uint32_t kErrorBusy = 0x80000017;
constexpr uint32_t kErrorNatClient = 0x80000190;

bool StartNatClient(const char* szServer, uint32_t nPort) {
    if (!szServer || nPort == 0) return true;
    return nPort <= UINT16_MAX && WQNatGlobalInit(szServer, static_cast<uint16_t>(nPort)) >= 0;
}

}  // namespace

int32_t CManApiServer::InitEx(DisConnectCallBack pCallBack, void* pUser, const char* szServer, uint32_t nPort) {
    if (AX_OS::IsLibraryThread()) return CountInit() ? 1 : CSDKDataCenterEx::SetLastError(kErrorBusy);
    std::lock_guard life(m_lifeMutex);
    if (CountInit()) return 1;
    if (!Start(pCallBack, pUser)) return CSDKDataCenterEx::SetLastError(kErrorRefused);
    if (!StartNatClient(szServer, nPort)) return CSDKDataCenterEx::SetLastError(kErrorNatClient);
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
        CSDKDataCenterEx::SetLastError(kErrorBusy);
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
    UdxEngineCleanup();
    if (m_manage) {
        m_manage->Stop();
        CNewLogin::WaitForAll();
        m_manage.reset();
        CSDKDataCenterEx::DestroyInstance();
    }
    CloseLogFile();
}

int32_t CManApiServer::SDKSwitch(const SDKSwitchInfo* pSwitches) {
    if (!pSwitches) return CSDKDataCenterEx::SetLastError(kErrorParameter);
    std::array<uint32_t, CSDKDataCenterEx::kSwitches> words;
    std::memcpy(words.data(), pSwitches, sizeof(words));
    CSDKDataCenterEx::GetInstance().SetSwitches(words);
    return 1;
}

// --- The exported functions

int32_t QVNET_Init(DisConnectCallBack pCallBack, void* pUser) {
    return Forward<&CManApiServer::Init>(pCallBack, pUser);
}

int32_t QVNET_InitEx(DisConnectCallBack pCallBack, void* pUser, const char* szServer, uint32_t nPort) {
    return Forward<&CManApiServer::InitEx>(pCallBack, pUser, szServer, nPort);
}

void QVNET_Cleanup(void) {
    Forward<&CManApiServer::Cleanup>();
}

uint32_t QVNET_GetLastError(void) {
    return Forward<&CManApiServer::GetLastError>();
}

uint32_t QVNET_GetSDKVersion(void) {
    return Forward<&CManApiServer::GetSDKVersion>();
}

int32_t QVNET_SDKSwitch(const SDKSwitchInfo* pSwitches) {
    return Forward<&CManApiServer::SDKSwitch>(pSwitches);
}
