#include "device/connection/device_work.h"

bool CDeviceWork::Begin(uint32_t nEvents) {
    if (Start() != 0) return false;
    for (uint32_t i = 0; i < nEvents; ++i)
        AddEvent(kFirstEvent + i, 0);
    return true;
}

void CDeviceWork::End() {
    {
        std::lock_guard lock(m_mutex);
        if (!std::exchange(m_pOwner, nullptr)) return;
    }
    UpdateEvent(kFirstEvent, 0);  // which finds no owner and ends the work
}

int32_t CDeviceWork::OnEvent(uint32_t nEvent, EEventKind eKind) {
    std::unique_lock lock(m_mutex);
    const auto owner = AX_OS::CRefPtr<>::IfHeld(m_pOwner);
    lock.unlock();
    if (owner) return m_handler(nEvent, eKind);
    Stop();
    return 0;
}
