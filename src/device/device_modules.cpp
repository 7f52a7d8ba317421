#include "device/device_modules.h"

#include "device/connection/device_comm_mdl.h"
#include "device/discovery/ddns_comm_mdl.h"
#include "device/discovery/pnp_comm_mdl.h"
#include "device/discovery/search_comm_mdl.h"
#include "device/endpoint/f6_events.h"
#include "framework/session_interfaces.h"

void RegisterDeviceModules() {
    RegisterF6EventRecords();
    SetModuleFactory(kDeviceModule, [](int32_t, int32_t) { return CoreFrame::CCommMdlRef(new CDeviceCommMdl); });
    SetModuleFactory(kDDNSModule, [](int32_t, int32_t) { return CoreFrame::CCommMdlRef(new CDDNSCommMdl); });
    SetModuleFactory(kSearchModule, [](int32_t, int32_t) { return CoreFrame::CCommMdlRef(new CSearchCommMdl); });
    SetModuleFactory(kPnpModule, [](int32_t, int32_t) { return CoreFrame::CCommMdlRef(new CPnpCommMdl); });
}
