/*
 * What the examples share: each takes ADDRESS PORT USER PASSWORD, logs in, does its job and cleans up.
 */
#ifndef EXAMPLE_H
#define EXAMPLE_H

#include <qvnet/qvnet.h>
#include <stdio.h>
#include <stdlib.h>
#include <threads.h>

/* Says what has failed. Returns the status for the program's end. */
static inline int Fail(const char* szWhat) {
    fprintf(stderr, "%s: error 0x%08X (see qvnet/errors.h)\n", szWhat, QVNET_GetLastError());
    return EXIT_FAILURE;
}

static inline void SleepMs(int nMilliseconds) {
    const struct timespec time = {nMilliseconds / 1000, nMilliseconds % 1000 * 1000000};
    thrd_sleep(&time, NULL);
}

/* A job gets the login, what the device has told of itself, and the arguments behind the password. */
typedef int (*Job)(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments);

/* szMore names the job's own arguments, of which there are nMore. */
static inline int RunExample(int nArguments, char** pArguments, const char* szMore, int nMore, Job job) {
    if (nArguments != 5 + nMore) {
        fprintf(stderr, "Usage: %s ADDRESS PORT USER PASSWORD %s\n", pArguments[0], szMore);
        return 2;
    }
    LoginRequestV30 request = {.nLoginType = QVNET_LOGIN_ADDRESS, .nPort = (uint32_t)atoi(pArguments[2])};
    snprintf(request.szAddress, sizeof(request.szAddress), "%s", pArguments[1]);
    snprintf(request.szUserName, sizeof(request.szUserName), "%s", pArguments[3]);
    snprintf(request.szPassword, sizeof(request.szPassword), "%s", pArguments[4]);
    if (!QVNET_Init(NULL, NULL)) return Fail("The library can't start");

    int nStatus = EXIT_FAILURE;
    LoginErrorInfo error;
    DeviceInfoV30 device;
    const int32_t lLoginID = QVNET_Login_V30(&request, &error, &device, 0);
    if (lLoginID) {
        nStatus = job(lLoginID, &device, pArguments + 5);
        QVNET_Logout(lLoginID); /* ends whatever the job has left running */
    } else {
        fprintf(stderr, "The login has failed: %s\n", error.szText);
        if (error.nRemainingAttempts >= 0) fprintf(stderr, "Attempts left: %d\n", error.nRemainingAttempts);
    }
    QVNET_Cleanup();
    return nStatus;
}

#endif
