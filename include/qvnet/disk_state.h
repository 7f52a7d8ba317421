/* The disks of a device, and what it has recorded on them. */
#ifndef QVNET_DISK_STATE_H
#define QVNET_DISK_STATE_H

#include <stdint.h>

/*
 * The sizes are as the device counts them; those of an F6 device are bytes, or KiB when it has one channel. An F6 disk
 * with more than 4294967295 of these is told as one with so many, of which the same share is free.
 */
typedef struct QVNET_DISK_ENTRY {
    uint32_t dwVolume;
    uint32_t dwFreeSpace; /* of dwVolume */
    uint8_t byStatus;
    uint8_t byAttr1;
    uint8_t byAttr2;
    uint8_t byAttr3;
} QVNET_DISK_ENTRY;

/* A buffer that holds only the number and 32 disks, 388 bytes, does, too. */
typedef struct QVNET_DISK_STATE {
    uint32_t dwDiskNum; /* disks in use */
    QVNET_DISK_ENTRY stDisk[256];
} QVNET_DISK_STATE;

/* From the beginning of the oldest recording to the end of the newest one. */
typedef struct QVNET_RECORD_TIME_RANGE {
    uint32_t dwStartYear;
    uint32_t dwStartMonth;
    uint32_t dwStartDay;
    uint32_t dwStartHour;
    uint32_t dwStartMinute;
    uint32_t dwStartSecond;
    uint32_t dwEndYear;
    uint32_t dwEndMonth;
    uint32_t dwEndDay;
    uint32_t dwEndHour;
    uint32_t dwEndMinute;
    uint32_t dwEndSecond;
    uint8_t byReserved[128];
} QVNET_RECORD_TIME_RANGE;

#endif
