/*
 * Everything that the library offers. Each family of functions has a header of its own, which can be included alone.
 *
 *     static void OnDisconnect(int32_t lLoginID, const char* szDevIP, int32_t nDevPort, void* pUser) { ... }
 *
 *     QVNET_Init(OnDisconnect, NULL);
 *     QVNET_SetAutoReconnect(OnReconnect, NULL);
 *     int32_t lLoginID = QVNET_Login("192.0.2.10", nPort, szUserName, szPassword, &device, &nReason);
 *     if (lLoginID == 0) ...
 *     QVNET_Logout(lLoginID);
 *     QVNET_Cleanup();
 *
 * What holds for all functions:
 *
 * - A result of 0 means failure unless the function says otherwise, and QVNET_GetLastError then tells why.
 * - They may be called by any thread, several at a time, and from inside callbacks; QVNET_Cleanup is the only one that
 *   is refused there.
 * - Those that ask a device wait for its answer. A wait is given in milliseconds; 0 is the one that
 *   QVNET_SetNetworkParam has set.
 * - Texts are UTF-8. In a structure they end with a zero byte, which a text of the caller may leave out when it fills
 *   its field.
 */
#ifndef QVNET_QVNET_H
#define QVNET_QVNET_H

#include "qvnet/alarm_io.h"
#include "qvnet/amr.h"
#include "qvnet/analytics_linkage.h"
#include "qvnet/analytics_scenes.h"
#include "qvnet/ddns.h"
#include "qvnet/device_config.h"
#include "qvnet/device_log.h"
#include "qvnet/device_state.h"
#include "qvnet/errors.h"
#include "qvnet/f5_text.h"
#include "qvnet/f6_device.h"
#include "qvnet/f6_text.h"
#include "qvnet/login.h"
#include "qvnet/management.h"
#include "qvnet/network_access.h"
#include "qvnet/network_cards.h"
#include "qvnet/nvr_channels.h"
#include "qvnet/obsolete.h"
#include "qvnet/ptz.h"
#include "qvnet/system_info.h"
#include "qvnet/wifi.h"

#endif
