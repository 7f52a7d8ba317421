/*
 * Settings that are known by their numbers only. The library hands their values on; what they mean is between the
 * device and whoever sets it up. Each dwSize is the size of its structure.
 */
#ifndef QVNET_NUMBERED_CONFIG_H
#define QVNET_NUMBERED_CONFIG_H

#include <stdint.h>

typedef struct QVNET_CONFIG04 {
    uint32_t dwSize;
    uint8_t byReserved1[5];
    uint8_t byValue9;
    uint8_t byReserved2[90];
} QVNET_CONFIG04;

typedef struct QVNET_CONFIG10 {
    uint32_t dwSize;
    uint8_t byValue4;
    uint8_t byValue5;
    uint8_t byValue6;
    uint8_t byReserved[13];
} QVNET_CONFIG10;

typedef struct QVNET_CONFIG11_ENTRY {
    uint32_t dwFlag; /* written as 1 or 0 */
    uint32_t dwValueB;
    uint32_t dwValueA;
    uint8_t byReserved[64];
} QVNET_CONFIG11_ENTRY;

typedef struct QVNET_CONFIG11 {
    uint32_t dwSize;
    uint32_t dwCount; /* 1 to 16 */
    QVNET_CONFIG11_ENTRY stEntry[16];
    uint8_t byReserved[32];
} QVNET_CONFIG11;

typedef struct QVNET_CONFIG12_RECORD {
    uint32_t dwValue0;
    uint32_t dwEnable;
    char szText8[32];
    char szText40[256];
    uint32_t dwValue296;
    char szText300[256];
    char szText556[64];
    char szText620[32];
    char szText652[32];
    uint32_t dwValue684; /* not on all devices */
    uint8_t byReserved[256];
} QVNET_CONFIG12_RECORD;

/* The records are written as one text of at most 4000 bytes. The last of them can't be taken away. */
typedef struct QVNET_CONFIG12 {
    uint32_t dwSize;
    uint32_t dwCount; /* at most 20 */
    QVNET_CONFIG12_RECORD stRecord[20];
} QVNET_CONFIG12;

typedef struct QVNET_CONFIG14 {
    uint32_t dwSize;
    uint32_t dwEnable;
    uint32_t dwValue8;
    char szText12[16];
    uint16_t wValue28;
    uint8_t byReserved1[2];
    uint32_t dwValue32;
    char szText36[128];
    char szText164[128];
    char szText292[48];
    uint8_t byReserved2[4];
} QVNET_CONFIG14;

/* The three layouts of command 16. Its channel argument is the layout's number: 4, 10 or 11. */
typedef struct QVNET_CONFIG16_L4 {
    uint32_t dwSize;
    uint8_t byData[500];
} QVNET_CONFIG16_L4;

typedef struct QVNET_CONFIG16_L10 {
    uint32_t dwSize;
    uint8_t byData[148];
} QVNET_CONFIG16_L10;

typedef struct QVNET_CONFIG16_ENTRY {
    uint32_t dwValue; /* 0 to 255 */
    char szText[32];
} QVNET_CONFIG16_ENTRY;

typedef struct QVNET_CONFIG16_L11 {
    uint32_t dwSize;
    uint32_t dwValue4;  /* 0 to 255 */
    uint32_t dwValue8;  /* 0 to 255 */
    uint32_t dwValue12; /* 0 to 65535 */
    char szAddress[16]; /* dotted */
    uint16_t wValue32;
    char szText34[16];
    char szText50[32];
    char szText82[32];
    char szText114[32];
    uint8_t byReserved[2];
    QVNET_CONFIG16_ENTRY stEntry[32];
} QVNET_CONFIG16_L11;

typedef struct QVNET_CONFIG19 {
    uint32_t dwSize;
    uint32_t dwEnable;
} QVNET_CONFIG19;

typedef struct QVNET_CONFIG21 {
    uint32_t dwValue0;
    char szText4[36];
    uint32_t dwValue40;
    uint32_t dwMode;
    uint32_t dwValue48;
    uint32_t dwValue52;
    char szItem[4][32]; /* modes 4 and 5: 128 bytes of any kind. Others: four texts of together at most 121 bytes */
    uint32_t dwValue184;
    uint8_t byReserved[12];
} QVNET_CONFIG21;

typedef struct QVNET_CONFIG22_ENTRY {
    char szText[36];
    uint32_t dwValueA;
    uint32_t dwValueB;
    uint8_t byReserved[48];
} QVNET_CONFIG22_ENTRY;

/* This is what is read. What is written is a single entry. */
typedef struct QVNET_CONFIG22 {
    uint32_t dwSize;
    uint8_t byCount;
    uint8_t byReserved1[3];
    QVNET_CONFIG22_ENTRY stEntry[10];
    uint8_t byReserved2[256];
} QVNET_CONFIG22;

typedef struct QVNET_CFG_33 {
    uint32_t dwSize;
    uint32_t dwEnableA; /* read only: 1 when nValueA[4] isn't 0 */
    int32_t nValueA[6];
    uint8_t byReserved1[32];
    int32_t nValueB[6];
    uint8_t byReserved2[32];
    int32_t nLead; /* read only: every set makes it 1 */
    uint8_t byReserved3[60];
} QVNET_CFG_33;

/* Can't be read. */
typedef struct QVNET_CONFIG71 {
    uint32_t dwReserved;
    uint32_t dwSubType; /* 0 to 255 */
    uint8_t byData[2572];
} QVNET_CONFIG71;

#endif
