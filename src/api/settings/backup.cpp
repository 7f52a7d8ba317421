#include "qvnet/backup.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/backup.h"

int32_t QVNET_GetBackupDevInfo(int32_t lLoginID, BACKUP_DEVICE_LIST* pInfo) {
    return GetF5<CJsonBackupDevInfo>(lLoginID, pInfo);
}

int32_t QVNET_BackupRecords(int32_t lLoginID, const RECORD_BACKUP_CFG* pRecords) {
    return SetF5<CJsonBackupRecord>(lLoginID, pRecords);
}

int32_t QVNET_BackupOperate(int32_t lLoginID, BACKUP_OPERATE_INFO* pOperation) {
    if (!pOperation) return Report([] { return QVNET_ERROR_PARAMETER; });
    const int32_t nType = pOperation->nOperateType;
    return GetF5<CJsonBackupOperate>(lLoginID, pOperation,
                                     {.nWaitMs = nType == 1 || nType == 2 ? 30000U : 1500U,
                                      .params = {{"nMask", pOperation->nMask}, {"nOperateType", nType}}});
}
