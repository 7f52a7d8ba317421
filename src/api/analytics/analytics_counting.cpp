#include "qvnet/analytics_counting.h"

#include "api/settings/common_f5_api_server.h"
#include "api/settings/f5_commands.h"
#include "f5/analytics_counting.h"

int32_t QVNET_IVA_GetStaffCountConfig(int32_t lLoginID, QVNET_IVA_STAFF_COUNT* pConfig) {
    return GetF5<CJosnStaffCountConfig>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetStaffCountConfig(int32_t lLoginID, const QVNET_IVA_STAFF_COUNT* pConfig) {
    return SetF5<CJosnStaffCountConfig>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetStaffCountConfigEx(int32_t lLoginID, QVNET_IVA_STAFF_COUNT* pConfig, int32_t nChannel) {
    return GetF5<CJosnStaffCountConfig>(lLoginID, pConfig, {.nChannel = nChannel});
}
int32_t QVNET_IVA_SetStaffCountConfigEx(int32_t lLoginID, const QVNET_IVA_STAFF_COUNT* pConfig, int32_t nChannel) {
    return SetF5<CJosnStaffCountConfig>(lLoginID, pConfig, {.nChannel = nChannel});
}

int32_t QVNET_IVA_ResetDev(int32_t lLoginID, int32_t nChannel, int32_t nResetCmd) {
    return SetF5Values(lLoginID, "COMMAND_COUNTRESET", {.nChannel = nChannel, .integers = {{"nResetCmd", nResetCmd}}});
}
