#include "f6/sensors.h"

#include <algorithm>

#include "f6/sensor_values.h"

static_assert(sizeof(SENSOR_CAPS) == 12548);
static_assert(sizeof(SENSOR_DEVICE_INFO) == 4184);
static_assert(sizeof(SENSOR_STATE) == 55308);
static_assert(sizeof(SENSOR_SUBSCRIBE_CFG) == 132232);

namespace {

constexpr CJsonWord kSensorKinds[] = {
    {"CAMERA_SENSOR", QVNET_SENSOR_CAMERA},    {"DO_SENSOR", QVNET_SENSOR_DIGITAL_OUTPUT},
    {"DI_SENSOR", QVNET_SENSOR_DIGITAL_INPUT}, {"AI_SENSOR", QVNET_SENSOR_ANALOG_INPUT},
    {"SMART_SENSOR", QVNET_SENSOR_SMART},      {"TRANSPARENT_SENSOR", QVNET_SENSOR_TRANSPARENT}};

// --- Capabilities

JSON_TABLE(Model, SENSOR_MODEL_INFO) = {
    FIELD_AS("ProtocolType", szProtocolType), FIELD_AS("SensorFactory", szFactory),
    FIELD_AS("SensorModel", szModel),         FIELD_AS("SensorMainType", nKind).Words(kSensorKinds),
    FIELD_AS("SensorType", szSensorType),     FIELD_AS("ChannelType", nInterfaces).Words(kSensorInterfaces),
};

void MarkUnusedInterfaces(CJsonView list, SENSOR_CAPS& caps) {
    for (int32_t i = 0; i < caps.nModelCount; ++i) {
        const std::span interfaces(caps.models[i].nInterfaces);
        std::ranges::fill(interfaces.subspan(std::min(list[i]["ChannelType"].GetSize(), interfaces.size())), -1);
    }
}

JSON_TABLE(Caps, SENSOR_CAPS) = {
    LIST_AS("params.caps.SupportSensor", models, nModelCount).Of<Model>().KeepsPlaces(),
    WHOLE("params.caps.SupportSensor").By<MarkUnusedInterfaces, nullptr>(),
};

// --- Sensors

JSON_TABLE(Sensor, SENSOR_DEVICE_INFO) = {
    FIELD_AS("SensorID", nSensorID),
    FIELD_AS("SensorName", szName),
    FIELD_AS("PointCounts", nPointCount),
    LIST_AS("SubDevices", szSubDevices, nSubDeviceCount).Counts(),
    FIELD_AS("ChannelType", nInterface).Words(kSensorInterfaces),
    FIELD_AS("Channel", nChannel),
    FIELD_AS("SensorMainType", nKind).Words(kSensorKinds),
    FIELD_AS("SensorType", szSensorType),
};

void ReadPointValue(CJsonView point, SENSOR_POINT_VALUE& value) {
    ParseSensorPointValue(point, value, QVNET_VALUE_UNKNOWN);
}

JSON_TABLE(PointState, SENSOR_POINT_STATE) = {
    FIELD_AS("EventCode", nEvent).Words(kSensorEvents),
    FIELD_AS("", value).By<ReadPointValue, nullptr>(),
};

// These stand beside "result", not in "params".
JSON_TABLE(State, SENSOR_STATE) = {
    Needs("sensorStatus"),
    FIELD_AS("sensorStatus", nStatus),
    LIST_AS("pointStatus", points, nPointCount).Of<PointState>().KeepsPlaces(),
};

// --- Subscriptions

JSON_TABLE(Subscribed, SENSOR_SUBSCRIBE_ENTRY) = {
    FIELD_AS("ID", nSensorID),
    LIST_AS("Points", szPointIDs, nPointCount).WriteOnly(),
};

void WriteSensors(CJsonRef params, const SENSOR_SUBSCRIBE_CFG& subscription) {
    params["AllSensor"] = subscription.bListedOnly == 0;
    if (subscription.bListedOnly == 0) return;
    for (const SENSOR_SUBSCRIBE_ENTRY& sensor : subscription.sensors) {
        if (sensor.nSensorID <= 0) break;
        WriteFields(params["sensorIDS"].Append(), sensor, kTable<Subscribed>);
    }
}

JSON_TABLE(Subscription, SENSOR_SUBSCRIBE_CFG) = {
    FIELD_AS("params.timeInterval", nTimeInterval),
    WHOLE("params").By<nullptr, WriteSensors>(),
};

JSON_TABLE(SubscriptionId, int32_t) = {WHOLE("params.SID")};

}  // namespace

CF6JsonSensorCaps::CF6JsonSensorCaps() : CF6Message({.reply = kTable<Caps>}) {}

CF6JsonSensorList::CF6JsonSensorList() : CF6Message({.reply = kTable<Sensor>, .szRecords = "params.Devices"}) {}

CF6JsonSensorState::CF6JsonSensorState(int32_t nSensorID) : CF6Message({.reply = kTable<State>}) {
    Member("params.SensorID") = nSensorID;
}

CF6JsonSensorAttach::CF6JsonSensorAttach() : CF6Message({kTable<Subscription>, kTable<SubscriptionId>}) {}

CF6JsonSensorDetach::CF6JsonSensorDetach(int32_t nSubscriptionID) : CF6Message(CTables{}) {
    Member("params.SID") = nSubscriptionID;
}
