/*
 * What the events of F6 devices are made of: times, recordings, snapshots, objects and plates. What a device leaves out
 * or calls by an unknown word is 0.
 *
 * Colours, where nothing else is said: 1 white, 2 grey, 3 black, 4 green, 5 blue, 6 red, 7 purple, 8 yellow, 9 orange,
 * 10 pink, 11 brown, 12 several.
 */
#ifndef QVNET_F6_EVENT_PARTS_H
#define QVNET_F6_EVENT_PARTS_H

#include <stdint.h>

/* In the time zone that the event names, else in that of this computer. */
typedef struct F6_DATE_TIME {
    int32_t nYear;
    int32_t nMonth;
    int32_t nDay;
    int32_t nHour;
    int32_t nMinute;
    int32_t nSecond;
    uint16_t wMillisecond;
    uint8_t bDaylightSaving; /* as the device says; the time isn't moved by it */
    uint8_t byReserved;
} F6_DATE_TIME;

typedef struct ALARM_VIDEO_INFO {
    int32_t nChannel;
    char szPath[256]; /* for QVNET_F6_DownloadAlarmVideo; 127 bytes at most */
} ALARM_VIDEO_INFO;

#define QVNET_SNAP_SMALL 1
#define QVNET_SNAP_BIG 2
#define QVNET_SNAP_ORIGINAL 3

typedef struct ALARM_SNAP_INFO {
    int32_t nChannel;
    char szPath[128];  /* for QVNET_F6_DownloadAlarmPicture */
    int32_t nSnapTime; /* as the device counts, but never below 0 */
    int32_t nKind;     /* QVNET_SNAP_... */
    int32_t nSnapSno;
    int32_t bCutout;       /* 1: a part of a larger picture */
    int32_t nRelatePos[4]; /* and where it lies there */
    uint8_t byReserved[104];
} ALARM_SNAP_INFO;

typedef struct FACE_ATTRIBUTES {
    int32_t nGlass; /* 1 glasses, 2 none, 3 sunglasses */
    int32_t nCap;   /* 1 a cap, 2 none, 3 a scarf */
    int32_t nMask;  /* 1 a mask, 2 none */
    int32_t nLive;  /* 1 a living face, 2 none */
    int32_t nAge;
    int32_t nSex; /* 1 a man, 2 a woman */
} FACE_ATTRIBUTES;

typedef struct MOTOR_ATTRIBUTES {
    int32_t nPosture; /* seen from 1 behind, 2 the front, 3 the side */
    /*
     * 1 car, 2 microbus, 3 pickup, 4 cross-country, 5 business purpose, 6 light bus, 7 medium bus, 8 coach, 9 bus,
     * 10 school bus, 11 mini truck, 12 pickup truck, 13 medium truck, 14 truck, 15 heavy truck, 16 container, 17
     * forklift
     */
    int32_t nCategory;
    /*
     * 1 normal, 2 black, 3 yellow, 4 double yellow, 5 police, 6 armed police, 7 military, 8 double military, 9 special
     * region, 10 training, 11 personal, 12 agricultural, 13 embassy, 14 motorcycle, 15 tractor, 16 other, 17 and 18
     * small and large vehicles of alternative energy, 19 without a motor, 20 temporary, 21 trailer, 22 consulate,
     * 23 Hong Kong, 24 Macao, 25 large bus
     */
    int32_t nPlateType;
    int32_t nPlateColor; /* 1 blue, 2 yellow, 3 white, 4 black, 5 green, 6 yellow and green, 7 a gradient */
    /* 1 blue, 2 yellow, 3 white, 4 black, 5 red, 6 orange, 7 pink, 8 grey, 9 green, 10 silver, 11 purple, 12 brown */
    int32_t nColor;
} MOTOR_ATTRIBUTES;

typedef struct NON_MOTOR_ATTRIBUTES {
    int32_t nColor;
    int32_t nCategory; /* 1 bicycle, 2 tricycle, 3 motorcycle or electric bicycle */
    int32_t nPosture;  /* seen from 1 behind, 2 the front, 3 the right, 4 the left */
    int32_t nHelmet;   /* 1 none, 2 a helmet */
    int32_t nRaincoat; /* 1 none, 2 a raincoat */
} NON_MOTOR_ATTRIBUTES;

typedef struct HUMAN_ATTRIBUTES {
    int32_t nUpperStyle; /* 1 plaid, 2 of one colour, 3 patterned, 4 with a logo, 5 striped */
    int32_t nUpperColor;
    int32_t nLowerStyle; /* 1 shorts, 2 trousers, 3 a short skirt, 4 a long one */
    int32_t nLowerColor;
    int32_t nBag; /* 1 backpack, 2 shoulder bag, 3 handbag, 4 messenger bag, 5 trunk */
    int32_t nSex; /* 1 a man, 2 a woman */
    int32_t nCap; /* 1 a cap, 2 none */
    char szAgeRange[32];
    int32_t nUmbrella; /* 1 none, 2 an umbrella */
} HUMAN_ATTRIBUTES;

typedef union OBJECT_ATTRIBUTES {
    uint8_t byRaw[260];
    FACE_ATTRIBUTES face;          /* type "HumanFace" */
    MOTOR_ATTRIBUTES motor;        /* type "Vehicle", category "Motor" */
    NON_MOTOR_ATTRIBUTES nonMotor; /* type "Vehicle", category "Non-Motor" */
    HUMAN_ATTRIBUTES human;        /* type "Human" */
} OBJECT_ATTRIBUTES;

typedef struct ALARM_OBJECT_INFO {
    int32_t nObjectID;
    char szObjectType[32];
    char szCategory[32];
    int32_t nConfidence;
    int32_t nBoundingBox[4];
    char szText[32];
    OBJECT_ATTRIBUTES attributes;
} ALARM_OBJECT_INFO;

typedef struct PLATE_INFO {
    int32_t nLocation[4];
    char szNumber[32];
    char szType[32];
    char szColor[32];
    int32_t nColor; /* 1 blue, 2 yellow, 3 white, 4 black, 5 red, 6 green */
    int32_t nBright;
    int32_t nDirection;
    int32_t nConfidence;
    uint8_t byReserved[256];
} PLATE_INFO;

#endif
