// The base of the modules that belong to one operation handle: live views, playbacks, talks, file transfers, serial
// channels and local files.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>

#include "framework/callback_gate.h"
#include "framework/comm_mdl.h"

class CSDKMediaMdl : public CoreFrame::CCommMdl {
  public:
    int32_t GetModuleId() const { return m_nModuleId; }  // the handle
    int32_t GetLoginId() const { return m_nLoginId; }

    // No callback begins any more. One that runs is waited for by whoever frees the handle.
    void Stop() override { m_pGate->Shut(); }

    // Takes a request of the exported functions. A module passes those that it serves on to SendToDevice; for all
    // others the reply is empty.
    virtual CoreFrame::CPduRef DealApiRequest(const CoreFrame::CPduRef& request, bool bWait) = 0;

  protected:
    CSDKMediaMdl(int32_t nModuleId, int32_t nLoginId, int32_t nStreamQueues = 0)
        : CCommMdl(false, nStreamQueues),
          m_nModuleId(nModuleId),
          m_nLoginId(nLoginId),
          m_pGate(CCallbackGate::Create(nModuleId, nLoginId)) {}

    // Whatever calls the application holds a pass of it meanwhile.
    CCallbackGate& GetGate() const { return *m_pGate; }

    // Sends a request to the login's device connection and gives its reply. A request without a time-out of its own
    // waits as long as the network parameters say. Empty without a connection or a reply, and always without bWait:
    // then the reply comes to DealPdu.
    CoreFrame::CPduRef SendToDevice(const CoreFrame::CPduRef& request, bool bWait);

  private:
    std::string GetDeviceTag();

    const int32_t m_nModuleId;
    const int32_t m_nLoginId;
    const std::shared_ptr<CCallbackGate> m_pGate;
    std::mutex m_tagMutex;
    std::string m_strDeviceTag;  // the name of the device connection; empty until it is needed
};
