/* The serial ports of a device, and those that moving cameras hang on. */
#ifndef QVNET_PORT_CONFIG_H
#define QVNET_PORT_CONFIG_H

#include <stdint.h>

typedef struct QVNET_PORT_ATTR {
    uint8_t byDataBits; /* less 5 */
    uint8_t byFrameB;
    uint8_t byFrameC;
    uint8_t byBaudIndex; /* 0 to 9: 300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200; 0 for any other */
    uint8_t byProtocol;  /* its place in the list of protocols */
    uint8_t byValue5;    /* these three: of PTZ ports only */
    uint8_t byValue6;
    uint8_t byValue7;
} QVNET_PORT_ATTR;

/*
 * The PTZ part needs the user's right "PtzConfig", the serial part "ComConfig". A part without its right is skipped,
 * and that is no failure: it reads as zeros and isn't written.
 *
 * F6 devices with serial ports can be read only into a COMM_ATTR_CFG. Others can be read into both structures, and are
 * written from this one.
 */
typedef struct QVNET_COMM_CFG {
    uint32_t dwSize; /* of this structure */
    uint32_t dwPtzProtocolNum;
    char szPtzProtocol[100][16]; /* the lists are read only */
    QVNET_PORT_ATTR stPtz[32];
    uint32_t dwComProtocolNum;
    char szComProtocol[10][16];
    QVNET_PORT_ATTR stCom[2]; /* only the first travels */
} QVNET_COMM_CFG;

/* --- As F6 devices have them ------------------------------------------------------------------------------------ */

enum { QVNET_BUS_RS232 = 0, QVNET_BUS_RS485 = 1 };

typedef struct COMM_PORT_ATTR {
    int32_t nPort;       /* read only: a new entry gets its place as its number */
    int32_t nBus;        /* read only: QVNET_BUS_... */
    int32_t nMode;       /* read only: 0 full duplex, 1 semi-duplex */
    int32_t bIsInternal; /* read only */
    int32_t nAddress;    /* on its bus */
    uint8_t byDataBits;  /* 0 to 3: five to eight; 4: four */
    uint8_t byStopBits;  /* 0 one, 1 one and a half, 2 two */
    uint8_t byParity;    /* 0 none, 1 odd, 2 even, 3 mark, 4 space */
    uint8_t byBaudRate;  /* as byBaudIndex above */
    char szProtocolName[16];
    uint8_t byReserved[256];
} COMM_PORT_ATTR;

typedef struct COMM_PORT_CAPS {
    int32_t nReserved;
    int32_t nBus;
    int32_t nMode;
    int32_t bIsInternal;
    uint8_t byReserved[280];
} COMM_PORT_CAPS;

typedef struct COMM_PROTOCOL_LIST {
    char szName[100][16]; /* those behind the last are empty */
} COMM_PROTOCOL_LIST;

/* A set changes only what differs from what a get gives: a rate without a code stays until another code is set. */
typedef struct COMM_ATTR_CFG {
    int32_t nPortNum; /* at most 32 */
    COMM_PORT_ATTR stPort[32];
    COMM_PROTOCOL_LIST stProtocols; /* read only */
    uint8_t byReserved[256];
} COMM_ATTR_CFG;

#endif
