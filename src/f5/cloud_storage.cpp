#include "f5/cloud_storage.h"

static_assert(sizeof(CLOUD_STORAGE_DETECT) == 120);
static_assert(sizeof(CLOUD_STORAGE_ALARM_CFG) == 4004);
static_assert(sizeof(CLOUD_STORAGE_BIND_CFG) == 1528);

namespace {

JSON_TABLE(Detect, CLOUD_STORAGE_DETECT) = {
    FIELD(bMDEnble),
    FIELD(bMDCloud),
    FIELD(bMDSnapshot),
    FIELD(bMDSnapshotTime),
    FIELD(nMDInterval),
    FIELD(nMDSelect),
    FIELD(nMDdwRecord),
    FIELD(bMDRecordEn).Signed(),
    FIELD(bMDiRecordLatch).Signed(),
    FIELD(bVLEnble),
    FIELD(bVLCloud),
    FIELD(bVLSnapshot),
    FIELD(nVLSelect),
    FIELD(nVLdwRecord),
    FIELD(bVLRecordEn),
    FIELD(bVLiRecordLatch).Signed(),
    FIELD(bVMEnble),
    FIELD(bVMCloud),
    FIELD(bVMSnapshot),
    FIELD(nVMSelect),
    FIELD(nVMdwRecord),
    FIELD(bVMRecordEn),
    FIELD(bVMiRecordLatch).Signed(),
    FIELD(bLAEnble),
    FIELD(bLACloud),
    FIELD(bLASnapshot),
    FIELD(nLASelect),
    FIELD(nLAdwRecord),
    FIELD(bLARecordEn),
    FIELD(bLAiRecordLatch).Signed(),
};

JSON_TABLE(CloudAlarm, CLOUD_STORAGE_ALARM_CFG) = {
    FIELD(nSize),
    FIELD(nChannel),
    FIELD(nAlarmChannel),
    LIST(bAlarmCloud, nAlarmChannel),
    LIST(detect, nChannel).Of<Detect>(),
    FIELD(chPath),
};

JSON_TABLE(CloudBind, CLOUD_STORAGE_BIND_CFG) = {
    FIELD(nSize),
    FIELD(bindType),
    FIELD(chUrl),
    FIELD(chCode),
    FIELD(chDeviceCode),
    FIELD(chCapacity).ReadOnly(),
    FIELD(chUser).ReadOnly(),
    FIELD(nBind),
};

}  // namespace

CJsonCloudStorageAlarm::CJsonCloudStorageAlarm() : CF5Setting("CLOUD_STORAGE_ALARM", kTable<CloudAlarm>, kShown) {}
CJsonCloudStorageBind::CJsonCloudStorageBind() : CF5Setting("CLOUD_STORAGE_BIND", kTable<CloudBind>) {}
