#include "config/network/network_hosts.h"

#include <strings.h>

#include <algorithm>
#include <cstring>
#include <optional>

#include "config/tables/text_table.h"
#include "runtime/text.h"

namespace {

constexpr CBlockPlace kHostF{13};
constexpr CBlockPlace kHostG{14};
constexpr CBlockPlace kService{11};

// --- The two hosts. Their blocks begin with four bytes: not 0 when the host is off.

constexpr size_t kPrefix = 4;
constexpr size_t kFields = 4;
constexpr size_t kHostFValue = 2;
constexpr size_t kHostFInterface = 3;

TEXT_TABLE(HostF, QVNET_NET_CFG, "&&") = {
    AT(0, stHostF.szName).Whole(), AT(1, stHostF.szExtra).Whole(),
    AT(kHostFValue, szHostFValue).ReadOnly(),  // the name of an interface follows
};

TEXT_TABLE(HostG, QVNET_NET_CFG, "&&") = {
    AT(0, szHostGText),
    AT(1, stHostG.szName).Whole(),
    AT(2, stHostG.szAddress).Whole(),
    AT(3, stHostG.wPort),
};

struct CHostText {
    std::string strFields;
    uint8_t byEnable = 0;
    bool bTold = false;
};

CHostText QueryHost(const CConfigCall& call, CBlockPlace place) {
    CHostText host;
    std::string strBlock;
    host.bTold = call.QueryBlock(place, strBlock) == kSuccess && strBlock.size() >= kPrefix;
    if (!host.bTold) return host;
    host.byEnable = TextToInt(strBlock.substr(0, kPrefix)) == 0;
    host.strFields = strBlock.substr(kPrefix);
    return host;
}

// The port is the last field, however few there are.
CHostText QueryHostG(const CConfigCall& call) {
    CHostText host = QueryHost(call, kHostG);
    std::vector<std::string> fields = SplitText(host.strFields, "&&");
    if (fields.empty() || fields.size() >= kFields) return host;
    fields.insert(fields.end() - 1, kFields - fields.size(), "");
    host.strFields = JoinText(fields, "&&");
    return host;
}

// Some devices end their text with a separator, which doesn't go back.
bool SetupHost(const CConfigCall& call, CBlockPlace place, bool bEnable, std::vector<std::string> fields) {
    while (fields.size() > kFields && fields.back().empty())
        fields.pop_back();
    const std::string strPrefix{bEnable ? '\0' : '\1', '\0', '\0', '\0'};
    return call.SetupBlock(place, strPrefix + JoinText(fields, "&&")) == kSuccess;
}

// 0 for every interface but the second.
uint8_t FindInterface(const CNetInterfaces& interfaces, const std::string& strFields) {
    const std::vector<std::string> fields = SplitText(strFields, "&&");
    const std::string strName = interfaces.GetName(1);
    if (fields.size() <= kHostFInterface || strName.empty()) return 0;
    return strcasecmp(std::string(TrimBlanks(fields[kHostFInterface])).c_str(), strName.c_str()) == 0;
}

void ParseHostF(const CHostText& host, const CNetInterfaces& interfaces, QVNET_NET_CFG& config) {
    config.stHostF.byEnable = host.byEnable;
    if (!ReadText(host.strFields, config, kText<HostF>)) return;
    config.stHostF.byIfIndex = FindInterface(interfaces, host.strFields);
}

void ParseHostG(const CHostText& host, QVNET_NET_CFG& config) {
    config.stHostG.byEnable = host.byEnable;
    ReadText(host.strFields, config, kText<HostG>);
    SafeStrCopy(config.stHostG.szExtra, config.stHostG.szName);
}

// Writes what the application has changed of what it was shown. That is nothing of a field that is too long and of
// those behind it, and nothing at all of a text that the device didn't tell then.
template <class Table>
bool WriteChanges(std::vector<std::string>& fields, const QVNET_NET_CFG& shown, const QVNET_NET_CFG& config,
                  const Table& table) {
    const auto write = [&table](std::string strFields, const QVNET_NET_CFG& from) {
        return WriteText(strFields, from, table) ? std::optional(SplitText(strFields, "&&")) : std::nullopt;
    };
    auto before = write({}, shown).value_or(std::vector<std::string>());
    auto after = write({}, config);
    auto written = write(JoinText(fields, "&&"), config);
    if (!after || !written) return false;
    before.resize(kFields);
    after->resize(kFields);
    for (size_t i = 0; i < std::min({kFields, fields.size(), written->size()}); ++i) {
        if (before[i] == (*after)[i] && !fields[i].empty()) (*written)[i] = fields[i];
    }
    fields = std::move(*written);
    return true;
}

bool IsEmpty(const QVNET_REMOTE_HOST& host) {
    const QVNET_REMOTE_HOST none{};
    return std::memcmp(&host, &none, sizeof(none)) == 0;
}

// A host that is on stays so when the application knows it as off only because the get has missed it.
bool IsOn(const CHostText& host, const QVNET_REMOTE_HOST& shown, const QVNET_REMOTE_HOST& changed) {
    return changed.byEnable != 0 || (shown.byEnable == 0 && host.byEnable != 0);
}

bool WriteHostF(const CConfigCall& call, const CNetInterfaces& interfaces, const CNetworkGaps& gaps,
                const QVNET_NET_CFG& config) {
    const CHostText host = QueryHost(call, kHostF);
    QVNET_NET_CFG shown = gaps.bHostF ? gaps.known.value_or(QVNET_NET_CFG{}) : QVNET_NET_CFG{};
    if (!gaps.bHostF) ParseHostF(host, interfaces, shown);
    // Without the names of the interfaces, the device's can't be told from another.
    if (gaps.known && (gaps.bInterfaces || !interfaces.KnowsNames())) {
        shown.stHostF.byIfIndex = gaps.known->stHostF.byIfIndex;
    }
    if (IsEmpty(config.stHostF) && (!host.bTold || (gaps.bHostF && IsEmpty(shown.stHostF)))) return true;

    std::vector<std::string> fields = SplitText(host.strFields, "&&");
    if (!WriteChanges(fields, shown, config, kText<HostF>)) return false;
    fields.resize(std::max(fields.size(), kFields));
    fields[kHostFValue].clear();
    const bool bOther = config.stHostF.byIfIndex != shown.stHostF.byIfIndex;
    if (bOther || fields[kHostFInterface].empty()) {
        const std::string strName = interfaces.GetName(config.stHostF.byIfIndex == 1 ? 1 : 0);
        if (bOther && strName.empty() && !interfaces.KnowsNames()) return false;
        fields[kHostFInterface] = strName;
    }
    return SetupHost(call, kHostF, IsOn(host, shown.stHostF, config.stHostF), fields);
}

bool WriteHostG(const CConfigCall& call, const CNetworkGaps& gaps, const QVNET_NET_CFG& config) {
    const CHostText host = QueryHostG(call);
    QVNET_NET_CFG shown = gaps.bHostG ? gaps.known.value_or(QVNET_NET_CFG{}) : QVNET_NET_CFG{};
    if (!gaps.bHostG) ParseHostG(host, shown);
    const auto isEmpty = [](const QVNET_NET_CFG& in) { return IsEmpty(in.stHostG) && in.szHostGText[0] == '\0'; };
    if (isEmpty(config) && (!host.bTold || (gaps.bHostG && isEmpty(shown)))) return true;

    std::vector<std::string> fields = SplitText(host.strFields, "&&");
    return WriteChanges(fields, shown, config, kText<HostG>) &&
           SetupHost(call, kHostG, IsOn(host, shown.stHostG, config.stHostG), fields);
}

// --- The service

constexpr size_t kServiceAddress = 0;  // host, ":" and port; more may follow behind "|"

TEXT_TABLE(Service, QVNET_NET_SERVICE, "&&") = {
    AT(1, szText180), AT(2, szText308), AT(3, szText436), AT(4, szText20),
    AT(5, szText148), AT(6, szText164), AT(7, szText564),
};

}  // namespace

