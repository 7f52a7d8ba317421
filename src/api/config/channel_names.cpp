#include "qvnet/channel_names.h"

#include <algorithm>
#include <cstring>

#include "api/settings/common_f5_api_server.h"
#include "config/blocks/channel_names.h"
#include "f5/nvr_channel_names.h"

namespace {

// Larger devices have their names as an F5 setting only.
bool HasNamesAsText(const CSDKDeviceInfo& device) {
    return device.GetInfo(kInfoChannelCount) <= 32;
}

}  // namespace

int32_t QVNET_QueryChannelName(int32_t lLoginID, char* pNames, int32_t nSize, int32_t* pnCount, uint32_t nWait) {
    return Report([&] { return QueryChannelName(lLoginID, pNames, nSize, pnCount, nWait); });
}

int32_t QVNET_SetupChannelName(int32_t lLoginID, const char* pNames, int32_t nSize) {
    return Report([&] { return SetupChannelName(lLoginID, pNames, nSize); });
}

int32_t QVNET_QueryChannelNameEx(int32_t lLoginID, NVR_NET_CH_NAME_EX_CFG* pNames, int32_t nWait) {
    return ApiCall([&] {
        if (lLoginID < 1 || !pNames || nWait < 1) return ToResult(QVNET_ERROR_PARAMETER);
        std::memset(pNames, 0, sizeof(*pNames));
        const auto device = CSDKDeviceInfo::Find(lLoginID);
        if (!device) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        if (HasNamesAsText(*device) &&
            QueryLongChannelNames(lLoginID, *device, *pNames, static_cast<uint32_t>(nWait)) == kSuccess) {
            return 1;
        }
        const int32_t nResult = GetF5<CJsonNetChName>(lLoginID, pNames);
        pNames->nValidNum = std::min<uint32_t>(pNames->nValidNum, std::size(pNames->chName));
        return nResult;
    });
}

int32_t QVNET_SetupChannelNameEx(int32_t lLoginID, const NVR_NET_CH_NAME_EX_CFG* pNames, int32_t) {
    return ApiCall([&] {
        if (!pNames) return ToResult(QVNET_ERROR_PARAMETER);
        const auto device = CSDKDeviceInfo::Find(lLoginID);
        if (!device) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        if (HasNamesAsText(*device)) {
            const uint32_t nResult = SetupLongChannelNames(lLoginID, *device, *pNames);
            if (nResult != QVNET_ERROR_FAILED && nResult != QVNET_ERROR_WRONG_ANSWER) return ToResult(nResult);
        }
        return SetF5<CJsonNetChName>(lLoginID, pNames,
                                     {.bNeedsAnswer = pNames->nValidNum < device->GetInfo(kInfoChannelCount)});
    });
}
