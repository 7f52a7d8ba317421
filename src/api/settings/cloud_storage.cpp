#include "qvnet/cloud_storage.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/cloud_storage.h"

int32_t QVNET_GetCloudAlarm(int32_t lLoginID, CLOUD_STORAGE_ALARM_CFG* pConfig) {
    return GetF5<CJsonCloudStorageAlarm>(lLoginID, pConfig);
}
int32_t QVNET_SetCloudAlarm(int32_t lLoginID, const CLOUD_STORAGE_ALARM_CFG* pConfig) {
    return SetF5<CJsonCloudStorageAlarm>(lLoginID, pConfig);
}

int32_t QVNET_GetCloudBind(int32_t lLoginID, CLOUD_STORAGE_BIND_CFG* pConfig, int32_t nBindType) {
    return GetF5<CJsonCloudStorageBind>(lLoginID, pConfig, {.params = {{"type", nBindType}}});
}

int32_t QVNET_UploadCloudBind(int32_t lLoginID, const CLOUD_STORAGE_BIND_CFG* pConfig) {
    return SetF5<CJsonCloudStorageBind>(lLoginID, pConfig);
}
