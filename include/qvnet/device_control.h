/*
 * Making a device do something as a whole: restart, work on its disks, restore its settings, show or speak a text.
 */
#ifndef QVNET_DEVICE_CONTROL_H
#define QVNET_DEVICE_CONTROL_H

#include <stdint.h>

#include "qvnet/channel_config.h"
#include "qvnet/export.h"
#include "qvnet/record_file.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * The types of QVNET_ControlDevice, each with what its parameter points to.
 *
 * (sent)     The device doesn't answer these: 1 says that the command is on its way.
 * (begun)    The work may take longer than the wait: a device that stays silent is no failure, one that refuses is.
 *            With both marks, 1 means that no failure is known, not that the work is done.
 * (writes)   The library writes into the text, which therefore can't be a constant.
 * (key)      The text is scrambled with the devices' own byte, which the environment variable QVNET_INFO_KEY gives.
 *            Without it a device gets a text that it can't read.
 */
enum {
    QVNET_CONTROL_REBOOT = 0,    /* none */
    QVNET_CONTROL_SHUT_DOWN = 1, /* none */
    QVNET_CONTROL_DISK = 2,      /* QVNET_DISK_OPERATION (begun) */
    /* The keys of the network keyboard: this type is the key with the code 0, and so on. None (sent) */
    QVNET_CONTROL_FIRST_KEY = 3,
    QVNET_CONTROL_LAST_KEY = 42,

    QVNET_CONTROL_NOTHING = 100,      /* none; succeeds without the device */
    QVNET_CONTROL_ALARM_OUTPUT = 101, /* QVNET_OUTPUT_SWITCH */
    QVNET_CONTROL_COMMAND_6 = 102,    /* QVNET_CONTROL_VALUES */
    QVNET_CONTROL_COMMAND_7 = 103,    /* QVNET_CONTROL_VALUES */
    QVNET_CONTROL_RECORD_1 = 104,     /* QVNET_RECORD_CONTROL (sent) */
    QVNET_CONTROL_RECORD_0 = 105,     /* QVNET_RECORD_CONTROL (sent) */
    QVNET_CONTROL_INFO_0 = 106,       /* a text of at most 8 bytes (sent) (key) */
    /* A text of at most 1024 bytes. Its first line travels: line feeds become zero bytes. (sent) (writes) (key) */
    QVNET_CONTROL_INFO_1 = 107,
    QVNET_CONTROL_INFO_2 = 108, /* none (sent) */
    QVNET_CONTROL_INFO_3 = 109, /* as QVNET_CONTROL_INFO_1 (sent) (writes) (key) */
    /* Restores a part of the factory settings. A uint32_t tells the device which; one with a single channel is asked
     * over F6, and restores all but its network, its device information and "VSP_GAYS". */
    QVNET_CONTROL_RESTORE_EXCEPT = 110,
    QVNET_CONTROL_TEXT = 111,      /* a char[16], whose last byte is set to zero (writes) */
    QVNET_CONTROL_COMMAND_9 = 112, /* a uint32_t of 0 to 255 (begun) */

    QVNET_CONTROL_OUTPUT_SWITCH = 200, /* QVNET_OUTPUT_SWITCH; as QVNET_IO_OUTPUT_SWITCH of QVNET_IOControl */
    QVNET_CONTROL_RECORD_TIME = 201,   /* the RecordFileInfo of a recording (sent) */
    QVNET_CONTROL_PARTITIONS = 202,    /* QVNET_PARTITION_LAYOUT */
    QVNET_CONTROL_RESERVED_203 = 203,  /* always fails */
    QVNET_CONTROL_RECORD_2 = 204,      /* QVNET_RECORD_CONTROL (sent) */
    QVNET_CONTROL_RECORD_3 = 205,      /* QVNET_RECORD_CONTROL (sent) */
    QVNET_CONTROL_RECORD_4 = 206,      /* QVNET_RECORD_CONTROL (sent) */
    QVNET_CONTROL_COMMAND_11 = 207,    /* a uint32_t: 0 off, else on (begun) */
    QVNET_CONTROL_RESERVED_208 = 208,  /* QVNET_NAMED_VALUE; always fails */
    QVNET_CONTROL_RESERVED_209 = 209,  /* a text; always fails */
    /* Restores all factory settings. None or a uint32_t: over F6 when that isn't 0, or the device has one channel. */
    QVNET_CONTROL_RESTORE = 210,
    /* Restarts a camera of a recorder that speaks F6. An int32_t, the camera's channel from 0. */
    QVNET_CONTROL_RESTART_REMOTE = 220,
};

