#include "qvnet/network_cards.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/network_cards.h"

int32_t QVNET_GetNetCardMode(int32_t lLoginID, NET_CARD_MODE_CFG* pConfig) {
    return GetF5<CJosnNetCardMode>(lLoginID, pConfig);
}
int32_t QVNET_SetNetCardMode(int32_t lLoginID, const NET_CARD_MODE_CFG* pConfig) {
    return SetF5<CJosnNetCardMode>(lLoginID, pConfig, {.nWaitMs = 5000});
}
int32_t QVNET_GetNetCardIPInfo(int32_t lLoginID, NET_CARD_IP_LIST* pInfo) {
    return GetF5<CJsonNetCardIPInfo>(lLoginID, pInfo);
}
