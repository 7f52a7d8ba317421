/*
 * Common settings of a device, each with a structure of its own. They travel as F5 messages: JSON texts that name a
 * setting.
 */
#ifndef QVNET_SETTINGS_H
#define QVNET_SETTINGS_H

#include <stdint.h>

#include "qvnet/ddns.h"
#include "qvnet/export.h"
#include "qvnet/network_access.h"
#include "qvnet/network_cards.h"
#include "qvnet/wifi.h"

#ifdef __cplusplus
extern "C" {
#endif

/* --- Features --------------------------------------------------------------------------------------------------- */

/*
 * Reads the features that the device has switched on. Returns 1 or 0.
 */
QVNET_API int32_t QVNET_Dev_Enable(int32_t lLoginID, DEVICE_ENABLE_INFO* pInfo);

/* --- Network ---------------------------------------------------------------------------------------------------- */

/* All of these return 1 or 0. A structure that is read is cleared first. */

/* Whether Wi-Fi is on, and whether the device connects by itself. */
QVNET_API int32_t QVNET_GetWifiEnable(int32_t lLoginID, WIFI_ENABLE_CFG* pConfig);
QVNET_API int32_t QVNET_SetWifiEnable(int32_t lLoginID, const WIFI_ENABLE_CFG* pConfig);
QVNET_API int32_t QVNET_GetWifiConnType(int32_t lLoginID, WIFI_ENABLE_CFG* pConfig);
QVNET_API int32_t QVNET_SetWifiConnType(int32_t lLoginID, const WIFI_ENABLE_CFG* pConfig);

/* The network that the device is in, and those that it sees. */
QVNET_API int32_t QVNET_GetWifiCfg(int32_t lLoginID, WIFI_CONFIG_INFO* pConfig);
QVNET_API int32_t QVNET_SetWifiCfg(int32_t lLoginID, const WIFI_CONFIG_INFO* pConfig);
QVNET_API int32_t QVNET_ScanWifiNetwork(int32_t lLoginID, WIFI_NETWORK_LIST* pNetworks);

/* Registers the device with a service for dynamic DNS, and reads how its registrations are. */
QVNET_API int32_t QVNET_DdnsRegister(int32_t lLoginID, const DDNS_REGISTER_CFG* pConfig);
QVNET_API int32_t QVNET_GetDdnsState(int32_t lLoginID, DDNS_STATE_INFO* pInfo);

/* How the network cards of a recorder work together. */
QVNET_API int32_t QVNET_GetNetCardMode(int32_t lLoginID, NET_CARD_MODE_CFG* pConfig);
QVNET_API int32_t QVNET_SetNetCardMode(int32_t lLoginID, const NET_CARD_MODE_CFG* pConfig);

/* --- Any setting, as text --------------------------------------------------------------------------------------- */

/*
 * Sends a request such as {"Request":{"OperateType":"GetConfig","Name":"UPNP_STATE"}} and gets the device's answer.
 *
 * szRequest  the text, with a zero byte at its end
 * szReply    gets the answer, with a zero byte at its end; the rest of the buffer is filled with zeros
 * nSize      the size of that buffer
 * pnResult   gets the device's result code; 0 when the device hasn't given one
 *
 * Returns 1 or 0. An answer that doesn't fit fails with 0x80000016.
 */
QVNET_API int32_t QVNET_GetNewDevConfig(int32_t lLoginID, const char* szRequest, char* szReply, uint32_t nSize,
                                        int32_t* pnResult, uint32_t nWait);

/*
 * Sends a request whose answer is only a result, such as one with "SetConfig".
 *
 * szRequest      the text, of nLength bytes
 * pnResult       gets the device's result code
 * pnSecondResult gets its second one; both are 0 when the device hasn't given any
 *
 * Returns 1 or 0.
 */
QVNET_API int32_t QVNET_SetNewDevConfig(int32_t lLoginID, const char* szRequest, uint32_t nLength, int32_t* pnResult,
                                        int32_t* pnSecondResult, uint32_t nWait);

#ifdef __cplusplus
}
#endif

#endif
