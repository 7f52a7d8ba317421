// Timed work of a device connection or of one of its features, on the threads that all event drivers share.
//
// The events of one CDeviceWork run one at a time, so what may wait for the device has its own.
#pragma once

#include <functional>
#include <mutex>
#include <utility>

#include "framework/event_driver.h"
#include "runtime/ref_ptr.h"

class CDeviceWork final : public AX_OS::IReferable, public CEventDriver {
  public:
    static constexpr uint32_t kFirstEvent = 1;  // every work has it

    // Returns what CEventDriver::OnEvent does.
    using Handler = std::function<int32_t(uint32_t nEvent, EEventKind eKind)>;

    // The owner is held while an event runs.
    CDeviceWork(AX_OS::IReferable* pOwner, Handler handler) : m_pOwner(pOwner), m_handler(std::move(handler)) {}

    // Starts it with so many events, from kFirstEvent on. They wait to be requested.
    bool Begin(uint32_t nEvents);
    // No event begins any more. Doesn't wait for a running one, which holds the owner until it is done.
    void End();

  private:
    int32_t OnEvent(uint32_t nEvent, EEventKind eKind) override;

    std::mutex m_mutex;
    AX_OS::IReferable* m_pOwner;
    const Handler m_handler;
};
