#include "config/blocks/block_exchange.h"

#include <algorithm>

#include "device/requests/device_requests.h"

uint32_t CBlockExchange::Query(const CConfigCall& call, std::vector<uint8_t>& block) const {
    const auto anyLength = CBlockLength::Records(1, std::max(nRoom, length.GetMost())).OrEmpty();
    const uint32_t nResult = call.QueryBlock(place, anyLength, block);
    if (nResult != kSuccess) return nNoBlock == kAsItIs ? nResult : nNoBlock;
    return length.Allows(block.size()) ? kSuccess : nWrongLength;
}

uint32_t CBlockExchange::Setup(const CConfigCall& call, std::span<const uint8_t> block) const {
    const uint32_t nResult = call.SetupBlock(place, block);
    return nNotWritten == kAsItIs ? nResult : FailureAs(nResult, nNotWritten);
}

uint32_t QueryAbility(const CConfigCall& call, EAbility eAbility) {
    CAbilities abilities;
    return QueryAbilities(call.nLoginID, abilities, call.nWaitMs) == kSuccess ? abilities[eAbility] : 0;
}

bool IsAnnounced(const CConfigCall& call, int32_t nInfoType) {
    std::vector<uint8_t> answer;
    return QueryDevSystemInfo(call.nLoginID, nInfoType, answer, call.nWaitMs) == kSuccess && answer.size() == 4 &&
           answer[0] == 1;
}