void ReadHosts(const CConfigCall& call, const CNetInterfaces& interfaces, QVNET_NET_CFG& config, CNetworkGaps& gaps) {
    const CHostText hostF = QueryHost(call, kHostF);
    const CHostText hostG = QueryHostG(call);
    ParseHostF(hostF, interfaces, config);
    ParseHostG(hostG, config);
    gaps.bHostF = !hostF.bTold;
    gaps.bHostG = !hostG.bTold;
}

bool CanWriteHosts(const QVNET_NET_CFG& config) {
    std::string strHostF;
    std::string strHostG;
    return WriteText(strHostF, config, kText<HostF>) && WriteText(strHostG, config, kText<HostG>);
}

bool WriteHosts(const CConfigCall& call, const CNetInterfaces& interfaces, const CNetworkGaps& gaps,
                const QVNET_NET_CFG& config) {
    const bool bHostF = WriteHostF(call, interfaces, gaps, config);
    const bool bHostG = WriteHostG(call, gaps, config);
    return bHostF && bHostG;
}

uint32_t ReadService(const CConfigCall& call, QVNET_NET_SERVICE& service) {
    std::string strRecord;
    const uint32_t nResult = call.QueryBlock(kService, strRecord);
    const std::vector<std::string> fields = SplitText(strRecord, "&&");
    if (nResult != kSuccess || fields.empty()) return nResult;
    ReadText(strRecord, service, kText<Service>);
    const std::string strAddress = SplitText(fields[kServiceAddress] + "|", "|").front();
    const size_t nColon = strAddress.find(':');
    SafeStrCopy(service.szHost, TrimBlanks(std::string_view(strAddress).substr(0, nColon)));
    if (nColon != std::string::npos) service.wPort = static_cast<uint16_t>(TextToInt(strAddress.substr(nColon + 1)));
    return kSuccess;
}
