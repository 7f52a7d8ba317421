#include "api/login/reg_api_server.h"

#include <vector>

#include "api/f6/log_searches.h"
#include "api/login/login_attempt.h"
#include "api/login/new_login.h"
#include "device/discovery/registration_server.h"
#include "device/requests/device_requests.h"
#include "framework/sdk_data_center.h"
#include "protocol/login_kinds.h"
#include "runtime/byte_reader.h"
#include "runtime/callback_slots.h"
#include "runtime/log_writer.h"
#include "runtime/text.h"

static_assert(sizeof(DeviceInfo) == 53);
static_assert(sizeof(NetworkParam) == 28);

namespace {

CSDKDataCenterEx& Settings() {
    return CSDKDataCenterEx::GetInstance();
}

bool IsGiven(const char* szText) {
    return szText && *szText;
}

// Sets the login type and the address.
void SetTarget(LoginRequestV30& request, int32_t nLoginKind, const char* szDevIP, const char* szExtra) {
    struct Kind {
        int32_t nLoginKind;
        int32_t nLoginType;
    };
    constexpr Kind kKinds[] = {
        {QVNET_LOGIN_EX_REGISTERED_OLD, QVNET_LOGIN_REGISTERED_OLD},
        {QVNET_LOGIN_EX_MULTICAST, QVNET_LOGIN_MULTICAST},
        {QVNET_LOGIN_EX_UDP, QVNET_LOGIN_UDP},
        {QVNET_LOGIN_EX_ADDRESS_OLD, QVNET_LOGIN_ADDRESS_OLD},
        {QVNET_LOGIN_EX_REGISTERED, QVNET_LOGIN_REGISTERED},
        {QVNET_LOGIN_EX_SERIAL, QVNET_LOGIN_SERIAL},
        {QVNET_LOGIN_EX_SERIAL_OLD, QVNET_LOGIN_SERIAL_OLD},
        {QVNET_LOGIN_EX_P2P, QVNET_LOGIN_P2P},
    };
    for (const Kind& kind : kKinds) {
        if (kind.nLoginKind == nLoginKind) request.nLoginType = kind.nLoginType;
    }
    const bool bRegistered = IsRegisteredLogin(static_cast<uint32_t>(request.nLoginType));
    const bool bExtra = bRegistered || (request.nLoginType == QVNET_LOGIN_P2P && !IsGiven(szDevIP));
    SafeStrCopy(request.szAddress, bExtra && IsGiven(szExtra) ? szExtra : szDevIP, sizeof(request.szAddress));
}

DeviceInfo Summarize(const DeviceInfoV30& full) {
    DeviceInfo info{};
    SafeStrCopy(info.chSerialNumber, full.szSerialNumber);
    info.byAlarmInNum = static_cast<uint8_t>(full.dwAlarmInNum);
    info.byAlarmOutNum = static_cast<uint8_t>(full.dwAlarmOutNum);
    info.byDiskNum = static_cast<uint8_t>(full.dwDiskNum);
    info.byDevType = static_cast<uint8_t>(full.dwDevType);
    info.byChanNum = static_cast<uint8_t>(full.dwChanNum);
    return info;
}

}  // namespace

// --- Logging in

int32_t CRegApiServer::Login(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                             DeviceInfo* pInfo, int32_t* pnError) {
    return LoginEx(szDevIP, nDevPort, szUserName, szPassword, 0, nullptr, pInfo, pnError);
}

int32_t CRegApiServer::LoginEx(const char* szDevIP, uint16_t nDevPort, const char* szUserName, const char* szPassword,
                               int32_t nLoginKind, const char* szExtra, DeviceInfo* pInfo, int32_t* pnError) {
    if (pInfo) *pInfo = {};
    if (pnError) *pnError = QVNET_LOGIN_UNKNOWN_ERROR;  // in case something throws
    LoginRequestV30 request{};
    SetTarget(request, nLoginKind, szDevIP, szExtra);
    request.nPort = nDevPort;
    SafeStrCopy(request.szUserName, szUserName, sizeof(request.szUserName));
    SafeStrCopy(request.szPassword, szPassword, sizeof(request.szPassword));

    LoginErrorInfo error;
    DeviceInfoV30 info;
    const int32_t nLoginID = Login_V30(&request, &error, &info, 0);
    if (pnError) *pnError = static_cast<int32_t>(error.nCode);
    if (pInfo && nLoginID > 0) *pInfo = Summarize(info);
    return nLoginID;
}

