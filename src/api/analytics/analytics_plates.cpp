#include "qvnet/analytics_plates.h"

#include "api/settings/common_f5_api_server.h"
#include "api/settings/f5_commands.h"
#include "f5/analytics_plates.h"

int32_t QVNET_IVA_GetLicensePlateRegion(int32_t lLoginID, QVNET_IVA_PLATE_REGION* pConfig) {
    return GetF5<CJosnLicensePlateRegion>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetLicensePlateRegion(int32_t lLoginID, const QVNET_IVA_PLATE_REGION* pConfig) {
    return SetF5<CJosnLicensePlateRegion>(lLoginID, pConfig, {.params = {{"RegionType", -1}}});
}

int32_t QVNET_IVA_GetOsdLicensePlateConfig(int32_t lLoginID, QVNET_IVA_PLATE_OSD* pConfig) {
    return GetF5<CJosnOsdLicensePlateConfig>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetOsdLicensePlateConfig(int32_t lLoginID, const QVNET_IVA_PLATE_OSD* pConfig) {
    return SetF5<CJosnOsdLicensePlateConfig>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetLicensePlateConfig(int32_t lLoginID, QVNET_IVA_PLATE_CONFIG* pConfig) {
    return GetF5<CJosnLicensePlateConfig>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetLicensePlateConfig(int32_t lLoginID, const QVNET_IVA_PLATE_CONFIG* pConfig) {
    return SetF5<CJosnLicensePlateConfig>(lLoginID, pConfig);
}

int32_t QVNET_IVA_GetLicensePlateAlarm(int32_t lLoginID, QVNET_IVA_PLATE_ALARM* pConfig) {
    return GetF5<CJosnLicensePlateAlarm>(lLoginID, pConfig);
}
int32_t QVNET_IVA_SetLicensePlateAlarm(int32_t lLoginID, const QVNET_IVA_PLATE_ALARM* pConfig) {
    return SetF5<CJosnLicensePlateAlarm>(lLoginID, pConfig);
}

int32_t QVNET_IVA_SetLicensePlateDetect(int32_t lLoginID, int32_t nChannel) {
    return SetF5Values(lLoginID, "PLATEID_DETECT", {.nChannel = nChannel});
}
