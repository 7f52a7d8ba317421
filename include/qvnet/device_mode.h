/* How the library treats one login: its talks, and the rights that it checks before it asks the device. */
#ifndef QVNET_DEVICE_MODE_H
#define QVNET_DEVICE_MODE_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/talk_formats.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Each with what the value points to. Those for talks hold for the talks that are started afterwards. */
enum {
    /* None: a talk gets the loudspeaker, and its callback hands the device's sound to QVNET_AudioDec. So it is after a
     * login. */
    QVNET_MODE_TALK_LOCAL = 0,
    QVNET_MODE_TALK_RELAY = 1,  /* none: talks don't touch the loudspeaker */
    QVNET_MODE_TALK_FORMAT = 2, /* QVNET_TALK_TYPE */
    /* A uint32_t with a place from 0 to 63 in its upper half and a value in its lower one. It is only kept. */
    QVNET_MODE_VALUE = 3,
    QVNET_MODE_RIGHTS = 4, /* a uint32_t, QVNET_RIGHTS_... */
};

enum {
    QVNET_RIGHTS_ALL = 0, /* the library checks none. So it is after a login */
    /* It asks the device for those of the login's user, and leaves alone the settings that the user has no right to.
     * When the device doesn't tell, the rights stay as they were. */
    QVNET_RIGHTS_OF_USER = 1,
};

/*
 * Sets a mode. An unknown type and an unknown choice of rights change nothing, and succeed.
 *
 * Returns 1 or 0, and leaves the last error as it is.
 */
QVNET_API int32_t QVNET_SetDeviceMode(int32_t lLoginID, int32_t nType, const void* pValue);

#ifdef __cplusplus
}
#endif

#endif
