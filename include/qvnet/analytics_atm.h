/*
 * Video analytics of a cash machine: where faces and activity are looked for, and how.
 *
 * Values, thresholds and times mean what the device makes of them.
 */
#ifndef QVNET_ANALYTICS_ATM_H
#define QVNET_ANALYTICS_ATM_H

#include <stdint.h>

#include "qvnet/analytics_scenes.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct ATM_FACE_AREA {
    int32_t maxsize; /* of a face */
    int32_t minsize;
    int32_t left;
    int32_t top;
    int32_t right;
    int32_t bottom;
} ATM_FACE_AREA;

typedef struct ATM_ALARMAREA_FACE_CFG {
    int32_t size;
    int32_t logicChn;
    int32_t faceAreaNum; /* areas in use; as the device says, also above 3 */
    ATM_FACE_AREA faceArea[3];
} ATM_ALARMAREA_FACE_CFG;

/* Here pointNum is as the device says, also above 20. */
typedef QVNET_IVA_DETECT_AREA ATM_DETECT_AREA;

typedef struct ATM_ALARMAREA_CFG {
    int32_t size;
    int32_t logicChn;
    int32_t alarmAreaNum; /* areas in use; as the device says, also above 20 */
    ATM_DETECT_AREA detectArea[20];
} ATM_ALARMAREA_CFG;

typedef struct ATM_PARAM_CFG {
    int32_t size;
    int32_t waittime;
    int32_t updatebk;      /* the background is updated */
    int32_t camerablocked; /* a blocked camera is noticed */
    int32_t atmcamerathreold;
    int32_t operatorlong;
    int32_t gradientline;
    int32_t monitorarea;
} ATM_PARAM_CFG;

/* The colour of the picture during a part of the day. */
typedef struct VIDEO_COLOR_SECTION {
    uint32_t enable;
    int32_t startHour;
    int32_t startMinute;
    int32_t startSecond;
    int32_t endHour;
    int32_t endMinute;
    int32_t endSecond;
    uint8_t nBrightness;
    uint8_t nContrast;
    uint8_t nSaturation;
    uint8_t nHue;
    uint8_t byReserved1[1];
    uint8_t mGain;
    uint8_t byReserved2[1];
    uint8_t mWhitebalance;
    int32_t iEnable;
    uint8_t byReserved3[20];
} VIDEO_COLOR_SECTION;

typedef struct VIDEO_COLOR_CFG {
    VIDEO_COLOR_SECTION dstVideoColor[2];
} VIDEO_COLOR_CFG;

typedef struct ATM_ARNORMAL_FACE_CFG {
    int32_t size;
    int32_t enable;
    int32_t holdtime;
    int32_t tracktime;
    int32_t forebg;
    int32_t tagminarea;
    int32_t stillperfect;
    int32_t stillness;
    int32_t face;
    int32_t facedetect;
    int32_t alarm;
    int32_t score;
} ATM_ARNORMAL_FACE_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* The areas in which faces are looked for. */
QVNET_API int32_t QVNET_IVA_GetATMAreaFaceParm(int32_t lLoginID, ATM_ALARMAREA_FACE_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetATMAreaFaceParm(int32_t lLoginID, const ATM_ALARMAREA_FACE_CFG* pConfig,
                                               int32_t nChannel);

/*
 * The areas in which activity raises an alarm. Writing first removes each corner that equals the next one, in the
 * caller's own structure.
 */
QVNET_API int32_t QVNET_IVA_GetATMAlarmAreaParm(int32_t lLoginID, ATM_ALARMAREA_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetATMAlarmAreaParm(int32_t lLoginID, ATM_ALARMAREA_CFG* pConfig, int32_t nChannel);

/* The general parameters. */
QVNET_API int32_t QVNET_IVA_GetATMParm(int32_t lLoginID, ATM_PARAM_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetATMParm(int32_t lLoginID, const ATM_PARAM_CFG* pConfig, int32_t nChannel);

/* The colour of the picture, for two parts of the day. */
QVNET_API int32_t QVNET_IVA_GetATMFaceColorParm(int32_t lLoginID, VIDEO_COLOR_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetATMFaceColorParm(int32_t lLoginID, const VIDEO_COLOR_CFG* pConfig, int32_t nChannel);

/* When a face counts as abnormal. */
QVNET_API int32_t QVNET_IVA_GetATMArnomalFaceParm(int32_t lLoginID, ATM_ARNORMAL_FACE_CFG* pConfig, int32_t nChannel);
QVNET_API int32_t QVNET_IVA_SetATMArnomalFaceParm(int32_t lLoginID, const ATM_ARNORMAL_FACE_CFG* pConfig,
                                                  int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
