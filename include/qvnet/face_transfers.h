/*
 * A group of the face library as a whole: its export, its import, and filling it from a folder of pictures.
 *
 *     int32_t lHandle = QVNET_FACE_ExportData(lLoginID, &param, OnData, pUser);
 *     QVNET_FACE_ExportControl(lHandle, QVNET_FACE_START);
 *     ... until the callback has told of the end ...
 *     QVNET_FACE_ExportControl(lHandle, QVNET_FACE_STOP);
 *
 * A transfer has ended when a callback's position equals its total. If both are 0 it has failed, or is an export of
 * which the device has announced no bytes. Callbacks run on a thread of the library and may stop their transfer; none
 * comes after the stop. A handle runs once: a second start returns 0 and leaves the last error. It also ends with a
 * logout and with a reconnection.
 */
#ifndef QVNET_FACE_TRANSFERS_H
#define QVNET_FACE_TRANSFERS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The operations of the controls */
#define QVNET_FACE_STOP 0 /* at the end, or before it; frees the handle */
#define QVNET_FACE_START 1

/* In bytes for an import, in persons for a batch. */
typedef void (*FaceProgressCallBack)(int32_t lHandle, int32_t nTotal, int32_t nPosition, void* pUser);

/* --- Export ----------------------------------------------------------------------------------------------------- */

typedef struct FACE_EXPORT_PARAM {
    char szGroupID[32];
    char szFilePath[260]; /* empty: the data goes to the callback alone */
    uint8_t byReserved[256];
} FACE_EXPORT_PARAM;

/* Gets each block, which is valid during the call; nLength is 0 without one. At the end the file is complete. */
typedef void (*FaceExportCallBack)(int32_t lHandle, const uint8_t* pData, int32_t nLength, int32_t nTotal,
                                   int32_t nPosition, void* pUser);

/* Opens the export of a group. Returns its handle, or 0: QVNET_ERROR_NO_SUCH_GROUP when the device refuses. */
QVNET_API int32_t QVNET_FACE_ExportData(int32_t lLoginID, const FACE_EXPORT_PARAM* pParam, FaceExportCallBack cbData,
                                        void* pUser);

/*
 * The start makes the file, or fails with QVNET_ERROR_FILE. The stop returns 1 whatever the device says. Any other
 * operation returns 0 and leaves the last error.
 */
QVNET_API int32_t QVNET_FACE_ExportControl(int32_t lHandle, int32_t nOperation);

/* --- Import ----------------------------------------------------------------------------------------------------- */

typedef struct FACE_IMPORT_PARAM {
    char szGroupID[32];
    char szFilePath[260]; /* what an export has written */
} FACE_IMPORT_PARAM;

/*
 * Announces the file to the device. Returns the handle, or 0: QVNET_ERROR_FILE for a file that is missing or empty, and
 * a last error of 0 when the device answers without opening an import.
 */
QVNET_API int32_t QVNET_FACE_ImportData(int32_t lLoginID, const FACE_IMPORT_PARAM* pParam,
                                        FaceProgressCallBack cbProgress, void* pUser);

/* Only the stop completes an import: it returns whether the device has taken it, and frees the handle either way. */
QVNET_API int32_t QVNET_FACE_ImportControl(int32_t lHandle, int32_t nOperation);

/* --- Persons from a folder -------------------------------------------------------------------------------------- */

#define QVNET_FACE_NAME_BY_FILE 0   /* a picture shows the person whose name it has, without the ending */
#define QVNET_FACE_NAME_BY_FOLDER 1 /* or the one after whom its folder is named */

typedef struct FACE_BATCH_PARAM {
    char szGroupID[32];
    char szFolder[260];  /* with at least one separator before its name, as in "./staff" */
    int32_t nNamingMode; /* QVNET_FACE_NAME_... */
    int32_t nThreshold;  /* of every new person */
} FACE_BATCH_PARAM;

/*
 * Prepares adding persons from the files that end in .jpg or .jpeg in a folder and the folders below it. Each gets
 * three pictures at most, none whose path is longer than 259 characters, and none of 1 MiB (1048576 bytes) or more:
 * make larger photos smaller first. Returns the handle, or 0.
 *
 * The callback tells of each person that was added, also if the device has refused the pictures, but not of one without
 * a picture that could be sent. The batch fails at once when three persons in a row are refused, and at its end when
 * any was, or was not told of. A lost connection ends it, with or without a report.
 */
QVNET_API int32_t QVNET_FACE_BatchAdd(int32_t lLoginID, const FACE_BATCH_PARAM* pParam, FaceProgressCallBack cbProgress,
                                      void* pUser);

/*
 * The start looks through the folder, and fails with QVNET_ERROR_FILE when it finds nobody. A person who is being added
 * at the stop still gets the pictures, possibly after it has returned. Returns 1 or 0.
 */
QVNET_API int32_t QVNET_FACE_BatchAddControl(int32_t lHandle, int32_t nOperation);

#ifdef __cplusplus
}
#endif

#endif
