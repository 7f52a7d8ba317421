#include "qvnet/device_mode.h"

#include <cstring>

#include "api/api_server.h"
#include "config/accounts/user_rights.h"
#include "device/endpoint/api_comm_mdl.h"
#include "runtime/byte_reader.h"

static_assert(sizeof(QVNET_TALK_TYPE) == 76);

namespace {

uint32_t ReadWord(const void* pValue) {
    return CByteReader(pValue, sizeof(uint32_t)).U32();
}

bool ChooseRights(int32_t lLoginID, CSDKDeviceInfo& device, uint32_t nChoice) {
    if (nChoice == QVNET_RIGHTS_ALL) AllowAllRights(device);
    return nChoice != QVNET_RIGHTS_OF_USER || GetUserRights(lLoginID, device) == kSuccess;
}

bool SetDeviceMode(int32_t lLoginID, int32_t nType, const void* pValue) {
    const auto apiMdl = CApiCommMdl::Find(lLoginID);
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!apiMdl || !device) return false;
    switch (nType) {
        case QVNET_MODE_TALK_LOCAL:
        case QVNET_MODE_TALK_RELAY:
            apiMdl->ChangeLoginParam([&](LoginParam& param) { param.nTalkMode = static_cast<uint32_t>(nType); });
            return true;
        case QVNET_MODE_TALK_FORMAT:
            if (!pValue) return false;
            apiMdl->ChangeLoginParam(
                [&](LoginParam& param) { std::memcpy(&param.talkFormat, pValue, sizeof(param.talkFormat)); });
            return true;
        case QVNET_MODE_VALUE:
            return pValue && device->SetDeviceMode(ReadWord(pValue));
        case QVNET_MODE_RIGHTS:
            return pValue && ChooseRights(lLoginID, *device, ReadWord(pValue));
        default:
            return true;
    }
}

}  // namespace

int32_t QVNET_SetDeviceMode(int32_t lLoginID, int32_t nType, const void* pValue) {
    return ApiCall([&] { return SetDeviceMode(lLoginID, nType, pValue) ? 1 : 0; });
}
