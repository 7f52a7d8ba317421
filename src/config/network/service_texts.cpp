#include "config/network/service_texts.h"

#include <strings.h>

#include <algorithm>

#include "config/blocks/block_exchange.h"
#include "config/tables/text_table.h"
#include "runtime/text.h"

static_assert(offsetof(QVNET_AUTO_REGISTER, byValue1008) == 1008);
static_assert(offsetof(QVNET_SERVER_ACCOUNT_CFG, szToken4) == 518);
static_assert(offsetof(QVNET_SERVER_ACCOUNT_CFG, byFlagA) == 1222);

namespace {

bool IsWord(std::string_view strPiece, const char* szWord) {
    return strcasecmp(std::string(TrimBlanks(strPiece)).c_str(), szWord) == 0;
}

// --- Auto-register: the entries, "||", and a tail

constexpr CBlockPlace kRegisterBlock{241};
constexpr size_t kRegisterRoom = 1024;

TEXT_TABLE(RegisterEntry, QVNET_AUTO_REGISTER_ENTRY, "::", "&&", "||") = {AT(0, szText), AT(1, dwValue)};
TEXT_TABLE(RegisterTail, QVNET_AUTO_REGISTER, "|", "||") = {AT(0, byValue1008), AT(1, szText1009)};

// The entries that can be read: an empty one ends them.
size_t CountEntries(const std::vector<std::string>& records) {
    const auto end = std::ranges::find_if(records, [](const auto& strRecord) { return TrimBlanks(strRecord).empty(); });
    return static_cast<size_t>(end - records.begin());
}

uint32_t QueryAutoRegister(const CConfigCall& call, QVNET_AUTO_REGISTER& config, std::vector<std::string>& parts) {
    const CTextBlock block = call.QueryText(kRegisterBlock, kRegisterRoom);
    if (!block.bAnswered) return QVNET_ERROR_GET_AUTO_REGISTER;
    parts = SplitText(block.strText, "||");
    if (parts.size() > 1) ReadText(parts[1], config, kText<RegisterTail>);
    if (parts.empty() || TrimBlanks(parts[0]).empty()) return QVNET_ERROR_FAILED;
    const std::vector<std::string> records = SplitText(parts[0], "&&");
    if (records.size() > std::size(config.stEntry)) return QVNET_ERROR_WRONG_ANSWER;
    config.byCount = static_cast<uint8_t>(records.size());
    for (size_t i = 0; i < CountEntries(records); ++i)
        ReadText(records[i], config.stEntry[i], kText<RegisterEntry>);
    return kSuccess;
}

bool ChangeAutoRegister(std::vector<std::string>& parts, const QVNET_AUTO_REGISTER& config) {
    std::vector<std::string> records = SplitText(parts[0], "&&");
    const size_t nRead = CountEntries(records);
    for (size_t i = 0; i < records.size(); ++i) {
        const QVNET_AUTO_REGISTER_ENTRY& entry = config.stEntry[i];
        if (i >= nRead && entry.szText[0] == '\0' && entry.dwValue == 0) continue;
        if (!ChangeText(records[i], entry, kText<RegisterEntry>)) return false;
    }
    parts[0] = JoinText(records, "&&");
    if (parts.size() == 1 && config.byValue1008 == 0 && config.szText1009[0] == '\0') return true;
    parts.resize(std::max<size_t>(parts.size(), 2));
    return ChangeText(parts[1], config, kText<RegisterTail>);
}

// --- Server account. Newer devices have more pieces, and two of them mean something else there.

constexpr CBlockPlace kAccountBlock{11};
constexpr size_t kAccountRoom = 1024;
constexpr size_t kFirstFlag = 11;
constexpr size_t kOldPieces = 13;
constexpr uint8_t kNoFlag = 255;

// The first piece: the main server, on some devices with "|" and the backup behind it.
TEXT_TABLE(MainHost, QVNET_SERVER_ACCOUNT_CFG, ":", "|", "&&") = {AT(0, szMainHost), AT(1, wMainPort)};
TEXT_TABLE(BackupHost, QVNET_SERVER_ACCOUNT_CFG, ":", "|", "&&") = {AT(0, szBackupHost), AT(1, wBackupPort)};

TEXT_TABLE(Tokens, QVNET_SERVER_ACCOUNT_CFG, "&&") = {
    AT(1, szToken1), AT(2, szToken2), AT(3, szToken3), AT(4, szToken4),
    AT(5, szToken5), AT(6, szToken6), AT(7, szToken7),
};
TEXT_TABLE(NewFlags, QVNET_SERVER_ACCOUNT_CFG, "&&") = {
    AT(11, byFlagA).Flag().Words(kTruthWords).Otherwise(1),
    AT(12, byFlagB).Flag().Words(kTruthWords).Otherwise(1),
    AT(13, wNumber),
};
TEXT_TABLE(NewestFlags, QVNET_SERVER_ACCOUNT_CFG, "&&") = {
    AT(14, byFlagC).Flag().Words(kTruthWords).Otherwise(1),
    AT(15, byFlagD).Flag().Words(kTruthWords).Otherwise(1),
};

// On older devices the one flag is on unless one of the last pieces is "false".
std::span<std::string> OldFlagPieces(std::vector<std::string>& pieces) {
    return std::span(pieces).subspan(std::min(pieces.size(), kFirstFlag));
}
bool IsFalse(const std::string& strPiece) {
    return IsWord(strPiece, kTruthWords[0]);
}

void ChangeOldFlag(std::span<std::string> pieces, bool bOn) {
    if (bOn) {
        std::ranges::replace_if(pieces, IsFalse, kTruthWords[1]);
    } else if (!pieces.empty() && std::ranges::none_of(pieces, IsFalse)) {
        pieces.back() = kTruthWords[0];
    }
}

void ParseServerAccountText(const std::string& strText, QVNET_SERVER_ACCOUNT_CFG& config) {
    std::vector<std::string> pieces = SplitText(strText, "&&");
    std::vector<std::string> hosts = SplitText(pieces[0], "|");
    hosts.resize(2);
    ReadText(hosts[0], config, kText<MainHost>);
    ReadText(hosts[1], config, kText<BackupHost>);
    ReadText(strText, config, kText<Tokens>);
    if (pieces.size() <= kOldPieces) {
        config.byFlagA = std::ranges::none_of(OldFlagPieces(pieces), IsFalse);
        config.byFlagB = kNoFlag;
        return;
    }
    ReadText(strText, config, kText<NewFlags>);
    config.byFlagD = pieces.size() > kOldPieces + 1;  // without its piece it isn't "false" either
    ReadText(strText, config, kText<NewestFlags>);
}

bool BuildServerAccountText(std::string& strText, const QVNET_SERVER_ACCOUNT_CFG& config) {
    std::vector<std::string> pieces = SplitText(strText, "&&");
    std::vector<std::string> hosts = SplitText(pieces[0], "|");
    if (hosts.empty()) hosts.emplace_back();
    if (!ChangeText(hosts[0], config, kText<MainHost>)) return false;
    if (hosts.size() > 1 && !ChangeText(hosts[1], config, kText<BackupHost>)) return false;
    pieces[0] = JoinText(hosts, "|");
    if (pieces.size() <= kOldPieces) ChangeOldFlag(OldFlagPieces(pieces), config.byFlagA != 0);
    strText = JoinText(pieces, "&&");
    return ChangeText(strText, config, kText<Tokens>) &&
           (pieces.size() <= kOldPieces || ChangeText(strText, config, kText<NewFlags>)) &&
           (pieces.size() <= kOldPieces + 1 || ChangeText(strText, config, kText<NewestFlags>));
}

// --- DNS: "PrimaryIp=192.0.2.1::SecondaryIp=192.0.2.2", and on some devices more

constexpr CBlockPlace kDnsBlock{40};
constexpr size_t kDnsRoom = 512;

TEXT_TABLE(PrimaryDns, QVNET_DNS_CFG, "=", "::") = {AT(1, szPrimaryIp)};
TEXT_TABLE(SecondaryDns, QVNET_DNS_CFG, "=", "::") = {AT(1, szSecondaryIp)};

struct CDnsServer {
    const char* szName;
    CTextTable<QVNET_DNS_CFG> table;

