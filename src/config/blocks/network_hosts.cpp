#include "config/blocks/network_hosts.h"

#include <strings.h>

#include <algorithm>
#include <cstring>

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

bool WriteHostF(const CConfigCall& call, const CNetInterfaces& interfaces, const QVNET_NET_CFG& config) {
    CHostText host = QueryHost(call, kHostF);
    QVNET_NET_CFG present{};
    ParseHostF(host, interfaces, present);
    if (!host.bTold && std::memcmp(&config.stHostF, &present.stHostF, sizeof(config.stHostF)) == 0) return true;

    if (!WriteText(host.strFields, config, kText<HostF>)) return false;
    std::vector<std::string> fields = SplitText(host.strFields, "&&");
    fields.resize(std::max(fields.size(), kFields));
    fields[kHostFValue].clear();
    if (config.stHostF.byIfIndex != present.stHostF.byIfIndex || fields[kHostFInterface].empty()) {
        fields[kHostFInterface] = interfaces.GetName(config.stHostF.byIfIndex == 1 ? 1 : 0);
    }
    return SetupHost(call, kHostF, config.stHostF.byEnable != 0, fields);
}

bool WriteHostG(const CConfigCall& call, const QVNET_NET_CFG& config) {
    CHostText host = QueryHostG(call);
    const QVNET_REMOTE_HOST none{};
    const bool bNothing = std::memcmp(&config.stHostG, &none, sizeof(none)) == 0 && config.szHostGText[0] == '\0';
    if (!host.bTold && bNothing) return true;
    return WriteText(host.strFields, config, kText<HostG>) &&
           SetupHost(call, kHostG, config.stHostG.byEnable != 0, SplitText(host.strFields, "&&"));
}

// --- The service

constexpr size_t kServiceAddress = 0;  // host, ":" and port; more may follow behind "|"

TEXT_TABLE(Service, QVNET_NET_SERVICE, "&&") = {
    AT(1, szText180), AT(2, szText308), AT(3, szText436), AT(4, szText20),
    AT(5, szText148), AT(6, szText164), AT(7, szText564),
};

}  // namespace

void ReadHosts(const CConfigCall& call, const CNetInterfaces& interfaces, QVNET_NET_CFG& config) {
    ParseHostF(QueryHost(call, kHostF), interfaces, config);
    ParseHostG(QueryHostG(call), config);
}

bool CanWriteHosts(const QVNET_NET_CFG& config) {
    std::string strHostF;
    std::string strHostG;
    return WriteText(strHostF, config, kText<HostF>) && WriteText(strHostG, config, kText<HostG>);
}

bool WriteHosts(const CConfigCall& call, const CNetInterfaces& interfaces, const QVNET_NET_CFG& config) {
    const bool bHostF = WriteHostF(call, interfaces, config);
    const bool bHostG = WriteHostG(call, config);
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
