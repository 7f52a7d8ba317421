/*
 * The rules by which an F6 device analyses the video of a channel: QVNET_CONFIG_ANALYSIS_RULES.
 *
 * They are read and written one type at a time, with QVNET_GetDevConfigEx and QVNET_SetDevConfigEx. The extra value is
 * the type, which is the code of the alarms that such rules raise.
 *
 * A set deletes the rules of the type that it doesn't name. One that the device has by its name changes only where the
 * set differs from what a get gives, so that all that has no field here stays; any other is new.
 */
#ifndef QVNET_F6_RULES_H
#define QVNET_F6_RULES_H

#include <stdint.h>

#include "qvnet/f6_event_handler.h"
#include "qvnet/f6_event_types.h"
#include "qvnet/f6_types.h"

/* The points of an object that set a rule off: 0 its centre, 1 to 4 the middle of its left, top, right, bottom edge. */
typedef struct RULE_TRIGGER_LIST {
    int32_t nCount;
    int32_t nPosition[8];
} RULE_TRIGGER_LIST;

/* --- The parameters of each type ----------------------------------------------------------------------------------
 *
 * nBothWays is 0 for crossing from left to right or entering, else 1. There is no value for the opposite way alone:
 * such a rule of the device reads as 1, and stays as it is unless the value is changed.
 */

typedef struct RULE_CROSS_LINE {
    int32_t nBothWays;
    F6_POINT_LIST stLine;
    RULE_TRIGGER_LIST stTrigger;
} RULE_CROSS_LINE;

typedef struct RULE_CROSS_FENCE {
    int32_t nBothWays;
    F6_POINT_LIST stUpstairsLine;
    F6_POINT_LIST stDownstairsLine;
    RULE_TRIGGER_LIST stTrigger;
} RULE_CROSS_FENCE;

typedef struct RULE_CROSS_REGION {
    int32_t nBothWays;
    F6_POINT_LIST stRegion;
    int32_t nActionNum;
    int32_t nAction[8]; /* 0 appears, 1 disappears, 2 is inside, 3 crosses */
    int32_t nMinTargets;
    int32_t nMaxTargets;
    int32_t nMinDuration;
    int32_t nAppearReportInterval;
    int32_t nDisappearReportInterval;
    int32_t nEnterReportInterval;
    int32_t nLeaveReportInterval;
} RULE_CROSS_REGION;

typedef struct RULE_COUNTING {
    int32_t nByRegion; /* 0: counts at the line */
    int32_t nUpperLimit;
    int32_t nBothWays;
    F6_POINT_LIST stRegion;
    F6_POINT_LIST stLine;
} RULE_COUNTING;

typedef struct RULE_LEFT_OBJECT {
    F6_POINT_LIST stRegion;
    RULE_TRIGGER_LIST stTrigger;
    int32_t nMinDuration;
    int32_t nMinSizeWidthHeight;
} RULE_LEFT_OBJECT;

typedef struct RULE_WANDER {
    F6_POINT_LIST stRegion;
    RULE_TRIGGER_LIST stTrigger;
    int32_t nMinDuration;
    int32_t nTriggerTargetsNumber;
    int32_t nTotalStayingInterval;
    int32_t nTotalLingeringDistance;
} RULE_WANDER;

typedef struct RULE_RETROGRADE {
    F6_POINT_LIST stRegion;
    RULE_TRIGGER_LIST stTrigger;
    F6_POINT_LIST stDirection;
    int32_t nSensitivity;
    int32_t nRetrogradeRange;
} RULE_RETROGRADE;

typedef struct RULE_WATCHED_REGION {
    F6_POINT_LIST stRegion;
    int32_t nSensitivity;
    int32_t nMinDuration;
} RULE_WATCHED_REGION;

typedef struct RULE_FACE {
    F6_POINT_LIST stRegion;
    int32_t nFaceTypeNum;
    char szFaceType[32][32];
} RULE_FACE;

typedef struct RULE_PARKING {
    F6_POINT_LIST stRegion;
    RULE_TRIGGER_LIST stTrigger;
    int32_t nMinDuration;
    int32_t nParkingSpaceNumber;
} RULE_PARKING;

typedef struct RULE_DIAGNOSIS {
    int32_t nTimeInterval;
    int32_t nThreshold; /* which only some of its types have */
} RULE_DIAGNOSIS;

typedef struct RULE_GATHERING {
    F6_POINT_LIST stRegion;
    int32_t nReserved;
    F6_POINT_LIST stMinDetectRect;
    int32_t nTriggerTargetsNumber;
    int32_t nSensitivity;
} RULE_GATHERING;

typedef struct RULE_FIGHT {
    F6_POINT_LIST stRegion;
    int32_t nDetectMode; /* 0 by video, 1 by audio, 2 by both */
    int32_t nMinDuration;
    int32_t nSensitivity;
} RULE_FIGHT;

