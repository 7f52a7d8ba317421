#include "f5/wireless_arming.h"

static_assert(sizeof(MV_WIRELESS_ENTRY) == 36);
static_assert(sizeof(MV_WIRELESS_ARMING_INFO) == 804);

namespace {

JSON_TABLE(Entry, MV_WIRELESS_ENTRY) = {
    FIELD(nNameType), FIELD(nState), FIELD(nArmingType), FIELD(nAddr), FIELD(nVoice),
};

JSON_TABLE(Arming, MV_WIRELESS_ARMING_INFO) = {
    FIELD(nSize),
    FIELD(nOperateType).ReadOnly(),
    FIELD(nMVType).ReadOnly(),
    FIELD(nChannel).ReadOnly(),
    FIELD(nResult).ReadOnly(),
    FIELD_AS("remote.remote", remote).Of<Entry>(),
    FIELD_AS("sensor.nDelayOnset", nDelayOnset),
    FIELD_AS("sensor.nDelayAlarm", nDelayAlarm),
    FIELD_AS("sensor.nSnapEnable", nSnapEnable),
    FIELD_AS("sensor.nSnapShots", nSnapShots),
    FIELD_AS("sensor.nSnapInterval", nSnapInterval),
    FIELD_AS("sensor.nRecordTime", nRecordTime),
    FIELD_AS("sensor.nRecordEnable", nRecordEnable),
    FIELD_AS("sensor.sensor", sensor).Of<Entry>(),
};

}  // namespace

CJosnWirelessArming::CJosnWirelessArming() : CF5Setting("MV_WIRELESS_ARMING", kTable<Arming>) {}
