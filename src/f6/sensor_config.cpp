#include "f6/sensor_config.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "f6/f6_fields.h"
#include "f6/sensors.h"
#include "f6/table_helpers.h"

static_assert(sizeof(SMART_SENSOR_CFG) == 2488);
static_assert(sizeof(SENSOR_ALARM_CFG) == 8280);
static_assert(sizeof(ANALOG_ALARM_CFG) == 464);
static_assert(sizeof(ALARM_IN_CFG) == 412);
static_assert(sizeof(ALARM_OUT_CFG) == 476);

namespace {

JSON_TABLE(SmartSensor, SMART_SENSOR_CFG) = {
    FIELD_AS("DeviceEnable", bDeviceEnable).Flag(),
    FIELD_AS("RefreshTime", nRefreshTime),
    FIELD_AS("ChannelType", nInterface).Words(kSensorInterfaces, 0, ""),
    FIELD_AS("Channel", nChannel),
    FIELD_AS("Name", szName),
    FIELD_AS("SensorType", szSensorType),
    FIELD_AS("ProtocolType", szProtocolType),
    FIELD_AS("SensorFactory", szFactory),
    FIELD_AS("SensorModel", szModel),
    FIELD_AS("IPAddress", szIPAddress),
    FIELD_AS("Port", nPort),
    FIELD_AS("Address", nAddress),
    FIELD_AS("StorageInterval", nStorageInterval),
};

// --- Alarms of sensors

void ReadDiscrete(CJsonView value, SENSOR_ALARM_VALUE& discrete) {
    int32_t nValue = 0;
    GetJsonInt(value, nValue);
    SafeStrCopy(discrete.szValue, std::to_string(nValue));
}

void WriteDiscrete(CJsonRef place, const SENSOR_ALARM_VALUE& discrete) {
    place = TextToInt(FieldText(discrete.szValue));
}

JSON_TABLE(OfPoint, SENSOR_ALARM_CFG) = {
    FIELD_AS("pointId", subject.szPointID),
    FIELD_AS("continuous", fRange).Exact(),
    LIST_AS("discrete", discrete, nDiscreteCount).By<ReadDiscrete, WriteDiscrete>().KeepsPlaces(),
};

JSON_TABLE(Disconnected, SENSOR_ALARM_CFG) = {
    PRESET(nCondition, QVNET_CONDITION_DISCONNECTED),
    Constant("pointId", ""),
    FIELD_AS("disconnect", subject.bDisconnect).Flag(),
};

void ReadCondition(CJsonView object, SENSOR_ALARM_CFG& alarm) {
    ReadFields(object, alarm, object["pointId"].Or("").empty() ? kTable<Disconnected> : kTable<OfPoint>);
}

void WriteCondition(CJsonRef object, const SENSOR_ALARM_CFG& alarm) {
    WriteFields(object, alarm, alarm.nCondition == QVNET_CONDITION_OF_POINT ? kTable<OfPoint> : kTable<Disconnected>);
}

JSON_TABLE(SensorAlarm, SENSOR_ALARM_CFG) = {
    FIELD_AS("SensorID", nSensorID),
    FIELD_AS("Enable", bEnable).Flag(),
    FIELD_AS("GroupName", szGroupName),
    WHOLE("").By<ReadCondition, WriteCondition>(),
};

// --- Inputs

constexpr CJsonWord kSignalTypes[] = {{"AP", 0}, {"VT", 1}};
constexpr CJsonWord kContacts[] = {{"NO", 0}, {"NC", 1}};

JSON_TABLE(AnalogInput, ANALOG_ALARM_CFG) = {
    FIELD_AS("DeviceEnable", bDeviceEnable).Flag(),
    FIELD_AS("RefreshTime", nRefreshTime),
    FIELD_AS("Channel", nChannel),
    FIELD_AS("SamplingPrecision", nSamplingPrecision),
    FIELD_AS("Name", szName),
    FIELD_AS("SensorMethod", szSensorMethod),
    FIELD_AS("Type", szType),
    FIELD_AS("ChannelUnit", szUnit),
    FIELD_AS("ChannelType", nSignalType).Words(kSignalTypes),
    FIELD_AS("SignalHigh", nSignalHigh),
    FIELD_AS("SignalLow", nSignalLow),
    FIELD_AS("RangeHigh", nRangeHigh),
    FIELD_AS("RangeLow", nRangeLow),
    FIELD_AS("DefenceAreaType", szDefenceAreaType),
    FIELD_AS("Enable", bEnable).Flag(),
    FIELD_AS("DisableDelay", nDisableDelay),
    FIELD_AS("EnableDelay", nEnableDelay),
};

JSON_TABLE(AlarmInput, ALARM_IN_CFG) = {
    FIELD_AS("DeviceEnable", bDeviceEnable).Flag(),
    FIELD_AS("Channel", nChannel),
    FIELD_AS("SensorType", nContact).Words(kContacts, 1, "NC"),
    FIELD_AS("Pole", nPole),
    FIELD_AS("Name", szName),
    FIELD_AS("SensorMethod", szSensorMethod),
    FIELD_AS("Type", szType),
    FIELD_AS("DefenceAreaType", szDefenceAreaType),
    FIELD_AS("Enable", bEnable).Flag(),
    FIELD_AS("DisableDelay", nDisableDelay),
    FIELD_AS("EnableDelay", nEnableDelay),
};

// --- Outputs

// The times, such as "083000", and the durations are two lists side by side.
void ReadSwitches(CJsonView object, ALARM_OUT_CFG& output) {
    const CJsonView times = object["TimeSwitchDate"];
    const CJsonView durations = object["TimeSwitchDurationTime"];
    output.nSwitchCount =
        static_cast<int32_t>(std::min({times.GetSize(), durations.GetSize(), std::size(output.switches)}));
    for (int32_t i = 0; i < output.nSwitchCount; ++i) {
        ALARM_OUT_SWITCH& entry = output.switches[i];
        std::sscanf(times[i].Or("").c_str(), "%2d%2d%2d", &entry.nHour, &entry.nMinute, &entry.nSecond);
        GetJsonInt(durations[i], entry.nDuration);
    }
}

void WriteSwitches(CJsonRef object, const ALARM_OUT_CFG& output) {
    for (const ALARM_OUT_SWITCH& entry : InUse(output.switches, output.nSwitchCount)) {
        char szTime[40];
        std::snprintf(szTime, sizeof(szTime), "%02d%02d%02d", entry.nHour, entry.nMinute, entry.nSecond);
        object["TimeSwitchDate"].Append() = szTime;
        object["TimeSwitchDurationTime"].Append() = entry.nDuration;
    }
}

JSON_TABLE(AlarmOutput, ALARM_OUT_CFG) = {
    FIELD_AS("DeviceEnable", bDeviceEnable).Flag(),
    FIELD_AS("ChannelType", nContact).Words(kContacts, 1, "NC"),  // devices may have either, or both
    FIELD_AS("SensorType", nContact).Words(kContacts, 1, "NC"),
    FIELD_AS("Name", szName),
    FIELD_AS("Type", szType),
    FIELD_AS("Mode", nMode),
    FIELD_AS("ManualDurationTime", nManualDurationTime),
    FIELD_AS("TimeSwitch", bTimeSwitch).Flag(),
    WHOLE("").By<ReadSwitches, WriteSwitches>(),
};

}  // namespace

