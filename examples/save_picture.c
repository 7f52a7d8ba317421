/*
 * Decodes the live video of the first channel, without a window, and saves one picture as JPEG or BMP:
 *
 *     save_picture ADDRESS PORT USER PASSWORD FILE
 */
#include <stdatomic.h>
#include <stdbool.h>

#include "example.h"

static atomic_bool g_bDecoded;

/* The buffer holds the picture as YUV 4:2:0, for applications that work on it themselves. */
static void OnPicture(int32_t lPlayHandle, uint32_t nDataType, const uint8_t* pBuffer, uint32_t nLength, void* pInfo,
                      void* pUser) {
    g_bDecoded = true;
}

static int Save(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments) {
    const int32_t lPlayHandle = QVNET_RealPlay(lLoginID, 0, NULL);
    if (!lPlayHandle) return Fail("The live view can't start");
    if (!QVNET_SetRealDataCallBackEx(lPlayHandle, OnPicture, NULL, QVNET_WANT_DECODED_VIDEO))
        return Fail("The player is missing");
    for (int i = 0; i < 200 && !g_bDecoded; ++i)
        SleepMs(50);

    int32_t nWidth = 0, nHeight = 0;
    if (!QVNET_GetPictureSize(lPlayHandle, &nWidth, &nHeight)) return Fail("No picture has come");
    if (!QVNET_CapturePicture(lPlayHandle, pArguments[0])) return Fail("The picture can't be saved");
    QVNET_StopRealPlay(lPlayHandle);
    printf("Saved %s, %d by %d pixels\n", pArguments[0], nWidth, nHeight);
    return EXIT_SUCCESS;
}

int main(int nArguments, char** pArguments) {
    return RunExample(nArguments, pArguments, "FILE", 1, Save);
}
