#include "config/accounts/accounts.h"

#include <algorithm>
#include <charconv>
#include <cstring>
#include <memory>
#include <vector>

#include "config/abilities.h"
#include "device/endpoint/sdk_device_info.h"
#include "device/requests/device_requests.h"
#include "runtime/text.h"

namespace {

constexpr uint32_t kUsersHaveFlag = 1;  // among kInfoAnswerForms
constexpr uint8_t kShortName = 8, kLongName = 16;

struct CAccountList {
    uint8_t nRequest;
    size_t nMostBytes;
};
constexpr size_t kLongestHolder = 4200;  // a group or a user with as many rights as there is room for
constexpr CAccountList kRightList{1, 40000}, kGroupList{5, QVNET_MAX_GROUPS*kLongestHolder},
    kUserList{9, QVNET_MAX_USERS*kLongestHolder};

// By QVNET_ACCOUNT_...
constexpr uint8_t kChangeRequests[] = {2, 3, 4, 6, 7, 8, 10};

bool IsKnown(const CAccountChange& change) {
    return static_cast<uint32_t>(change.nOperation) < std::size(kChangeRequests);
}

// The number at the start of a version such as "2.610.0000", read alike in every locale.
double ReadVersion(std::string_view strVersion) {
    strVersion = TrimBlanks(strVersion);
    double fVersion = 0;
    std::from_chars(strVersion.data(), strVersion.data() + strVersion.size(), fVersion, std::chars_format::fixed);
    return fVersion;
}

// A device that has the ability tells it; of the others, those from version 2.2 on take long names.
uint8_t QueryNameLength(int32_t nLoginID, const CSDKDeviceInfo& device, uint32_t nWaitMs) {
    constexpr size_t kAbilityLoginLimits = 28;
    constexpr int32_t kLoginLimits = 9;
    constexpr size_t kLimitsSize = 32;
    CAbilities abilities;
    if (QueryAbilities(nLoginID, abilities, nWaitMs) != kSuccess || abilities[kAbilityLoginLimits] == 0) {
        return ReadVersion(device.GetInfo(kInfoSoftwareVersion)) >= 2.2 ? kLongName : kShortName;
    }
    std::vector<uint8_t> limits;
    const uint32_t nResult = QueryDevSystemInfo(nLoginID, kLoginLimits, {limits, kLimitsSize}, nWaitMs);
    return nResult == kSuccess && limits.size() == kLimitsSize && limits[1] > kShortName ? kLongName : kShortName;
}

template <class Info>
uint32_t QueryLists(int32_t nLoginID, const CAccountForm& form, Info& info, bool& bHasFlag, uint32_t nWaitMs) {
    std::string strText;
    const auto ask = [&](const CAccountList& list) {
        const uint32_t nResult = DevAccountRequest(nLoginID, list.nRequest, {}, {strText, list.nMostBytes}, nWaitMs);
        strText.resize(std::min(strText.find('\0'), strText.size()));
        return nResult;
    };
    if (const uint32_t nError = ask(kRightList)) return nError;
    RepairSectionNames(strText);
    if (!ParseRightList(strText, form, info)) return QVNET_ERROR_FAILED;

    if (const uint32_t nError = ask(kGroupList)) return nError;
    if (!ParseGroupList(strText, form, info)) return QVNET_ERROR_FAILED;

    if (const uint32_t nError = ask(kUserList)) return nError;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    if (!ParseUserList(strText, form, info, bHasFlag)) return QVNET_ERROR_FAILED;
    if (bHasFlag) device->SetInfo(kInfoAnswerForms, kUsersHaveFlag);
    return kSuccess;
}

template <class Info>
uint32_t SendChange(int32_t nLoginID, const CSDKDeviceInfo& device, const CAccountChange& change,
                    const CAccountForm& form, uint32_t nWaitMs) {
    const bool bSendFlag = (device.GetInfo(kInfoAnswerForms) & kUsersHaveFlag) != 0;
    const auto strText = BuildUserOperation<Info>(change, form, bSendFlag);
    if (!strText) return QVNET_ERROR_PARAMETER;
    return DevAccountRequest(nLoginID, kChangeRequests[change.nOperation], *strText, nullptr, nWaitMs);
}

}  // namespace

uint32_t QueryUserInfo(int32_t nLoginID, QVNET_ACCOUNT_INFO* pInfo, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (!pInfo) return QVNET_ERROR_PARAMETER;
    std::memset(pInfo, 0, sizeof(*pInfo));
    bool bHasFlag = false;
    if (const uint32_t nError = QueryLists(nLoginID, CAccountForm::Basic(), *pInfo, bHasFlag, nWaitMs)) return nError;
    pInfo->dwUserFlag = bHasFlag;
    return kSuccess;
}

uint32_t QueryUserInfoEx(int32_t nLoginID, QVNET_ACCOUNT_INFO_EX* pInfo, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (!pInfo) return QVNET_ERROR_PARAMETER;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    std::memset(pInfo, 0, sizeof(*pInfo));
    pInfo->byNameLen = pInfo->byPasswordLen = QueryNameLength(nLoginID, *device, nWaitMs);
    if (pInfo->byNameLen == kLongName) pInfo->dwAccountMode = QVNET_ACCOUNTS_LONG_NAMES;
    bool bHasFlag = false;
    const CAccountForm form = CAccountForm::Extended(pInfo->byNameLen);
    if (const uint32_t nError = QueryLists(nLoginID, form, *pInfo, bHasFlag, nWaitMs)) return nError;
    if (bHasFlag) pInfo->dwAccountMode = QVNET_ACCOUNTS_WITH_FLAG;
    return kSuccess;
}

uint32_t QueryAccounts(int32_t nLoginID, QVNET_ACCOUNT_INFO_EX& info, uint32_t nWaitMs) {
    bool bHasFlag = false;
    return QueryLists(nLoginID, {.bStrict = true, .nNameLength = kLongName, .nTextSize = 0}, info, bHasFlag, nWaitMs);
}

uint32_t OperateUserInfo(int32_t nLoginID, const CAccountChange& change, uint32_t nWaitMs) {
    if (!IsKnown(change)) return QVNET_ERROR_PARAMETER;
    // Only the list of users shows whether the device wants the flag.
    if (change.nOperation == QVNET_ACCOUNT_ADD_USER || change.nOperation == QVNET_ACCOUNT_MODIFY_USER) {
        QueryUserInfo(nLoginID, std::make_unique<QVNET_ACCOUNT_INFO>().get(), nWaitMs);
    }
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    return SendChange<QVNET_ACCOUNT_INFO>(nLoginID, *device, change, CAccountForm::Basic(), nWaitMs);
}

uint32_t OperateUserInfoEx(int32_t nLoginID, const CAccountChange& change, uint32_t nWaitMs) {
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (!change.pRecord) return QVNET_ERROR_PARAMETER;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    if (!IsKnown(change)) return QVNET_ERROR_PARAMETER;
    const CAccountForm form = CAccountForm::Extended(QueryNameLength(nLoginID, *device, nWaitMs));
    return SendChange<QVNET_ACCOUNT_INFO_EX>(nLoginID, *device, change, form, nWaitMs);
}
