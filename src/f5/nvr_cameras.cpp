#include "f5/nvr_cameras.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <string>

static_assert(sizeof(QVNET_NVR_CAPTURE_ITEM) == 20);
static_assert(sizeof(QVNET_NVR_CAPTURE_CAPS) == 644);
static_assert(sizeof(QVNET_NVR_CAPTURE_OPTION) == 20748);
static_assert(sizeof(QVNET_NVR_CAPTURE_FORMAT_ITEM) == 32);
static_assert(sizeof(QVNET_NVR_CAPTURE_FORMAT) == 1164);
static_assert(sizeof(QVNET_NVR_CHANNEL_PRIVILEGES) == 32);
static_assert(sizeof(QVNET_NVR_PTZ_PARAM) == 32);
static_assert(sizeof(QVNET_NVR_EXTERNAL_ALARM_ITEM) == 40);
static_assert(sizeof(QVNET_NVR_EXTERNAL_ALARM) == 1288);
static_assert(sizeof(QVNET_NVR_SNAP_FORMAT) == 16);
static_assert(sizeof(QVNET_NVR_CHANNEL_SNAP_ITEM) == 32);
static_assert(sizeof(QVNET_NVR_CHANNEL_SNAP) == 1032);
static_assert(sizeof(QVNET_NVR_VIDEO_PARAM_ITEM) == 176);
static_assert(sizeof(QVNET_NVR_VIDEO_PARAM) == 5768);

namespace {

JSON_TABLE(CaptureItem, QVNET_NVR_CAPTURE_ITEM) = {
    FIELD(nCompress), FIELD_AS("resolution.nWidth", nWidth), FIELD_AS("resolution.nHeight", nHeight), FIELD(nMaxFps),
    FIELD(nMaxRate),
};

JSON_TABLE(CaptureCaps, QVNET_NVR_CAPTURE_CAPS) = {
    FIELD(nItemCount),
    LIST(item, nItemCount).Of<CaptureItem>(),
};

JSON_TABLE(CaptureOption, QVNET_NVR_CAPTURE_OPTION) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(nError, nValidNum),
    LIST(capture, nValidNum).Of<CaptureCaps>().Unless(FIELD(nError)),
};

JSON_TABLE(FormatItem, QVNET_NVR_CAPTURE_FORMAT_ITEM) = {
    FIELD(nCompress),
    FIELD_AS("resolution.nWidth", nWidth),
    FIELD_AS("resolution.nHeight", nHeight),
    FIELD(nFps),
    FIELD(nGop),
    FIELD(nQuality),
    FIELD(nRateCtrl),
    FIELD(nRate),
};

// For recorders that don't tell a camera's interval of key frames.
void PresetGop(CJsonView, QVNET_NVR_CAPTURE_FORMAT& format) {
    for (int32_t i = 0; i < std::min<int32_t>(format.nValidNum, std::size(format.capture)); ++i)
        if (format.nError[i] == 0) format.capture[i].nGop = 50;
}

JSON_TABLE(CaptureFormat, QVNET_NVR_CAPTURE_FORMAT) = {
    FIELD(nSize),
    FIELD(nValidNum),
    FIELD(nStreamType),
    LIST(nError, nValidNum),
    CODE(PresetGop, nullptr),
    LIST(capture, nValidNum).Of<FormatItem>().Unless(FIELD(nError)),
};

// The rights come as a decimal text; what is no number is none.
void ReadRights(CJsonView value, uint64_t& nRights) {
    nRights = value.IsString() ? std::strtoull(value.Or("").c_str(), nullptr, 10) : value.Or(uint64_t{0});
}
void WriteLowRights(CJsonRef place, const uint64_t& nRights) {
    place = static_cast<uint32_t>(nRights);
}