typedef struct RULE_INVASION {
    int32_t nWarningInterval;
    int32_t nMinSizeArea;
} RULE_INVASION;

/* By the type of the rule. Those of other types can't be read or changed. */
typedef union RULE_PARAMETERS {
    uint8_t byReserved[4096];
    /* QVNET_EVENT_CROSS_LINE_DETECTION */
    RULE_CROSS_LINE stCrossLine;
    /* QVNET_EVENT_CROSS_FENCE_DETECTION */
    RULE_CROSS_FENCE stCrossFence;
    /* QVNET_EVENT_CROSS_REGION_DETECTION */
    RULE_CROSS_REGION stCrossRegion;
    /* QVNET_EVENT_FLOW_STAT, QVNET_EVENT_NUMBER_STAT */
    RULE_COUNTING stCounting;
    /* QVNET_EVENT_LEFT_DETECTION, QVNET_EVENT_TAKEN_AWAY_DETECTION, QVNET_EVENT_SSB_REMNANTS */
    RULE_LEFT_OBJECT stLeftObject;
    /* QVNET_EVENT_WANDER_DETECTION, QVNET_EVENT_SSB_PEOPEL_HOVER */
    RULE_WANDER stWander;
    /* QVNET_EVENT_RETROGRADE_DETECTION */
    RULE_RETROGRADE stRetrograde;
    /* QVNET_EVENT_DENSITY_DETECTION, QVNET_EVENT_SSB_TRAILING_WITH_DRAWALS, QVNET_EVENT_SSB_PEOPEL_FELL, and from
     * QVNET_EVENT_ATM_PANEL_PASTE to QVNET_EVENT_ATM_PEOPLE_LONG_OPERATION */
    RULE_WATCHED_REGION stWatchedRegion;
    /* QVNET_EVENT_FACE_DETECTION, QVNET_EVENT_ABNORMAL_FACE_DETECTION, QVNET_EVENT_ATM_FACE_CAPTURE,
     * QVNET_EVENT_ATM_FACE_UNNOMAL */
    RULE_FACE stFace;
    /* QVNET_EVENT_PARKING_SPACE_DETECTION, QVNET_EVENT_PLATE_LICENSE_DETECTION */
    RULE_PARKING stParking;
    /* From QVNET_EVENT_DARK_BRIGHTNESS_DETECTION to QVNET_EVENT_UNBALANCE_DETECTION. Only those up to
     * QVNET_EVENT_STRIATION_DETECTION, QVNET_EVENT_VIDEO_LOSS_DETECTION and QVNET_EVENT_UNBALANCE_DETECTION have a
     * threshold. */
    RULE_DIAGNOSIS stDiagnosis;
    /* QVNET_EVENT_SSB_PEOPELS_GATHER */
    RULE_GATHERING stGathering;
    /* QVNET_EVENT_SSB_FIGHTING, QVNET_EVENT_SSB_HIJACKING */
    RULE_FIGHT stFight;
    /* QVNET_EVENT_SSB_SPORTS_INVADE */
    RULE_INVASION stInvasion;
} RULE_PARAMETERS;

/* --- What all rules have ---------------------------------------------------------------------------------------- */

typedef struct RULE_CALIBRATE_BOX {
    int32_t nCenter[2]; /* x, y */
    float fRatio;
    uint8_t byReserved[32];
} RULE_CALIBRATE_BOX;

/* The sizes of the objects that a rule looks at. */
typedef struct RULE_SIZE_FILTER {
    int32_t nPresent;     /* 0: there is no filter; a new rule of type 101 gets it all the same */
    int32_t nMeasureMode; /* 0 pixels, 1 metric, 2 calibrated pixels */
    int32_t nType;        /* 0 by length, 1 by width and height, 2 by area */
    float fMinSize[2];
    float fMaxSize[2];
    int32_t nBoxNum;
    RULE_CALIBRATE_BOX stBox[8];
} RULE_SIZE_FILTER;

typedef struct ANALYSE_RULE {
    int32_t nEnable; /* 1 or 0 */
    char szName[32];
    int32_t nDetectID;
    int32_t nReportInterval;
    char szSceneType[32];
    int32_t nObjectTypeNum;
    char szObjectType[32][32];
    int32_t nPtzPresetId;
    uint8_t byReserved1[256];
    EVENT_HANDLER_CFG stHandler;
    uint8_t byReserved2[512];
    RULE_SIZE_FILTER stSizeFilter;
    uint8_t byReserved3[2180];
    RULE_PARAMETERS parameters;
} ANALYSE_RULE;

typedef struct ANALYSE_RULE_CFG {
    int32_t nSize; /* not used */
    int32_t nRuleNum;
    ANALYSE_RULE stRule[32];
    uint8_t byReserved[1024];
} ANALYSE_RULE_CFG;

#endif
