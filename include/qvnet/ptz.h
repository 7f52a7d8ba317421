/*
 * Moving cameras: pan, tilt, zoom and all that their protocols offer beyond that.
 */
#ifndef QVNET_PTZ_H
#define QVNET_PTZ_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Sends a command to the camera of a channel.
 *
 * dwCommand  0 to 127, by the camera's protocol: its manual says which one is left or up. 0 to 9 and 32 to 35 are
 *            movements: the library repeats them until one of them comes with bStop for that channel, or another takes
 *            its place. A reconnection ends them, too. All other commands are sent once.
 * dwParam1   as the command needs them: single bytes, but for command 51, which takes them whole
 * bStop      other than 0 to end a movement. That sends nothing, and returns 1, unless this login has begun one on that
 *            channel since the last stop.
 *
 * Returns 1 when it has been sent, else 0.
 */
QVNET_API int32_t QVNET_QVPTZControlEx(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwParam1,
                                       uint32_t dwParam2, uint32_t dwParam3, int32_t bStop);

/* The same with bytes only. */
QVNET_API int32_t QVNET_QVPTZControl(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint8_t byParam1,
                                     uint8_t byParam2, uint8_t byParam3, int32_t bStop);

/* The same with the speed as all three. */
QVNET_API int32_t QVNET_PTZControl(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwSpeed,
                                   int32_t bStop);

#define QVNET_PTZ_OPT_ATTR_SIZE 56

/*
 * Reads what a PTZ protocol offers, as the device describes it.
 *
 * dwProtocol   its place in szPtzProtocol of QVNET_COMM_CFG
 * pAttributes  gets QVNET_PTZ_OPT_ATTR_SIZE bytes; dwSize is the size of that buffer
 * pdwReturned  gets that number
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_GetPtzOptAttr(int32_t lLoginID, uint32_t dwProtocol, void* pAttributes, uint32_t dwSize,
                                      uint32_t* pdwReturned, uint32_t nWait);

/* --- A fixed camera that steers a moving one, on devices that speak F6 ------------------------------------------ */

enum {
    QVNET_PTZ_LINK_GET_BINDING = 1, /* fills a PTZ_LINK_BIND_INFO */
    QVNET_PTZ_LINK_MOVE = 2,        /* takes a PTZ_LINK_MOVE_INFO */
};

typedef struct PTZ_LINK_BIND_INFO {
    int32_t nBindChannel; /* of the moving camera; -1 when there is none */
} PTZ_LINK_BIND_INFO;

/* Where the moving camera is to look: two corners in the fixed camera's picture, which goes from 0 to 8192. */
typedef struct PTZ_LINK_MOVE_INFO {
    int32_t sx;
    int32_t sy;
    int32_t ex;
    int32_t ey;
} PTZ_LINK_MOVE_INFO;

/*
 * lChannel    of the fixed camera
 * nOperation  QVNET_PTZ_LINK_..., which says what pData points to; any other fails without a last error
 *
 * Returns 1 or 0. When the device lists no binding the result is 0, and so is the last error.
 */
QVNET_API int32_t QVNET_LinkPTZControl(int32_t lLoginID, int32_t lChannel, int32_t nOperation, void* pData);

#ifdef __cplusplus
}
#endif

#endif
