/*
 * What a screen of a video wall shows: windows with their sources, scenes of windows, plans and tours of scenes.
 *
 * A screen is named by its szCompositeID (see decoder_outputs.h). The functions return 1 or 0; a refusal of the device
 * leaves QVNET_ERROR_FAILED. Those without a wait of their own wait three seconds. A count that exceeds its array is
 * taken as the size of the array.
 *
 * User names and passwords of more than 15 bytes are cut. Set back, the wall can't log in to that source any more: to
 * change only a window's place, use QVNET_NVD_MoveWindow.
 *
 * Intervals go from 5 to 1200. The functions that set them correct any other in the caller's own record: to 10 for a
 * source, to 600 for a scene.
 */
#ifndef QVNET_DECODER_WINDOWS_H
#define QVNET_DECODER_WINDOWS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum {
    QVNET_WALL_SOURCE_QV = 0,
    QVNET_WALL_SOURCE_ROVUD = 1,
    QVNET_WALL_SOURCE_ONVIF = 2,
    QVNET_WALL_SOURCE_RTSP = 3,
    QVNET_WALL_SOURCE_LOCAL = 100 /* a video input of the decoder: it has no address and no login */
};

typedef struct NVD_WINDOW_SOURCE {
    int32_t nKind; /* QVNET_WALL_SOURCE_... */
    char szDeviceIP[128];
    int32_t nDevicePort;
    char szUserName[16];
    char szPassword[16];
    int32_t nChannel;
    int32_t nStream;   /* 0 as the decoder likes, 1 and 2 the extra streams, 3 the main stream */
    int32_t nInterval; /* until the next source */
    uint8_t byReserved[128];
} NVD_WINDOW_SOURCE;

typedef struct NVD_WINDOW_SOURCE_LIST {
    int32_t nCount;
    NVD_WINDOW_SOURCE stSource[48];
    uint8_t byReserved[32];
} NVD_WINDOW_SOURCE_LIST;

typedef struct NVD_SCENE_WINDOW {
    int32_t nWindowID;
    int32_t nDecoderPolicy;
    int32_t nZorder;
    int32_t nRect[4];
    int32_t nSourceNum;
    NVD_WINDOW_SOURCE stSource[48];
    uint8_t byReserved[96];
} NVD_SCENE_WINDOW;

/* Nearly 2 MB: not for the stack. */
typedef struct NVD_WALL_SCENE {
    int32_t nInterval; /* until the next scene of a tour */
    int32_t nWindowNum;
    NVD_SCENE_WINDOW stWindow[128];
    uint8_t byReserved[64];
} NVD_WALL_SCENE;

enum { QVNET_PLAN_AT_ONCE = 0, QVNET_PLAN_ABSOLUTE = 1, QVNET_PLAN_WEEKLY = 2, QVNET_PLAN_DAILY = 3 };

/* 15 MB. */
#pragma pack(push, 4)
typedef struct NVD_WALL_PLAN {
    int32_t nPlanType;    /* QVNET_PLAN_... */
    int64_t nExecuteTime; /* must lie before the end, unless the plan runs at once */
    int64_t nEndTime;
    int32_t nSceneNum;
    NVD_WALL_SCENE stScene[8];
    uint8_t byReserved[64];
} NVD_WALL_PLAN;
#pragma pack(pop)

/* --- Windows ---------------------------------------------------------------------------------------------------- */

/* Opens a window at a rectangle of four numbers, and tells its number and its place in the stack; both 0 on failure. */
QVNET_API int32_t QVNET_NVD_OpenWindow(int32_t lLoginID, const char* szCompositeID, const int32_t* pRect,
                                       int32_t* pnWindow, int32_t* pnZorder);

/* Moves a window to a rectangle of four numbers. */
QVNET_API int32_t QVNET_NVD_MoveWindow(int32_t lLoginID, const char* szCompositeID, int32_t nWindow,
                                       const int32_t* pRect);

/* Puts a window in front of the others. */
QVNET_API int32_t QVNET_NVD_SetTopWindow(int32_t lLoginID, const char* szCompositeID, int32_t nWindow);

/* Closes a window. */
QVNET_API int32_t QVNET_NVD_CloseWindow(int32_t lLoginID, const char* szCompositeID, int32_t nWindow);

/* The sources that a window shows in turn. */
QVNET_API int32_t QVNET_NVD_GetWindowPlay(int32_t lLoginID, const char* szCompositeID, int32_t nWindow,
                                          NVD_WINDOW_SOURCE_LIST* pSources);
QVNET_API int32_t QVNET_NVD_SetWindowPlay(int32_t lLoginID, const char* szCompositeID, int32_t nWindow,
                                          NVD_WINDOW_SOURCE_LIST* pSources);

/* --- Scenes, plans and tours ------------------------------------------------------------------------------------ */

/* The windows of a screen, all at once. */
QVNET_API int32_t QVNET_NVD_GetScene(int32_t lLoginID, const char* szCompositeID, NVD_WALL_SCENE* pScene);

/*
 * Replaces them; a null scene is one without windows. A scene that is too much for the wall fails with
 * QVNET_ERROR_WALL_PIXELS, QVNET_ERROR_WALL_SCALING or QVNET_ERROR_WALL_WINDOWS.
 */
QVNET_API int32_t QVNET_NVD_SetScene(int32_t lLoginID, const char* szCompositeID, NVD_WALL_SCENE* pScene);

/* The plans of a screen. pnCount gets the number of those stored, nCapacity at most. */
QVNET_API int32_t QVNET_NVD_GetPlan(int32_t lLoginID, const char* szCompositeID, NVD_WALL_PLAN* pPlans,
                                    int32_t nCapacity, int32_t* pnCount, uint32_t nWait);

/* Replaces them by nCount plans, which may be none. */
QVNET_API int32_t QVNET_NVD_SetPlan(int32_t lLoginID, const char* szCompositeID, NVD_WALL_PLAN* pPlans, int32_t nCount,
                                    uint32_t nWait);

enum { QVNET_WALL_TOUR_STOP = 0, QVNET_WALL_TOUR_START = 1, QVNET_WALL_TOUR_NEXT = 2, QVNET_WALL_TOUR_PREVIOUS = 3 };

/* Stops, starts or steps the tour through the scenes: QVNET_WALL_TOUR_... */
QVNET_API int32_t QVNET_NVD_TourControl(int32_t lLoginID, const char* szCompositeID, int32_t nOperation);

/* pbPaused gets 0 while the tour runs, else 1. */
QVNET_API int32_t QVNET_NVD_IsTourPaused(int32_t lLoginID, const char* szCompositeID, int32_t* pbPaused);

#ifdef __cplusplus
}
#endif

#endif
