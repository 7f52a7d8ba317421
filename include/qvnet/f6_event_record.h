/* An event of an F6 device, as it is reported and as it is stored. What the device leaves out is 0 or empty. */
#ifndef QVNET_F6_EVENT_RECORD_H
#define QVNET_F6_EVENT_RECORD_H

#include <stdint.h>

#include "qvnet/f6_event_parts.h"
#include "qvnet/f6_types.h"
#include "qvnet/face_records.h"
#include "qvnet/sensor_values.h"

typedef struct SENSOR_ALARM_DETAIL {
    int32_t nEvent; /* 1 above the threshold, 2 below it, 3 a value was struck, 4 disconnected */
    int32_t nSensorID;
    char szSensorType[32];
    char szName[32];
    int32_t nValueCount;
    SENSOR_POINT_VALUE values[16];
    char szCustomKey[32];
} SENSOR_ALARM_DETAIL;

typedef struct CROSS_LINE_DETAIL {
    F6_POINT_LIST line;
    int32_t nStatResult;
    int32_t nDirection; /* 0 from left to right, 1 from right to left, 2 any other */
} CROSS_LINE_DETAIL;

typedef struct CROSS_FENCE_DETAIL {
    F6_POINT_LIST upperLine;
    F6_POINT_LIST lowerLine;
    int32_t nDirection; /* as for a line */
} CROSS_FENCE_DETAIL;

typedef struct CROSS_REGION_DETAIL {
    int32_t nAction;    /* 0 crosses, 1 appears, 2 disappears, 3 is inside: other numbers than in a rule */
    int32_t nDirection; /* 0 enters, 1 leaves, 2 both */
} CROSS_REGION_DETAIL;

typedef struct FLOW_STAT_DETAIL {
    int32_t nForward;
    int32_t nBackward;
    int32_t nUpperLimit;
} FLOW_STAT_DETAIL;

typedef struct NUMBER_STAT_DETAIL {
    int32_t nNumber;
    int32_t nEnteredNumber;
    int32_t nExitedNumber;
    int32_t nUpperLimit;
    int32_t nOverKind; /* too many 1 have entered, 2 are inside, 3 have left */
} NUMBER_STAT_DETAIL;

typedef struct RETROGRADE_DETAIL {
    int32_t nDirection[2][2]; /* from x, y to x, y */
} RETROGRADE_DETAIL;

typedef struct PARKING_GATEWAY_DETAIL {
    PLATE_INFO plate;
    int32_t nFirstColor;
    int32_t nReserved;
    float fFirstColorRate;
    float fSecondColorRate;
    int32_t nLane;
    float fSpeed;
    int32_t nShutter;
    int32_t nGain;
    int32_t nFillLightState;
    int32_t nTriggerType;
    int32_t nTriggerId;
} PARKING_GATEWAY_DETAIL;

typedef struct PARKING_SPACE_DETAIL {
    int32_t nSpaceNumber;
    int32_t nStatus; /* 0 free, 1 in use, 2 booked */
} PARKING_SPACE_DETAIL;

typedef struct PLATE_LICENSE_DETAIL {
    int32_t nSpaceNumber;
    PLATE_INFO plate;
    char szCarColor[32];
    char szCarLogo[32];
    char szCarType[32];
} PLATE_LICENSE_DETAIL;

typedef struct DRESS_CODE_DETAIL {
    int32_t nFaceState; /* 1 faces aren't compared, 2 a known person, 3 a stranger */
    FACE_PERSON_INFO person;
} DRESS_CODE_DETAIL;

typedef struct VIDEO_DIAGNOSIS_DETAIL {
    char szFault[32];
    char szDescription[32];
} VIDEO_DIAGNOSIS_DETAIL;

typedef struct THERMAL_DETAIL {
    int32_t nCondition; /* types 407 and 408: 0 higher, 1 lower, 2 equal */
    int32_t nKind;      /* and 0 the highest temperature, 1 the lowest, 2 the mean, 3 a contrast, 4 a rate */
    float fTemperature; /* all but 408 */
    char szUnit[32];
    float fContrast; /* 408 */
} THERMAL_DETAIL;

/* By the alarm type; all 0 for types that aren't named here. */
typedef union F6_ALARM_DETAIL {
    uint8_t byRaw[8192];
    SENSOR_ALARM_DETAIL sensor;            /* 4 to 6 */
    CROSS_LINE_DETAIL crossLine;           /* 101 */
    CROSS_FENCE_DETAIL crossFence;         /* 102 */
    CROSS_REGION_DETAIL crossRegion;       /* 103 */
    FLOW_STAT_DETAIL flowStat;             /* 105 */
    NUMBER_STAT_DETAIL numberStat;         /* 106 */
    RETROGRADE_DETAIL retrograde;          /* 117 */
    int32_t nDensity;                      /* 119 */
    int32_t nNumber;                       /* 122 and 123: of people */
    PARKING_GATEWAY_DETAIL parkingGateway; /* 129 */
    PARKING_SPACE_DETAIL parkingSpace;     /* 130 */
    PLATE_LICENSE_DETAIL plateLicense;     /* 131 */
    FACE_MATCH_RECORD face;                /* 133 and 134 */
    int32_t nDistance;                     /* 139 */
    DRESS_CODE_DETAIL dressCode;           /* 141 */
    int32_t nCharacterDirection;           /* 143: 0 obverse, 1 reverse, 2 none */
    VIDEO_DIAGNOSIS_DETAIL diagnosis;      /* 150 to 162 */
    THERMAL_DETAIL thermal;                /* 407 to 410 */
} F6_ALARM_DETAIL;

#define QVNET_ACTION_STOP 0
#define QVNET_ACTION_START 1
#define QVNET_ACTION_PULSE 2
#define QVNET_ACTION_LATCH 3

typedef struct F6_ALARM_INFO {
    int32_t nChannel;
    int32_t nSourceKind; /* 0 "V", 1 "A", 2 "W", 3 "C", 4 to 7 the same over the network, 8 "AW", 9 RS485, 10 RS232, 11
                            RJ45 */
    int32_t nAction;     /* QVNET_ACTION_... */
    int32_t nAlarmType;  /* see qvnet/f6_event_types.h; 0 for one that the library doesn't know */
    char szDetail[64];   /* the device's word for a direction, a fault of the video, or the event of a sensor */
    char szName[128];    /* of the event or its rule */
    char szIndex[32];    /* which its pictures and video have, too; "NoIndex" without one */
    char szMediaTag[128];
    int32_t nEventID;
    F6_DATE_TIME stTime;
    F6_DATE_TIME stInitialTime;
    int32_t nVideoLatch;
    int32_t nVideoCount;
    ALARM_VIDEO_INFO videos[32];
    /* A device that only counts its snapshots may give any number here: check it before you index the array. */
    int32_t nSnapCount;
    ALARM_SNAP_INFO snaps[32];
    int32_t nGroupID; /* of events that belong together */
    int32_t nCountInGroup;
    int32_t nIndexInGroup;
    uint8_t byReserved1[332];
    char szAlarmFrom[32];
    uint8_t byReserved2[992];
    F6_ALARM_DETAIL detail;
    int32_t nObjectCount;
    ALARM_OBJECT_INFO objects[32];
    int32_t nTrackCount;
    F6_POINT_LIST tracks[32];
    F6_POINT_LIST detectRegion;
} F6_ALARM_INFO;

#endif
