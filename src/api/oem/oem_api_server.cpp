#include "api/oem/oem_api_server.h"

#include "api/settings/f5_commands.h"

// Each command has its own last error for a missing login, and applications may rely on it.

int32_t COEMApiServer::Insert_Card(int32_t lLoginID, const char* szCardNo, int32_t nStatus) {
    return SetF5Values(
        lLoginID, "HDMI_INSERT_CARD",
        {.nNoLogin = QVNET_ERROR_FAILED, .integers = {{"status", nStatus}}, .texts = {{"CardNo", szCardNo}}});
}

int32_t COEMApiServer::GetCardOperatorTime(int32_t lLoginID, int32_t* pnBeforePush, int32_t* pnAfterPop) {
    return GetF5Values(lLoginID, "CARD_OPERATORTIME", {{"BeforPushCard", pnBeforePush}, {"AfterPopCard", pnAfterPop}});
}

int32_t COEMApiServer::SetCardOperatorTime(int32_t lLoginID, int32_t nBeforePush, int32_t nAfterPop) {
    return SetF5Values(
        lLoginID, "CARD_OPERATORTIME",
        {.nNoLogin = QVNET_ERROR_FAILED, .integers = {{"BeforPushCard", nBeforePush}, {"AfterPopCard", nAfterPop}}});
}

int32_t COEMApiServer::GetRecordingTime(int32_t lLoginID, int32_t* pnDaysLimit, int32_t* pnChannelCount) {
    return GetF5Values(lLoginID, "RECORDING_TIME",
                       {{"RecordDaysLimit", pnDaysLimit}, {"ChannelCount", pnChannelCount}});
}

int32_t COEMApiServer::SetRecordingTime(int32_t lLoginID, int32_t nDaysLimit, int32_t nChannelCount) {
    return SetF5Values(lLoginID, "RECORDING_TIME",
                       {.nNoLogin = QVNET_ERROR_FAILED,
                        .integers = {{"RecordDaysLimit", nDaysLimit}, {"ChannelCount", nChannelCount}}});
}

int32_t COEMApiServer::CalculateLeftRecordingTime(int32_t lLoginID, int32_t* pnDays) {
    return GetF5Values(lLoginID, "CALCULATE_LEFT_RECORDINGTIME", {{"RecordDaysLeft", pnDays}});
}

int32_t COEMApiServer::Firmware_Upgrade(int32_t lLoginID, const char* szFileName) {
    return SetF5Values(lLoginID, "FIRMWARE_UPGRADE",
                       {.nNoLogin = QVNET_ERROR_PARAMETER, .texts = {{"filename", szFileName}}});
}
