/*
 * Maps the settings that concern a device as a whole, such as types, modes and overlays, between
 * structs and JSON. Most have a struct of their own, two are a bare number. Constructors join a
 * setting's name to its table, and SIMULATEALARM has a table for the body only.
 */
#include "f5/analytics_modes.h"

#include "f5/analytics_shapes.h"

static_assert(sizeof(PRERECORD_CFG) == 4);
static_assert(sizeof(QVNET_IVA_CHANNEL_MODE_ITEM) == 140);
static_assert(sizeof(QVNET_IVA_CHANNEL_MODE) == 4484);
static_assert(sizeof(VIDEOMODE_CFG) == 56);
static_assert(sizeof(ARITHMETIC_DEBUG_CFG) == 32);
static_assert(sizeof(QVNET_IVA_485_OVERLAY) == 32);
static_assert(sizeof(SIMULATEALARM_INFO) == 8);

namespace {

// There is no struct around this number, so WHOLE names the key that holds it. That key is not the
// setting's name, which is DEVICE_IVA_TYPE.
JSON_TABLE(AtmSsbMode, int32_t) = {
    WHOLE("AtmSsbMode"),
};

JSON_TABLE(LogMode, int32_t) = {
    WHOLE("logMode"),
};

JSON_TABLE(Prerecord, PRERECORD_CFG) = {
    FIELD(pretime),
    FIELD(aftertime),
};

JSON_TABLE(ChannelModeItem, QVNET_IVA_CHANNEL_MODE_ITEM) = {
    FIELD(Channel),
    FIELD(IVSSwitchMode),
    FIELD(ChannelType),
};

// The limit is the room in the struct: 4 + 32 × 140 = 4484 bytes.
JSON_TABLE(ChannelModes, QVNET_IVA_CHANNEL_MODE) = {
    FIELD(ChannelsNum).AtMost(32),
    LIST(ChannelMode, ChannelsNum).Of<ChannelModeItem>(),
};

// The size is sent but not read back, so reading the setting doesn't fill it in.
JSON_TABLE(VideoMode, VIDEOMODE_CFG) = {
    FIELD(size).WriteOnly(), FIELD(blendMode),   FIELD(videoMode),
    FIELD(asscEnabel),       FIELD(faceCompare), FIELD(videoPinMode),
};

JSON_TABLE(DebugEntry, ARITHMETIC_DEBUG_ENTRY) = {
    FIELD(size),
    FIELD(bDebugInfo),
    FIELD(bTargetFrame),
    FIELD(bRuleFrame),
};

JSON_TABLE(ArithmeticDebug, ARITHMETIC_DEBUG_CFG) = {
    FIELD(arithDebug).Of<DebugEntry>().OrSingle(),
};

// Four numbers and one rectangle, the same shape as a face overlay with a single position.
JSON_TABLE(Overlay485, QVNET_IVA_485_OVERLAY) = {
    FIELD(nSize), FIELD(nChannel), FIELD(nOverlayChannel), FIELD(nOverlayMode), FIELD(position).Of<IvaRectTable>(),
};

JSON_TABLE(SimulateAlarm, SIMULATEALARM_INFO) = {
    FIELD(alarmType),
    FIELD(channel),
};

}  // namespace

CJosnAtmSsbMode::CJosnAtmSsbMode() : CF5Setting("DEVICE_IVA_TYPE", kTable<AtmSsbMode>) {}
CJosnLogMode::CJosnLogMode() : CF5Setting("LOGMODE", kTable<LogMode>) {}
CJosnPrerecord::CJosnPrerecord() : CF5Setting("PRERECORD", kTable<Prerecord>) {}
CJsonChannelModeSet::CJsonChannelModeSet() : CF5Setting("VIDEOBLENDMODE", kTable<ChannelModes>, kShown) {}
CJosnVideoMode::CJosnVideoMode() : CF5Setting("VIDEOMODE", kTable<VideoMode>) {}
CJosnArithMeticDebug::CJosnArithMeticDebug() : CF5Setting("ARITHMETIC_DEBUG", kTable<ArithmeticDebug>) {}
CJson485Overlay::CJson485Overlay() : CF5Setting("485_OVERLAY_PARAM", kTable<Overlay485>) {}
CJosnSimulateAlarm::CJosnSimulateAlarm() : CF5Setting("SIMULATEALARM", {.body = kTable<SimulateAlarm>}) {}
