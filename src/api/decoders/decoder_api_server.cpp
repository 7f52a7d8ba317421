#include "api/decoders/decoder_api_server.h"

#include <algorithm>
#include <memory>
#include <mutex>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/f6_message_calls.h"
#include "f6/decoder_nodes.h"
#include "f6/decoder_outputs.h"
#include "f6/table_helpers.h"
#include "runtime/text.h"

namespace {

// Of several with that id the last counts; null when there is none.
const NVD_VIDEO_OUT_INFO* FindOutput(const NVD_VIDEO_OUT_LIST& list, const NVD_VIDEO_OUT_INFO& like) {
    const NVD_VIDEO_OUT_INFO* pFound = nullptr;
    for (const NVD_VIDEO_OUT_INFO& output : InUse(list.stOutput, list.nCount)) {
        if (FieldText(output.szVideoOutID) == FieldText(like.szVideoOutID)) pFound = &output;
    }
    return pFound;
}

}  // namespace

int32_t CDecoderApiServer::GetNodeState(int32_t lLoginID, NVD_NODE_LIST* pList, int32_t nWait) {
    if (!pList || nWait <= 0) return ToResult(QVNET_ERROR_PARAMETER);
    const auto nWaitMs = static_cast<uint32_t>(nWait);
    if (!ReadF6(lLoginID, CF6JsonNVDNodeCfg(), "configManager.getConfig", pList, nWaitMs)) return 0;
    const auto list = std::make_unique<NVD_NODE_LIST>();
    if (!ReadF6(lLoginID, CF6JsonNVDGetNodeState(), "decoderNode.getState", list.get(), nWaitMs)) return 0;

    const auto states = InUse(list->stNode, list->nCount);
    const auto getID = [](const NVD_NODE_INFO& node) { return FieldText(node.szNodeID); };
    for (NVD_NODE_INFO& node : InUse(pList->stNode, pList->nCount)) {
        const auto it = std::ranges::find(states, getID(node), getID);
        if (it != states.end()) node.nState = it->nState;
    }
    return 1;
}

int32_t CDecoderApiServer::GetVideoOutCfg(int32_t lLoginID, NVD_VIDEO_OUT_LIST* pList, int32_t nWait) {
    if (!pList || nWait <= 0) return ToResult(QVNET_ERROR_PARAMETER);
    const auto nWaitMs = static_cast<uint32_t>(nWait);
    if (!ReadF6(lLoginID, CF6JsonNVDOutCfg(), "configManager.getConfig", pList, nWaitMs)) return 0;
    const auto states = std::make_unique<NVD_VIDEO_OUT_LIST>();  // stays empty when the call fails
    ReadF6(lLoginID, CF6JsonNVDOutState(), "decoderVideoOut.getState", states.get(), nWaitMs);

    for (NVD_VIDEO_OUT_INFO& output : InUse(pList->stOutput, pList->nCount)) {
        if (const NVD_VIDEO_OUT_INFO* const pState = FindOutput(*states, output)) output.nStatus = pState->nStatus;
        CF6JsonNVDOutModes modes(FieldText(output.szVideoOutID));
        if (!ReadF6(lLoginID, modes, "decoderVideoOut.enumModes", &output.stSupportedMode, nWaitMs)) {
            output.nStatus = QVNET_VIDEO_OUT_NOT_CONNECTED;
        }
    }
    return 1;
}

int32_t CDecoderApiServer::SetVideoOutCfg(int32_t lLoginID, const NVD_VIDEO_OUT_LIST* pList, int32_t nWait) {
    if (!pList || nWait <= 0) return ToResult(QVNET_ERROR_PARAMETER);
    const auto nWaitMs = static_cast<uint32_t>(nWait);
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return ToResult(QVNET_ERROR_INVALID_HANDLE);
    const auto merged = std::make_unique<NVD_VIDEO_OUT_LIST>();
    CF6JsonNVDOutCfg table;
    table.m_pInput = merged.get();
    const auto change = [&](CJsonRef params) -> uint32_t {
        if (table.m_nResult < 0) return QVNET_ERROR_FAILED;
        if (!table.ReadTable(params.View(), *merged)) return QVNET_ERROR_WRONG_ANSWER;
        for (NVD_VIDEO_OUT_INFO& output : InUse(merged->stOutput, merged->nCount)) {
            if (const NVD_VIDEO_OUT_INFO* const pChanged = FindOutput(*pList, output)) output = *pChanged;
        }
        return table.ChangeTable(params) ? kSuccess : QVNET_ERROR_WRONG_ANSWER;
    };
    std::lock_guard lock(device->GetConfigMutex());
    return ToResult(ChangeF6Config(lLoginID, table, -1, nWaitMs, change), kClearLastError);
}
