#include "qvnet/front_end_operate.h"

#include "api/settings/common_f5_api_server.h"
#include "device/requests/control_requests.h"
#include "f5/front_end_operate.h"
#include "runtime/callback_slots.h"

int32_t QVNET_FrontEndOperate(int32_t lLoginID, const QVNET_FRONT_END_OPERATE* pOperation) {
    return SetF5<CJsonFrontEndOperate>(lLoginID, pOperation);
}

int32_t QVNET_SetFrontEndOperate(int32_t lLoginID, int32_t bOn, int32_t nValue, uint32_t) {
    return Report([&] { return IPCOperateRequest(lLoginID, bOn != 0, static_cast<uint8_t>(nValue)); });
}

void QVNET_SetFrontEndOperateCallback(FrontEndOperateCallBack pCallBack, void* pUser) {
    ApiCall([&] { CSDKDataCenterEx::GetInstance().SetCallback(kFrontEndCallback, pCallBack, pUser); });
}
