#include "f6/gateway_config.h"

#include <string>

#include "f6/f6_fields.h"

static_assert(sizeof(GATEWAY_WORK_MODE_CFG) == 2592);
static_assert(sizeof(VERIFICATION_ITEM_CFG) == 4100);

namespace {

constexpr CJsonWord kDirections[] = {{"Entrance", 0}, {"Exit", 1}};
constexpr CJsonWord kPatterns[] = {{"MasterPattern", 0}, {"SlavePattern", 1}};
constexpr CJsonWord kLedColors[] = {{"Red", QVNET_LED_RED}, {"Green", QVNET_LED_GREEN}, {"Yellow", QVNET_LED_YELLOW}};

JSON_TABLE(WorkMode, GATEWAY_WORK_MODE_CFG) = {
    Needs("table"),
    FIELD_AS("table.Direction", nDirection).Words(kDirections, 0, "Exit"),
    FIELD_AS("table.Pattern", nPattern).Words(kPatterns, 0, "SlavePattern"),
    FIELD_AS("table.AudioBroadOn", bAudioBroadOn).Truth(),
    FIELD_AS("table.FuzzyPlateVerify", bFuzzyPlateVerify).Truth(),
    FIELD_AS("table.VerifyMode", nVerifyMode).By<GetJsonNumber, nullptr>(),
    FIELD_AS("table.VerifyMode", nVerifyMode).WriteOnly(),
    FIELD_AS("table.IdleLedDisp", szIdleText).IfSet(),
    FIELD_AS("table.IdleLedDispClr", nIdleColor).Words(kLedColors, 0, ""),
    FIELD_AS("table.PassLedDisp", szPassText).IfSet(),
    FIELD_AS("table.PassLedDispClr", nPassColor).Words(kLedColors, 0, ""),
    FIELD_AS("table.BanLedDisp", szBanText).IfSet(),
    FIELD_AS("table.BanLedDispClr", nBanColor).Words(kLedColors, 0, ""),
    FIELD_AS("table.TempVehicleAllow", bTempVehicleAllow).Truth(),
};

void ReadItems(CJsonView params, VERIFICATION_ITEM_CFG& items) {
    if (!params.IsObject()) return;
    const std::string strText = params.ToText();
    if (strText.size() < sizeof(items.szJson)) SafeStrCopy(items.szJson, strText);
    items.nLength = static_cast<int32_t>(strText.size() + 1);
}

JSON_TABLE(AskItems, CF6None) = {Constant("params.name", "VerificationItem")};
JSON_TABLE(Items, VERIFICATION_ITEM_CFG) = {NeedsTrue("result"), WHOLE("params").By<ReadItems, nullptr>()};

}  // namespace

CF6JsonGatewayWorkMode::CF6JsonGatewayWorkMode() : CF6Setting({"GatewayWorkMode", kTable<WorkMode>}) {}

CF6GetVerificationCap::CF6GetVerificationCap() : CF6Message({kTable<AskItems>, kTable<Items>}) {}
