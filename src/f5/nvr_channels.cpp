#include "f5/nvr_channels.h"

static_assert(sizeof(QVNET_NVR_NET_CHANNEL) == 440);
static_assert(sizeof(QVNET_NVR_NET_CONFIG) == 14092);
static_assert(sizeof(QVNET_NVR_NET_CONFIG_EX) == 450564);
static_assert(sizeof(QVNET_NVR_CHANNEL_INFO) == 16);
static_assert(sizeof(QVNET_NVR_CUR_CHANNEL_INFO) == 460);
static_assert(sizeof(QVNET_NVR_SEARCHED_DEV_IP) == 520);
static_assert(sizeof(QVNET_NVR_PROTOCOL_SORT) == 4360);
static_assert(sizeof(QVNET_NVR_CHANNEL_MODE) == 1292);
static_assert(sizeof(QVNET_NVR_CHANNEL_STATE_ITEM) == 40);
static_assert(sizeof(QVNET_NVR_NET_CHANNEL_STATE) == 40964);

namespace {

// --- How the recorder reaches its cameras

JSON_TABLE(AskedChannel, QVNET_NVR_NET_CHANNEL) = {
    FIELD(protocol),
    FIELD(ip).WholeOrEmpty(),
    FIELD(Port),
    FIELD(UserName).WholeOrEmpty(),
    FIELD(Password).WholeOrEmpty(),
    FIELD(channel),
    FIELD(bEnable),
    FIELD(nNvrResolution),
};

JSON_TABLE(NetChannel, QVNET_NVR_NET_CHANNEL) = {
    WHOLE("").Of<AskedChannel>(),
    FIELD(bTimeEnable),
};

JSON_TABLE(ConfigNet, QVNET_NVR_NET_CONFIG) = {
    PRESET(nSize, sizeof(QVNET_NVR_NET_CONFIG)),
    FIELD(nSize).WriteOnly(),
    FIELD(nValidNum).AtMost(32),
    FIELD(nMaxEncode),
    LIST(NetConfig, nValidNum).Of<NetChannel>(),
};

JSON_TABLE(ConfigNetEx, QVNET_NVR_NET_CONFIG_EX) = {
    FIELD(nValidNum).AtMost(1024),
    LIST(NetConfig, nValidNum).Of<NetChannel>(),
};

// --- One camera

JSON_TABLE(CurChnInfo, QVNET_NVR_CUR_CHANNEL_INFO) = {
    FIELD(nSize),
    FIELD(nChannelNum),
    FIELD(nError),
    FIELD(configNetChN).Of<NetChannel>(),
};
JSON_TABLE(CurChnQuestion, QVNET_NVR_CUR_CHANNEL_INFO) = {
    FIELD_AS("size", nSize),
    FIELD(configNetChN).Of<AskedChannel>(),
};
JSON_TABLE(CurChnBody, QVNET_NVR_CUR_CHANNEL_INFO) = {
    FIELD_AS("size", nSize),
    FIELD(configNetChN).Of<NetChannel>(),
};

JSON_TABLE(SearchedDev, QVNET_NVR_SEARCHED_DEV_IP) = {
    FIELD(basicParam.protocol),
    FIELD(basicParam.ip).WholeOrEmpty(),
    FIELD(basicParam.Port),
    FIELD(basicParam.UserName).WholeOrEmpty(),
    FIELD(basicParam.Password).WholeOrEmpty(),
    FIELD(netParam.ip).WholeOrEmpty(),
    FIELD(netParam.subnetMask).WholeOrEmpty(),
    FIELD(netParam.gateway).WholeOrEmpty(),
    FIELD(netParam.primaryDNS).WholeOrEmpty(),
    FIELD(netParam.secondaryDNS).WholeOrEmpty(),
};
JSON_TABLE(SearchedDevQuestion, QVNET_NVR_SEARCHED_DEV_IP) = {
    FIELD_AS("protocol", basicParam.protocol), FIELD_AS("ip", basicParam.ip),
    FIELD_AS("Port", basicParam.Port),         FIELD_AS("Username", basicParam.UserName),  // with a small n, only here
    FIELD_AS("Password", basicParam.Password),
};

// --- What the recorder has

JSON_TABLE(ProtocolSort, QVNET_NVR_PROTOCOL_SORT) = {
    FIELD(nSize),
    FIELD(nSortCount).AtMost(64),
    LIST(nSortList, nSortCount),
    LIST(sortName, nSortCount),
};

JSON_TABLE(Channels, QVNET_NVR_CHANNEL_INFO) = {
    FIELD(nSize),
    FIELD(nLocalChn),
    FIELD(nMixChn),
    FIELD(nMixAlarmIn),
};

JSON_TABLE(ChannelModeItem, QVNET_NVR_CHANNEL_MODE_ITEM) = {
    FIELD(nLocalD1Channel),     FIELD(nLocalCIFChannel), FIELD(nLocal_960H_channels), FIELD(nLocal720PChannels),
    FIELD(nLocal1080PChannels), FIELD(nLocal3MChannels), FIELD(nLocal5MChannels),     FIELD(nPlayBackNum),
    FIELD(nNetChannel),         FIELD(nAbility),
};

JSON_TABLE(ChannelMode, QVNET_NVR_CHANNEL_MODE) = {
    FIELD(nSize),
    FIELD(nMode),
    FIELD(nModeNum).AtMost(32),
    LIST(channelMode, nModeNum).Of<ChannelModeItem>(),
};

JSON_TABLE(ChannelStateItem, QVNET_NVR_CHANNEL_STATE_ITEM) = {
    FIELD(nChn), FIELD(nState), FIELD(nWith), FIELD(nHeight), FIELD(nFps), FIELD(nBitRate),
};

JSON_TABLE(ChannelState, QVNET_NVR_NET_CHANNEL_STATE) = {
    LIST(NetChnState, nNetChnNum).Of<ChannelStateItem>().Counts(),
};

}  // namespace

