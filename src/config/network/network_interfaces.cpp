#include "config/network/network_interfaces.h"

#include <strings.h>

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

#include "config/tables/text_table.h"
#include "device/requests/device_requests.h"
#include "f5/network_access.h"
#include "f5/network_cards.h"
#include "runtime/text.h"

namespace {

constexpr CBlockPlace kInterfaceList{39, 0};
constexpr CBlockPlace kDefaultInterface{39, 1};
constexpr CBlockPlace kDhcpList{35};

BLOCK_TABLE(MainInterface, QVNET_NET_IF, 88) = {
    AT(24, szIP).Address(),
    AT(28, szMask).Address(),
    AT(32, szGateway).Address(),
};

TEXT_TABLE(Interface, CNetInterfaces::CInterface, "::", "&&") = {
    AT(0, szName),      AT(1, shown.szIP), AT(2, shown.szMask), AT(3, shown.szGateway),
    AT(4, shown.szMAC), AT(6, szDuplex),   AT(7, szSpeed),
};

// What the device tells when it is asked for its default interface; only the name of that is written.
struct CDefaultEntry {
    char szName[64];
    uint8_t byValue;
    uint8_t byFlag;
    char szMAC[40];
};
TEXT_TABLE(DefaultEntry, CDefaultEntry, ",", "::") = {
    AT(0, szName),
    AT(1, byValue),
    AT(2, byFlag),
    AT(3, szMAC),
};

struct CDhcpEntry {
    char szName[64];
    uint8_t byOn;
};
TEXT_TABLE(DhcpEntry, CDhcpEntry, "::", "&&") = {
    AT(0, szName),
    AT(1, byOn).Flag(),
};

// Some devices end their lists with a separator. What follows it is no interface.
std::vector<std::string> SplitRecords(const std::string& strList) {
    std::vector<std::string> records = SplitText(strList, "&&");
    while (!records.empty() && records.back().empty())
        records.pop_back();
    return records;
}

template <size_t N, size_t M>
bool IsSameName(const char (&szOne)[N], const char (&szOther)[M]) {
    return strcasecmp(szOne, szOther) == 0;
}

template <size_t N>
bool IsSame(const char (&szOne)[N], const char (&szOther)[N]) {
    return std::strncmp(szOne, szOther, N) == 0;
}
bool IsSame(uint8_t byOne, uint8_t byOther) {
    return byOne == byOther;
}

// --- Speed and duplex

struct CMode {
    const char* szSpeed;
    const char* szDuplex;
};
constexpr CMode kModes[] = {
    {"10Mbps", "Full"},  {"10Mbps", "Auto"},  {"10Mbps", "Half"}, {"100Mbps", "Full"},
    {"100Mbps", "Auto"}, {"100Mbps", "Half"}, {"Auto", "Auto"},
};
static_assert(std::size(kModes) == QVNET_NET_AUTO);
constexpr CMode kUsualMode = kModes[QVNET_NET_100_AUTO - 1];

bool IsMode(uint8_t nMode) {
    return nMode >= 1 && nMode <= std::size(kModes);
}

uint8_t GetMode(const CNetInterfaces::CInterface& interface) {
    const auto it = std::ranges::find_if(kModes, [&](const CMode& mode) {
        return strcasecmp(mode.szSpeed, interface.szSpeed) == 0 && strcasecmp(mode.szDuplex, interface.szDuplex) == 0;
    });
    return it == std::end(kModes) ? uint8_t{QVNET_NET_AUTO} : static_cast<uint8_t>(it - kModes + 1);
}

void SetMode(CNetInterfaces::CInterface& interface, const CMode& mode) {
    SafeStrCopy(interface.szSpeed, mode.szSpeed);
    SafeStrCopy(interface.szDuplex, mode.szDuplex);
}

// --- Devices that join their interfaces into one

// Empty when the device doesn't answer.
template <class Message>
typename Message::Structure AskF5(const CConfigCall& call) {
    typename Message::Structure setting{};
    Message message;
    message.SetHeader({}, "GetConfig", -1);
    std::string strRequest;
    std::string strReply;
    CF5Result result;
    if (message.GetJsonStrCmd(strRequest) &&
        F5JsonRequest(call.nLoginID, strRequest, strReply, result, call.nWaitMs) == kSuccess) {
        message.ParseJson(strReply, setting);
    }
    return setting;
}

bool HasJoinedInterfaces(const CConfigCall& call) {
    constexpr uint32_t kNetCardModes = 0x80;
    const DEVICE_ENABLE_INFO features = AskF5<CJosnDevEnable>(call);
    for (size_t i = 0; i < std::size(features.szEn); ++i) {
        if (std::strcmp(features.szEn[i], "NET_CFG") != 0 || (features.dwEnMask[i] & kNetCardModes) == 0) continue;
        const int32_t nMode = AskF5<CJosnNetCardMode>(call).nMode;
        return nMode == 1 || nMode == 2;
    }
    return false;
}

}  // namespace

