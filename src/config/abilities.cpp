#include "config/abilities.h"

#include <strings.h>

#include <algorithm>
#include <iterator>
#include <string>

#include "config/tables/text_table.h"
#include "device/requests/device_requests.h"
#include "runtime/text.h"

namespace {

// An ability by its name, and the names of its functions from bit 0 on.
struct CAbilityNames {
    const char* szName;
    const char* functions[18] = {};
};

constexpr CAbilityNames kAbilities[] = {
    {"FTP", {"Record", "Snap"}},
    {"SMTP", {"AlarmText", "AlarmSnap"}},
    {"NTP", {"AdjustSysTime"}},
    {"AutoMaintain", {"Reboot", "ShutDown", "DeleteFiles"}},
    {"VideoCover", {"MutiCover"}},
    {"AutoRegister", {"Login"}},
    {"DHCP", {"RequestIP"}},
    {"UPNP", {"SearchDevice"}},
    {"CommSniffer", {"CommATM"}},
    {"NetSniffer", {"NetSniffer"}},
    {"Burn", {"QueryBurnState"}},
    {"VideoMatrix", {"HasMatrixBoard"}},
    {"AudioDetect", {"AudioDetect"}},
    {"STORE POSITION", {"FTP", "SBM", "NFS", "?", "", "", "", "", "", "", "", "", "", "", "", "", "DISK", "U"}},
    {"IPS SEARCH", {"IPS"}},
    {"SNAP", {"SIZE", "FREQUENCE", "MODE", "FORMAT", "QUALITY"}},
    {"DEFAULTQUERY", {"DQUERY"}},
    {"SHOWQUALITY", {"SHOW"}},
    {"ConfigImportExport", {"SetConfig"}},
    {"Log", {"PageForPageLog"}},
    {"SCHEDULE", {"Redundancy", "Prerecord", "Periodinfo"}},
    {"NWDevType", {"NWDEV_ETH0", "NWDEV_WLAN", "NWDEV_3G"}},
    {"ImportantRecID", {"RECID"}},
    {"ACFControl", {"ACF"}},
    {"ENCODE OPTION", {"MultiAssiOption"}},
    {"DavinciModule", {"WorkSheetCFGApart", "StandardGOP"}},
    {"Rovud.Gps", {"Locate"}},
    {"Qvnet.MultiNet", {"Config"}},
    {"Rovud.a4.9", {"Login"}},
    {"Rovud.Device.Record.General"},
    {"JSON", {"Json"}},
    {"Email", {"Sendinterval"}},
};

bool IsSameName(const char* szName, const std::string& strName) {
    return szName && !strName.empty() && strcasecmp(szName, strName.c_str()) == 0;
}

uint32_t ParseFunctionList(const CAbilityNames& ability, std::string_view strFunctions) {
    uint32_t nBits = 0;
    for (const std::string& strPiece : SplitText(strFunctions, ",")) {
        const std::string strFunction(TrimBlanks(strPiece));
        const auto it = std::ranges::find_if(
            ability.functions, [&](const char* szFunction) { return IsSameName(szFunction, strFunction); });
        if (it != std::end(ability.functions)) nBits |= 1U << (it - std::begin(ability.functions));
    }
    return nBits;
}

}  // namespace

uint32_t QueryAbilities(int32_t nLoginID, CAbilities& abilities, uint32_t nWaitMs) {
    constexpr int32_t kFunctionList = 26;
    std::string strList;
    const uint32_t nResult = QueryDevSystemInfo(nLoginID, kFunctionList, strList, nWaitMs);
    if (nResult != kSuccess) return nResult;
    return ParseAbilities(strList.c_str(), abilities) ? kSuccess : QVNET_ERROR_FAILED;
}

bool ParseAbilities(std::string_view strList, CAbilities& abilities) {
    abilities.fill(0);
    if (strList.empty()) return false;
    for (const std::string& strRecord : SplitText(strList, "&&")) {
        const std::vector<std::string> fields = SplitText(strRecord, ":");  // name, a number, functions
        if (fields.empty()) break;
        const std::string strName(TrimBlanks(fields[0]));
        const auto it = std::ranges::find_if(
            kAbilities, [&](const CAbilityNames& ability) { return IsSameName(ability.szName, strName); });
        if (it == std::end(kAbilities) || fields.size() < 3 || fields[2].empty()) continue;
        abilities[it - std::begin(kAbilities)] = ParseFunctionList(*it, fields[2]);
    }
    return true;
}