CJosnNVRConfigNet::CJosnNVRConfigNet()
    : CF5Setting("NVR_CONFIG_NET",
                 {.reply = kTable<ConfigNet>, .body = kTable<ConfigNet>, .bLongTexts = true, .eEntries = kShown}) {}
CJosnNVRConfigNetEx::CJosnNVRConfigNetEx()
    : CF5Setting("NVR_CONFIG_NET",
                 {.reply = kTable<ConfigNetEx>, .body = kTable<ConfigNetEx>, .bLongTexts = true, .eEntries = kShown}) {}
CJosnNVRChn::CJosnNVRChn() : CF5Setting("NVR_GET_CHANN", {.reply = kTable<Channels>}) {}
CJosnNVRCurChnInfo::CJosnNVRCurChnInfo()
    : CF5Setting("NVR_CUR_CHANN_INFO",
                 {.reply = kTable<CurChnInfo>, .body = kTable<CurChnBody>, .question = kTable<CurChnQuestion>}) {}
CJsonNvrMixedDevCfg::CJsonNvrMixedDevCfg()
    : CF5Setting("NVR_MODIFY_SEARCHINFO",
                 {.reply = kTable<SearchedDev>, .body = kTable<SearchedDev>, .question = kTable<SearchedDevQuestion>}) {
}
CJsonProtocolSort::CJsonProtocolSort() : CF5Setting("NVR_PROTOCOL_NAME", {.reply = kTable<ProtocolSort>}) {}
CJosnNVRChannelMode::CJosnNVRChannelMode() : CF5Setting("NVR_CHANNEL_MODE", kTable<ChannelMode>) {}
CJosnNVRChannelState::CJosnNVRChannelState()
    : CF5Setting("NVR_CHANNEL_STATE", {.reply = kTable<ChannelState>, .bLongTexts = true}) {}
