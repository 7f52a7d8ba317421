// The commands of QVNET_GetDevConfig and QVNET_SetDevConfig that devices answer with configuration blocks. Those
// without functions are known, but not supported yet.
#include <algorithm>
#include <iterator>

#include "config/blocks/network_config.h"
#include "config/blocks/record_config.h"
#include "config/config_command.h"

namespace {

constexpr uint32_t kAny = CConfigCommand::kAny;

constexpr CConfigCommand kCommands[] = {
    Command(1, 592).Errors(QVNET_ERROR_BUFFER_TOO_SMALL, QVNET_ERROR_PARAMETER),
    Command(2, 1928).Sizes({1852, 1860, 1928}).By<GetNetCfg, SetNetCfg>(),
    Command(3, 384).ForEach(kChannels).AsManyAsFit(),
    Command(4, 100),
    Command(5, 1184).ForEach(kChannels).By<GetRecordCfg, SetRecordCfg>(),
    Command(6, 11332).Sizes({2044, 11332}).OrMoreToSet(),
    Command(7, 309868),
    Command(8, 24),
    Command(10, 20),
    Command(11, 1256).Partly(),
    Command(12, 18888),
    Command(13, 56).ForEach(kChannels).Always(),
    Command(14, 344),
    Command(15, 102500).Sizes({25624, 51248, 102500}),
    Command(16, 1300).Layouts({4, 504}, {10, 152}, {11, 1300}).Partly(),
    Command(17, 904).ForEach(kChannels).Most(16, 32),
    Command(18, 12),
    Command(19, 8),
    Command(20, 4752).ForEach(kChannels).MostAtOnce(kAny, 32).Partly(),
    Command(21, 200),
    Command(22, 1184).SetSize(92).Partly(),
    Command(23, 1136).Partly(),
    Command(24, 132).ForEach(kChannels).MostAtOnce(kAny, 32),
    Command(25, 37000).Partly(),
    Command(26, 4980).Partly(),
    Command(27, 1382).Partly(),
    Command(28, 288).Partly(),
    Command(29, 308).Partly(),
    Command(30, 29576).Partly(),
    Command(31, 396).ForEach(kChannels),
    Command(33, 184).Partly(),
    Command(34, 1232).Partly(),
    Command(35, 820).ForEach(kChannels),
    Command(36, 1092).Partly(),
    Command(50, 54916).Partly(),
    Command(51, 54916).Partly(),
    Command(52, 9632).ForEach(kEntries, 8).Errors(QVNET_ERROR_PARAMETER, QVNET_ERROR_FAILED),
    Command(55, 1720).Partly(),
    Command(57, 2136).ForEach(kAlarmInputs).Most(kAny, 32),
    Command(58, 2136).ForEach(kAlarmInputs).Most(kAny, 32),
    Command(59, 3164).ForEach(kChannels).Most(kAny, 32),
    Command(60, 2136).ForEach(kChannels).Most(kAny, 32),
    Command(61, 2136).ForEach(kChannels).Most(kAny, 32),
    Command(62, 6408).Partly(),
    Command(63, 960).Partly(),
    Command(71, 2580).SetOnly(),
    Command(72, 16940).Partly(),
    Command(73, 2772).SetSizeExactly().Partly(),
};

}  // namespace

const CConfigCommand* FindConfigCommand(uint32_t nCommand) {
    const auto it = std::ranges::find(kCommands, nCommand, &CConfigCommand::nCommand);
    return it == std::end(kCommands) ? nullptr : it;
}
