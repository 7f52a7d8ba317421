#include "qvnet/reverse_link.h"

#include "api/settings/common_f5_api_server.h"
#include "device/endpoint/api_comm_mdl.h"
#include "device/endpoint/login_callbacks.h"
#include "f5/reverse_link.h"

int32_t QVNET_SetRevLink(int32_t lLoginID, const QVNET_REV_LINK_CFG* pConfig) {
    return ApiCall([&] {
        if (lLoginID > 0 && pConfig && pConfig->validcount > CJsonResLink::kMostLinks) return 0;
        CJsonResLink message;
        message.SetHeader("REVERSE_LINK", "SetLink", -1);
        return CCommonF5ApiServer::GetInstance().SetConfig(lLoginID, pConfig, message, {.nWaitMs = 8000});
    });
}

int32_t QVNET_ListenRevLink(int32_t lLoginID, fRevLinkCallBack pCallBack, void* pUser) {
    return ApiCall([&] {
        const auto apiMdl = CApiCommMdl::Find(lLoginID);
        if (!apiMdl || !pCallBack) return 0;
        SetLoginCallback(*apiMdl, kRevLinkCallback, pCallBack, pUser);
        return 1;
    });
}

int32_t QVNET_StopRevLink(int32_t lLoginID) {
    return ApiCall([&] {
        const auto apiMdl = CApiCommMdl::FindToStop(lLoginID);
        if (!apiMdl) return 0;
        SetLoginCallback(*apiMdl, kRevLinkCallback, fRevLinkCallBack{}, nullptr);
        apiMdl->AwaitEvent();
        return 1;
    });
}
