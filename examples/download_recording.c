/*
 * Lists what the first channel has recorded today, by the device's clock, and fetches the last of it as MP4:
 *
 *     download_recording ADDRESS PORT USER PASSWORD FILE
 */
#include <stdatomic.h>
#include <stdbool.h>

#include "example.h"

typedef struct Progress {
    atomic_int nCalls;
    atomic_bool bFailed;
    atomic_bool bEnded;
    uint32_t nTenths; /* that have been shown */
} Progress;

static void OnPosition(int32_t lFileHandle, uint32_t nTotal, uint32_t nPosition, void* pUser) {
    Progress* pProgress = pUser;
    ++pProgress->nCalls;
    if (nPosition == QVNET_DOWNLOAD_FAILED) {
        pProgress->bFailed = true;
    } else if (nPosition == QVNET_POSITION_END) {
        pProgress->bEnded = true;
    } else if (nTotal > 0 && 10ULL * nPosition / nTotal > pProgress->nTenths) {
        printf("%u%% ", 10 * ++pProgress->nTenths);
        fflush(stdout);
    }
}

static int Fetch(int32_t lLoginID, const RecordFileInfo* pRecord, const char* szPath) {
    Progress progress = {0};
    QVNET_SetDownloadFileMode(lLoginID, QVNET_DOWNLOAD_MP4);
    const int32_t lFileHandle = QVNET_DownloadByRecordFile(lLoginID, pRecord, szPath, OnPosition, &progress);
    if (!lFileHandle) return Fail("The download can't start");
    /* Gives up after ten seconds without a piece. */
    for (int nSilent = 0; nSilent < 100 && !progress.bEnded; SleepMs(100))
        nSilent = atomic_exchange(&progress.nCalls, 0) > 0 ? 0 : nSilent + 1;
    QVNET_StopDownload(lFileHandle);
    const bool bWhole = progress.bEnded && !progress.bFailed;
    printf("\n%s %s\n", bWhole ? "Downloaded" : "Something is missing in", szPath);
    return bWhole ? EXIT_SUCCESS : EXIT_FAILURE;
}

static int Download(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments) {
    DateTime now;
    if (!QVNET_QueryDeviceTime(lLoginID, &now, 0)) return Fail("The clock can't be read");
    const DateTime midnight = {now.dwYear, now.dwMonth, now.dwDay, 0, 0, 0};
    RecordFileInfo records[100];
    int32_t nCount = 0;
    if (!QVNET_QueryRecordFile(lLoginID, 0, 0, &midnight, &now, NULL, records, sizeof(records), &nCount, 0, 0)) {
        return Fail("The search has failed");
    }
    printf("Recordings of today: %d\n", nCount);
    for (int32_t i = 0; i < nCount; ++i) {
        const DateTime* pStart = &records[i].stStartTime;
        printf("  %02u:%02u:%02u  %u KiB\n", pStart->dwHour, pStart->dwMinute, pStart->dwSecond, records[i].nLength);
    }
    return nCount > 0 ? Fetch(lLoginID, &records[nCount - 1], pArguments[0]) : EXIT_FAILURE;
}

int main(int nArguments, char** pArguments) {
    return RunExample(nArguments, pArguments, "FILE", 1, Download);
}