JSON_TABLE(Privileges, QVNET_NVR_CHANNEL_PRIVILEGES) = {
    FIELD(nSize),
    FIELD(nMode).ReadOnly(),
    FIELD(nModeNum).ReadOnly(),
    FIELD_AS("nType", nMode).WriteOnly(),
    FIELD_AS("nChannel", nModeNum).WriteOnly(),
    FIELD(nPrivileges).By<ReadRights, WriteLowRights>(),
};

JSON_TABLE(PtzParam, QVNET_NVR_PTZ_PARAM) = {
    FIELD(nSize),   FIELD(nChannel), FIELD(minPreset),  FIELD(maxPreset),
    FIELD(minTour), FIELD(maxTour),  FIELD(minPattern), FIELD(maxPattern),
};

JSON_TABLE(ExternalAlarmItem, QVNET_NVR_EXTERNAL_ALARM_ITEM) = {
    FIELD(nMixedChannel),
    FIELD(nRemoteAlarmInChannel),
};

JSON_TABLE(ExternalAlarm, QVNET_NVR_EXTERNAL_ALARM) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(alarmCfg, nValidNum).Of<ExternalAlarmItem>(),
};

JSON_TABLE(SnapFormat, QVNET_NVR_SNAP_FORMAT) = {
    FIELD(nWidth),
    FIELD(nHeight),
    FIELD(nQuality),
    FIELD(nFps),
};

JSON_TABLE(SnapItem, QVNET_NVR_CHANNEL_SNAP_ITEM) = {
    FIELD(format).Of<SnapFormat>(),
};

JSON_TABLE(Snap, QVNET_NVR_CHANNEL_SNAP) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(snap, nValidNum).Of<SnapItem>(),
};

JSON_TABLE(VideoParamItem, QVNET_NVR_VIDEO_PARAM_ITEM) = {
    FIELD(nCmd),       FIELD(nLens),           FIELD(nShutter),
    FIELD(nAgc),       FIELD(nSenseup),        FIELD(nBrightness),
    FIELD(nAcce),      FIELD(nDefog),          FIELD(nBackLight),
    FIELD(nWhiteBal),  FIELD(nDayNight),       FIELD(nTwoDNR),
    FIELD(nThreeDNR),  FIELD(nTdLevel),        FIELD(nMirror),
    FIELD(nSharpness), FIELD(nSharpnessLevel), FIELD(nLlsc),
    FIELD(nNorP),      FIELD(nContrast),       FIELD(nSaturation),
    FIELD(nHue),
};

JSON_TABLE(VideoParam, QVNET_NVR_VIDEO_PARAM) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(nError, nValidNum),
    LIST(videoParam, nValidNum).Of<VideoParamItem>().Unless(FIELD(nError)),
};

}  // namespace

CJosnNetChCaptureOption::CJosnNetChCaptureOption()
    : CF5Setting("NVR_NET_CH_CAPTURE_OPTION", {.reply = kTable<CaptureOption>, .bLongTexts = true}) {}
CJosnNetChCaptureFormat::CJosnNetChCaptureFormat()
    : CF5Setting("NVR_NET_CH_CAPTURE_FORMAT", kTable<CaptureFormat>, kShown) {}
CJosnNetChPrivileges::CJosnNetChPrivileges() : CF5Setting("NVR_NET_CH_PRIVILEGES", kTable<Privileges>) {}
CJosnNVRPtzParam::CJosnNVRPtzParam() : CF5Setting("NVR_NET_PTZ_PARAM", {.reply = kTable<PtzParam>}) {}
CJosnNetChExternalAlarm::CJosnNetChExternalAlarm()
    : CF5Setting("NVR_NET_CH_EXTERNAL_ALARM", kTable<ExternalAlarm>, kShown) {}
CJosnNetChSnap::CJosnNetChSnap() : CF5Setting("NVR_NET_CH_SNAP", kTable<Snap>, kShown) {}
CJosnVideoParam::CJosnVideoParam() : CF5Setting("NVR_VIDEO_PARAM", kTable<VideoParam>, kShown) {}
