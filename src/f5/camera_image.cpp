#include "f5/camera_image.h"

static_assert(sizeof(HDIPC_VIDEO_PARAM_CFG) == 176);
static_assert(sizeof(DOME_CAMERA_VIDEO_PARAM_CFG) == 132);
static_assert(sizeof(DEFAULT_COLOR_INFO) == 36);

namespace {

JSON_TABLE(HdVideoParam, HDIPC_VIDEO_PARAM_CFG) = {
    FIELD(nSize),         FIELD(nCmd),
    FIELD(nLens),         FIELD(nShutter),
    FIELD(nAgc),          FIELD(nSenseup),
    FIELD(nBrightness),   FIELD(nAcce),
    FIELD(nDefog),        FIELD(nBackLight),
    FIELD(nWhiteBal),     FIELD(nDayNight),
    FIELD(nTwoDNR),       FIELD(nThreeDNR),
    FIELD(nTdLevel),      FIELD(nMirror),
    FIELD(nSharpness),    FIELD(nSharpnessLevel),
    FIELD(nLlsc),         FIELD(nNorP),
    FIELD(nLensMode),     FIELD(nDayNightDelay),
    FIELD(nDeflicker),    FIELD(nContrast),
    FIELD(nColorMode),    FIELD(nDayToNight),
    FIELD(nNightToDay),   FIELD(nRgain),
    FIELD(nBgain),        FIELD(nRGgain),
    FIELD(nBGgain),       FIELD(nGamma),
    FIELD(nExpEnable),    FIELD(nAnalogEnable),
    FIELD(nAnalogValue),  FIELD(nDigitalEnable),
    FIELD(nDigitalValue), FIELD(nExposureControl),
};

JSON_TABLE(DomeVideoParam, DOME_CAMERA_VIDEO_PARAM_CFG) = {
    FIELD(nWhiteBalance), FIELD(nWideDynamic),     FIELD(nDayNight),         FIELD(nBacklight),
    FIELD(nSharp),        FIELD(nBrightness),      FIELD(n3Dreduction),      FIELD(nShutter),
    FIELD(nLens),         FIELD(nFocus),           FIELD(nAutoGain),         FIELD(nSaturation),
    FIELD(nHue),          FIELD(nAutoFlip),        FIELD(nMirror),           FIELD(nFPS),
    FIELD(nFlicker),      FIELD(nSlowShutter),     FIELD(nAutoExposureMode), FIELD(nDigitalZoom),
    FIELD(nZoom),         FIELD(nFrameNoise),      FIELD(nGainCtrl),         FIELD(nGainAdjust),
    FIELD(nMenuFreeze),   FIELD(nImageStabilizer), FIELD(nThroughFog),       FIELD(nSmartIR),
};

JSON_TABLE(DefaultColor, DEFAULT_COLOR_INFO) = {
    FIELD(byBrightness), FIELD(byContrast), FIELD(bySaturation), FIELD(byHue), FIELD(byGainEn), FIELD(byGain),
};

}  // namespace

CJosnHDIPCVideoParam::CJosnHDIPCVideoParam() : CF5Setting("HDIPC_VIDEO_PARAM", kTable<HdVideoParam>) {}
CJsonDomeCameraVideoParam::CJsonDomeCameraVideoParam()
    : CF5Setting("DOME_CAMERA_VIDEO_PARAM", kTable<DomeVideoParam>) {}
CJsonDefaultColor::CJsonDefaultColor() : CF5Setting("DEFAULT_COLOR", {.reply = kTable<DefaultColor>}) {}
