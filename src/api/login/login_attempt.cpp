#include "api/login/login_attempt.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include "api/login/new_login.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/login_caps.h"
#include "framework/sdk_data_center.h"
#include "protocol/login_kinds.h"
#include "protocol/login_messages.h"
#include "runtime/address.h"
#include "runtime/log_writer.h"
#include "runtime/settings.h"
#include "runtime/text.h"
#include "runtime/threads.h"

static_assert(sizeof(LoginRequestV30) == 668);
static_assert(sizeof(LoginErrorInfo) == 172);

using AX_OS::CRefPtr;

namespace {

constexpr char kHidden[] = "********";

constexpr CLoginOutcome kParameterError{QVNET_ERROR_PARAMETER, QVNET_LOGIN_PARAMETER_ERROR};
constexpr CLoginOutcome kAddressWrong{QVNET_ERROR_PARAMETER, QVNET_LOGIN_ADDRESS_WRONG};
constexpr CLoginOutcome kSerialWrong{QVNET_ERROR_PARAMETER, QVNET_LOGIN_SERIAL_WRONG};
constexpr CLoginOutcome kTimeout{QVNET_ERROR_LOGIN_TIMEOUT, QVNET_LOGIN_TIMEOUT};
constexpr CLoginOutcome kAlreadyLoggedIn{QVNET_ERROR_LOGIN_AGAIN, QVNET_LOGIN_ALREADY_LOGGED_IN};
constexpr CLoginOutcome kConnectFailed{QVNET_ERROR_LOGIN_CONNECT, QVNET_LOGIN_CONNECT_FAILED};
constexpr CLoginOutcome kNoEndpoint{QVNET_ERROR_LOGIN_MODULE, QVNET_LOGIN_UNKNOWN_ERROR};
constexpr CLoginOutcome kUnknownError{QVNET_ERROR_FAILED, QVNET_LOGIN_UNKNOWN_ERROR};

CLoginOutcome ReadAddress(const std::string& strAddress, CLoginTarget& target) {
    switch (target.nLoginType) {
        case QVNET_LOGIN_ADDRESS:
        case QVNET_LOGIN_MULTICAST:
        case QVNET_LOGIN_UDP:
        case QVNET_LOGIN_ADDRESS_OLD:
            return ResolveHostName(strAddress.c_str(), target.strAddress) ? CLoginOutcome() : kAddressWrong;
        case QVNET_LOGIN_SERIAL:
        case QVNET_LOGIN_SERIAL_OLD:
        case QVNET_LOGIN_P2P:
            if (!IsValidDeviceSerial(strAddress)) return kSerialWrong;
            [[fallthrough]];
        case QVNET_LOGIN_REGISTERED:
        case QVNET_LOGIN_REGISTERED_OLD:
            target.strAddress = strAddress;
            return {};
        default:
            return kParameterError;
    }
}

CLoginOutcome ReadRequest(const LoginRequestV30* pRequest, CLoginTarget& target) {
    if (!pRequest || FieldText(pRequest->szAddress).empty()) return kParameterError;
    target.nLoginType = static_cast<uint32_t>(pRequest->nLoginType);
    target.nPort = pRequest->nPort;
    if (IsSerialLogin(target.nLoginType)) {
        target.strUserName = GetSetting("login.serial_user", "vortal");
    } else {
        target.strUserName = FieldText(pRequest->szUserName);
        if (target.strUserName.empty()) return kParameterError;
    }
    return ReadAddress(std::string(FieldText(pRequest->szAddress)), target);
}

CRefPtr<CDvripLogin> MakeLoginPdu(int32_t nLoginID, const CLoginTarget& target, const LoginRequestV30& request,
                                  uint32_t nWaitMs) {
    constexpr uint32_t kWithChallenge = 2;
    constexpr uint32_t kMinWaitBySerial = 8000;
    if (IsSerialLogin(target.nLoginType)) nWaitMs = std::max(nWaitMs, kMinWaitBySerial);
    const uint32_t nOption = request.dwOption != 0 ? request.dwOption : CSDKDataCenterEx::GetInstance().GetSwitch(0);
    const auto login = CDvripLogin::Create();
    login->SetTimeout(static_cast<int32_t>(std::min<uint32_t>(nWaitMs, INT32_MAX)));
    login->m_strAddress = target.strAddress;
    const std::string_view strAddress = FieldText(request.szAddress);
    if (strAddress != target.strAddress) login->m_strHostName = strAddress;
    login->m_nPort = target.nPort;
    login->m_strUserName = target.strUserName;
    login->m_strPassword = FieldText(request.szPassword);
    login->m_nLoginKind = target.nLoginType;
    login->m_nAuthMode = kWithChallenge;
    login->m_nLoginId = nLoginID;
    login->m_nLoginCommand = static_cast<uint8_t>(nOption);
    return login;
}

// Why the device has refused the login.
CLoginOutcome ReadReason(const CDvripLoginAck& answer) {
    constexpr std::pair<uint8_t, CLoginOutcome> kReasons[] = {
        {0, {QVNET_ERROR_LOGIN_PASSWORD, QVNET_LOGIN_PASSWORD_WRONG}},
        {1, {QVNET_ERROR_LOGIN_USER, QVNET_LOGIN_NO_SUCH_USER}},
        {3, kAlreadyLoggedIn},
        {4, {QVNET_ERROR_LOGIN_LOCKED, QVNET_LOGIN_ACCOUNT_LOCKED}},
        {5, {QVNET_ERROR_LOGIN_BLACKLISTED, QVNET_LOGIN_BLACKLISTED}},
        {6, {QVNET_ERROR_DEVICE_BUSY, QVNET_LOGIN_DEVICE_BUSY}},
        {8, {QVNET_ERROR_LOGIN_SUBCONNECT, QVNET_LOGIN_SUBCONNECT_FAILED}},
    };
    constexpr uint8_t kMostAttempts = 99;
    const auto* const pReason = std::find_if(std::begin(kReasons), std::end(kReasons),
                                             [&](const auto& reason) { return reason.first == answer.m_nReason; });
    CLoginOutcome outcome = pReason == std::end(kReasons) ? kUnknownError : pReason->second;
    if (outcome.nCode == QVNET_LOGIN_PASSWORD_WRONG && answer.m_nMaxAttempts > 0 &&
        answer.m_nMaxAttempts <= kMostAttempts) {
        outcome.nRemainingAttempts = answer.m_nMaxAttempts - answer.m_nFailedAttempts;
    }
    if (outcome.nCode == QVNET_LOGIN_ACCOUNT_LOCKED && answer.m_nLockTime != 0) outcome.nLockTime = answer.m_nLockTime;
    return outcome;
}

CLoginOutcome Judge(const CoreFrame::CPduRef& answer) {
    if (!answer) return kTimeout;
    if (TextToInt(answer->GetSubId()) != 0) return kConnectFailed;
    const auto ack = answer.Cast<CDvripLoginAck>();
    if (!ack) return kUnknownError;
    switch (ack->m_nResult) {
        case 0:
            return {};
        case 1:
            return ReadReason(*ack);
        case 3:
            return kAlreadyLoggedIn;
        default:
            return kUnknownError;
    }
}

// A device that has registered itself belongs to the first login that names it. The name is that of its connection.
CLoginOutcome TakeRegisteredDevice(const std::string& strSerial, std::string& strName) {
    const auto device = CSDKDataCenter::GetInstance().GetReverseDevice(strSerial, true);
    if (!device || device->strModule.empty()) return kConnectFailed;
    if (device->bTaken) return kAlreadyLoggedIn;
    strName = device->strModule;
    return {};
}

// A request that has been checked, on its way through the device to a filled record.
struct CLoginAttempt {
    const CLoginTarget& target;
    const LoginRequestV30& request;
    const uint32_t nWaitMs;
    DeviceInfoV30* const pInfo;
    int32_t nLoginID = 0;
    uint32_t nAnswered = AX_OS::GetTickCountMs();  // when the device had answered, for the log