// --- Reading

CNetInterfaces::CNetInterfaces(const CConfigCall& call, std::span<const uint8_t> mainBlock) {
    CInterface main{};
    ReadBlock(mainBlock, main.shown, kBlock<MainInterface>);
    SetMode(main, kUsualMode);
    main.shown.byFlags = 1;
    main.shown.byDefault = 1;
    m_interfaces.push_back(main);

    if (QueryAbilities(call.nLoginID, m_abilities, call.nWaitMs) != kSuccess) {
        m_abilities.fill(0);
        m_bWhole = m_bNames = false;
    }
    if (m_abilities[kAbilityManyInterfaces] != 0) ReadList(call);
    if (m_list.empty()) SafeStrCopy(m_interfaces[0].szName, HasJoinedInterfaces(call) ? "bond0" : "eth0");
    if (m_abilities[kAbilityDefaultInterface] != 0) ReadDefaults(call);
    if (m_abilities[kAbilityDhcp] != 0) ReadDhcp(call);
}

bool CNetInterfaces::QueryList(const CConfigCall& call, CBlockPlace place, std::string& strList) {
    const bool bRead = call.QueryBlock(place, strList) == kSuccess;
    m_bWhole &= bRead && !strList.empty();
    return bRead;
}

void CNetInterfaces::ReadList(const CConfigCall& call) {
    std::string strList;
    m_bNames = QueryList(call, kInterfaceList, strList) && !strList.empty();
    if (!m_bNames) return;
    m_list = SplitRecords(strList);
    m_interfaces.resize(std::max<size_t>(m_list.size(), 1));
    for (size_t i = 0; i < m_list.size(); ++i) {
        CInterface& interface = m_interfaces[i];
        ReadText(m_list[i], interface, kText<Interface>);
        if (interface.szSpeed[0] == '\0' && interface.szDuplex[0] == '\0') SetMode(interface, kUsualMode);
    }
}

void CNetInterfaces::ReadDefaults(const CConfigCall& call) {
    std::string strDefaults;
    if (!QueryList(call, kDefaultInterface, strDefaults)) return;
    const std::vector<std::string> parts = SplitText(strDefaults, "&&");
    if (parts.size() != 2) return;
    m_strDefault = TrimBlanks(parts[1]);

    const std::vector<std::string> entries = SplitText(parts[0], "::");
    for (const std::string& strEntry : entries) {
        CDefaultEntry entry{};
        ReadText(strEntry, entry, kText<DefaultEntry>);
        for (CInterface& interface : m_interfaces) {
            if (entries.size() > 1 && !IsSameName(interface.szName, entry.szName)) continue;
            interface.shown.byValue = entry.byValue;
            interface.shown.byFlags = entry.byFlag & 1;
            if (interface.shown.szMAC[0] == '\0') SafeStrCopy(interface.shown.szMAC, entry.szMAC);
        }
    }
    for (CInterface& interface : m_interfaces)
        interface.shown.byDefault = strcasecmp(interface.szName, m_strDefault.c_str()) == 0;
}

