/* An application written in C that knows the library only from where it is installed. */
#include <qvnet/qvnet.h>
#include <stddef.h>

int main(void) {
    if (!QVNET_Init(NULL, NULL)) return 1;
    /* This program is no saved stream. Only the player can tell that: without it the error is another. */
    const int bPlayer =
        !QVNET_PlayBackLocalFile("/proc/self/exe", (void*)1, NULL, NULL) && QVNET_GetLastError() == QVNET_ERROR_FILE;
    QVNET_Cleanup();
    return bPlayer ? 0 : 2;
}
