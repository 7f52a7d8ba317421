#include "qvnet/channel_states.h"

#include "api/settings/common_f5_api_server.h"
#include "f5/channel_states.h"

int32_t QVNET_GetChannelRecordState(int32_t lLoginID, CHANNEL_RECORD_STATE_INFO* pInfo) {
    return GetF5<CJsonChannelRecordState>(lLoginID, pInfo);
}

int32_t QVNET_GetChannelStreamState(int32_t lLoginID, CHANNEL_STREAM_STATE_CFG* pConfig) {
    return GetF5<JsonChannelStreamState>(lLoginID, pConfig);
}
int32_t QVNET_SetChannelStreamState(int32_t lLoginID, const CHANNEL_STREAM_STATE_CFG* pConfig) {
    return SetF5<JsonChannelStreamState>(lLoginID, pConfig);
}
