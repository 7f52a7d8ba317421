#include "config/dev_config_converter.h"

#include <algorithm>
#include <cstring>
#include <mutex>

#include "config/config_command.h"
#include "device/requests/login_caps.h"

namespace {

enum EDirection { kGet, kSet };

// Whether the channel argument is a channel of the device. It needn't be one where it counts something else.
bool IsChannel(const CConfigCall& call, const CConfigCommand* pCommand) {
    if (call.nChannel < -1) return false;
    if (pCommand && (pCommand->eCount > kChannels || pCommand->layouts[0].nSize > 0)) return true;
    return call.nChannel < static_cast<int32_t>(call.device->GetInfo(kInfoChannelCount));
}

uint32_t CountOf(const CConfigCall& call, const CConfigCommand& command) {
    if (command.eCount == kChannels) return call.device->GetInfo(kInfoChannelCount);
    return command.eCount == kAlarmInputs ? call.device->GetInfo(kInfoAlarmInputs) : command.nEntries;
}

// What follows finds out how many bytes of the application's buffer a command uses, and for what. 0 or a failure.

uint32_t MeasureOne(const CConfigCommand& command, EDirection eDirection, CConfigCall& call) {
    size_t nNeeded = eDirection == kGet ? command.nSize : command.nSetSize;
    bool bFits = call.nSize >= nNeeded;
    if (command.sizes[0] > 0) {
        bFits = call.nSize > 0 && std::ranges::count(command.sizes, call.nSize) > 0;
        nNeeded = call.nSize;
        if (!bFits && eDirection == kSet && command.bMoreToSet) {
            nNeeded = command.sizes[0];
            bFits = call.nSize >= nNeeded;
        }
    } else if (command.layouts[0].nSize > 0) {
        const auto it = std::ranges::find(command.layouts, call.nChannel, &CConfigCommand::CLayout::nChannel);
        nNeeded = it == std::end(command.layouts) ? 0 : it->nSize;
        bFits = nNeeded > 0 && call.nSize >= nNeeded;
    } else if (eDirection == kSet && command.bSetExactly) {
        bFits = call.nSize == nNeeded;
    }
    call.nSize = nNeeded;
    if (bFits) return kSuccess;
    return eDirection == kGet ? command.nErrorShort : QVNET_ERROR_PARAMETER;
}

uint32_t MeasureMany(const CConfigCommand& command, EDirection eDirection, CConfigCall& call) {
    const bool bOfInputs = command.eCount == kAlarmInputs;
    if (bOfInputs && MayHaveUntoldInputs(call.nLoginID, *call.device)) return QVNET_ERROR_NO_ANSWER;
    const uint32_t nCount = CountOf(call, command);
    const uint32_t nMost = std::min(nCount, eDirection == kGet ? command.nMostGet : command.nMostSet);
    size_t nNeeded = command.nSize;
    if (call.nChannel >= 0 && !command.bAlways) {
        call.nFirst = static_cast<uint32_t>(call.nChannel);
        const uint32_t nSingle = eDirection == kGet ? command.nSingleGet : command.nSingleSet;
        if (call.nFirst >= std::min(nCount, nSingle)) return command.nErrorEntry;
    } else if (eDirection == kGet && command.bAsManyAsFit) {
        nNeeded *= std::min<size_t>(nMost, call.nSize / command.nSize);
    } else {
        nNeeded *= nMost;
    }
    if (call.nSize < nNeeded) return QVNET_ERROR_PARAMETER;
    call.nSize = nNeeded;
    return kSuccess;
}

uint32_t Measure(const CConfigCommand& command, EDirection eDirection, CConfigCall& call) {
    return command.eCount == kNothing ? MeasureOne(command, eDirection, call) : MeasureMany(command, eDirection, call);
}

}  // namespace

uint32_t CDevConfigConverter::GetDevConfig(int32_t nLoginID, uint32_t nCommand, int32_t nChannel, void* pBuffer,
                                           uint32_t nSize, uint32_t* pnReturned, uint32_t nWaitMs) {
    if (!pBuffer || !pnReturned) return QVNET_ERROR_PARAMETER;
    CConfigCall call = MakeConfigCall(nLoginID, nChannel, nWaitMs);
    if (!call.device) return QVNET_ERROR_INVALID_HANDLE;
    const CConfigCommand* const pCommand = FindConfigCommand(nCommand);
    if (!IsChannel(call, pCommand)) return QVNET_ERROR_PARAMETER;
    *pnReturned = 0;
    std::memset(pBuffer, 0, nSize);
    if (!pCommand || pCommand->bSetOnly) return QVNET_ERROR_PARAMETER;
    call.nSize = nSize;
    const uint32_t nMeasured = Measure(*pCommand, kGet, call);
    if (nMeasured != kSuccess) return nMeasured;

    const uint32_t nResult = pCommand->GetConverter(call.nSize).pGet(call, pBuffer, call.nSize, pCommand->bPartly);
    if (nResult == kSuccess) *pnReturned = static_cast<uint32_t>(call.nSize);
    return nResult;
}

uint32_t CDevConfigConverter::SetDevConfig(int32_t nLoginID, uint32_t nCommand, int32_t nChannel, const void* pBuffer,
                                           uint32_t nSize, uint32_t nWaitMs) {
    if (nLoginID < 1 || !pBuffer || nChannel < -1) return QVNET_ERROR_FAILED;
    CConfigCall call = MakeConfigCall(nLoginID, nChannel, nWaitMs);
    if (!call.device) return QVNET_ERROR_INVALID_HANDLE;
    const CConfigCommand* const pCommand = FindConfigCommand(nCommand);
    if (!IsChannel(call, pCommand)) return QVNET_ERROR_PARAMETER;
    if (!pCommand) return QVNET_ERROR_FAILED;
    call.nSize = nSize;
    const uint32_t nMeasured = Measure(*pCommand, kSet, call);
    if (nMeasured != kSuccess) return nMeasured;

    std::lock_guard lock(call.device->GetConfigMutex());
    bool bPaused = false;
    call.pbPaused = &bPaused;
    const uint32_t nResult = pCommand->GetConverter(call.nSize).pSet(call, pBuffer, call.nSize);
    return nResult == kSuccess && bPaused ? QVNET_ERROR_NO_ANSWER : nResult;
}
