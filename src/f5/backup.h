// Copying recordings to a disk or stick that is attached to the recorder.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/backup.h"

class CJsonBackupDevInfo : public CF5Setting<BACKUP_DEVICE_LIST> {
  public:
    CJsonBackupDevInfo();
};

class CJsonBackupRecord : public CF5Setting<RECORD_BACKUP_CFG> {
  public:
    CJsonBackupRecord();
};

class CJsonBackupOperate : public CF5Setting<BACKUP_OPERATE_INFO> {
  public:
    CJsonBackupOperate();
};
