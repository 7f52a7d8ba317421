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
 * dwCommand  0 to 127, by the camera's protocol. Movements go on until the same command comes with bStop.
 * dwParam1   as the command needs them: single bytes, but for command 51, which takes them whole
 * bStop      other than 0 to end a movement
 *
 * Returns 1 when the device has taken it, else 0.
 */
QVNET_API int32_t QVNET_QVPTZControlEx(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwParam1,
                                       uint32_t dwParam2, uint32_t dwParam3, int32_t bStop);

/* The same with bytes only. */
QVNET_API int32_t QVNET_QVPTZControl(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint8_t byParam1,
                                     uint8_t byParam2, uint8_t byParam3, int32_t bStop);

/* The same with the speed as all three. */
QVNET_API int32_t QVNET_PTZControl(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwSpeed,
                                   int32_t bStop);

#ifdef __cplusplus
}
#endif

#endif
