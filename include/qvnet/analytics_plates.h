/*
 * Video analytics of licence plates.
 *
 * Values and times mean what the device makes of them.
 */
#ifndef QVNET_ANALYTICS_PLATES_H
#define QVNET_ANALYTICS_PLATES_H

#include <stdint.h>

#include "qvnet/analytics_scenes.h"
#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct QVNET_IVA_PLATE_REGION {
    int32_t size;
    int32_t alarmAreaNum;
    QVNET_IVA_DETECT_AREA detectArea[5]; /* all five travel with all their points, whatever the counts say */
} QVNET_IVA_PLATE_REGION;

typedef struct QVNET_IVA_PLATE_OSD {
    int32_t size;
    int32_t superimposedType;
    int32_t superimposedX;
    int32_t superimposedY;
    int32_t superimposedSize;
    int32_t superimposedTime;
} QVNET_IVA_PLATE_OSD;

typedef struct QVNET_IVA_PLATE_CONFIG {
    int32_t size;
    int32_t IVSPlateIDSpringType;
    int32_t nMinPlateWidth;
    int32_t nMaxPlateWidth;
    int32_t nConfigFlag;
    int32_t nLocalProvince[3];
    float fSlantAngle;
} QVNET_IVA_PLATE_CONFIG;

typedef struct QVNET_IVA_PLATE_ALARM {
    int32_t size;
    int32_t nEnable;
    int32_t nDirection;
    int32_t nScore;
} QVNET_IVA_PLATE_ALARM;

/* The functions return 1 or 0. A structure that is read is cleared first. A channel of -1 is none. */

/* Where plates are looked for. */
QVNET_API int32_t QVNET_IVA_GetLicensePlateRegion(int32_t lLoginID, QVNET_IVA_PLATE_REGION* pConfig);
QVNET_API int32_t QVNET_IVA_SetLicensePlateRegion(int32_t lLoginID, const QVNET_IVA_PLATE_REGION* pConfig);

/* How the picture shows a plate that was read. */
QVNET_API int32_t QVNET_IVA_GetOsdLicensePlateConfig(int32_t lLoginID, QVNET_IVA_PLATE_OSD* pConfig);
QVNET_API int32_t QVNET_IVA_SetOsdLicensePlateConfig(int32_t lLoginID, const QVNET_IVA_PLATE_OSD* pConfig);

/* How plates are read. */
QVNET_API int32_t QVNET_IVA_GetLicensePlateConfig(int32_t lLoginID, QVNET_IVA_PLATE_CONFIG* pConfig);
QVNET_API int32_t QVNET_IVA_SetLicensePlateConfig(int32_t lLoginID, const QVNET_IVA_PLATE_CONFIG* pConfig);

/* When a plate raises an alarm. */
QVNET_API int32_t QVNET_IVA_GetLicensePlateAlarm(int32_t lLoginID, QVNET_IVA_PLATE_ALARM* pConfig);
QVNET_API int32_t QVNET_IVA_SetLicensePlateAlarm(int32_t lLoginID, const QVNET_IVA_PLATE_ALARM* pConfig);

/* Starts the detection of plates on a channel; -1 is none. */
QVNET_API int32_t QVNET_IVA_SetLicensePlateDetect(int32_t lLoginID, int32_t nChannel);

#ifdef __cplusplus
}
#endif

#endif
