/*
 * Devices on the local network, without a login: finding them, their network settings, plug-and-play.
 *
 * All of this travels by broadcast or multicast. Whoever is on that network can read it, passwords included, can answer
 * in place of a device, and can write a device's network settings just as these functions do.
 *
 * It leaves by one interface only: that of the default route, or the first that is up when there is none. With the
 * broadcast address of another network in QVNET_BROADCAST_TARGET (192.0.2.255) all but QVNET_SEARCH_ONVIF goes there;
 * that one follows this machine's route to 239.255.255.250.
 *
 * The ports are fixed, so one search or exchange about network settings runs at a time. A second one returns 0 and
 * leaves the last error as it is.
 */
#ifndef QVNET_DEVICE_SEARCH_H
#define QVNET_DEVICE_SEARCH_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Searching ---------------------------------------------------------------------------------------------------- */

enum {
    QVNET_SEARCH_OWN = 0,      /* the devices' own protocol, from port 6061 to port 6060 */
    QVNET_SEARCH_OWN_5050 = 1, /* the same on port 5050 */
    QVNET_SEARCH_ONVIF = 2     /* WS-Discovery */
};

/* What a device doesn't tell is 0 or empty. */
typedef struct DeviceSearchRecord {
    char szAddress[16];
    uint32_t nPort;
    uint32_t nDeviceType;
    char szSecondAddress[16]; /* where its network settings have the mask */
    char szThirdAddress[16];  /* and the gateway */
    char szMAC[40];
    char szIdentity[16];
    char szText[32];
    uint8_t byReserved1;
    uint8_t byFlagA; /* both are the device's, and only told to QVNET_SEARCH_OWN */
    uint8_t byFlagB;
    uint8_t byOnvif; /* 1: this is an OnvifSearchRecord */
    uint8_t byReserved2[8];
} DeviceSearchRecord;

/* What QVNET_SEARCH_ONVIF finds. It has the same size. */
typedef struct OnvifSearchRecord {
    char szAddress[16];
    char szEndpoint[112]; /* the device's UUID */
    char szName[16];
    uint8_t byReserved1[3];
    uint8_t byOnvif; /* 1 */
    uint8_t byReserved2[8];
} OnvifSearchRecord;

/*
 * Asks all devices to answer. One that answers twice is listed twice.
 *
 * pBuffer    is cleared, and gets a record for each answer while there is room
 * nSize      its size in bytes
 * pnLength   gets the bytes of these records
 * nWait      how long answers are collected; here 0 means not at all.
 * nMethod    QVNET_SEARCH_...
 *
 * QVNET_SEARCH_ONVIF doesn't use nWait: it ends when the buffer is full or no device has been found for three seconds.
 *
 * Returns 1, also when nobody has answered, or 0: QVNET_ERROR_NO_ANSWER when the question can't be sent.
 */
QVNET_API int32_t QVNET_SearchDevicesEx(void* pBuffer, int32_t nSize, int32_t* pnLength, uint32_t nWait,
                                        int32_t nMethod);
/* The same with QVNET_SEARCH_OWN. */
QVNET_API int32_t QVNET_SearchDevices(void* pBuffer, int32_t nSize, int32_t* pnLength, uint32_t nWait);

/* --- Network settings --------------------------------------------------------------------------------------------- */

enum {
    QVNET_OVER_NET_CHECK = 0, /* whether the device takes a user and password */
    QVNET_OVER_NET_READ = 1,
    QVNET_OVER_NET_WRITE = 2
};

typedef struct SearchNetConfigRecord {
    uint32_t dwReserved;
    char szMAC[40];      /* of the device that is meant, as a search has told them */
    char szIdentity[40]; /* empty for a device that has told none */
    char szUserName[32]; /* for the check only */
    char szPassword[32];
    int32_t nResult;  /* gets 0 when the device has accepted, 1 when its settings were read, else -1 */
    int32_t nRefusal; /* gets why a check was refused: QVNET_LOGIN_PASSWORD_WRONG or another of login.h; else 0 */
} SearchNetConfigRecord;

/* As the device keeps them: its IPv4 address at offset 24, mask at 28, gateway at 32, and a 16-bit port at 66. */
typedef struct SearchNetBlock {
    uint8_t byData[164];
} SearchNetBlock;

/*
 * Checks a password, or reads or writes the network settings of one device. Waits two seconds at most.
 *
 * nMethod    QVNET_OVER_NET_...
 * pRecord    says which device, and gets the outcome
 * pBlock     the settings; not needed for the check
 * pnRefusal  gets the record's nRefusal
 *
 * Returns 1 or 0. A write returns 1 when it was sent: whether the device has taken it stands in the record's nResult.
 * Only wrong arguments set the last error; a write without szMAC is one, since every device would take it.
 *
 * A check that lacks szMAC or szIdentity names nobody: whichever device answers first decides. Nor do answers say which
 * check they belong to, so that one that comes late may approve the next.
 */
QVNET_API int32_t QVNET_SetDvrConfigOverNet(int32_t nMethod, SearchNetConfigRecord* pRecord, uint32_t nRecordSize,
                                            SearchNetBlock* pBlock, uint32_t nBlockSize, int32_t* pnRefusal);

/* --- Plug-and-play ------------------------------------------------------------------------------------------------ */

enum { QVNET_PNP_ADD = 0, QVNET_PNP_DELETE = 1 };

typedef struct PnpRequest {
    uint32_t dwOperation; /* QVNET_PNP_...; any other number deletes, too */
    char szDestMAC[40];   /* the recorder's, in the letter case in which it answers */
    char szSlaveIP[40];   /* the camera's address */
} PnpRequest;

/*
 * Tells a recorder to add or delete a camera, and waits one second. The exchange is scrambled with the devices' own 22
 * characters, which the environment variable QVNET_PNP_KEY gives; without them no device understands it. The last
 * argument isn't used.
 *
 * Returns 1 or 0; a refusal fails with QVNET_ERROR_NO_ANSWER, too.
 */
QVNET_API int32_t QVNET_PnpConctrl(const PnpRequest* pRequest, uint32_t dwReserved);

#ifdef __cplusplus
}
#endif

#endif
