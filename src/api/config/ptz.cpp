#include "qvnet/ptz.h"

#include "api/config/config_api_server.h"

int32_t QVNET_QVPTZControlEx(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwParam1,
                             uint32_t dwParam2, uint32_t dwParam3, int32_t bStop) {
    return Report([&] {
        return CConfigApiServer::QVPTZControlEx(lLoginID, lChannel, dwCommand, dwParam1, dwParam2, dwParam3, bStop);
    });
}

int32_t QVNET_QVPTZControl(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint8_t byParam1, uint8_t byParam2,
                           uint8_t byParam3, int32_t bStop) {
    return QVNET_QVPTZControlEx(lLoginID, lChannel, dwCommand, byParam1, byParam2, byParam3, bStop);
}

int32_t QVNET_PTZControl(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwSpeed, int32_t bStop) {
    return QVNET_QVPTZControlEx(lLoginID, lChannel, dwCommand, dwSpeed, dwSpeed, dwSpeed, bStop);
}