int32_t CRegApiServer::Login_V30(const LoginRequestV30* pRequest, LoginErrorInfo* pError, DeviceInfoV30* pInfo,
                                 uint32_t nWaitMs) {
    if (pInfo) *pInfo = {};
    if (pError)
        CLoginOutcome{QVNET_ERROR_FAILED, QVNET_LOGIN_UNKNOWN_ERROR}.Report(*pError);  // in case something throws
    int32_t nLoginID = 0;
    const CLoginOutcome outcome = LogIn(pRequest, nWaitMs, pInfo, nLoginID);
    if (pError) outcome.Report(*pError);
    if (nLoginID <= 0) CSDKDataCenterEx::SetLastError(outcome.nError);
    return nLoginID;
}

int32_t CRegApiServer::Logout(int32_t lLoginID) {
    WriteLog("Logout %d", lLoginID);
    CSDKDataCenter::GetInstance().DelLogin(lLoginID);
    CLogSearches::GetInstance().ForgetLogin(lLoginID);
    return 1;
}

// --- Connections

void CRegApiServer::SetAutoReconnect(ReconnectCallBack pCallBack, void* pUser) {
    Settings().SetCallback(kReconnectCallback, pCallBack, pUser);
}

void CRegApiServer::SetHeartBeatCallBack(HeartBeatCallBack pCallBack, void* pUser) {
    Settings().SetCallback(kHeartbeatCallback, pCallBack, pUser);
}

void CRegApiServer::SetSubconnCallBack(SubConnCallBack pCallBack, void* pUser) {
    Settings().SetCallback(kSubConnCallback, pCallBack, pUser);
}

void CRegApiServer::SetConnectTime(uint32_t nWaitTime, uint32_t nTryTimes) {
    Settings().SetConnectTime(nWaitTime, nTryTimes);
}

void CRegApiServer::SetNetworkParam(const NetworkParam* pParam) {
    if (!pParam) return;
    Settings().SetNetworkParam({pParam->nWaitTime, pParam->nConnectTime, pParam->nConnectTryNum,
                                pParam->nSubConnectSpaceTime, pParam->nKeyFrameWaitTime, pParam->nParam6,
                                pParam->nParam7});
}

// --- Devices that connect by themselves

int32_t CRegApiServer::ListenServer(const char* szLocalIP, uint16_t nPort, ServiceCallBack pCallBack, void* pUser) {
    const AX_OS::CRefPtr<CSDKTcpServer> server(new CSDKTcpServer);
    const int32_t nId = CSDKDataCenter::GetInstance().AddListenServer(server);
    if (nId <= 0) return 0;
    server->SetServiceCallback(nId, pCallBack, pUser);
    if (server->StartListen(szLocalIP, nPort) > 0) return nId;
    CSDKDataCenter::GetInstance().DelListenServer(nId);
    return 0;
}

int32_t CRegApiServer::StopListenServer(int32_t lServerID) {
    return CSDKDataCenter::GetInstance().DelListenServer(lServerID) ? 1 : 0;
}

// --- Finding devices

int32_t CRegApiServer::GetDVRIPByResolveSvr(const char* szServerIP, uint16_t nServerPort, const char* szDevName,
                                            uint16_t nNameLength, char* szDevIP) {
    constexpr uint8_t kAddressOfDevice = 50;
    constexpr size_t kAnswerSize = 164, kAddressOffset = 128;
    constexpr uint32_t kWaitMs = 8000;
    if (!IsGiven(szServerIP) || !szDevName || !szDevIP) return ToResult(QVNET_ERROR_PARAMETER);
    // A login that ends with the question.
    CNewLogin login;
    if (login.GetId() <= 0) return ToResult(QVNET_ERROR_FAILED);
    if (!login.Open({})) return ToResult(QVNET_ERROR_LOGIN_MODULE);

    std::vector<uint8_t> answer;
    const uint32_t nError = QueryIPByResolveSvr(login.GetId(),
                                                {.nKind = kAddressOfDevice,
                                                 .strServer = szServerIP,
                                                 .nPort = nServerPort,
                                                 .strName = std::string(szDevName, nNameLength)},
                                                {answer, kAnswerSize}, kWaitMs);
    if (nError != kSuccess) return ToResult(nError);
    if (answer.size() != kAnswerSize) return ToResult(QVNET_ERROR_WRONG_ANSWER);
    constexpr size_t kAddressSize = kAnswerSize - kAddressOffset;
    SafeStrCopy(szDevIP, CByteReader(answer).TextAt(kAddressOffset, kAddressSize), kAddressSize);
    return 1;
}
