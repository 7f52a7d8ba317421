/*
 * Reads a setting, changes it and writes it back, here the name of the first channel:
 *
 *     rename_channel ADDRESS PORT USER PASSWORD NAME
 */
#include <string.h>

#include "example.h"

static int Rename(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments) {
    char names[32][32] = {{0}};
    int32_t nCount = 0;
    if (!QVNET_QueryChannelName(lLoginID, names[0], sizeof(names), &nCount, 0)) return Fail("The names can't be read");
    printf("The first channel was \"%.32s\".\n", names[0]);

    snprintf(names[0], sizeof(names[0]), "%s", pArguments[0]);
    if (!QVNET_SetupChannelName(lLoginID, names[0], sizeof(names))) return Fail("The names can't be written");

    if (!QVNET_QueryChannelName(lLoginID, names[0], sizeof(names), &nCount, 0)) return Fail("The names can't be read");
    printf("Now it is \"%.32s\".\n", names[0]);
    return strncmp(names[0], pArguments[0], sizeof(names[0]) - 1) == 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}

int main(int nArguments, char** pArguments) {
    return RunExample(nArguments, pArguments, "NAME", 1, Rename);
}
