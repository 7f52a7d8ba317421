#include "f6/serial_ports.h"

#include <algorithm>
#include <iterator>
#include <string_view>

static_assert(sizeof(COMM_PORT_ATTR) == 296);
static_assert(sizeof(COMM_PORT_CAPS) == 296);
static_assert(offsetof(COMM_ATTR_CFG, stProtocols) == 9476);
static_assert(sizeof(COMM_ATTR_CFG) == 11332);

namespace {

// A code is a place in one of these lists; what isn't in them reads as code 0.
constexpr std::array<uint32_t, 5> kDataBits{5, 6, 7, 8, 4};
constexpr std::array<std::string_view, 5> kParities{"None", "Odd", "Even", "Mark", "Space"};
constexpr std::array<std::string_view, 3> kStopBits{"1", "1.5", "2"};
constexpr size_t kUsualRate = 5;

template <class List, class Value>
uint8_t CodeOf(const List& list, const Value& value) {
    const auto it = std::find(list.begin(), list.end(), value);
    return static_cast<uint8_t>(it == list.end() ? 0 : it - list.begin());
}
template <class List>
auto ValueOf(const List& list, size_t nCode, size_t nOtherwise = 0) {
    return list[nCode < list.size() ? nCode : nOtherwise];
}

void ReadAttribute(CJsonView entry, COMM_PORT_ATTR& port) {
    const CJsonView attribute = entry["Attribute"];
    if (attribute.GetSize() != 4) return;
    port.byBaudRate = CodeOf(kBaudRates, attribute[0].Or(0U));
    port.byDataBits = CodeOf(kDataBits, attribute[1].Or(0U));
    port.byParity = CodeOf(kParities, attribute[2].Or(""));
    port.byStopBits = CodeOf(kStopBits, attribute[3].Or(""));
}
void WriteAttribute(CJsonRef entry, const COMM_PORT_ATTR& port) {
    WriteCommAttribute(entry["Attribute"], port);
}

JSON_TABLE(Port, COMM_PORT_ATTR) = {
    FIELD_AS("Address", nAddress),
    FIELD_AS("ProtocolName", szProtocolName),
    CODE(ReadAttribute, WriteAttribute),
};

void ReadPortNumbers(CJsonView params, COMM_ATTR_CFG& config) {
    for (int32_t i = 0; i < config.nPortNum; ++i)
        config.stPort[i].nPort = params["table"][i]["Port"].Or(i);
}
void WritePortNumbers(CJsonRef params, const COMM_ATTR_CFG&) {
    for (size_t i = 0; i < params.View()["table"].GetSize(); ++i)
        params["table"].At(i)["Port"] = i;
}

JSON_TABLE(Ports, COMM_ATTR_CFG) = {
    NeedsArray("table"),
    LIST_AS("table", stPort, nPortNum).Of<Port>().KeepsPlaces(),
    CODE(ReadPortNumbers, WritePortNumbers),
};

constexpr CJsonWord kBuses[] = {{"RS-232", QVNET_BUS_RS232}, {"RS-485", QVNET_BUS_RS485}};
constexpr CJsonWord kModes[] = {{"FullDuplex", 0}, {"RSSemiDuplex232", 1}};

bool ReadTruthOnly(CJsonView value, int32_t& bValue) {
    return value.IsBool() && value.Get(bValue) == JsonRead::kOk;
}

JSON_TABLE(Caps, COMM_PORT_CAPS) = {
    NeedsObject("params.caps"),
    FIELD_AS("params.caps.Bus", nBus).Words(kBuses),
    FIELD_AS("params.caps.Mode", nMode).Words(kModes),
    FIELD_AS("params.caps.IsInternal", bIsInternal).By<ReadTruthOnly, nullptr>(),
};

JSON_TABLE(Protocols, COMM_PROTOCOL_LIST) = {
    NeedsArray("params.list"),
    FIELD_AS("params.list", szName),
};

}  // namespace

uint32_t BaudRateIndex(uint32_t nRate) {
    return CodeOf(kBaudRates, nRate);
}

void WriteCommAttribute(CJsonRef attribute, const COMM_PORT_ATTR& port) {
    attribute.SetArray();
    attribute.Append() = ValueOf(kBaudRates, port.byBaudRate, kUsualRate);
    attribute.Append() = ValueOf(kDataBits, port.byDataBits);
    attribute.Append() = ValueOf(kParities, port.byParity);
    attribute.Append() = ValueOf(kStopBits, port.byStopBits);
}

CF6JsonCommAttr::CF6JsonCommAttr() : CF6Setting({.szName = "Comm", .rows = kTable<Ports>, .szChannelKey = "iPortNo"}) {}
CF6JsonCommCaps::CF6JsonCommCaps() : CF6Message({.reply = kTable<Caps>, .bSendsChannel = true}) {}
CF6JsonCommProtocolList::CF6JsonCommProtocolList() : CF6Message({.reply = kTable<Protocols>, .bSendsChannel = true}) {}

CF6JsonCommWrite::CF6JsonCommWrite(uint32_t nLength) : CF6Message({.bSendsChannel = true}) {
    Member("params.length") = nLength;
}
