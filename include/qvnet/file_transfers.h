/*
 * Files between the application's disk and a device: firmware, the device's configuration, the sounds of its alarms.
 *
 * A transfer has a handle from its start to its stop, which each start needs, also when the transfer has ended by
 * itself. A logout, and the reconnection of a lost device, end it without a report and free its handle. It reports on
 * threads of the library, from where it may be stopped, and not any more once the stop has returned.
 *
 * A path has 259 characters at most; a longer one fails with QVNET_ERROR_FILE. The callbacks may be null.
 */
#ifndef QVNET_FILE_TRANSFERS_H
#define QVNET_FILE_TRANSFERS_H

#include <stdint.h>

#include "qvnet/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/*
 * Positions of the last report. Firmware is installed, or rejected, only with the total 0. A sound that the device has
 * not taken ends with -1, too: see QVNET_UploadAudio.
 */
#define QVNET_TRANSFER_DONE (-1)
#define QVNET_TRANSFER_FAILED (-2)
#define QVNET_TRANSFER_REFUSED (-3) /* by the device; of an import only */

/* How far a transfer is, in bytes. Each kind says below how it reports its end. */
typedef void (*TransferProgressCallBack)(int32_t lHandle, int32_t nTotal, int32_t nPosition, void* pUser);

/* --- Firmware --- */

/*
 *   nTotal  nPosition
 *   size    above 0    so much has been sent
 *   size    -1         all has been sent
 *   -1      0 or more  the device's own progress in installing it
 *   0       -1         the device has installed it
 *   0       -2         the device has rejected it, or not all of the file could be read or sent
 *   0       0          the device has said something else
 */
typedef void (*UpgradeCallBack)(int32_t lLoginID, int32_t lUpgradeID, int32_t nTotal, int32_t nPosition, void* pUser);

/*
 * Announces a firmware file to a device; QVNET_SendUpgrade then sends it. What the two types mean is up to the device.
 *
 * Returns the handle, or 0: QVNET_ERROR_FILE, QVNET_ERROR_NO_ANSWER, QVNET_ERROR_NOT_SUPPORTED when the device refuses,
 * or QVNET_ERROR_NOT_NOW while another upgrade of the login runs: from QVNET_SendUpgrade to its last report, or its
 * stop. Of several files that are announced only the last can be sent.
 */
QVNET_API int32_t QVNET_StartUpgrade_V30(int32_t lLoginID, int32_t nType, int32_t nSubType, const char* szFileName,
                                         UpgradeCallBack cbUpgrade, void* pUser);
/* The same with the sub-type 0. */
QVNET_API int32_t QVNET_StartUpgradeEx(int32_t lLoginID, int32_t nType, const char* szFileName,
                                       UpgradeCallBack cbUpgrade, void* pUser);
/* The same with the type that the file's first bytes tell. QVNET_ERROR_PARAMETER when they are those of no firmware. */
QVNET_API int32_t QVNET_StartUpgrade(int32_t lLoginID, const char* szFileName, UpgradeCallBack cbUpgrade, void* pUser);

/* Begins to send, and returns 1 at once. QVNET_ERROR_NOT_NOW from then until the device's verdict. */
QVNET_API int32_t QVNET_SendUpgrade(int32_t lUpgradeID);
QVNET_API int32_t QVNET_StopUpgrade(int32_t lUpgradeID);

/* --- The configuration. A login has one import and one export at a time. The types are the device's own. --- */

/*
 * Gives a device a configuration file of a type. The last report has the total 0 and the device's result as its
 * position: -1 taken, -2 or -3 not taken; -2 also when the file couldn't be read or the device hasn't answered.
 *
 * Returns the handle, or 0: QVNET_ERROR_NO_ANSWER, QVNET_ERROR_NOT_SUPPORTED, QVNET_ERROR_FILE. The last error stays as
 * it is when the login's last import hasn't been stopped, and when the device isn't ready.
 */
QVNET_API int32_t QVNET_ImportConfigFile(int32_t lLoginID, int32_t nType, const char* szFileName,
                                         TransferProgressCallBack cbProgress, void* pUser, uint32_t dwReserved);
QVNET_API int32_t QVNET_StopImportCfgFile(int32_t lImportID);

/*
 * Saves a device's configuration file of a type; one of 0 bytes leaves no file. The file is closed before the last
 * report, which has the position -1, or -2 when not all of it could be saved; it is (0, 0) when the device breaks off.
 *
 * Returns the handle, or 0: QVNET_ERROR_NOT_NOW until the login's last export has been stopped or broken off (then its
 * handle serves again), QVNET_ERROR_NO_ANSWER, QVNET_ERROR_NOT_SUPPORTED. The file is made only once the device has
 * agreed; when that fails the last error stays as it is.
 */
QVNET_API int32_t QVNET_ExportConfigFile(int32_t lLoginID, int32_t nType, const char* szFileName,
                                         TransferProgressCallBack cbProgress, void* pUser);
QVNET_API int32_t QVNET_StopExportCfgFile(int32_t lExportID);

/* --- Sounds --- */

/*
 * Gives a device the sound for the alarms of an analytics rule.
 *
 * nChannel    0 to 1023, or -1 for none
 * szFileName  a WAV file with the plain header of 44 bytes and PCM samples, of any rate, width and number of channels
 *
 * The last report is (size, size), or (-1, -1) when the device hasn't taken the sound or its format is unknown.
 * Returns the handle, or 0.
 */
QVNET_API int32_t QVNET_UploadAudio(int32_t lLoginID, int32_t nRuleType, int32_t nChannel, const char* szFileName,
                                    uint32_t dwReserved, TransferProgressCallBack cbProgress, void* pUser);
/* The device keeps what it has got so far. */
QVNET_API int32_t QVNET_StopUploadAudio(int32_t lUploadID);

#ifdef __cplusplus
}
#endif

#endif
