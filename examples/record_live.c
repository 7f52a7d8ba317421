/*
 * Records what the first channel sees and hears. A name that ends in ".mp4" makes an MP4 file:
 *
 *     record_live ADDRESS PORT USER PASSWORD SECONDS FILE
 */
#include "example.h"

static int Record(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments) {
    const int32_t lPlayHandle = QVNET_RealPlay(lLoginID, 0, NULL);
    if (!lPlayHandle) return Fail("The live view can't start");
    if (!QVNET_SaveRealData(lPlayHandle, pArguments[1])) return Fail("The file can't be made");
    QVNET_MakeKeyFrame(lLoginID, 0, 0); /* the file begins with the next key picture */
    SleepMs(1000 * atoi(pArguments[0]));
    if (!QVNET_StopSaveRealData(lPlayHandle)) return Fail("The file can't be written");
    QVNET_StopRealPlay(lPlayHandle);
    printf("Recorded %s\n", pArguments[1]);
    return EXIT_SUCCESS;
}

int main(int nArguments, char** pArguments) {
    return RunExample(nArguments, pArguments, "SECONDS FILE", 2, Record);
}
