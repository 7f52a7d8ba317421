#include "qvnet/decoder_nodes.h"

#include <cstring>

#include "api/decoders/decoder_api_server.h"
#include "f6/decoder_nodes.h"
#include "message/f6_results.h"

namespace {

using Server = CDecoderApiServer;

int32_t GetReason(int32_t nResult) {
    switch (nResult) {
        case kF6Failed:
            return QVNET_NODE_FAILED;
        case kF6NotConnected:
            return QVNET_NODE_NOT_CONNECTED;
        case kF6WrongPassword:
            return QVNET_NODE_WRONG_PASSWORD;
        case kF6NoDecoder:
            return QVNET_NODE_NO_DECODER;
        case kF6AddressExists:
            return QVNET_NODE_ADDRESS_EXISTS;
        case kF6InOtherWall:
            return QVNET_NODE_IN_OTHER_WALL;
        default:
            return 0;
    }
}

}  // namespace

int32_t QVNET_NVD_SearchDev(int32_t lLoginID, NVD_NODE_SEARCH_INFO* pFound, int32_t nCapacity, int32_t* pnCount,
                            uint32_t nWait) {
    return ApiCall([&] {
        CF6JsonNVDSearch message;
        return ReadF6Records(lLoginID, message, "decoderNode.searchNode", pFound, nCapacity, pnCount, nWait);
    });
}

int32_t QVNET_NVD_SetDevIp(int32_t lLoginID, const char* szMAC, const NVD_NODE_ADDR* pAddress, int32_t* pnReason,
                           uint32_t nWait) {
    constexpr size_t kShortestMAC = 10;
    return ApiCall([&] {
        if (!szMAC || strnlen(szMAC, kShortestMAC) < kShortestMAC || !pAddress) return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonNVDSetIP message(szMAC);
        const int32_t nDone = Server::Write(lLoginID, message, "decoderNode.modifyAddr", pAddress, nWait);
        const int32_t nReason = GetReason(message.m_nResult);
        if (pnReason) *pnReason = nReason <= QVNET_NODE_WRONG_PASSWORD ? nReason : 0;
        return nDone;
    });
}

int32_t QVNET_NVD_AddNode(int32_t lLoginID, const NVD_NODE_ADDR* pAddress, char* szNodeID, int32_t nSize,
                          int32_t* pnReason, uint32_t nWait) {
    return ApiCall([&] {
        if (!pAddress || !HasText(pAddress->szDeviceIP) || !szNodeID || nSize < 1)
            return ToResult(QVNET_ERROR_PARAMETER);
        CF6JsonNVDAddNode message;
        message.m_pInput = pAddress;
        const std::span output(reinterpret_cast<uint8_t*>(szNodeID), static_cast<size_t>(nSize));
        size_t nLength = 0;
        const int32_t nDone =
            CCommonF6ApiServer::CallF6Method(lLoginID, message, "decoderNode.addNode", output, nLength, -1, nWait);
        if (pnReason) *pnReason = GetReason(message.m_nResult);
        return nDone;
    });
}

int32_t QVNET_NVD_DelNode(int32_t lLoginID, const char* szNodeID) {
    return ApiCall([&] {
        if (!HasText(szNodeID)) return ToResult(QVNET_ERROR_PARAMETER);
        return Server::Write(lLoginID, CF6JsonNVDDelNode(), "decoderNode.delNode", szNodeID);
    });
}

int32_t QVNET_NVD_ModifyNode(int32_t lLoginID, const char* szNodeID, const NVD_NODE_ADDR* pAddress) {
    return ApiCall([&] {
        if (!HasText(szNodeID) || !pAddress || !HasText(pAddress->szDeviceIP)) return ToResult(QVNET_ERROR_PARAMETER);
        return Server::Write(lLoginID, CF6JsonNVDEditNode(szNodeID), "decoderNode.modifyNode", pAddress);
    });
}

int32_t QVNET_NVD_GetNodeState(int32_t lLoginID, NVD_NODE_LIST* pList, int32_t nWait) {
    return Forward<&Server::GetNodeState>(lLoginID, pList, nWait);
}

int32_t QVNET_NVD_OperateParent(int32_t lLoginID, int32_t nOperation, NVD_NODE_MASTER* pMaster) {
    return ApiCall([&] {
        CF6JsonNVDNodeMaster message;
        if (nOperation == QVNET_MASTER_GET)
            return ReadF6(lLoginID, message, "decoderNode.getMaster", pMaster, Server::kWaitMs);
        if (nOperation != QVNET_MASTER_SET) return ToResult(QVNET_ERROR_PARAMETER);
        message.SetMaster(pMaster);
        return Server::Exec(lLoginID, message, "decoderNode.setMaster");
    });
}
