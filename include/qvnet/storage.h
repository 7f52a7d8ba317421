/* The disks of an F6 device, with the values by which they watch their own health. */
#ifndef QVNET_STORAGE_H
#define QVNET_STORAGE_H

#include <stdint.h>

/* A value of a disk, as its maker defines it. */
typedef struct STORAGE_SMART_VALUE {
    int32_t nID;
    char szName[128];
    int32_t nCurrent;
    int32_t nWorst;
    int32_t nThreshold;
    int32_t nRaw;
    int32_t nPredict;
    uint8_t byReserved[128];
} STORAGE_SMART_VALUE;

typedef struct STORAGE_DISK_ENTRY {
    char szName[128];
    uint32_t dwSmartCount; /* values in use */
    STORAGE_SMART_VALUE stSmart[256];
    uint8_t byReserved[128];
} STORAGE_DISK_ENTRY;

typedef struct STORAGE_DISK_LIST {
    uint32_t dwCount; /* disks */
    STORAGE_DISK_ENTRY stDisk[256];
    uint8_t byReserved[128];
} STORAGE_DISK_LIST;

typedef STORAGE_DISK_LIST QVNET_STORAGE_COLLECT;

#endif
