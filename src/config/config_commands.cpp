// The commands of QVNET_GetDevConfig and QVNET_SetDevConfig that devices answer with configuration blocks.
#include <algorithm>
#include <iterator>
#include <utility>

#include "config/alarms/alarm_config.h"
#include "config/alarms/event_config.h"
#include "config/alarms/numbered_alarms.h"
#include "config/alarms/source_alarms.h"
#include "config/blocks/channel_config.h"
#include "config/blocks/channel_records.h"
#include "config/blocks/numbered_blocks.h"
#include "config/blocks/numbered_texts.h"
#include "config/blocks/port_config.h"
#include "config/blocks/record_config.h"
#include "config/blocks/storage_config.h"
#include "config/blocks/system_config.h"
#include "config/config_command.h"
#include "config/network/network_config.h"
#include "config/network/service_blocks.h"
#include "config/network/service_lines.h"
#include "config/network/service_texts.h"
#include "qvnet/device_config.h"

namespace {

constexpr uint32_t kAny = CConfigCommand::kAny;

constexpr CConfigCommand kCommands[] = {
    Command(QVNET_CONFIG_DEVICE, 592)
        .Errors(QVNET_ERROR_BUFFER_TOO_SMALL, QVNET_ERROR_PARAMETER)
        .By<GetGeneralCfg, SetGeneralCfg>(),
    Command(QVNET_CONFIG_NETWORK, 1928).Sizes({1852, 1860, 1928}).By<GetNetCfg, SetNetCfg>(),
    Command(QVNET_CONFIG_CHANNEL, 384).ForEach(kChannels).AsManyAsFit().By<GetChannelCfg, SetChannelCfg>(),
    Command(QVNET_CONFIG_04, 100).By<GetConfig04, SetConfig04>(),
    Command(QVNET_CONFIG_RECORD, 1184).ForEach(kChannels).By<GetRecordCfg, SetRecordCfg>(),
    Command(QVNET_CONFIG_PORTS, 11332)
        .Sizes({2044, 11332})
        .OrMoreToSet()
        .By<GetCommAttrLayout, SetCommAttrLayout>()
        .Or<GetCommCfg, SetCommCfg>(),
    Command(QVNET_CONFIG_ALARMS, 309868).By<GetAlarmCfg, SetAlarmCfg>(),
    Command(QVNET_CONFIG_TIME, 24).By<GetDevTimeCfg, SetDevTimeCfg>(),
    Command(QVNET_CONFIG_10, 20).By<GetConfig10, SetConfig10>(),
    Command(QVNET_CONFIG_11, 1256).Partly().By<GetConfig11, SetConfig11>(),
    Command(QVNET_CONFIG_12, 18888).By<GetConfig12, SetConfig12>(),
    Command(QVNET_CONFIG_13, 56).ForEach(kChannels).Always().By<GetConfig13, SetConfig13>(),
    Command(QVNET_CONFIG_14, 344).By<GetConfig14, SetConfig14>(),
    Command(QVNET_CONFIG_STORE_POSITION, 102500)
        .Sizes({25624, 51248, 102500})
        .By<GetStorePositionCfg, SetStorePositionCfg>(),
    Command(QVNET_CONFIG_16, 1300)
        .Layouts({4, 504}, {10, 152}, {11, 1300})
        .Partly()
        .By<GetConfig16L11, SetConfig16L11>()
        .Or<GetConfig16L4, SetConfig16L4>()
        .Or<GetConfig16L10, SetConfig16L10>(),
    Command(QVNET_CONFIG_17, 904).ForEach(kChannels).Most(16, 32).By<GetConfig17, SetConfig17>(),
    Command(QVNET_CONFIG_TRANSFER_POLICY, 12).By<GetTransferPolicyCfg, SetTransferPolicyCfg>(),
    Command(QVNET_CONFIG_19, 8).By<GetConfig19, SetConfig19>(),
    Command(QVNET_CONFIG_20, 4752).ForEach(kChannels).MostAtOnce(kAny, 32).Partly().By<GetConfig20, SetConfig20>(),
    Command(QVNET_CONFIG_21, 200).By<GetConfig21, SetConfig21>(),
    Command(QVNET_CONFIG_22, 1184).SetSize(92).Partly().By<GetConfig22, SetConfig22>(),
    Command(QVNET_CONFIG_AUTO_REGISTER, 1136).Partly().By<GetAutoRegisterCfg, SetAutoRegisterCfg>(),
    Command(QVNET_CONFIG_24, 132).ForEach(kChannels).MostAtOnce(kAny, 32).By<GetConfig24, SetConfig24>(),
    Command(QVNET_CONFIG_EVENTS, 37000).Partly().By<GetEventCfg25, SetEventCfg25>(),
    Command(QVNET_CONFIG_SNIFFER, 4980).Partly().By<GetSnifferCfg, SetSnifferCfg>(),
    Command(QVNET_CONFIG_SERVER_ACCOUNT, 1382).Partly().By<GetConfig27, SetConfig27>(),
    Command(QVNET_CONFIG_DNS, 288).Partly().By<GetDnsCfg, SetDnsCfg>(),
    Command(QVNET_CONFIG_NTP, 308).Partly().By<GetNtpCfg, SetNtpCfg>(),
    Command(QVNET_CONFIG_AUDIO_DETECT, 29576).Partly().By<GetAudioDetectCfg, SetAudioDetectCfg>(),
    Command(QVNET_CONFIG_CHANNEL_STORE, 396)
        .ForEach(kChannels)
        .By<GetChannelStorePositionCfg, SetChannelStorePositionCfg>(),
    Command(QVNET_CONFIG_33, 184).Partly().By<GetConfig33, SetConfig33>(),
    Command(QVNET_CONFIG_34, 1232).Partly().By<GetConfig34, SetConfig34>(),
    Command(QVNET_CONFIG_35, 820).ForEach(kChannels).By<GetConfig35, SetConfig35>(),
    Command(QVNET_CONFIG_DIAL, 1092).Partly().By<GetDialCfg, SetDialCfg>(),
    Command(QVNET_CONFIG_ALARM_257, 54916).Partly().By<GetAlarmCfg50, SetAlarmCfg50>(),
    Command(QVNET_CONFIG_ALARM_258, 54916).Partly().By<GetAlarmCfg51, SetAlarmCfg51>(),
    Command(QVNET_CONFIG_ALARM_245, 9632)
        .ForEach(kEntries, 8)
        .Errors(QVNET_ERROR_PARAMETER, QVNET_ERROR_FAILED)
        .By<GetAlarmCfg52, SetAlarmCfg52>(),
    Command(QVNET_CONFIG_ALARM_259, 1720).Partly().By<GetAlarmCfg55, SetAlarmCfg55>(),
    Command(QVNET_CONFIG_ALARM_243, 2136)
        .ForEach(kAlarmInputs)
        .SingleBelow(kAny, 32)
        .By<GetAlarmCfg57, SetAlarmCfg57>(),
    Command(QVNET_CONFIG_ALARM_244, 2136)
        .ForEach(kAlarmInputs)
        .SingleBelow(kAny, 32)
        .By<GetAlarmCfg58, SetAlarmCfg58>(),
    Command(QVNET_CONFIG_ALARM_246, 3164).ForEach(kChannels).SingleBelow(kAny, 32).By<GetAlarmCfg59, SetAlarmCfg59>(),
    Command(QVNET_CONFIG_ALARM_248, 2136).ForEach(kChannels).SingleBelow(kAny, 32).By<GetAlarmCfg60, SetAlarmCfg60>(),
    Command(QVNET_CONFIG_ALARM_247, 2136).ForEach(kChannels).SingleBelow(kAny, 32).By<GetAlarmCfg61, SetAlarmCfg61>(),
    Command(QVNET_CONFIG_ALARM_249_251, 6408).Partly().By<GetAlarmCfg62, SetAlarmCfg62>(),
    Command(QVNET_CONFIG_ALARM_252, 960).Partly().By<GetAlarmCfg63, SetAlarmCfg63>(),
    Command(QVNET_CONFIG_71, 2580).SetOnly().By<nullptr, SetConfig71>(),
    Command(QVNET_CONFIG_ALARM_260, 16940).Partly().By<GetAlarmCfg72, SetAlarmCfg72>(),
    Command(QVNET_CONFIG_73, 2772).SetSizeExactly().Partly().By<GetConfig73, SetConfig73>(),
};
static_assert(std::ranges::all_of(kCommands, [](const CConfigCommand& row) { return row.converter.nSize > 0; }),
              "a row needs its functions");

// From the first to the last, but for those that have a row.
constexpr std::pair<uint32_t, uint32_t> kRefused[] = {{37, 42}, {48, 49}, {53, 54}, {56, 56}, {64, 70}};

}  // namespace

const CConfigCommand* FindConfigCommand(uint32_t nCommand) {
    const auto it = std::ranges::find(kCommands, nCommand, &CConfigCommand::nCommand);
    return it == std::end(kCommands) ? nullptr : it;
}

bool IsRefusedCommand(uint32_t nCommand) {
    return !FindConfigCommand(nCommand) && std::ranges::any_of(kRefused, [nCommand](const auto& range) {
        return nCommand >= range.first && nCommand <= range.second;
    });
}