    bool IsIn(const std::string& strPiece) const { return IsWord(strPiece.substr(0, strPiece.find('=')), szName); }

    // A piece of another name gives way only to an address.
    bool Change(std::string& strPiece, const QVNET_DNS_CFG& config) const {
        if (IsIn(strPiece)) return ChangeText(strPiece, config, table);
        std::string strNew = szName;
        if (!ChangeText(strNew, config, table)) return false;
        if (strNew != szName) strPiece = strNew;
        return true;
    }
};
constexpr CDnsServer kDnsServers[] = {{"PrimaryIp", kText<PrimaryDns>}, {"SecondaryIp", kText<SecondaryDns>}};

}  // namespace

uint32_t GetAutoRegisterCfg(const CConfigCall& call, QVNET_AUTO_REGISTER& config) {
    if (QueryAbility(call, kAbilityAutoRegister) == 0) return NoSuchSetting(config);
    std::vector<std::string> parts;
    return QueryAutoRegister(call, config, parts);
}

uint32_t SetAutoRegisterCfg(const CConfigCall& call, const QVNET_AUTO_REGISTER& config) {
    QVNET_AUTO_REGISTER present{};
    std::vector<std::string> parts;
    if (QueryAbility(call, kAbilityAutoRegister) == 0 || QueryAutoRegister(call, present, parts) != kSuccess) {
        return QVNET_ERROR_FAILED;
    }
    if (!ChangeAutoRegister(parts, config)) return QVNET_ERROR_PARAMETER;
    const std::string strText = JoinText(parts, "||");
    if (strText.size() >= kRegisterRoom) return QVNET_ERROR_PARAMETER;
    return FailureAs(call.SetupBlock(kRegisterBlock, strText), QVNET_ERROR_SET_AUTO_REGISTER);
}