void CNetInterfaces::ReadDhcp(const CConfigCall& call) {
    std::string strList;
    if (!QueryList(call, kDhcpList, strList)) return;
    m_bDhcp = true;
    m_dhcp = SplitRecords(strList);
    for (const std::string& strRecord : m_dhcp) {
        CDhcpEntry entry{};
        ReadText(strRecord, entry, kText<DhcpEntry>);
        for (CInterface& interface : m_interfaces) {
            if (!IsSameName(interface.szName, entry.szName)) continue;
            interface.shown.byFlags &= 1;
            interface.shown.byFlags |= QVNET_NET_DHCP_PRESENT | (entry.byOn != 0 ? QVNET_NET_DHCP : 0);
        }
    }
}

void CNetInterfaces::Show(std::span<QVNET_NET_IF, 2> shown) const {
    for (size_t i = 0; i < std::min(shown.size(), m_interfaces.size()); ++i) {
        shown[i] = m_interfaces[i].shown;
        shown[i].byMode = GetMode(m_interfaces[i]);
    }
}

std::string CNetInterfaces::GetName(size_t nInterface) const {
    return nInterface < m_interfaces.size() ? m_interfaces[nInterface].szName : "";
}

// --- Writing

void CNetInterfaces::ForgetGuess() {
    if (!m_bNames) m_interfaces[0].szName[0] = '\0';
}

bool CNetInterfaces::CanWrite(std::span<const QVNET_NET_IF, 2> changed) {
    return std::ranges::all_of(changed, [](const QVNET_NET_IF& shown) {
        std::string strRecord;
        return WriteText(strRecord, CInterface{.szName = {}, .szDuplex = {}, .szSpeed = {}, .shown = shown},
                         kText<Interface>);
    });
}

void CNetInterfaces::KeepUnchanged(std::span<const QVNET_NET_IF, 2> known, std::span<QVNET_NET_IF, 2> changed) const {
    std::array<QVNET_NET_IF, 2> present{};
    Show(present);
    for (size_t i = 0; i < present.size(); ++i) {
        const auto keep = [&](auto pMember) {
            auto& field = changed[i].*pMember;
            if (IsSame(field, known[i].*pMember)) std::memcpy(&field, &(present[i].*pMember), sizeof(field));
        };
        keep(&QVNET_NET_IF::szIP);
        keep(&QVNET_NET_IF::szMask);
        keep(&QVNET_NET_IF::szGateway);
        keep(&QVNET_NET_IF::byMode);
        keep(&QVNET_NET_IF::byValue);
        keep(&QVNET_NET_IF::byFlags);
        keep(&QVNET_NET_IF::byDefault);
        keep(&QVNET_NET_IF::szMAC);
    }
}

void CNetInterfaces::Write(const CConfigCall& call, std::span<const QVNET_NET_IF, 2> known,
                           std::span<const QVNET_NET_IF, 2> changed) {
    // The device's own choice may be none of these, or not known.
    const bool bDefault = !std::ranges::equal(known, changed, {}, &QVNET_NET_IF::byDefault, &QVNET_NET_IF::byDefault);
    const auto main = std::ranges::find(changed, 0, &QVNET_NET_IF::byValue);
    for (size_t i = 0; i < std::min(changed.size(), m_interfaces.size()); ++i) {
        CInterface& interface = m_interfaces[i];
        const QVNET_NET_IF present = std::exchange(interface.shown, changed[i]);
        if (main == changed.begin() + static_cast<ptrdiff_t>(i) && main->szIP[0] == '\0') {  // as in the main block
            SafeStrCopy(interface.shown.szIP, present.szIP);
            SafeStrCopy(interface.shown.szMask, present.szMask);
            SafeStrCopy(interface.shown.szGateway, present.szGateway);
        }
        const uint8_t nMode = changed[i].byMode;
        if (nMode != GetMode(interface) && IsMode(nMode)) SetMode(interface, kModes[nMode - 1]);
        if (bDefault && changed[i].byDefault == 1) m_strDefault = interface.szName;
    }
    m_bListWritten = !m_list.empty() && WriteList(call);
    m_bDefaultWritten = m_abilities[kAbilityDefaultInterface] != 0 && !m_strDefault.empty() &&
                        call.SetupBlock(kDefaultInterface, m_strDefault) == kSuccess;
    m_bDhcpWritten = m_bDhcp && WriteDhcp(call);
}

