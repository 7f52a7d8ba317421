/*
 * The face library of a device: groups, the persons in them, and the images of their faces.
 *
 * All functions return 1 or 0. Those that add, list the groups or their persons, and read or change a group fail with
 * QVNET_ERROR_NOT_SUPPORTED on a device without a face library; the others just ask it. When the device refuses a call
 * the last error is QVNET_ERROR_FAILED. Ids are given by the device and have at most 31 characters. A pointer for a
 * number may be null.
 *
 * A picture is given as a pointer and a length. From a length of 260 on the pointer is the picture itself. With a
 * smaller one it is the path of a file, which ends with a zero byte and has at most 259 characters. So an application
 * that passes on pictures from outside must refuse those below 260 bytes: they could name a file. Only regular files
 * are opened, and one that has content is sent or overwritten only if its name ends in .jpg, .jpeg, .png or .bmp or it
 * begins as such a picture does. A file that is sent has from 1 to 1048575 bytes. Else QVNET_ERROR_FILE.
 */
#ifndef QVNET_FACE_LIBRARY_H
#define QVNET_FACE_LIBRARY_H

#include <stdint.h>

#include "qvnet/export.h"
#include "qvnet/face_records.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Groups ----------------------------------------------------------------------------------------------------- */

/* Adds a group, whose threshold lies from 0 to 100. szGroupID, which may be null, gets its id: nSize bytes at most. */
QVNET_API int32_t QVNET_FACE_AddGroup(int32_t lLoginID, const FACE_GROUP_INFO* pGroup, char* szGroupID, int32_t nSize,
                                      uint32_t nWait);

/*
 * Reads as many groups as the array holds, and tells their number. Without an array, or with a capacity of 0, it tells
 * how many the device has.
 */
QVNET_API int32_t QVNET_FACE_GetAllGroups(int32_t lLoginID, FACE_GROUP_INFO* pGroups, int32_t nCapacity,
                                          int32_t* pnCount, uint32_t nWait);

/* Reads one group. */
QVNET_API int32_t QVNET_FACE_GetGroup(int32_t lLoginID, const char* szGroupID, FACE_GROUP_INFO* pGroup, uint32_t nWait);

/* Changes the group that has the structure's id. It is read first, and each question has the whole wait. */
QVNET_API int32_t QVNET_FACE_ModifyGroup(int32_t lLoginID, const FACE_GROUP_INFO* pGroup, uint32_t nWait);

/* Deletes a group. Waits 3 seconds at most, as do the other functions that delete. */
QVNET_API int32_t QVNET_FACE_DelGroup(int32_t lLoginID, const char* szGroupID);

/* --- Persons ---------------------------------------------------------------------------------------------------- */

/* Which persons are looked for. What is empty or 0 doesn't narrow the search. */
typedef struct FACE_PERSON_CONDITION {
    char szGroupID[32];
    char szPersonID[32];
    char szName[32];
    int32_t nSex; /* 1 male, 2 female */
    int32_t nAgeLow;
    int32_t nAgeUp;
    char szIDType[32];
    char szID[32];
    char szAddress[128];
    uint8_t byReserved[512];
} FACE_PERSON_CONDITION;

/*
 * Adds a person, who has a name and an age from 0 to 300, to a group. szPersonID, which may be null, gets the new id:
 * nSize bytes at most.
 */
QVNET_API int32_t QVNET_FACE_AddPerson(int32_t lLoginID, const char* szGroupID, const FACE_PERSON_INFO* pPerson,
                                       char* szPersonID, int32_t nSize, uint32_t nWait);

/*
 * Changes the description of a person; the group and the images stay. The person is read first, and each of the two
 * calls has the whole wait. An id that the device doesn't find fails with QVNET_ERROR_PARAMETER.
 */
QVNET_API int32_t QVNET_FACE_ModifyPerson(int32_t lLoginID, const char* szPersonID, const FACE_PERSON_INFO* pPerson,
                                          uint32_t nWait);

/* Deletes a person. */
QVNET_API int32_t QVNET_FACE_DelPerson(int32_t lLoginID, const char* szPersonID);

/*
 * Asks for nCapacity persons who meet a condition, and tells how many were read. Without an array, or with a capacity
 * of 0, it tells how many the device has answered with.
 */
QVNET_API int32_t QVNET_FACE_GetPersonByCond(int32_t lLoginID, const FACE_PERSON_CONDITION* pCondition,
                                             FACE_PERSON_RECORD* pPersons, int32_t nCapacity, int32_t* pnCount,
                                             uint32_t nWait);

/* The same for nNum persons (below 1: nCapacity) from position nStart on (from 0; below 0: the device's choice). */
QVNET_API int32_t QVNET_FACE_GetPersonByCondEx(int32_t lLoginID, const FACE_PERSON_CONDITION* pCondition,
                                               FACE_PERSON_RECORD* pPersons, int32_t nCapacity, int32_t nStart,
                                               int32_t nNum, int32_t* pnCount, uint32_t nWait);

/*
 * Reads the persons of a group from position nStart on, as many as the array holds, and tells their number. A device
 * may give fewer at a time, here and above: the end is where it gives none.
 */
QVNET_API int32_t QVNET_FACE_GetPersonByGroup(int32_t lLoginID, const char* szGroupID, int32_t nStart,
                                              FACE_PERSON_RECORD* pPersons, int32_t nCapacity, int32_t* pnCount,
                                              uint32_t nWait);

/* --- Images ----------------------------------------------------------------------------------------------------- */

/*
 * Gives a person one more picture. pImage, which may be null, gets what the device has made of it. nWait has to last
 * for sending the picture, too; after QVNET_ERROR_NO_ANSWER it may still arrive.
 */
QVNET_API int32_t QVNET_FACE_AddFaceImage(int32_t lLoginID, const char* szPersonID, const void* pPicture,
                                          int32_t nLength, FACE_IMAGE_INFO* pImage, int32_t nWait);

/*
 * Fetches the picture of an image within 3 seconds, and tells its length. One that doesn't fit into memory of nLength
 * bytes fails with QVNET_ERROR_BUFFER_TOO_SMALL, and so does one above 1 MiB for a file. A path must name a folder,
 * which is made if need be.
 */
QVNET_API int32_t QVNET_FACE_GetFaceImage(int32_t lLoginID, const char* szImageID, void* pTarget, int32_t nLength,
                                          int32_t* pnReceived);

/* Deletes an image. */
QVNET_API int32_t QVNET_FACE_DelFaceImage(int32_t lLoginID, const char* szImageID);

#ifdef __cplusplus
}
#endif

#endif
