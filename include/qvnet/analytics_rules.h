/*
 * Video analytics of a perimeter (BZS): thresholds, and the lines and areas that raise alarms.
 *
 * Values, masks and times mean what the device makes of them. Each function has a form V2 that names a channel.
 */
#ifndef QVNET_ANALYTICS_RULES_H
#define QVNET_ANALYTICS_RULES_H

#include <stdint.h>

#include "qvnet/analytics_scenes.h"
#include "qvnet/analytics_shapes.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_IVA_BZS_ALGORITHM {
    int32_t nSize;
    int32_t nCmd;
    int32_t nMinSizeWidthHeight;
    int32_t nMaxRectArea;
    int32_t nMinForegroundArea;
    int32_t nThresholdTime;
    int32_t nThresholdBlockCntLingering;
    int32_t nStayingFrameTh;
    int32_t nThresholdMultiPeoPersonCnt;
    int32_t nThresholdMultiPeoFGPercent;
    int32_t nWarningIntervalFrmsMultiPeo;
    int32_t nThresholdMultiPeoFrmCnt;
    int32_t nTHresholdFastMove;
    int32_t nWarningIntervalFrmsFastMove;
} QVNET_IVA_BZS_ALGORITHM;

/* A line that must not be crossed or touched. */
typedef struct QVNET_IVA_BZS_ONE_LINE {
    int32_t nSize;
    int32_t bEnable;
    int32_t nSerial;
    int32_t nLineMask;
    QVNET_IVA_POINT ptStart;
    QVNET_IVA_POINT ptEnd;
    QVNET_IVA_POINT ptDriection;
    int32_t nFramesConfirmCrossOneWay;
    int32_t nFramesConfirmCrossTwoWay;
    int32_t nFramesConfirmTouchOneWay;
    int32_t nFramesConfirmTouchTwoWay;
    char chMemo[64]; /* empty when the device's doesn't fit */
} QVNET_IVA_BZS_ONE_LINE;

typedef struct QVNET_IVA_BZS_ONE_LINE_ALARM_RULE {
    int32_t nSize;
    int32_t nValidNum; /* rules in use; as the device says, also above 18 */
    QVNET_IVA_BZS_ONE_LINE oneLine[18];
} QVNET_IVA_BZS_ONE_LINE_ALARM_RULE;

/* A wall that must not be climbed: one line predicts it, the other decides. */
typedef struct QVNET_IVA_BZS_TWO_LINE {
    int32_t nSize;
    int32_t bEnable;
    int32_t nSerial;
    QVNET_IVA_POINT ptPredictStart;
    QVNET_IVA_POINT ptPredictEnd;
    QVNET_IVA_POINT ptPredictDirection;
    QVNET_IVA_POINT ptDecideStart;
    QVNET_IVA_POINT ptDecideEnd;
    QVNET_IVA_POINT ptDecideDirection;
    int32_t nFramesConfirmClimb;
    char chMemo[64]; /* empty when the device's doesn't fit */
} QVNET_IVA_BZS_TWO_LINE;

typedef struct QVNET_IVA_BZS_TWO_LINE_ALARM_RULE {
    int32_t nSize;
    int32_t nValidNum; /* rules in use; as the device says, also above 18 */
    QVNET_IVA_BZS_TWO_LINE twoLine[18];
} QVNET_IVA_BZS_TWO_LINE_ALARM_RULE;

/* An area that is watched. */
typedef struct QVNET_IVA_BZS_AREA {
    int32_t nSize;
    int32_t bEnable;
    int32_t nSerial;
    int32_t nRegionMask;
    QVNET_IVA_DETECT_AREA pynPos; /* all 20 points travel, whatever its count says */
    int32_t nFramesConfirmEnter;
    int32_t nFramesConfirmLeave;
    int32_t nFramesConfirmTouch;
    int32_t nFramesConfirmObjMove;
    int32_t nFramesConfirmLinger;
    int32_t nFramesConfirmAppear;
    int32_t nFramesConfirmDisappear;
    char chMemo[64]; /* empty when the device's doesn't fit */
} QVNET_IVA_BZS_AREA;

typedef struct QVNET_IVA_BZS_AREA_ALARM_RULE {
    int32_t nSize;
    int32_t nValidNum; /* rules in use; as the device says, also above 18 */
    QVNET_IVA_BZS_AREA areaDetect[18];
} QVNET_IVA_BZS_AREA_ALARM_RULE;

typedef struct QVNET_IVA_BACKGROUND_UPDATE {
    int32_t nSize;
    int32_t nBackgroundUpdate;
} QVNET_IVA_BACKGROUND_UPDATE;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* When lingering, gathering and running count as abnormal. */
QVNET_API int32_t QVNET_IVA_GetBZSAlgorithm(int32_t lLoginID, QVNET_IVA_BZS_ALGORITHM* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSAlgorithm(int32_t lLoginID, const QVNET_IVA_BZS_ALGORITHM* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSAlgorithmV2(int32_t lLoginID, QVNET_IVA_BZS_ALGORITHM* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSAlgorithmV2(int32_t lLoginID, const QVNET_IVA_BZS_ALGORITHM* pConfig,
                                              int32_t nChannel);

/* The trip lines. */
QVNET_API int32_t QVNET_IVA_GetBZSOneLineAlarmRule(int32_t lLoginID, QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSOneLineAlarmRule(int32_t lLoginID, const QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSOneLineAlarmRuleV2(int32_t lLoginID, QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig,
                                                     int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSOneLineAlarmRuleV2(int32_t lLoginID, const QVNET_IVA_BZS_ONE_LINE_ALARM_RULE* pConfig,
                                                     int32_t nChannel);

/* The rules against climbing. */
QVNET_API int32_t QVNET_IVA_GetBZSTwoLineAlarmRule(int32_t lLoginID, QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSTwoLineAlarmRule(int32_t lLoginID, const QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSTwoLineAlarmRuleV2(int32_t lLoginID, QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig,
                                                     int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSTwoLineAlarmRuleV2(int32_t lLoginID, const QVNET_IVA_BZS_TWO_LINE_ALARM_RULE* pConfig,
                                                     int32_t nChannel);

/* The areas. */
QVNET_API int32_t QVNET_IVA_GetBZSAreaAlarmRule(int32_t lLoginID, QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig);
QVNET_API int32_t QVNET_IVA_SetBZSAreaAlarmRule(int32_t lLoginID, const QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig);
QVNET_API int32_t QVNET_IVA_GetBZSAreaAlarmRuleV2(int32_t lLoginID, QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig,
                                                  int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetBZSAreaAlarmRuleV2(int32_t lLoginID, const QVNET_IVA_BZS_AREA_ALARM_RULE* pConfig,
                                                  int32_t nChannel);

/* Has the device learn the background anew. */
QVNET_API int32_t QVNET_IVA_SetBackgroundUpdate(int32_t lLoginID, const QVNET_IVA_BACKGROUND_UPDATE* pCommand);
QVNET_API int32_t QVNET_IVA_SetBackgroundUpdateV2(int32_t lLoginID, const QVNET_IVA_BACKGROUND_UPDATE* pCommand,
                                                  int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
