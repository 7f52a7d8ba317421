#include "device/discovery/pnp_comm_mdl.h"

#include <algorithm>

#include "platform/host_address.h"
#include "protocol/parsers.h"
#include "qvnet/device_search.h"
#include "runtime/json/json.h"

bool CPnpCommMdl::PnpControl(uint32_t nOperation, std::string_view strSlaveIP, std::string_view strDestMac) {
    constexpr Ports kPorts{6072, 6072};
    constexpr size_t kLongestMac = 31;
    const bool bAdd = nOperation == QVNET_PNP_ADD;
    CJson json;
    const CJsonRef request = json["Request"];
    request["DestMac"] = strDestMac;
    request["Name"] = bAdd ? "AddSlaveIP" : "DelSlaveIP";
    request["RequestMac"] = GetHostMacText();
    request["SlaveIP"] = strSlaveIP;
    const std::string strText = json.ToText();
    const auto datagram = CAutoBuffer::CreateCopy(static_cast<int32_t>(strText.size()), strText.data());
    if (!datagram) return false;
    ScramblePnp({datagram->GetData(), strText.size()});

    const auto link = AX_OS::MakeRef<CPNPBroadcast>(this, 0, kSearchParser);
    return Broadcast(*link, kPorts, datagram, std::chrono::seconds(1)) &&
           ParsePnpResponse(link->GetDevices(), bAdd, strDestMac.substr(0, kLongestMac));
}

// The library hears its own request, too.
bool CPnpCommMdl::ParsePnpResponse(const CPNPBroadcast::Datagrams& replies, bool bAdd, std::string_view strDestMac) {
    return std::ranges::any_of(replies, [&](const auto& reply) {
        CJson json;
        json.Parse({reinterpret_cast<const char*>(reply->GetData()), static_cast<size_t>(reply->GetLength())});
        const CJsonView response = json.View()["Response"];
        if (!response["DestMac"].IsString() || response["DestMac"].Or("") != strDestMac) return false;
        return !bAdd || response["Result"].Or("") == "Success";
    });
}
