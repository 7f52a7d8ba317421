#include "qvnet/device_config.h"

#include "api/config/config_api_server.h"

int32_t QVNET_GetDevConfig(int32_t lLoginID, uint32_t dwCommand, int32_t lChannel, void* pBuffer, uint32_t dwSize,
                           uint32_t* pdwReturned, uint32_t nWait) {
    return QVNET_GetDevConfigEx(lLoginID, dwCommand, 0, lChannel, pBuffer, dwSize, pdwReturned, nWait);
}

int32_t QVNET_GetDevConfigEx(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel, void* pBuffer,
                             uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait) {
    return Report([&] {
        return CConfigApiServer::GetDevConfig(lLoginID, dwCommand, dwExtra, lChannel, pBuffer, dwSize, pdwReturned,
                                              nWait);
    });
}

int32_t QVNET_SetDevConfig(int32_t lLoginID, uint32_t dwCommand, int32_t lChannel, const void* pBuffer, uint32_t dwSize,
                           uint32_t nWait) {
    return QVNET_SetDevConfigEx(lLoginID, dwCommand, 0, lChannel, pBuffer, dwSize, nWait);
}

int32_t QVNET_SetDevConfigEx(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                             const void* pBuffer, uint32_t dwSize, uint32_t nWait) {
    return Report(
        [&] { return CConfigApiServer::SetDevConfig(lLoginID, dwCommand, dwExtra, lChannel, pBuffer, dwSize, nWait); });
}

int32_t QVNET_QueryDeviceTime(int32_t lLoginID, DateTime* pTime, uint32_t nWait) {
    return Report([&] { return CConfigApiServer::QueryDeviceTime(lLoginID, pTime, nWait); });
}

int32_t QVNET_SetupDeviceTime(int32_t lLoginID, const DateTime* pTime) {
    return Report([&] { return CConfigApiServer::SetupDeviceTime(lLoginID, pTime); });
}

int32_t QVNET_SetupChannelOsdString(int32_t lLoginID, int32_t lChannel, const ChannelOsdString* pString,
                                    uint32_t nSize) {
    return Report([&] { return CConfigApiServer::SetupChannelOsdString(lLoginID, lChannel, pString, nSize); });
}

int32_t QVNET_SetMaxFlux(int32_t, uint32_t) {
    return 0;
}
