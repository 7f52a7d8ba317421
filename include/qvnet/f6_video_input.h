/*
 * Exposure, colours, day and night, and the lights of a video input: QVNET_CONFIG_VIDEO_INPUT.
 *
 * Fields whose names begin with b are 1 or 0. The other numbers are the device's own, and travel as they are.
 */
#ifndef QVNET_F6_VIDEO_INPUT_H
#define QVNET_F6_VIDEO_INPUT_H

#include <stdint.h>

typedef struct VIDEO_IN_TEMPORARY {
    int32_t nAntiFlicker;
    int32_t nDelog;
    int32_t nExposureMode;
    float fExposureValue1;
    float fExposureValue2;
    int32_t nGainMin;
    int32_t nGainMax;
} VIDEO_IN_TEMPORARY;

typedef struct VIDEO_IN_OPTION_SET {
    int32_t bAutoSyncPhase;
    int32_t nExternalSync;
    float fExternalSyncPhase;
    int32_t nAntiFlicker;
    int32_t bMirror;
    int32_t bFlip;
    int32_t nRotate90;
    int32_t nDelog;
    int32_t nColorMode;
    int32_t nImageMode; /* 0 transparent, else real */
    int32_t nCompensation;
    int32_t nWideDynamicRange;
    int32_t nGlareInhibition;
    int32_t nWideDynamicRangeMode;
    int32_t nBacklight;
    int32_t nBacklightRegion[4];

    int32_t nDayNightColor;
    int32_t nDayNightSwitchDelay;
    int32_t nPhotoresistorNight2DayThreshold;
    int32_t nPhotoresistorDay2NightThreshold;
    int32_t nSensorNight2DayThreshold;
    int32_t nSensorDay2NightThreshold;
    int32_t nMixedDay2NightThreshold;

    int32_t bIrisAuto;
    int32_t nApertureSensitivity;
    int32_t nExposureSpeed;
    int32_t nExposureMode;
    float fExposureValue1;
    float fExposureValue2;

    char szWhiteBalance[32];
    int32_t nWhiteBalanceDatumRect[4];
    int32_t nColorTemperatureLevel;
    int32_t nColorTemperatureLevel2;
    int32_t nGainRed;
    int32_t nGainGreen;
    int32_t nGainBlue;
    int32_t nGainMin;
    int32_t nGainMax;
    int32_t nGain;
    int32_t bGainAuto;
    int32_t nDigitalGain;

    int32_t nSmartIrMode;
    int32_t nSmartIrLevel;
    int32_t nDSmartIrNearLevel;
    int32_t nDSmartIrFarLevel;

    VIDEO_IN_TEMPORARY stTemporary;
    uint8_t byReserved[512];
} VIDEO_IN_OPTION_SET;

typedef struct VIDEO_IN_FLASH_CONTROL {
    int32_t nMode;
    int32_t nValue;
    int32_t nPreValue;
    int32_t nPole;
    int32_t nDutyCycle;
    int32_t nFrequencyMultiple;
    int32_t nDelayTime;
    uint8_t byReserved[32];
} VIDEO_IN_FLASH_CONTROL;

/* Exposure and white balance of snapshots. */
typedef struct VIDEO_IN_SNAPSHOT {
    int32_t nExposureSpeed;
    float fExposureValue1;
    float fExposureValue2;
    char szWhiteBalance[32];
    int32_t nColorTemperatureLevel;
    int32_t nGainRed;
    int32_t nGainGreen;
    int32_t nGainBlue;
    int32_t nGain;
    int32_t bGainAuto;
} VIDEO_IN_SNAPSHOT;

typedef struct VIDEO_IN_OPTIONS_CFG {
    /* When the options for the night hold. */
    int32_t nSwitchMode;
    int32_t nSunriseHour;
    int32_t nSunriseMinute;
    int32_t nSunriseSecond;
    int32_t nSunsetHour;
    int32_t nSunsetMinute;
    int32_t nSunsetSecond;
    int32_t nBrightnessThreshold;

    VIDEO_IN_OPTION_SET stNormal;
    VIDEO_IN_OPTION_SET stCurrent;
    VIDEO_IN_OPTION_SET stNight;
    uint8_t byReserved1[772];

    int32_t nFlashNum;
    VIDEO_IN_FLASH_CONTROL stFlash[4];
    VIDEO_IN_SNAPSHOT stSnapshot;
    int32_t nDoubleExposure;
    int32_t nFocusMode;
    int32_t nFocusRect[4];
    char szSignalFormat[32];
    int32_t bInfraRed;

    /* The correction of the lens's distortion. */
    int32_t nLdcMode;
    int32_t nLdcRatio;
    float fLdcXOffset;
    float fLdcYOffset;
    uint8_t byReserved2[512];
} VIDEO_IN_OPTIONS_CFG;

#endif
