#include "config/network/service_lines.h"

#include <strings.h>

#include <cstdio>
#include <cstring>

#include "config/blocks/block_exchange.h"
#include "config/tables/text_table.h"
#include "device/requests/device_requests.h"
#include "runtime/date_time.h"
#include "runtime/text.h"

static_assert(offsetof(QVNET_NTP_CFG, dwFormat) == 168);
static_assert(offsetof(QVNET_DIAL_CFG, TimeSection) == 584);
static_assert(offsetof(QVNET_DIAL_CFG, Activate) == 920);

namespace {

// --- NTP

constexpr CBlockExchange kNtp{.place = {19}, .length = {16}};
constexpr size_t kNtpRoom = 1024;
enum ENtpForm : int32_t { kNoNtp = 0, kNtpBytes = 1, kNtpLines = 2 };

BLOCK_TABLE(NtpBytes, QVNET_NTP_CFG, 16) = {
    AT(0, dwEnable).I8().ReadOnly(),
    AT(0, dwEnable).U8().Bit(0).WriteOnly(),
    AT(2, dwPort).U16(),
    AT(4, szServerIP).Address(),
    AT(8, dwUpdateInterval),
    AT(12, nTimeZone),
};

KEY_TABLE(NtpLines, QVNET_NTP_CFG) = {
    AT("Enable", dwEnable).Flag().Words(kTruthWords), AT("Host", szHost),        AT("Port", dwPort),
    AT("UpdateInterval", dwUpdateInterval),           AT("TimeZone", nTimeZone),
};

// The form is the number behind "NTP" in the device's list of functions.
int32_t QueryNtpForm(const CConfigCall& call) {
    constexpr int32_t kFunctionList = 26;
    std::string strList;
    if (QueryDevSystemInfo(call.nLoginID, kFunctionList, {strList, kNtpRoom}, call.nWaitMs) != kSuccess) return kNoNtp;
    for (const std::string& strPiece : SplitText(strList.c_str(), "&&")) {
        std::string_view strName;
        std::string_view strRest;
        if (!SplitAtSeparator(TrimBlanks(strPiece), ":", strName, strRest)) break;
        if (strcasecmp(std::string(TrimBlanks(strName)).c_str(), "NTP") == 0) return TextToInt(TrimBlanks(strRest));
    }
    return kNoNtp;
}

// Blanks around keys and values don't count here. Empty lines may only end the text.
bool ParseNtpLines(const std::string& strText, QVNET_NTP_CFG& config) {
    const std::vector<std::string> lines = SplitText(strText, kKeyLineEnd);
    for (size_t i = 0; i < lines.size(); ++i) {
        std::string_view strKey;
        std::string_view strValue;
        if (SplitAtSeparator(TrimBlanks(lines[i]), ":", strKey, strValue)) {
            ReadKeys(std::string(TrimBlanks(strKey)).append(":").append(TrimBlanks(strValue)), config, kKeys<NtpLines>);
        } else if (i + 2 < lines.size()) {
            return false;
        }
    }
    return !lines.empty();
}

// --- Dial-up

constexpr CBlockPlace kDialBlock{131, 1};
constexpr CWords kActivateWords[] = {"False", "True"};

KEY_TABLE(Dial, QVNET_DIAL_CFG) = {
    AT("iEnable", iEnable),
    AT("iNetType", iNetType),
    AT("szAPN", szAPN).IfFits(),
    AT("szDialNum", szDialNum).IfFits(),
    AT("szUserName", szUserName).IfFits(),
    AT("szPWD", szPWD),
    AT("iKeepLive", iKeepLive),
    AT("Activate", Activate).Words(kActivateWords),
    AT("TypeMask", TypeMask).ReadOnly(),
    AT("iAccessStat", iAccessStat).ReadOnly(),
    AT("szDevIP", szDevIP).IfFits().ReadOnly(),
    AT("szSubNetMask", szSubNetMask).IfFits().ReadOnly(),
    AT("szGateWay", szGateWay).IfFits().ReadOnly(),
};

// "1 8:0:0-18:30:0". One without its times leaves the section; an empty one is false.
bool ParseDialSection(const std::string& strValue, QVNET_DIAL_TSECT& section) {
    const std::vector<std::string> parts = SplitText(strValue, " ");
    if (parts.size() < 2) return !parts.empty();
    uint8_t bytes[sizeof(section)] = {static_cast<uint8_t>(TextToInt(parts[0]))};
    ParseTimeSection(parts[1].c_str(), static_cast<int32_t>(parts[1].size()), bytes);
    std::memcpy(&section, bytes, sizeof(section));
    return true;
}

std::string BuildDialSection(const QVNET_DIAL_TSECT& section) {
    char szLine[64];
    std::snprintf(szLine, sizeof(szLine), "TimeSection:%d %d:%d:%d-%d:%d:%d\r\n", section.byEnable, section.byBeginHour,
                  section.byBeginMin, section.byBeginSec, section.byEndHour, section.byEndMin, section.byEndSec);
    return szLine;
}

}  // namespace

uint32_t GetNtpCfg(const CConfigCall& call, QVNET_NTP_CFG& config) {
    const int32_t nForm = QueryNtpForm(call);
    if (nForm == kNtpBytes) return FailureAs(kNtp.Get(call, config, kBlock<NtpBytes>), QVNET_ERROR_FAILED);
    if (nForm != kNtpLines) return QVNET_ERROR_FAILED;
    const CTextBlock block = call.QueryText(kNtp.place, kNtpRoom);
    config.dwFormat = block.bAnswered;
    return ParseNtpLines(block.strText, config) ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t SetNtpCfg(const CConfigCall& call, const QVNET_NTP_CFG& config) {
    const int32_t nForm = QueryNtpForm(call);
    if (nForm == kNtpBytes) return kNtp.SetFromZeros(call, config, kBlock<NtpBytes>);
    if (nForm != kNtpLines) return QVNET_ERROR_FAILED;
    std::string strText;
    if (!AppendKeys(strText, config, kKeys<NtpLines>)) return QVNET_ERROR_PARAMETER;
    return call.SetupBlock(kNtp.place, strText += kKeyLineEnd);
}

uint32_t GetDialCfg(const CConfigCall& call, QVNET_DIAL_CFG& config) {
    if (QueryAbility(call, kAbilityNetDevices) == 0) return NoSuchSetting(config);
    const std::string strText = call.QueryText(kDialBlock, 4096).strText;
    const std::vector<std::string> enables = FindKeyLines(strText, "iEnable");
    if (enables.empty() || enables.front().empty()) return QVNET_ERROR_GET_DIAL;
    ReadKeys(strText, config, kKeys<Dial>);
    const std::vector<std::string> sections = FindKeyLines(strText, "TimeSection");
    auto it = sections.begin();
    for (auto& day : config.TimeSection)
        for (QVNET_DIAL_TSECT& section : day)
            if (it != sections.end() && !ParseDialSection(*it++, section)) return QVNET_ERROR_WRONG_ANSWER;
    return kSuccess;
}

uint32_t SetDialCfg(const CConfigCall& call, const QVNET_DIAL_CFG& config) {
    if (QueryAbility(call, kAbilityNetDevices) == 0) return QVNET_ERROR_FAILED;
    std::string strText;
    if (!AppendKeys(strText, config, kKeys<Dial>)) return QVNET_ERROR_PARAMETER;
    for (const auto& day : config.TimeSection)
        for (const QVNET_DIAL_TSECT& section : day)
            strText += BuildDialSection(section);
    return FailureAs(call.SetupBlock(kDialBlock, strText += kKeyLineEnd), QVNET_ERROR_SET_DIAL);
}