/*
 * A disk is meant by its place in QVNET_DISK_STATE. An F6 device lists its partitions there, but may take such commands
 * for whole disks: where a place could mean another one, the command is refused with QVNET_ERROR_NO_PARTITION. A new
 * disk has no partition yet and isn't listed. Behind all others it has the next place, if the device takes whole disks;
 * otherwise format it at the device. Places may move with each format: read the list again before the next one.
 */
typedef struct QVNET_DISK_OPERATION {
    uint32_t dwSize;      /* not read */
    int32_t nDisk;        /* its place in QVNET_DISK_STATE */
    uint32_t dwOperation; /* the device's number, 0 to 255 */
} QVNET_DISK_OPERATION;

typedef struct QVNET_PARTITION_LAYOUT {
    uint8_t byCount;    /* no more than the device's QVNET_PARTITION_ABILITY allows, and than a request holds */
    uint8_t byDisk;     /* its place in QVNET_DISK_STATE */
    uint8_t bySize[86]; /* of each partition; only byCount of them are read */
} QVNET_PARTITION_LAYOUT;

typedef struct QVNET_OUTPUT_SWITCH {
    uint32_t dwSize; /* not read */
    int32_t nOutput; /* 0 to 19 */
    int32_t bOn;
} QVNET_OUTPUT_SWITCH;

typedef struct QVNET_CONTROL_VALUES {
    uint32_t dwSize;   /* not read */
    uint32_t dwValue1; /* both 0 to 255; their meaning is the device's */
    uint32_t dwValue2;
} QVNET_CONTROL_VALUES;

/* The meaning of both values is the device's. */
typedef struct QVNET_RECORD_CONTROL {
    uint32_t dwValue;
    uint8_t byValue;
    uint8_t byReserved[3];
} QVNET_RECORD_CONTROL;

typedef struct QVNET_NAMED_VALUE {
    char szName[32];
    int32_t nValue;
} QVNET_NAMED_VALUE;

/*
 * Makes a device do something.
 *
 * nType   QVNET_CONTROL_...
 * pParam  what is named there
 *
 * Returns 1 or 0. Among the reasons are QVNET_ERROR_NO_RIGHT and QVNET_ERROR_NOT_NOW from the device,
 * QVNET_ERROR_NO_PARTITION for a disk that isn't there, QVNET_ERROR_NO_DISK when its disks can't be divided, and
 * QVNET_ERROR_FAILED for an unknown type. A login below 0 leaves the last error as it is.
 */
QVNET_API int32_t QVNET_ControlDevice(int32_t lLoginID, int32_t nType, void* pParam, uint32_t nWait);

/* QVNET_CONTROL_REBOOT and QVNET_CONTROL_SHUT_DOWN with the usual wait. */
QVNET_API int32_t QVNET_RebootDev(int32_t lLoginID);
QVNET_API int32_t QVNET_ShutDownDev(int32_t lLoginID);

enum {
    QVNET_REFRESH_LINES = 1,  /* a QVNET_CFG_35 with the text lines of the channel, and its exact size */
    QVNET_REFRESH_SPEECH = 2, /* a text with its zero byte, which an F6 device speaks; the size isn't read */
};

/*
 * Gives a device something to show or to say.
 *
 * nChannel  from 0
 * nKind     QVNET_REFRESH_..., which says what pData and nSize are; any other fails with QVNET_ERROR_BUSY
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_RefreshInfo(int32_t lLoginID, int32_t nChannel, int32_t nKind, uint32_t dwReserved,
                                    const void* pData, int32_t nSize, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
