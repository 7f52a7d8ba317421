/*
 * Waits until one of the device's alarm inputs is on, a minute at most:
 *
 *     await_alarm ADDRESS PORT USER PASSWORD
 */
#include <stdatomic.h>
#include <stdbool.h>

#include "example.h"

static atomic_bool g_bAlarm;

/* Runs on a thread of the library. */
static void OnMessage(int32_t nCode, int32_t lLoginID, const void* pBuffer, uint32_t dwLength, const char* szDevIP,
                      int32_t nDevPort, void* pUser) {
    if (nCode != QVNET_MSG_ALARM_INPUTS) return;
    const uint8_t* pInputs = pBuffer;
    for (uint32_t i = 0; i < dwLength; ++i) {
        if (!pInputs[i]) continue;
        printf("Alarm at input %u of %s\n", i + 1, szDevIP);
        g_bAlarm = true;
    }
}

static int Listen(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments) {
    QVNET_SetDVRMessCallBack(OnMessage, NULL);
    if (!QVNET_StartListenEx(lLoginID)) return Fail("Alarms can't be subscribed to");
    for (int i = 0; i < 600 && !g_bAlarm; ++i)
        SleepMs(100);
    QVNET_StopListen(lLoginID);
    if (!g_bAlarm) fprintf(stderr, "No alarm has come.\n");
    return g_bAlarm ? EXIT_SUCCESS : EXIT_FAILURE;
}

int main(int nArguments, char** pArguments) {
    return RunExample(nArguments, pArguments, "", 0, Listen);
}
