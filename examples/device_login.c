/*
 * Logs in to a device and tells what it is:
 *
 *     device_login ADDRESS PORT USER PASSWORD
 */
#include "example.h"

static int Describe(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments) {
    printf("Device:   %s\n", pDevice->szModel);
    printf("Serial:   %s\n", pDevice->szSerialNumber);
    printf("Software: %s\n", pDevice->szSoftwareVersion);
    printf("Channels: %u\n", pDevice->dwChanNum);
    return EXIT_SUCCESS;
}

int main(int nArguments, char** pArguments) {
    return RunExample(nArguments, pArguments, "", 0, Describe);
}