bool CNetInterfaces::HasWritten(std::span<const QVNET_NET_IF, 2> known, std::span<const QVNET_NET_IF, 2> wanted) const {
    const auto getAddress = [](const QVNET_NET_IF& interface) {
        return interface.szIP[0] == '\0' ? "0.0.0.0" : FieldText(interface.szIP);
    };
    const auto main = std::ranges::find(wanted, 0, &QVNET_NET_IF::byValue);
    for (size_t i = 0; i < wanted.size(); ++i) {
        const QVNET_NET_IF& from = known[i];
        const QVNET_NET_IF& to = wanted[i];
        const bool bThere = i < m_interfaces.size();
        // Without a list, the first has its address in the main block alone. An application that no longer calls it the
        // main interface leaves it as it is there.
        const bool bLeft = i == 0 && m_list.empty() && from.byValue == 0 && to.byValue != 0;
        const bool bMain = bLeft || main == wanted.begin() + static_cast<ptrdiff_t>(i);
        if (!bMain && getAddress(from) != getAddress(to) && !(bThere && m_bListWritten)) return false;
        if (((from.byFlags ^ to.byFlags) & QVNET_NET_DHCP) != 0 && !(bThere && m_bDhcpWritten)) return false;

        // Of the rest, devices without the lists know nothing, and applications fill it in all the same.
        const bool bRoute = !bMain && !(IsSame(from.szMask, to.szMask) && IsSame(from.szGateway, to.szGateway));
        const bool bHardware = (IsMode(to.byMode) && from.byMode != to.byMode) || !IsSame(from.szMAC, to.szMAC);
        if ((bRoute || bHardware) && m_abilities[kAbilityManyInterfaces] != 0 && !m_bListWritten) return false;
        const bool bDefault = from.byDefault != 1 && to.byDefault == 1;
        if (bDefault && m_abilities[kAbilityDefaultInterface] != 0 && !(bThere && m_bDefaultWritten)) return false;
    }
    return true;
}

bool CNetInterfaces::WriteList(const CConfigCall& call) {
    for (size_t i = 0; i < m_list.size(); ++i)
        if (!WriteText(m_list[i], m_interfaces[i], kText<Interface>)) return false;
    return call.SetupBlock(kInterfaceList, JoinText(m_list, "&&")) == kSuccess;
}

bool CNetInterfaces::WriteDhcp(const CConfigCall& call) {
    for (const CInterface& interface : m_interfaces) {
        const bool bOn = (interface.shown.byFlags & QVNET_NET_DHCP) != 0;
        const auto isMeant = [&](const std::string& strRecord) {
            CDhcpEntry entry{};
            ReadText(strRecord, entry, kText<DhcpEntry>);
            return IsSameName(interface.szName, entry.szName);
        };
        auto record = std::ranges::find_if(m_dhcp, isMeant);
        if (record == m_dhcp.end()) {
            if (!m_bNames) return false;  // its name is a guess, or unknown
            if (!bOn) continue;
            record = m_dhcp.insert(record, interface.szName);
        }
        CDhcpEntry entry{};
        ReadText(*record, entry, kText<DhcpEntry>);
        entry.byOn = bOn;
        if (!WriteText(*record, entry, kText<DhcpEntry>)) return false;
    }
    return m_dhcp.empty() || call.SetupBlock(kDhcpList, JoinText(m_dhcp, "&&")) == kSuccess;
}

bool CNetInterfaces::WriteMain(std::span<uint8_t> mainBlock, std::span<const QVNET_NET_IF, 2> changed) {
    const auto main = std::ranges::find(changed, 0, &QVNET_NET_IF::byValue);
    if (main == changed.end() || main->szIP[0] == '\0') return true;
    return WriteBlock(mainBlock, *main, kBlock<MainInterface>);
}
