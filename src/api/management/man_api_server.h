// The library's own life: start and end, last errors, switches.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>

#include "api/api_server.h"
#include "framework/core_manage.h"
#include "qvnet/management.h"

class CManApiServer : public CApiServer<CManApiServer> {
  public:
    int32_t Init(DisConnectCallBack pCallBack, void* pUser) { return InitEx(pCallBack, pUser, nullptr, 0); }
    int32_t InitEx(DisConnectCallBack pCallBack, void* pUser, const char* szServer, uint32_t nPort);
    void Cleanup();

    uint32_t GetLastError() { return CSDKDataCenterEx::GetLastError(); }
    uint32_t GetSDKVersion() { return 0x3000703; }
    int32_t SDKSwitch(const SDKSwitchInfo* pSwitches);

  private:
    bool CountInit();
    bool Start(DisConnectCallBack pCallBack, void* pUser);
    void Stop();

    // Held while the library starts or stops, except by threads of the library: a stop waits for callbacks, and those
    // may call in.
    std::mutex m_lifeMutex;
    std::unique_ptr<CSDKManage> m_manage;  // while the library runs

    std::mutex m_mutex;        // guards the count
    int32_t m_nInitCount = 0;  // initialisations without their clean-up; above 0 while the library runs
};
