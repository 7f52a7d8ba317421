/*
 * Finding faces: among the events that a device has stored, and among the persons of its library.
 *
 * A device without a face library fails with QVNET_ERROR_NOT_SUPPORTED. The waits of these functions must be above 0.
 */
#ifndef QVNET_FACE_SEARCH_H
#define QVNET_FACE_SEARCH_H

#include <stdint.h>

#include "qvnet/date_time.h"
#include "qvnet/export.h"
#include "qvnet/face_records.h"

#ifdef __cplusplus
extern "C" {
#endif

#define QVNET_FACE_EVENTS_KNOWN 0 /* of faces that the library has */
#define QVNET_FACE_EVENTS_STRANGERS 1
#define QVNET_FACE_EVENTS_ALL 2

/* Which events are looked for. From the name on, what is empty or 0 doesn't narrow the search. */
typedef struct FACE_SEARCH_CONDITION {
    int32_t nEvents;  /* QVNET_FACE_EVENTS_... */
    int32_t nChannel; /* from 0, or -1 for all */
    DateTime stBeginTime;
    DateTime stEndTime;
    char szPersonName[32];
    int32_t nSex; /* as the library describes the person */
    int32_t nAgeLow;
    int32_t nAgeUp;
    uint8_t byReserved1[32];
    char szIDCardNo[32];
    int32_t nMoustache; /* as in FACE_IMAGE_INFO, and so is the colour */
    int32_t nSkinColor;
    int32_t nDetectAgeLow; /* as the device has estimated */
    int32_t nDetectAgeUp;
    int32_t nDetectSex;
    int32_t nGlasses;       /* the device's code plus 1 */
    const void* pPicture;   /* a face to look for: its bytes or its path, see qvnet/face_library.h */
    int32_t nPictureLength; /* 0 without one */
    uint8_t byReserved2[128];
} FACE_SEARCH_CONDITION;

/*
 * Opens a search of the stored events. Returns its handle, or 0. The handle also ends with a logout and with a
 * reconnection.
 */
QVNET_API int32_t QVNET_FACE_SearchBegin(int32_t lLoginID, const FACE_SEARCH_CONDITION* pCondition, int32_t nWait);

/*
 * Reads the next events, and tells their number: fewer than the array holds at the end of the search. The wait is that
 * for each page of 32. Events without a person id are not delivered, and that includes those of strangers.
 *
 * When the device fails before there is any event, the result is 0. When it fails later the result is 1, and the last
 * error, which is 0 otherwise, tells that the search isn't at its end. A device that gives the same events for ever
 * fails with QVNET_ERROR_WRONG_ANSWER.
 */
QVNET_API int32_t QVNET_FACE_SearchNext(int32_t lSearchHandle, FACE_MATCH_RECORD* pEvents, int32_t nCapacity,
                                        int32_t* pnCount, int32_t nWait);

/* Frees the handle and tells the device. Returns whether that has answered within 3 seconds. */
QVNET_API int32_t QVNET_FACE_SearchEnd(int32_t lSearchHandle);

/*
 * Finds the persons whom a photo may show, as many as the array holds, and tells their number. The photo is in memory,
 * whatever its length. Returns 1 or 0.
 */
QVNET_API int32_t QVNET_FACE_ImageMatch(int32_t lLoginID, const void* pPicture, int32_t nLength,
                                        FACE_PERSON_RECORD* pPersons, int32_t nCapacity, int32_t* pnCount,
                                        int32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
