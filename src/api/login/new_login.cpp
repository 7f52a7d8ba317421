#include "api/login/new_login.h"

#include <atomic>

#include "framework/sdk_data_center.h"

namespace {

std::atomic<int32_t> g_nNewLogins{0};

CSDKDataCenter& DataCenter() {
    return CSDKDataCenter::GetInstance();
}

}  // namespace

CNewLogin::CNewLogin() {
    ++g_nNewLogins;
    m_nLoginID = DataCenter().NewLoginID();
}

CNewLogin::~CNewLogin() {
    if (!m_bKept && m_nLoginID > 0 && !DataCenter().DelLogin(m_nLoginID)) {
        // Somebody else has ended the login, maybe before it had a record.
        CSDKDataCenterEx::GetInstance().ReleaseDeviceModules(m_nLoginID);
    }
    if (--g_nNewLogins == 0) g_nNewLogins.notify_all();
}

AX_OS::CRefPtr<CApiCommMdl> CNewLogin::Open(const std::string& strAffinity) {
    AX_OS::CRefPtr<CApiCommMdl> endpoint(new CApiCommMdl(m_nLoginID));
    if (!DataCenter().RegisterCommMdl(endpoint, strAffinity)) {
        endpoint->Stop();
        return nullptr;
    }
    if (!DataCenter().SetApiCommTag(m_nLoginID, endpoint->GetName())) {
        DataCenter().UnregisterCommMdl(endpoint->GetName());
        return nullptr;
    }
    endpoint->Start();
    return endpoint;
}

int32_t CNewLogin::Keep() {
    m_bKept = !DataCenter().GetApiCommMdl(m_nLoginID).IsNull();
    return m_bKept ? m_nLoginID : 0;
}

void CNewLogin::WaitForAll() {
    for (int32_t n = g_nNewLogins; n > 0; n = g_nNewLogins)
        g_nNewLogins.wait(n);
}
