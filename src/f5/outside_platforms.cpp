#include "f5/outside_platforms.h"

#include <cstddef>

static_assert(sizeof(OXA_GB_CFG) == 2716);
static_assert(sizeof(MORVIT_NET_CFG) == 224);
static_assert(sizeof(BREL_SNAP_CFG) == 160);

namespace {

JSON_TABLE(OxaGb, OXA_GB_CFG) = {
    FIELD(nSize),
    FIELD(deviceID),
    FIELD(nSipPort),
    FIELD(deviceDomain),
    FIELD(password),
    FIELD(nExpire),
    FIELD(nKeepLive),
    FIELD(serverIp),
    FIELD(nServerPort),
    FIELD(serverID),
    FIELD(serverDomain),
    FIELD(nAlarmNum),
    FIELD(nChannelNum),
    LIST(channelInfo, nChannelNum),
    LIST(alarmInfo, nAlarmNum),
};

JSON_TABLE(Morvit, MORVIT_NET_CFG) = {
    FIELD(serverIP),       FIELD(nPort),         FIELD(id),      FIELD(devicePort),
    FIELD(curDefenseArea), FIELD(dwDefenseArea), FIELD(snapnum),
};

JSON_TABLE(TriggerSnap, BREL_TRIGGER_SNAP) = {
    FIELD(dwSnapChannel),
    FIELD(nFrequency),
    FIELD(nDelay),
};

JSON_TABLE(AlarmSnap, BREL_ALARM_SNAP) = {
    FIELD(dwSnapChannel),
    FIELD(nInterval),
    FIELD(nPreSnap),
    FIELD(nDelay),
};

JSON_TABLE(SnapTime, BREL_SNAP_TIME) = {
    FIELD(year), FIELD(month), FIELD(day), FIELD(hour), FIELD(minute), FIELD(second),
};

JSON_TABLE(TimeSnap, BREL_TIME_SNAP) = {
    FIELD(dwSnapChannel),
    FIELD(tTime).Of<SnapTime>(),
    FIELD(nInterval),
    FIELD(nSnaptimes),
};

JSON_TABLE(Center, BREL_CENTER_INFO) = {
    FIELD(DeviceID),
    FIELD(CenterServerIP),
    FIELD(nServerport),
};

JSON_TABLE(Brel, BREL_SNAP_CFG) = {
    FIELD(nSize).Signed(),
    FIELD(triggerSnap).Of<TriggerSnap>(),
    FIELD(alarmSnap).Of<AlarmSnap>(),
    FIELD(timeSnap).Of<TimeSnap>(),
    FIELD(info).Of<Center>(),
};

// The text goes on behind the structure.
void WriteUploadText(CJsonRef body, const BREL_UPLOAD_CMD& command) {
    body["info"] = reinterpret_cast<const char*>(&command) + offsetof(BREL_UPLOAD_CMD, info);
}

JSON_TABLE(BrelUpload, BREL_UPLOAD_CMD) = {
    FIELD(nCmd),
    CODE(nullptr, WriteUploadText),
};

}  // namespace

CJosnOxaGbCfg::CJosnOxaGbCfg() : CF5Setting("OXA_GB_CONFIG", kTable<OxaGb>, kShown) {}
CJosnMorvitCfg::CJosnMorvitCfg() : CF5Setting("MORVIT_CONFIG", kTable<Morvit>, kShown) {}
CJosnBrelCfg::CJosnBrelCfg() : CF5Setting("BREL_CONFIG", kTable<Brel>, kShown) {}
CJosnBrelUpload::CJosnBrelUpload() : CF5Setting("BREL_CONFIG", {.body = kTable<BrelUpload>}) {}
