#include "device/device_work.h"

#include <utility>

#include "device/device_comm_mdl.h"

void CDeviceWork::End() {
    {
        std::lock_guard lock(m_mutex);
        if (!std::exchange(m_pDevice, nullptr)) return;
    }
    UpdateEvent(kFirstEvent, 0);  // which finds no device and ends the work
}

int32_t CDeviceWork::OnEvent(uint32_t nEvent, EEventKind eKind) {
    std::unique_lock lock(m_mutex);
    const auto device = AX_OS::CRefPtr<CDeviceCommMdl>::IfHeld(m_pDevice);
    lock.unlock();
    if (device) return (device.Get()->*m_pHandler)(nEvent, eKind);
    Stop();
    return 0;
}
