/* The settings of a pan-tilt-zoom camera: how it is controlled, its presets and tours. */
#ifndef QVNET_PTZ_SETTINGS_H
#define QVNET_PTZ_SETTINGS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct PTZ_CONTROL_CFG {
    uint32_t nSize;
    int32_t nControlWay;
    uint8_t byReserved[16];
} PTZ_CONTROL_CFG;

typedef struct PTZ_CONFIG_TIME {
    uint8_t byReserved[12];
    int32_t dwHour;
    int32_t dwMinute;
    int32_t dwSecond;
} PTZ_CONFIG_TIME;

typedef struct PTZ_CONFIG_INFO {
    int32_t nSize;
    int32_t nCurPresetNum; /* presets in use; as the device says, also above 256 */
    int32_t nPreset[256];
    int32_t nCurTourPresetNum[2]; /* presets of each tour; as the device says, also above 32 */
    int32_t nTourPreset[2][32];
    int32_t nTourTime[2]; /* how long each tour dwells at a preset */
    int32_t nGuardIndex;  /* the home position */
    int32_t nGuardType;
    int32_t nGuardTypeIndex;
    int32_t nGuardTime; /* idle time before the camera returns there */
    int32_t nInfraredMode;
    int32_t nInfraredSensitivit;
    int32_t nInfraredFunc;
    int32_t nLinescan;
    int32_t nInfraredEnable;
    PTZ_CONFIG_TIME beginTime; /* of the infrared period */
    PTZ_CONFIG_TIME endTime;
    uint8_t byReserved[16];
} PTZ_CONFIG_INFO;

typedef struct PTZ_SIMULATION_ENTRY {
    int32_t bSimulationCtrl;
    int32_t nSimulationSpeed;
    uint8_t byReserved[16];
} PTZ_SIMULATION_ENTRY;

typedef struct PTZ_SIMULATION_CFG {
    int32_t nSize;
    int32_t nValidNum; /* entries in use; as the device says, also above 32 */
    PTZ_SIMULATION_ENTRY simulationCtrl[32];
} PTZ_SIMULATION_CFG;

/* The functions return 1 or 0. A structure that is read is cleared first. */

/* How the camera is controlled. */
QVNET_API int32_t QVNET_GetPtzControl(int32_t lLoginID, PTZ_CONTROL_CFG* pConfig);
QVNET_API int32_t QVNET_SetPtzControl(int32_t lLoginID, const PTZ_CONTROL_CFG* pConfig);

/* Presets, tours, the home position and the infrared light. */
QVNET_API int32_t QVNET_GetPtzConfig(int32_t lLoginID, PTZ_CONFIG_INFO* pConfig);
QVNET_API int32_t QVNET_SetPtzConfig(int32_t lLoginID, const PTZ_CONFIG_INFO* pConfig);

/* Whether control is simulated, and at which speed. */
QVNET_API int32_t QVNET_GetPtzSimulationCtrlCfg(int32_t lLoginID, PTZ_SIMULATION_CFG* pConfig);
QVNET_API int32_t QVNET_SetPtzSimulationCtrlCfg(int32_t lLoginID, const PTZ_SIMULATION_CFG* pConfig);

#ifdef __cplusplus
}
#endif

#endif
