#include "device/device_modules.h"

#include "device/connection/device_comm_mdl.h"
#include "device/discovery/ddns_comm_mdl.h"
#include "framework/session_interfaces.h"

void RegisterDeviceModules() {
    SetModuleFactory(kDeviceModule, [](int32_t, int32_t) { return CoreFrame::CCommMdlRef(new CDeviceCommMdl); });
    SetModuleFactory(kDDNSModule, [](int32_t, int32_t) { return CoreFrame::CCommMdlRef(new CDDNSCommMdl); });
}
