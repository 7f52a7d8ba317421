// The disks of a device: which there are, how healthy they are, and how much room is left on them.
//
// The room is asked for in steps: the names of the devices, the handle of each, its partitions, the handle of each
// one's directory, and the total and free space of that.
#pragma once

#include <cstdint>

#include "f6/f6_message.h"
#include "qvnet/storage.h"

// "devStorage.factory.getCollect": the number and names of the disks.
class CF6JsonStorageList : public CF6Message<CF6None, STORAGE_DISK_LIST> {
  public:
    CF6JsonStorageList();
};

// "devStorage.getSmartValue": the values of a disk, by its name.
class CF6JsonStorageSmart : public CF6Message<char, STORAGE_SMART_VALUE> {
  public:
    CF6JsonStorageSmart();
};

struct STORAGE_DEVICE_NAMES {
    int32_t nCount;
    char szName[32][64];  // at most 24 are used
};

// "storage.getDeviceNames"
class CF6JsonStorageGetDeviceNames : public CF6Message<CF6None, STORAGE_DEVICE_NAMES> {
  public:
    CF6JsonStorageGetDeviceNames();
};

// "storage.getDevice": the handle of a storage device, by its name. It stays 0 when there is none.
class CF6JsonGetDevice : public CF6Message<char, int32_t> {
  public:
    CF6JsonGetDevice();
};

struct STORAGE_PARTITION_INFO {
    uint64_t qwTotal;  // bytes
    uint64_t qwFree;   // not told here
    char szName[64];
    char szMountOn[64];  // the path of its directory
    int32_t nStatus;     // 1 available, 2 not available, 0 anything else
    uint8_t byReserved[516];
};

struct STORAGE_DEVICE_INFO {
    int32_t nPartitions;
    char szBus[32];
    char szName[64];
    uint8_t byReserved1[4];
    uint64_t qwCapacity;
    STORAGE_PARTITION_INFO partition[256];
    uint8_t byReserved2[512];
};

// "devStorage.getDeviceInfo": what a storage device is, by its handle.
class CF6JsonStorageDeviceInfo : public CF6Message<int32_t, STORAGE_DEVICE_INFO> {
  public:
    CF6JsonStorageDeviceInfo();
};

// "storage.getDirectory": the handle of a directory, by its path.
class CF6JsonGetDirectory : public CF6Message<char, int32_t> {
  public:
    CF6JsonGetDirectory();
};

// "workDirectory.getTotalSpace" and "workDirectory.getFreeSpace": bytes, by the handle of a directory.
class CF6JsonDiskTotalSpace : public CF6Message<int32_t, uint64_t> {
  public:
    CF6JsonDiskTotalSpace();
};
class CF6JsonDiskFreeSpace : public CF6Message<int32_t, uint64_t> {
  public:
    CF6JsonDiskFreeSpace();
};
