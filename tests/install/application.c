/* An application written in C that knows the library only from where it is installed. */
#include <qvnet/qvnet.h>
#include <stddef.h>

int main(void) {
    if (!QVNET_Init(NULL, NULL)) return 1;
    QVNET_Cleanup();
    return 0;
}
