#include "qvnet/card_recording.h"

#include "api/oem/oem_api_server.h"
#include "api/settings/common_f5_api_server.h"
#include "f5/card_recording.h"

int32_t QVNET_GetCardOverlay(int32_t lLoginID, QVNET_CARD_OVERLAY* pConfig) {
    return GetF5<CJsonCardOverlay>(lLoginID, pConfig);
}
int32_t QVNET_SetCardOverlay(int32_t lLoginID, const QVNET_CARD_OVERLAY* pConfig) {
    return SetF5<CJsonCardOverlay>(lLoginID, pConfig);
}

int32_t QVNET_Insert_Card(int32_t lLoginID, const char* szCardNo, int32_t nStatus) {
    return Forward<&COEMApiServer::Insert_Card>(lLoginID, szCardNo, nStatus);
}
int32_t QVNET_GetCardOperatorTime(int32_t lLoginID, int32_t* pnBeforePush, int32_t* pnAfterPop) {
    return Forward<&COEMApiServer::GetCardOperatorTime>(lLoginID, pnBeforePush, pnAfterPop);
}
int32_t QVNET_SetCardOperatorTime(int32_t lLoginID, int32_t nBeforePush, int32_t nAfterPop) {
    return Forward<&COEMApiServer::SetCardOperatorTime>(lLoginID, nBeforePush, nAfterPop);
}

int32_t QVNET_GetRecordingTime(int32_t lLoginID, int32_t* pnDaysLimit, int32_t* pnChannelCount) {
    return Forward<&COEMApiServer::GetRecordingTime>(lLoginID, pnDaysLimit, pnChannelCount);
}
int32_t QVNET_SetRecordingTime(int32_t lLoginID, int32_t nDaysLimit, int32_t nChannelCount) {
    return Forward<&COEMApiServer::SetRecordingTime>(lLoginID, nDaysLimit, nChannelCount);
}
int32_t QVNET_CalculateLeftRecordingTime(int32_t lLoginID, int32_t* pnDays) {
    return Forward<&COEMApiServer::CalculateLeftRecordingTime>(lLoginID, pnDays);
}

int32_t QVNET_Firmware_Upgrade(int32_t lLoginID, const char* szFileName) {
    return Forward<&COEMApiServer::Firmware_Upgrade>(lLoginID, szFileName);
}