CF6JsonSmartSensorCfg::CF6JsonSmartSensorCfg()
    : CF6Setting({.szName = "SmartSensor", .rows = kTable<SmartSensor>, .bRecords = true}) {}

CF6JsonSensorAlarmCfg::CF6JsonSensorAlarmCfg()
    : CF6Setting({.szName = "SensorAlarm", .rows = kTable<SensorAlarm>, .bRecords = true, .szList = "Conditions"}) {}

CF6JsonAISensorCfg::CF6JsonAISensorCfg()
    : CF6Setting({.szName = "AnalogAlarm",
                  .rows = kTable<AnalogInput>,
                  .szChannelKey = "channel",
                  .bRecords = true,
                  .channelOffset = offsetof(ANALOG_ALARM_CFG, nChannel)}) {}

CF6JsonAlarmInCfg::CF6JsonAlarmInCfg()
    : CF6Setting({.szName = "Alarm",
                  .rows = kTable<AlarmInput>,
                  .szChannelKey = "channel",
                  .bRecords = true,
                  .channelOffset = offsetof(ALARM_IN_CFG, nChannel)}) {}

CF6JsonAlarmOutCfg::CF6JsonAlarmOutCfg()
    : CF6Setting({.szName = "AlarmOut",
                  .rows = kTable<AlarmOutput>,
                  .szChannelKey = "channel",
                  .bRecords = true,
                  .channelOffset = offsetof(ALARM_OUT_CFG, nChannel)}) {}
