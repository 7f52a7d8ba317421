/*
 * The settings that a device has for each channel. Where a field has a number for its name, the library only hands it
 * on. Each wSize or dwSize is the size of its structure.
 */
#ifndef QVNET_CHANNEL_CONFIG_H
#define QVNET_CHANNEL_CONFIG_H

#include <stdint.h>

typedef struct QVNET_STREAM_FMT {
    uint8_t byEnableA;
    uint8_t byValue1;
    uint8_t byValue2;
    uint8_t byShared; /* the same for all streams of a channel; written from the first */
    uint8_t byValue4;
    uint8_t byValue5; /* 0 to 127 */
    uint16_t wValue6;
    uint8_t byEnableB;
    uint8_t byReserved1[5];
    uint8_t byEnableC;
    uint8_t byReserved2[5];
    uint8_t byValue20;
    uint8_t byReserved3[3];
} QVNET_STREAM_FMT;

typedef struct QVNET_CHANNEL_EXTRA {
    uint32_t dwValue0; /* these seven: 0 to 255 */
    uint32_t dwValue4;
    uint32_t dwValue8;
    uint32_t dwValue12;
    uint32_t dwValue16;
    uint32_t dwValue20;
    uint32_t dwValue24;
    uint8_t byValue28;
    uint8_t byValue29;
    uint8_t byValue30;
    uint8_t byValue31;
    uint8_t bySign;
    uint8_t byMagnitude; /* 0 to 127 */
    uint8_t byValue34;
    uint8_t byReserved;
} QVNET_CHANNEL_EXTRA;

/* Can't be read from devices with more than 32 channels. */
typedef struct QVNET_CHANNEL_CFG {
    uint16_t wSize;
    uint8_t byValue2[2];
    char szChannelName[32]; /* an empty one isn't written */
    QVNET_STREAM_FMT stStream[6];
    QVNET_CHANNEL_EXTRA stExtra[2]; /* not on devices with a QVNET_DEVSTATE_PROTOCOL_VERSION of 2 or less */
    uint32_t dwValue252;
    uint32_t dwValue256;
    uint32_t dwValue260; /* these four: 0 to 65535 */
    uint32_t dwValue264;
    uint32_t dwValue268;
    uint32_t dwValue272;
    uint8_t byValue276;
    uint8_t byReserved1[3];
    uint8_t byValue280[8];
    uint32_t dwValue288; /* these four: 0 to 65535 */
    uint32_t dwValue292;
    uint32_t dwValue296;
    uint32_t dwValue300;
    uint8_t byValue304;
    uint8_t byReserved2[11];
    uint8_t byValue316[16];
    uint8_t byReserved3[4];
    uint8_t byValue336;
    uint8_t byChannelFlags; /* read only: bit 1 is set, bit 0 by what the device has told at the login */
    uint8_t byValue338[2];
    uint8_t byValue340[2];
    uint8_t byValue342;
    uint8_t byFixed343; /* read only: 1 */
    uint16_t wFixed344; /* read only: 8000 */
    uint8_t byFixed346; /* read only: 16 */
    uint8_t byReserved4[37];
} QVNET_CHANNEL_CFG;

/* Always for all channels, whatever the channel argument. */
typedef struct QVNET_CONFIG13 {
    uint32_t dwSize;
    uint8_t byValue4;
    uint8_t byReserved;
    uint16_t wValue6;
    QVNET_STREAM_FMT stStream[2]; /* without byShared, wValue6 and byValue20 */
} QVNET_CONFIG13;

typedef struct QVNET_CONFIG17_ENTRY {
    uint8_t byData[16];
    uint32_t dwValue;
    uint8_t byValue20;
    uint8_t byValue21;
    uint8_t byValue22;
    uint8_t byReserved[29];
} QVNET_CONFIG17_ENTRY;

/*
 * Read for the first 16 channels, written for the first 32. A set for all channels leaves out those behind the 16th
 * whose structure is all zeros.
 */
typedef struct QVNET_CONFIG17 {
    uint32_t dwSize;
    char szChannelName[32]; /* read only */
    uint8_t byMaxCount;     /* read only: the entries that the device takes */
    uint8_t byCount;        /* at most 16 */
    uint8_t byReserved1[2];
    QVNET_CONFIG17_ENTRY stEntry[16];
    uint8_t byHeader[30]; /* read only, and only for a single channel */
    uint8_t byReserved2[2];
} QVNET_CONFIG17;

/* A set for all channels writes only the first 32: set the others one by one. */
typedef struct QVNET_CONFIG20 {
    uint32_t dwSize;
    uint32_t dwValue4;
    uint32_t dwValue8;
    uint32_t dwKind;   /* 1 or 2; no other can be written */
    char szText[128];  /* of kind 1; empty when the device's is too long */
    char szData[4608]; /* of kind 2 */
} QVNET_CONFIG20;

/* Can't be read from devices with more than 16 channels. */
typedef struct QVNET_CONFIG24 {
    uint32_t dwSize;
    uint8_t byValue[5];
    uint8_t byFlag9; /* read only */
    uint8_t byFlag10;
    uint8_t byValue11;
    uint8_t byValue12;
    uint8_t byValue13;
    uint8_t byReserved1[2];
    uint32_t dwValue16;
    uint32_t dwValue20;
    uint8_t byReserved2[108];
} QVNET_CONFIG24;

typedef struct QVNET_CFG_35_ITEM {
    uint32_t dwParam1;
    uint32_t dwParam2;
    uint8_t byData[16];
    uint32_t dwParam3; /* 0 to 255 */
    uint32_t dwParam4; /* 0 to 255 */
    uint8_t byParam5;
    uint8_t byReserved[3];
    char szName[64];
} QVNET_CFG_35_ITEM;

/* Can't be read from devices with more than 32 channels. */
typedef struct QVNET_CFG_35 {
    uint32_t dwSize;
    QVNET_CFG_35_ITEM stItem[8];
    uint8_t byReserved[16];
} QVNET_CFG_35;

#endif
