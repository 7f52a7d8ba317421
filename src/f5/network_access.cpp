#include "f5/network_access.h"

#include <algorithm>
#include <iterator>

#include "runtime/text.h"

static_assert(sizeof(DEVICE_ENABLE_INFO) == 832);
static_assert(sizeof(REGSERVER_CONFIG) == 156);
static_assert(sizeof(NET_IP_FILTER_CFG) == 6740);
static_assert(sizeof(UPNP_STATE_INFO) == 24);
static_assert(sizeof(RTSP_URL_INFO) == 1352);

namespace {

// --- Features

// A device with one feature may send a text and a number in place of the two arrays.
void ReadFeatures(CJsonView reply, DEVICE_ENABLE_INFO& info) {
    const CJsonView names = reply["szEn"];
    const CJsonView masks = reply["dwEnMask"];
    if (names.IsString()) {
        SafeStrCopy(info.szEn[0], names.Or(""));
        masks.Get(info.dwEnMask[0]);
        return;
    }
    const size_t nNames = std::min(names.GetSize(), std::size(info.szEn));
    for (size_t i = 0; i < nNames && !names[i].IsNull(); ++i) {
        SafeStrCopy(info.szEn[i], names[i].Or(""));
        masks[i].Get(info.dwEnMask[i]);
    }
}

void WriteFeatures(CJsonRef body, const DEVICE_ENABLE_INFO& info) {
    for (size_t i = 0; i < std::size(info.szEn) && info.szEn[i][0] != '\0'; ++i) {
        body["szEn"].Append() = FieldText(info.szEn[i]);
        body["dwEnMask"].Append() = info.dwEnMask[i];
    }
}

JSON_TABLE(DevEnable, DEVICE_ENABLE_INFO) = {
    FIELD(nSize),
    FIELD(szDevType),
    CODE(ReadFeatures, WriteFeatures),
};

// --- Registration servers

JSON_TABLE(RegServer, REGSERVER_INFO) = {
    FIELD(ServerIp).Essential(),
    FIELD(ServerPort).Signed(),
    FIELD(enable).Signed(),
};

// The number of servers has no field of its own. Without any, registration is off whatever the device says.
void ReadServerCount(CJsonView reply, REGSERVER_CONFIG& config) {
    const auto nValid = reply["nValidNum"].Or(uint32_t{0});
    if (nValid == 0) config.dwEnable = 0;
    for (size_t i = nValid; i < std::size(config.ServerInfo); ++i)
        config.ServerInfo[i] = {};
}

void WriteServerCount(CJsonRef body, const REGSERVER_CONFIG&) {
    body["nValidNum"] = body.View()["ServerInfo"].GetSize();
}

JSON_TABLE(RegServers, REGSERVER_CONFIG) = {
    FIELD(dwEnable).Signed(),
    FIELD(ServerInfo).Of<RegServer>(),
    CODE(ReadServerCount, WriteServerCount),
};

// --- The others

JSON_TABLE(IPFilter, NET_IP_FILTER_CFG) = {
    FIELD(dwEnable),
    FIELD(dwType),
    FIELD_AS("TrustIP.dwIPNum", dwIPNum).WriteOnly(),
    LIST_AS("TrustIP.SZIP", SZIP, dwIPNum).Counts(),
};

JSON_TABLE(UpnpState, UPNP_STATE_INFO) = {
    FIELD(nSize),
    FIELD(nState),
};

JSON_TABLE(RtspCfg, RTSP_URL_INFO) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(chRstpUrl, nValidNum).Full(),
};

}  // namespace

CJosnDevEnable::CJosnDevEnable() : CF5Setting("DEVICE_ENABLE", kTable<DevEnable>) {}
CJsonRevLinkConfig::CJsonRevLinkConfig() : CF5Setting("REGSERVER_CFG", kTable<RegServers>) {}
CJosnIPFilter::CJosnIPFilter() : CF5Setting("NETIPFILTER", kTable<IPFilter>) {}
CJosnUpnpState::CJosnUpnpState() : CF5Setting("UPNP_STATE", kTable<UpnpState>) {}
CJosnRtspCfg::CJosnRtspCfg() : CF5Setting("RTSP_CONFIG", kTable<RtspCfg>) {}
