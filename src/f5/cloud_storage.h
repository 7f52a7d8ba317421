// The cloud store to which a device uploads its alarms.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/cloud_storage.h"

class CJsonCloudStorageAlarm : public CF5Setting<CLOUD_STORAGE_ALARM_CFG> {
  public:
    CJsonCloudStorageAlarm();
};

class CJsonCloudStorageBind : public CF5Setting<CLOUD_STORAGE_BIND_CFG> {
  public:
    CJsonCloudStorageBind();
};
