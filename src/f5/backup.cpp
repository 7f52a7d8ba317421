#include "f5/backup.h"

static_assert(sizeof(BACKUP_DEVICE_ENTRY) == 180);
static_assert(sizeof(BACKUP_DEVICE_LIST) == 368);
static_assert(sizeof(RECORD_BACKUP_FILE) == 108);
static_assert(sizeof(RECORD_BACKUP_CFG) == 11076);
static_assert(sizeof(BACKUP_OPERATE_INFO) == 16);

namespace {

JSON_TABLE(BackupDevice, BACKUP_DEVICE_ENTRY) = {
    FIELD(szDevame), FIELD(nType), FIELD(nBus), FIELD(nCapability), FIELD(nRemain), FIELD(szDirectory), FIELD(nFlag),
};

JSON_TABLE(BackupDevices, BACKUP_DEVICE_LIST) = {
    FIELD(nSize),
    FIELD(nDeviceNum),
    LIST(backup, nDeviceNum).Of<BackupDevice>(),
};

JSON_TABLE(BackupTime, RECORD_BACKUP_TIME) = {
    FIELD(dwYear), FIELD(dwMonth), FIELD(dwDay), FIELD(dwHour), FIELD(dwMinute), FIELD(dwSecond),
};

JSON_TABLE(BackupFile, RECORD_BACKUP_FILE) = {
    FIELD(nChannel),
    FIELD(nAlarmType),
    FIELD(nImage),
    FIELD(startTime).Of<BackupTime>(),
    FIELD(endTime).Of<BackupTime>(),
    FIELD(nFileLength),
    FIELD(nDiskNo),
    FIELD(nDiskPart),
    FIELD(nFirstClusNo),
    FIELD(szBaseName),
    FIELD(szExtName),
    FIELD(nChecked),
};

JSON_TABLE(BackupFiles, RECORD_BACKUP_CFG) = {
    FIELD(nSize),
    FIELD(nBackupNum),
    FIELD(nConvertToAVI),
    FIELD(nBackMask),
    FIELD(bBackupEncrypt),
    FIELD(szKey),
    LIST(backupInfo, nBackupNum).Of<BackupFile>(),
};

JSON_TABLE(BackupOperate, BACKUP_OPERATE_INFO) = {
    FIELD(nSize),
    FIELD(nOperateType),
    FIELD(nMask),
    FIELD(nResult),
};

}  // namespace

CJsonBackupDevInfo::CJsonBackupDevInfo() : CF5Setting("BACKUP_DEVICE_INFO", {.reply = kTable<BackupDevices>}) {}
CJsonBackupRecord::CJsonBackupRecord() : CF5Setting("RECORD_BACKUP", {.body = kTable<BackupFiles>}) {}
CJsonBackupOperate::CJsonBackupOperate() : CF5Setting("BACKUP_OPERATE", {.reply = kTable<BackupOperate>}) {}
