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

    // Takes a request of the exported functions. Those that the module serves go on to SendToDevice, and their reply is
    // given back. For any other there is none.
    virtual CoreFrame::CPduRef DealApiRequest(const CoreFrame::CPduRef& request, bool bWait) = 0;

  protected:
    CSDKMediaMdl(int32_t nModuleId, int32_t nLoginId, int32_t nStreamQueues = 0)
        : CCommMdl(false, nStreamQueues),
          m_nModuleId(nModuleId),
          m_nLoginId(nLoginId),
          m_pGate(CCallbackGate::Create(nModuleId, nLoginId)) {}

    // Whatever calls the application holds a pass of it meanwhile.
    CCallbackGate& GetGate() const { return *m_pGate; }

    // Sends a request to the login's device connection. With bWait it gives back the reply, or nothing when none has
    // come in the request's time-out; one that has none of its own takes that of the network parameters. Without bWait
    // it gives back nothing, and the reply comes to DealPdu.
    CoreFrame::CPduRef SendToDevice(const CoreFrame::CPduRef& request, bool bWait);

  private:
    std::string GetDeviceTag();

    const int32_t m_nModuleId;
    const int32_t m_nLoginId;
    const std::shared_ptr<CCallbackGate> m_pGate;
    std::mutex m_tagMutex;
    std::string m_strDeviceTag;  // the name of the device connection; empty until it is needed
};
