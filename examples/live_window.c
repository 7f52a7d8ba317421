/*
 * Shows the first channel in a window of the X11 display, with sound, for some seconds:
 *
 *     live_window ADDRESS PORT USER PASSWORD SECONDS
 */
#include <stdatomic.h>
#include <string.h>
#include <xcb/xcb.h>

#include "example.h"

static atomic_int g_nPictures;

/* Before each picture is shown. Here an application would draw on it. */
static void OnDraw(int32_t lLoginID, int32_t lPlayHandle, void* hContext, void* pUser) {
    ++g_nPictures;
}

static xcb_window_t MakeWindow(xcb_connection_t* pDisplay, const char* szTitle) {
    const xcb_screen_t* pScreen = xcb_setup_roots_iterator(xcb_get_setup(pDisplay)).data;
    const xcb_window_t window = xcb_generate_id(pDisplay);
    xcb_create_window(pDisplay, XCB_COPY_FROM_PARENT, window, pScreen->root, 0, 0, 640, 480, 0,
                      XCB_WINDOW_CLASS_INPUT_OUTPUT, pScreen->root_visual, 0, NULL);
    xcb_change_property(pDisplay, XCB_PROP_MODE_REPLACE, window, XCB_ATOM_WM_NAME, XCB_ATOM_STRING, 8,
                        (uint32_t)strlen(szTitle), szTitle);
    xcb_map_window(pDisplay, window);
    xcb_flush(pDisplay);
    return window;
}

static int Play(int32_t lLoginID, xcb_window_t window, int nSeconds) {
    QVNET_RigisterDrawFun(OnDraw, NULL);
    const int32_t lPlayHandle = QVNET_RealPlay(lLoginID, 0, (void*)(uintptr_t)window);
    if (!lPlayHandle) return Fail("The live view can't start");
    QVNET_OpenSound(lPlayHandle);
    SleepMs(1000 * nSeconds);
    QVNET_StopRealPlay(lPlayHandle);
    printf("Pictures shown: %d\n", g_nPictures);
    return g_nPictures > 0 ? EXIT_SUCCESS : EXIT_FAILURE;
}

static int Show(int32_t lLoginID, const DeviceInfoV30* pDevice, char** pArguments) {
    int nStatus = EXIT_FAILURE;
    xcb_connection_t* pDisplay = xcb_connect(NULL, NULL);
    if (xcb_connection_has_error(pDisplay)) {
        fprintf(stderr, "There is no display. Is DISPLAY set?\n");
    } else {
        nStatus = Play(lLoginID, MakeWindow(pDisplay, pDevice->szModel), atoi(pArguments[0]));
    }
    xcb_disconnect(pDisplay);
    return nStatus;
}

int main(int nArguments, char** pArguments) {
    return RunExample(nArguments, pArguments, "SECONDS", 1, Show);
}
