/* What a device's face library holds, groups of persons with their images, and the faces that it has seen. */
#ifndef QVNET_FACE_RECORDS_H
#define QVNET_FACE_RECORDS_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/f6_event_parts.h"

typedef struct FACE_IMAGE_INFO {
    char szImageID[32]; /* given by the device */
    int32_t nArea[4];   /* the rectangle of the face */
    uint8_t byReserved1[4];
    int32_t nMoustache; /* 0 unknown, 1 none, 2 a moustache, 3 whiskers, 4 a plaster */
    /* 0 unknown, 1 white, 2 gray, 3 yellow, 4 pink, 5 red, 6 purple, 7 green, 8 blue, 9 brown, 10 black, 11 other */
    int32_t nSkinColor;
    DateTime stUpdateTime; /* in UTC; all 0 for none */
    uint8_t byReserved2[128];
} FACE_IMAGE_INFO;

typedef struct FACE_PERSON_INFO {
    char szName[32];
    int32_t nSex; /* as the device counts */
    int32_t nAge;
    char szIDType[32]; /* the kind of identity document */
    char szID[32];     /* and its number */
    char szAddress[128];
    char szRemarks[512];
    int32_t nThreshold; /* the similarity from which a face is this person's */
    char szRelevantID[64];
    uint8_t byReserved[192];
} FACE_PERSON_INFO;

typedef struct FACE_PERSON_RECORD {
    char szGroupID[32];
    char szPersonID[32]; /* given by the device */
    FACE_PERSON_INFO person;
    int32_t nImageCount; /* images in use */
    FACE_IMAGE_INFO images[8];
    uint8_t byReserved[256];
} FACE_PERSON_RECORD;

typedef struct FACE_GROUP_INFO {
    char szGroupID[32]; /* given by the device */
    int32_t nPersonNum;
    char szName[32];
    int32_t nThreshold; /* 0 to 100 */
    char szRemarks[512];
    int32_t bAllChannels;    /* not 0: the group applies to every channel */
    uint8_t byChannels[128]; /* else to those with a 1 */
    uint8_t byReserved[256];
} FACE_GROUP_INFO;

/* A face that was seen, and whom the library takes it for. */
typedef struct FACE_MATCH_RECORD {
    char szIndex[32]; /* of the event */
    int32_t nChannel;
    DateTime stOccurTime;
    char szGroupID[32];
    char szGroupName[32];
    char szPersonID[32];
    FACE_PERSON_INFO person;
    int32_t nMatchRate;
    FACE_IMAGE_INFO image;
    ALARM_SNAP_INFO snap; /* the largest kind that the event has of its channel */
    DateTime stStatisticStartTime;
    DateTime stStatisticEndTime;
    int32_t nStatisticMatchedTimes; /* in that period */
    float fTemperature;             /* of the body */
    int32_t nMask;                  /* as the device counts */
    uint8_t byReserved[1988];
} FACE_MATCH_RECORD;

#endif
