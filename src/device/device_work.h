// Timed work of a device connection, on the threads that all event drivers share.
//
// The events of one CDeviceWork run one at a time, so what may wait for the device has its own.
#pragma once

#include <mutex>

#include "framework/event_driver.h"
#include "runtime/ref_ptr.h"

class CDeviceCommMdl;

class CDeviceWork final : public AX_OS::IReferable, public CEventDriver {
  public:
    static constexpr uint32_t kFirstEvent = 1;  // of those that the connection adds

    // Returns what CEventDriver::OnEvent does.
    using Handler = int32_t (CDeviceCommMdl::*)(uint32_t nEvent, EEventKind eKind);

    CDeviceWork(CDeviceCommMdl* pDevice, Handler pHandler) : m_pDevice(pDevice), m_pHandler(pHandler) {}

    // No event begins any more. Doesn't wait for a running one, which holds the connection until it is done.
    void End();

  private:
    int32_t OnEvent(uint32_t nEvent, EEventKind eKind) override;

    std::mutex m_mutex;
    CDeviceCommMdl* m_pDevice;
    const Handler m_pHandler;
};
