#include "f6/storage.h"

static_assert(sizeof(STORAGE_SMART_VALUE) == 280);
static_assert(sizeof(STORAGE_DISK_ENTRY) == 71940);
static_assert(sizeof(STORAGE_DISK_LIST) == 18416772);
static_assert(sizeof(STORAGE_DEVICE_NAMES) == 2052);
static_assert(sizeof(STORAGE_PARTITION_INFO) == 664);
static_assert(sizeof(STORAGE_DEVICE_INFO) == 170608);

namespace {

// --- Requests

JSON_TABLE(NoParams, CF6None) = {
    Constant("params", nullptr),
};
JSON_TABLE(DiskName, char) = {
    WHOLE("devstoragename"),
};
JSON_TABLE(Name, char) = {
    WHOLE("params.name"),
};
JSON_TABLE(Path, char) = {
    WHOLE("params.path"),
};
JSON_TABLE(Pointer, int32_t) = {
    WHOLE("params.pointer"),
};

// --- Replies

JSON_TABLE(DiskEntry, STORAGE_DISK_ENTRY) = {
    FIELD_AS("", szName),  // the element is the name
};
JSON_TABLE(DiskList, STORAGE_DISK_LIST) = {
    Needs("params"),
    LIST_AS("params.list", stDisk, dwCount).Of<DiskEntry>().Counts(),
};

JSON_TABLE(SmartValue, STORAGE_SMART_VALUE) = {
    FIELD_AS("ID", nID),           FIELD_AS("Name", szName),          FIELD_AS("Current", nCurrent),
    FIELD_AS("Worst", nWorst),     FIELD_AS("Threshold", nThreshold), FIELD_AS("Raw", nRaw),
    FIELD_AS("Predict", nPredict),
};

JSON_TABLE(DeviceNames, STORAGE_DEVICE_NAMES) = {
    Needs("params"),
    LIST_AS("params", szName, nCount).Counts().First(24),
};

constexpr CJsonWord kPartitionStates[] = {{"LvAvailable", 1}, {"LvNotAvailable", 2}};

JSON_TABLE(PartitionInfo, STORAGE_PARTITION_INFO) = {
    FIELD_AS("Total", qwTotal),
    FIELD_AS("Name", szName),
    FIELD_AS("MountOn", szMountOn),
    PRESET(nStatus, 1),
    FIELD_AS("Status", nStatus).Words(kPartitionStates, 0, nullptr),
};
JSON_TABLE(DeviceInfo, STORAGE_DEVICE_INFO) = {
    Needs("params"),
    FIELD_AS("params.device.BUS", szBus),
    FIELD_AS("params.device.Name", szName),
    FIELD_AS("params.device.Capacity", qwCapacity),
    LIST_AS("params.device.Partitions", partition, nPartitions).Of<PartitionInfo>().Counts(),
};

JSON_TABLE(Handle, int32_t) = {
    WHOLE("result"),
};
JSON_TABLE(TotalSpace, uint64_t) = {
    WHOLE("params.totalSpace"),
};
JSON_TABLE(FreeSpace, uint64_t) = {
    WHOLE("params.freeSpace"),
};

}  // namespace

CF6JsonStorageList::CF6JsonStorageList() : CF6Message({.reply = kTable<DiskList>}) {}
CF6JsonStorageSmart::CF6JsonStorageSmart()
    : CF6Message({.request = kTable<DiskName>, .reply = kTable<SmartValue>, .szRecords = "params.values"}) {}
CF6JsonStorageGetDeviceNames::CF6JsonStorageGetDeviceNames()
    : CF6Message({.request = kTable<NoParams>, .reply = kTable<DeviceNames>}) {}
CF6JsonGetDevice::CF6JsonGetDevice() : CF6Message({.request = kTable<Name>, .reply = kTable<Handle>}) {}
CF6JsonStorageDeviceInfo::CF6JsonStorageDeviceInfo()
    : CF6Message({.request = kTable<Pointer>, .reply = kTable<DeviceInfo>}) {}
CF6JsonGetDirectory::CF6JsonGetDirectory() : CF6Message({.request = kTable<Path>, .reply = kTable<Handle>}) {}
CF6JsonDiskTotalSpace::CF6JsonDiskTotalSpace()
    : CF6Message({.request = kTable<Pointer>, .reply = kTable<TotalSpace>}) {}
CF6JsonDiskFreeSpace::CF6JsonDiskFreeSpace() : CF6Message({.request = kTable<Pointer>, .reply = kTable<FreeSpace>}) {}