uint32_t GetConfig27(const CConfigCall& call, QVNET_SERVER_ACCOUNT_CFG& config) {
    const CTextBlock block = call.QueryText(kAccountBlock, kAccountRoom);
    if (!block.bAnswered) return block.nResult;
    if (block.strText.empty()) return QVNET_ERROR_FAILED;
    ParseServerAccountText(block.strText, config);
    return kSuccess;
}

uint32_t SetConfig27(const CConfigCall& call, const QVNET_SERVER_ACCOUNT_CFG& config) {
    CTextBlock block = call.QueryText(kAccountBlock, kAccountRoom);
    if (!block.bAnswered) return QVNET_ERROR_SET_CONFIG_27;
    if (block.strText.empty()) return QVNET_ERROR_FAILED;
    if (!BuildServerAccountText(block.strText, config) || block.strText.size() > kAccountRoom)
        return QVNET_ERROR_PARAMETER;
    return call.SetupBlock(kAccountBlock, block.strText);
}

uint32_t GetDnsCfg(const CConfigCall& call, QVNET_DNS_CFG& config) {
    const CTextBlock block = call.QueryText(kDnsBlock, kDnsRoom);
    if (!block.bAnswered) return block.nResult;
    const std::vector<std::string> pieces = SplitText(block.strText, "::");
    if (pieces.size() < std::size(kDnsServers)) return QVNET_ERROR_WRONG_ANSWER;
    for (size_t i = 0; i < std::size(kDnsServers); ++i) {
        if (TrimBlanks(pieces[i]).empty()) return QVNET_ERROR_WRONG_ANSWER;
        if (kDnsServers[i].IsIn(pieces[i])) ReadText(pieces[i], config, kDnsServers[i].table);
    }
    return kSuccess;
}

uint32_t SetDnsCfg(const CConfigCall& call, const QVNET_DNS_CFG& config) {
    const CTextBlock block = call.QueryText(kDnsBlock, kDnsRoom);
    if (block.nResult != kSuccess) return block.nResult;
    std::vector<std::string> pieces = SplitText(block.strText, "::");
    if (pieces.size() < std::size(kDnsServers)) return QVNET_ERROR_WRONG_ANSWER;
    QVNET_DNS_CFG terminated{};
    SafeStrCopy(terminated.szPrimaryIp, config.szPrimaryIp);
    SafeStrCopy(terminated.szSecondaryIp, config.szSecondaryIp);
    for (size_t i = 0; i < std::size(kDnsServers); ++i)
        if (!kDnsServers[i].Change(pieces[i], terminated)) return QVNET_ERROR_PARAMETER;
    return call.SetupBlock(kDnsBlock, JoinText(pieces, "::"));
}
