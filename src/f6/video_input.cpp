#include "f6/video_input.h"

#include <algorithm>
#include <iterator>

#include "f6/f6_fields.h"
#include "f6/table_helpers.h"

static_assert(sizeof(VIDEO_IN_OPTION_SET) == 772);
static_assert(sizeof(VIDEO_IN_OPTIONS_CFG) == 4020 && offsetof(VIDEO_IN_OPTIONS_CFG, stSnapshot) == 3364);

namespace {

constexpr CJsonWord kImageModes[] = {{"Transparent", 0}, {"Real", 1}};

JSON_TABLE(Temporary, VIDEO_IN_TEMPORARY) = {
    FIELD_AS("AntiFlicker", nAntiFlicker),
    FIELD_AS("Delog", nDelog),
    FIELD_AS("ExposureMode", nExposureMode),
    FIELD_AS("ExposureValue1", fExposureValue1),
    FIELD_AS("ExposureValue2", fExposureValue2),
    FIELD_AS("GainMin", nGainMin),
    FIELD_AS("GainMax", nGainMax),
};

JSON_TABLE(OptionSet, VIDEO_IN_OPTION_SET) = {
    FIELD_AS("AutoSyncPhase", bAutoSyncPhase).Flag(),
    FIELD_AS("ExternalSync", nExternalSync),
    FIELD_AS("ExternalSyncPhase", fExternalSyncPhase),
    FIELD_AS("AntiFlicker", nAntiFlicker),
    FIELD_AS("Mirror", bMirror).Flag(),
    FIELD_AS("Flip", bFlip).Flag(),
    FIELD_AS("Rotate90", nRotate90),
    FIELD_AS("Delog", nDelog),
    FIELD_AS("ColorMode", nColorMode),
    FIELD_AS("ImageMode", nImageMode).ReadOnly(),  // a number or a word
    FIELD_AS("ImageMode", nImageMode).Words(kImageModes, 0, "Real"),
    FIELD_AS("Compansation", nCompensation),
    FIELD_AS("WideDynamicRange", nWideDynamicRange),
    FIELD_AS("GlareInhibition", nGlareInhibition),
    FIELD_AS("WideDynamicRangeMode", nWideDynamicRangeMode),
    FIELD_AS("Backlight", nBacklight),
    FIELD_AS("BacklightRegion", nBacklightRegion).By<GetJsonRect, SetJsonRect>(),

    FIELD_AS("DayNightColor", nDayNightColor),
    FIELD_AS("DayNightSwitchDelay", nDayNightSwitchDelay),
    FIELD_AS("PhotoresistorNight2DayThreshold", nPhotoresistorNight2DayThreshold),
    FIELD_AS("PhotoresistorDay2NightThreshold", nPhotoresistorDay2NightThreshold),
    FIELD_AS("SenosorNight2DayThreshold", nSensorNight2DayThreshold),
    FIELD_AS("SensorDay2NightThreshold", nSensorDay2NightThreshold),
    FIELD_AS("MixedDay2NightThreshold", nMixedDay2NightThreshold),

    FIELD_AS("IrisAuto", bIrisAuto).Flag(),
    FIELD_AS("ApertureSensitivity", nApertureSensitivity),
    FIELD_AS("ExposureSpeed", nExposureSpeed),
    FIELD_AS("ExposureMode", nExposureMode),
    FIELD_AS("ExposureValue1", fExposureValue1),
    FIELD_AS("ExposureValue2", fExposureValue2),

    FIELD_AS("WhiteBalance", szWhiteBalance),
    FIELD_AS("WhiteBalanceDatumRect", nWhiteBalanceDatumRect).By<GetJsonRect, SetJsonRect>(),
    FIELD_AS("ColorTemperatureLevel", nColorTemperatureLevel),
    FIELD_AS("ColorTemperatureLevel2", nColorTemperatureLevel2),
    FIELD_AS("GainRed", nGainRed),
    FIELD_AS("GainGreen", nGainGreen),
    FIELD_AS("GainBlue", nGainBlue),
    FIELD_AS("GainMin", nGainMin),
    FIELD_AS("GainMax", nGainMax),
    FIELD_AS("Gain", nGain),
    FIELD_AS("GainAuto", bGainAuto).Flag(),
    FIELD_AS("DigitalGain", nDigitalGain),

    FIELD_AS("SmartIrMode", nSmartIrMode),
    FIELD_AS("SmartIrLevel", nSmartIrLevel),
    FIELD_AS("DSmartIrNearLevel", nDSmartIrNearLevel),
    FIELD_AS("DSmartIrFarLevel", nDSmartIrFarLevel),

    FIELD_AS("TemporaryConfigs", stTemporary).Of<Temporary>(),
};

JSON_TABLE(Snapshot, VIDEO_IN_SNAPSHOT) = {
    FIELD_AS("ExposureSpeed", nExposureSpeed),
    FIELD_AS("ExposureValue1", fExposureValue1),
    FIELD_AS("ExposureValue2", fExposureValue2),
    FIELD_AS("WhiteBalance", szWhiteBalance),
    FIELD_AS("ColorTemperatureLevel", nColorTemperatureLevel),
    FIELD_AS("GainRed", nGainRed),
    FIELD_AS("GainGreen", nGainGreen),
    FIELD_AS("GainBlue", nGainBlue),
    FIELD_AS("Gain", nGain),
    FIELD_AS("GainAuto", bGainAuto).Flag(),
};

JSON_TABLE(FlashControl, VIDEO_IN_FLASH_CONTROL) = {
    FIELD_AS("Mode", nMode),           FIELD_AS("Value", nValue),
    FIELD_AS("PreValue", nPreValue),   FIELD_AS("Pole", nPole),
    FIELD_AS("DutyCycle", nDutyCycle), FIELD_AS("FrequencyMultiple", nFrequencyMultiple),
    FIELD_AS("DelayTime", nDelayTime),
};

// The first control holds the list of the others.
void ReadFlashControls(CJsonView table, VIDEO_IN_OPTIONS_CFG& config) {
    const CJsonView first = table["FlashControl"];
    if (first.IsAbsent() || first.IsNull()) return;
    const CJsonView others = first["MoreFlashControl"];
    const size_t nCount = std::min(1 + others.GetSize(), std::size(config.stFlash));
    for (size_t i = 0; i < nCount; ++i)
        ReadFields(i == 0 ? first : others[i - 1], config.stFlash[i], kTable<FlashControl>);
    config.nFlashNum = static_cast<int32_t>(nCount);
}

void WriteFlashControls(CJsonRef table, const VIDEO_IN_OPTIONS_CFG& config) {
    const auto controls = InUse(config.stFlash, config.nFlashNum);
    for (size_t i = 0; i < controls.size(); ++i) {
        const CJsonRef first = table["FlashControl"];
        WriteFields(i == 0 ? first : first["MoreFlashControl"].Append(), controls[i], kTable<FlashControl>);
    }
}

JSON_TABLE(Options, VIDEO_IN_OPTIONS_CFG) = {
    FIELD_AS("", stCurrent).Of<OptionSet>(),
    FIELD_AS("NormalOptions", stNormal).Of<OptionSet>(),
    FIELD_AS("NightOptions", stNight).Of<OptionSet>(),
    FIELD_AS("NightOptions.SwitchMode", nSwitchMode),
    FIELD_AS("NightOptions.SunriseHour", nSunriseHour),
    FIELD_AS("NightOptions.SunriseMinute", nSunriseMinute),
    FIELD_AS("NightOptions.SunriseSecond", nSunriseSecond),
    FIELD_AS("NightOptions.SunsetHour", nSunsetHour),
    FIELD_AS("NightOptions.SunsetMinute", nSunsetMinute),
    FIELD_AS("NightOptions.SunsetSecond", nSunsetSecond),
    FIELD_AS("NightOptions.BrightnessThreshold", nBrightnessThreshold),

    CODE(ReadFlashControls, WriteFlashControls),
    FIELD_AS("Snapshot", stSnapshot).Of<Snapshot>(),
    FIELD_AS("DoubleExposure", nDoubleExposure),
    FIELD_AS("FocusMode", nFocusMode),
    FIELD_AS("FocusRect", nFocusRect).By<GetJsonRect, SetJsonRect>(),
    FIELD_AS("SignalFormat", szSignalFormat),
    FIELD_AS("InfraRed", bInfraRed).Flag(),
    FIELD_AS("Ldc.Mode", nLdcMode),
    FIELD_AS("Ldc.Ratio", nLdcRatio),
    FIELD_AS("Ldc.Xoffset", fLdcXOffset),
    FIELD_AS("Ldc.Yoffset", fLdcYOffset),
};

JSON_TABLE(References, VIDEO_IN_OPTIONS_CFG) = {
    Constant("ReferenceLevel", 50),
    Constant("ReferenceLevelEnable", false),
};

// What every set tells the device, whatever that has.
JSON_TABLE(Fixed, VIDEO_IN_OPTIONS_CFG) = {
    WHOLE("table").Of<References>(),
    WHOLE("table.NormalOptions").Of<References>(),
    WHOLE("table.NightOptions").Of<References>(),
    Constant("table.NightOptions.Profile", 3),
};

JSON_TABLE(VideoIn, VIDEO_IN_OPTIONS_CFG) = {
    WHOLE("table").Of<Options>().OrFirst(),
    WHOLE("").Of<Fixed>().WriteOnly(),
};

}  // namespace

CF6JsonVideoin::CF6JsonVideoin()
    : CF6Setting({.szName = "VideoInOptions.[%d]", .rows = kTable<VideoIn>, .bSendsChannel = true}) {}

bool CF6JsonVideoin::ChangeTable(CJsonRef params) const {
    return CF6Setting::ChangeTable(params) && WriteFields(params, *m_pInput, kTable<Fixed>);
}
