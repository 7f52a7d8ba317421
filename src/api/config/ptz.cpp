#include "qvnet/ptz.h"

#include "api/config/config_api_server.h"
#include "api/f6/f6_exports.h"
#include "config/blocks/port_config.h"
#include "f6/ptz_link.h"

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

int32_t QVNET_GetPtzOptAttr(int32_t lLoginID, uint32_t dwProtocol, void* pAttributes, uint32_t dwSize,
                            uint32_t* pdwReturned, uint32_t nWait) {
    return Report([&] {
        if (!pAttributes || !pdwReturned || dwSize < QVNET_PTZ_OPT_ATTR_SIZE) return QVNET_ERROR_PARAMETER;
        const std::span attributes(static_cast<uint8_t*>(pAttributes), QVNET_PTZ_OPT_ATTR_SIZE);
        const uint32_t nResult = GetPtzOptAttr(lLoginID, attributes, dwProtocol, nWait);
        *pdwReturned = nResult == kSuccess ? QVNET_PTZ_OPT_ATTR_SIZE : 0;
        return nResult;
    });
}

int32_t QVNET_LinkPTZControl(int32_t lLoginID, int32_t lChannel, int32_t nOperation, void* pData) {
    constexpr uint32_t kWaitMs = 3000;
    return WithF6(lLoginID, [&] {
        if (!pData) return ToResult(QVNET_ERROR_PARAMETER);
        if (nOperation == QVNET_PTZ_LINK_GET_BINDING) {
            auto* const pBinding = static_cast<PTZ_LINK_BIND_INFO*>(pData);
            return ReadF6(lLoginID, CF6JsonPtzLinkBind(), "ptz.linkGetBindInfo", pBinding, kWaitMs, lChannel);
        }
        if (nOperation != QVNET_PTZ_LINK_MOVE) return 0;
        CF6JsonPtzLinkMove move;
        move.m_pInput = static_cast<const PTZ_LINK_MOVE_INFO*>(pData);
        return CCommonF6ApiServer::ExecF6Method(lLoginID, move, "ptz.linkMove", lChannel, kWaitMs);
    });
}
