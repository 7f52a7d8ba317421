#include "config/accounts/user_rights.h"

#include <algorithm>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "config/accounts/accounts.h"
#include "runtime/error_codes.h"
#include "runtime/text.h"

namespace {

using Rights = std::array<uint8_t, CSDKDeviceInfo::kRights>;

Rights AllRights() {
    Rights rights;
    rights.fill(1);
    return rights;
}

// By their places in the table; the last three have no name.
std::vector<std::string> MakeRightNames() {
    constexpr int32_t kChannels = 16;
    std::vector<std::string> names{"CtrPanel", "Shutdown"};
    for (const std::string strName : {"Monitor", "Replay", "NetPreview"}) {
        names.push_back(strName);
        for (int32_t nChannel = 1; nChannel <= kChannels; ++nChannel)
            names.push_back(strName + (nChannel < 10 ? "_0" : "_") + std::to_string(nChannel));
    }
    names.insert(names.end(),
                 {"Record",       "Backup",        "MHardisk",     "MPTZ",         "Account",       "Sysinfo",
                  "Alarm",        "Config",        "QueryLog",     "DelLog",       "SysUpdate",     "Control",
                  "AutoMaintain", "GeneralConfig", "EncodeConfig", "RecordConfig", "ComConfig",     "NetConfig",
                  "AlarmConfig",  "VideoConfig",   "PtzConfig",    "OutputConfig", "DefaultConfig", "DataFormat"});
    return names;
}

// None for a user who isn't listed.
std::span<const uint32_t> FindRightsOf(const QVNET_ACCOUNT_INFO_EX& accounts, std::string_view strUser) {
    for (const QVNET_ACCOUNT_USER_EX& user : std::span(accounts.stUsers, accounts.dwUserCount)) {
        if (FieldText(user.szName) == strUser) return {user.dwRights, user.dwRightCount};
    }
    return {};
}

}  // namespace

void AllowAllRights(CSDKDeviceInfo& device) {
    device.SetRights(AllRights());
}

uint32_t GetUserRights(int32_t nLoginID, CSDKDeviceInfo& device) {
    constexpr uint32_t kWaitMs = 500;
    const auto pAccounts = std::make_unique<QVNET_ACCOUNT_INFO_EX>();
    if (const uint32_t nError = QueryAccounts(nLoginID, *pAccounts, kWaitMs)) return nError;

    const std::vector<std::string> names = MakeRightNames();
    const auto held = FindRightsOf(*pAccounts, device.GetTarget().strUserName);
    Rights rights = AllRights();
    for (const QVNET_ACCOUNT_RIGHT& right : std::span(pAccounts->stRights, pAccounts->dwRightCount)) {
        const auto name = std::ranges::find(names, FieldText(right.szName));
        if (name == names.end()) continue;
        rights.at(static_cast<size_t>(name - names.begin())) = std::ranges::find(held, right.dwId) != held.end();
    }
    device.SetRights(rights);
    return kSuccess;
}
