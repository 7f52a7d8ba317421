#include "media/sessions/sdk_media_mdl.h"

#include <algorithm>

#include "framework/sdk_data_center.h"

using CoreFrame::CPduRef;

CPduRef CSDKMediaMdl::SendToDevice(const CPduRef& request, bool bWait) {
    std::string strDevice = GetDeviceTag();
    if (strDevice.empty()) return nullptr;
    request->AddDstCommMdl(std::move(strDevice));
    if (!bWait) {
        PostPdu(request);
        return nullptr;
    }
    if (request->GetTimeout() <= 0) {
        const uint32_t nWaitMs = CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime;
        request->SetTimeout(static_cast<int32_t>(std::min<uint32_t>(nWaitMs, INT32_MAX)));
    }
    return SendPduSync(request);
}

std::string CSDKMediaMdl::GetDeviceTag() {
    std::lock_guard lock(m_tagMutex);
    if (m_strDeviceTag.empty()) m_strDeviceTag = CSDKDataCenter::GetInstance().GetDeviceCommTag(m_nLoginId);
    return m_strDeviceTag;
}
