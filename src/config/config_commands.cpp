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

namespace {

constexpr uint32_t kAny = CConfigCommand::kAny;

constexpr CConfigCommand kCommands[] = {
    Command(1, 592).Errors(QVNET_ERROR_BUFFER_TOO_SMALL, QVNET_ERROR_PARAMETER).By<GetGeneralCfg, SetGeneralCfg>(),
    Command(2, 1928).Sizes({1852, 1860, 1928}).By<GetNetCfg, SetNetCfg>(),
    Command(3, 384).ForEach(kChannels).AsManyAsFit().By<GetChannelCfg, SetChannelCfg>(),
    Command(4, 100).By<GetConfig04, SetConfig04>(),
    Command(5, 1184).ForEach(kChannels).By<GetRecordCfg, SetRecordCfg>(),
    Command(6, 11332)
        .Sizes({2044, 11332})
        .OrMoreToSet()
        .By<GetCommAttrLayout, SetCommAttrLayout>()
        .Or<GetCommCfg, SetCommCfg>(),
    Command(7, 309868).By<GetAlarmCfg, SetAlarmCfg>(),
    Command(8, 24).By<GetDevTimeCfg, SetDevTimeCfg>(),
    Command(10, 20).By<GetConfig10, SetConfig10>(),
    Command(11, 1256).Partly().By<GetConfig11, SetConfig11>(),
    Command(12, 18888).By<GetConfig12, SetConfig12>(),
    Command(13, 56).ForEach(kChannels).Always().By<GetConfig13, SetConfig13>(),
    Command(14, 344).By<GetConfig14, SetConfig14>(),
    Command(15, 102500).Sizes({25624, 51248, 102500}).By<GetStorePositionCfg, SetStorePositionCfg>(),
    Command(16, 1300)
        .Layouts({4, 504}, {10, 152}, {11, 1300})
        .Partly()
        .By<GetConfig16L11, SetConfig16L11>()
        .Or<GetConfig16L4, SetConfig16L4>()
        .Or<GetConfig16L10, SetConfig16L10>(),
    Command(17, 904).ForEach(kChannels).Most(16, 32).By<GetConfig17, SetConfig17>(),
    Command(18, 12).By<GetTransferPolicyCfg, SetTransferPolicyCfg>(),
    Command(19, 8).By<GetConfig19, SetConfig19>(),
    Command(20, 4752).ForEach(kChannels).MostAtOnce(kAny, 32).Partly().By<GetConfig20, SetConfig20>(),
    Command(21, 200).By<GetConfig21, SetConfig21>(),
    Command(22, 1184).SetSize(92).Partly().By<GetConfig22, SetConfig22>(),
    Command(23, 1136).Partly().By<GetAutoRegisterCfg, SetAutoRegisterCfg>(),
    Command(24, 132).ForEach(kChannels).MostAtOnce(kAny, 32).By<GetConfig24, SetConfig24>(),
    Command(25, 37000).Partly().By<GetEventCfg25, SetEventCfg25>(),
    Command(26, 4980).Partly().By<GetSnifferCfg, SetSnifferCfg>(),
    Command(27, 1382).Partly().By<GetConfig27, SetConfig27>(),
    Command(28, 288).Partly().By<GetDnsCfg, SetDnsCfg>(),
    Command(29, 308).Partly().By<GetNtpCfg, SetNtpCfg>(),
    Command(30, 29576).Partly().By<GetAudioDetectCfg, SetAudioDetectCfg>(),
    Command(31, 396).ForEach(kChannels).By<GetChannelStorePositionCfg, SetChannelStorePositionCfg>(),
    Command(33, 184).Partly().By<GetConfig33, SetConfig33>(),
    Command(34, 1232).Partly().By<GetConfig34, SetConfig34>(),
    Command(35, 820).ForEach(kChannels).By<GetConfig35, SetConfig35>(),
    Command(36, 1092).Partly().By<GetDialCfg, SetDialCfg>(),
    Command(50, 54916).Partly().By<GetAlarmCfg50, SetAlarmCfg50>(),
    Command(51, 54916).Partly().By<GetAlarmCfg51, SetAlarmCfg51>(),
    Command(52, 9632)
        .ForEach(kEntries, 8)
        .Errors(QVNET_ERROR_PARAMETER, QVNET_ERROR_FAILED)
        .By<GetAlarmCfg52, SetAlarmCfg52>(),
    Command(55, 1720).Partly().By<GetAlarmCfg55, SetAlarmCfg55>(),
    Command(57, 2136).ForEach(kAlarmInputs).SingleBelow(kAny, 32).By<GetAlarmCfg57, SetAlarmCfg57>(),
    Command(58, 2136).ForEach(kAlarmInputs).SingleBelow(kAny, 32).By<GetAlarmCfg58, SetAlarmCfg58>(),
    Command(59, 3164).ForEach(kChannels).SingleBelow(kAny, 32).By<GetAlarmCfg59, SetAlarmCfg59>(),
    Command(60, 2136).ForEach(kChannels).SingleBelow(kAny, 32).By<GetAlarmCfg60, SetAlarmCfg60>(),
    Command(61, 2136).ForEach(kChannels).SingleBelow(kAny, 32).By<GetAlarmCfg61, SetAlarmCfg61>(),
    Command(62, 6408).Partly().By<GetAlarmCfg62, SetAlarmCfg62>(),
    Command(63, 960).Partly().By<GetAlarmCfg63, SetAlarmCfg63>(),
    Command(71, 2580).SetOnly().By<nullptr, SetConfig71>(),
    Command(72, 16940).Partly().By<GetAlarmCfg72, SetAlarmCfg72>(),
    Command(73, 2772).SetSizeExactly().Partly().By<GetConfig73, SetConfig73>(),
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