    CLoginOutcome Run();
};

CLoginOutcome CLoginAttempt::Run() {
    CNewLogin login;
    if (login.GetId() <= 0) return kUnknownError;
    std::string strDevice;
    if (IsRegisteredLogin(target.nLoginType)) {
        const CLoginOutcome taken = TakeRegisteredDevice(target.strAddress, strDevice);
        if (taken.nError != kSuccess) return taken;
        CSDKDataCenter::GetInstance().SetDeviceCommTag(login.GetId(), strDevice);  // which ends with the login
    }
    const CRefPtr<CSDKDeviceInfo> record(new CSDKDeviceInfo(target));
    CSDKDataCenterEx::GetInstance().AddDeviceInfo(login.GetId(), record);
    const auto endpoint = login.Open(strDevice);
    if (!endpoint) return kNoEndpoint;
    endpoint->ChangeLoginParam([&](LoginParam& param) {
        param.strDeviceAddress = target.strAddress;
        param.nDevicePort = target.nPort;
    });

    const auto answer = endpoint->Request(MakeLoginPdu(login.GetId(), target, request, nWaitMs));
    nAnswered = AX_OS::GetTickCountMs();
    const CLoginOutcome outcome = Judge(answer);
    if (outcome.nError != kSuccess) return outcome;
    QueryLoginCaps(login.GetId(), *answer.Cast<CDvripLoginAck>(), *record, pInfo);
    record->SetLoginFinished();
    nLoginID = login.Keep();
    return nLoginID > 0 ? CLoginOutcome() : kConnectFailed;
}

}  // namespace

void CLoginOutcome::Report(LoginErrorInfo& error) const {
    constexpr const char* kTexts[] = {
        "SUCCESS",         "PASSWORD WRONG",          "NO SUCH USER",   "TIMEOUT",           "USER ALREADY LOGINED",
        "ACCOUT LOCKED",   "USER IS IN BLACKLIST",    "DEVICE IS BUSY", "SUBCONNECT FAILED", "CONNECT FAILED",
        "PARAMETER ERROR", "IP OR DOMAIN NAME ERROR", "SERIAL WRONG",   "UNKNOWN ERROR",
    };
    error = {};
    error.nCode = nCode;
    SafeStrCopy(error.szText, kTexts[nCode]);
    error.nRemainingAttempts = nRemainingAttempts;
    error.nLockTime = nLockTime;
}

CLoginOutcome LogIn(const LoginRequestV30* pRequest, uint32_t nWaitMs, DeviceInfoV30* pInfo, int32_t& nLoginID) {
    CLoginTarget target;
    const CLoginOutcome checked = ReadRequest(pRequest, target);
    if (checked.nError != kSuccess) return checked;

    const uint32_t nStart = AX_OS::GetTickCountMs();
    CLoginAttempt attempt{target, *pRequest, nWaitMs, pInfo};
    const CLoginOutcome outcome = attempt.Run();
    nLoginID = attempt.nLoginID;
    const uint32_t nNow = AX_OS::GetTickCountMs();
    WriteLog("Login, %s:%u, usr:%s, pw:%s. err = _EC(%d), ret = %d, tick = %u, %u, %u. cost = %u",
             target.strAddress.c_str(), target.nPort,
             IsSerialLogin(target.nLoginType) ? kHidden : target.strUserName.c_str(), kHidden,
             static_cast<int32_t>(outcome.nError), nLoginID, nStart, attempt.nAnswered, nNow, nNow - nStart);
    return outcome;
}
