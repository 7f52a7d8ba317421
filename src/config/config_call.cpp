#include "config/config_call.h"

#include <utility>

#include "device/requests/device_requests.h"
#include "device/requests/reading_before_writing.h"
#include "runtime/text_bytes.h"

CConfigCall MakeConfigCall(int32_t nLoginID, int32_t nChannel, uint32_t nWaitMs) {
    return {.nLoginID = nLoginID, .nChannel = nChannel, .nWaitMs = nWaitMs, .device = CSDKDeviceInfo::Find(nLoginID)};
}

uint32_t CConfigCall::Query(CBlockPlace place, CAnswerBuffer answer) const {
    bool bAsked = false;
    const auto ask = [&](uint32_t nMs) {
        // Both questions may be answered in the end, the first one later.
        if (std::exchange(bAsked, true) && pbInDoubt) *pbInDoubt = true;
        const uint32_t nResult = QueryDevConfig(nLoginID, place.nType, place.nIndex, answer, nMs, pbInDoubt);
        if (nResult != QVNET_ERROR_FAILED || !pbPaused) return nResult;
        // A set would empty what a device has refused to tell this once. One without the block refuses again.
        return QueryDevConfig(nLoginID, place.nType, place.nIndex, answer, nMs, pbInDoubt);
    };
    const std::string strBlock = std::to_string(place.nType) + ':' + std::to_string(place.nIndex);
    if (!pbPaused) {
        const uint32_t nResult = ask(nWaitMs);
        if (nResult == kSuccess && device) device->SetAnswered(strBlock);
        return nResult;
    }
    if (*pbPaused) return QVNET_ERROR_NO_ANSWER;
    return ReadBeforeWriting(nLoginID, *device, strBlock, nWaitMs, ask, *pbPaused);
}

uint32_t CConfigCall::QueryBlock(CBlockPlace place, const CBlockLength& length, std::vector<uint8_t>& block) const {
    const uint32_t nResult = Query(place, {block, length.GetMost()});
    if (nResult != kSuccess) return nResult;
    return length.Allows(block.size()) ? kSuccess : QVNET_ERROR_WRONG_ANSWER;
}

uint32_t CConfigCall::QueryBlock(CBlockPlace place, std::string& strText) const {
    const uint32_t nResult = Query(place, strText);
    strText.resize(strText.find('\0') == std::string::npos ? strText.size() : strText.find('\0'));
    return nResult;
}

uint32_t CConfigCall::SetupBlock(CBlockPlace place, std::span<const uint8_t> block) const {
    if (pbPaused && *pbPaused) return QVNET_ERROR_NO_ANSWER;
    return SetupDevConfig(nLoginID, place.nType, place.nIndex, block, nWaitMs);
}

uint32_t CConfigCall::SetupBlock(CBlockPlace place, std::string_view strText) const {
    return SetupBlock(place, TextAsBytes(strText));
}

CTextBlock CConfigCall::QueryText(CBlockPlace place, size_t nMost) const {
    CTextBlock block;
    block.nResult = Query(place, {block.strText, nMost});
    block.bAnswered = block.nResult == kSuccess && !block.strText.empty();
    block.strText.resize(std::min(block.strText.find('\0'), block.strText.size()));
    return block;
}

std::vector<uint8_t> CConfigCall::QueryBlockOr(CBlockPlace place, const CBlockLength& length, size_t nZeros) const {
    std::vector<uint8_t> block;
    if (QueryBlock(place, length, block) != kSuccess) block.assign(nZeros, 0);
    return block;
}
