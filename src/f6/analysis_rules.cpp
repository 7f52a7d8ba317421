#include "f6/analysis_rules.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <type_traits>
#include <vector>

#include "f6/code_tables.h"
#include "f6/event_handler.h"
#include "f6/f6_fields.h"
#include "f6/table_helpers.h"
#include "qvnet/f6_event_types.h"
#include "runtime/json/json_changes.h"
#include "runtime/text.h"

static_assert(sizeof(RULE_SIZE_FILTER) == 384);
static_assert(sizeof(ANALYSE_RULE) == 15168 && offsetof(ANALYSE_RULE, stHandler) == 1364 &&
              offsetof(ANALYSE_RULE, stSizeFilter) == 8508 && offsetof(ANALYSE_RULE, parameters) == 11072);
static_assert(sizeof(ANALYSE_RULE_CFG) == 486408);

namespace {

// --- The parameters of each type, which are members of a rule's "Config"

constexpr CJsonWord kPositions[] = {
    {"Center", 0}, {"LeftCenter", 1}, {"TopCenter", 2}, {"RightCenter", 3}, {"BottomCenter", 4}};
constexpr CJsonWord kActions[] = {{"Appear", 0}, {"Disappear", 1}, {"Inside", 2}, {"Cross", 3}};
constexpr CJsonWord kCountingKinds[] = {{"Line", 0}, {"Region", 1}};
constexpr CJsonWord kDetectModes[] = {{"ByVideo", 0}, {"ByAudio", 1}, {"Both", 2}};

void ReadCrossing(CJsonView value, int32_t& nBothWays) {
    int32_t nCode = 0;
    DirectionNameToCode(value, nCode);
    nBothWays = nCode != 0;
}

template <bool bRegion>
void WriteCrossing(CJsonRef place, const int32_t& nBothWays) {
    SetJsonDirection(place, nBothWays != 0, bRegion);
}

#define POINTS(key, field) FIELD_AS(key, field).By<GetJsonPolygon, SetJsonPolygon>()
#define TRIGGERS LIST_AS("TriggerPosition", stTrigger.nPosition, stTrigger.nCount).Words(kPositions).Counts()

JSON_TABLE(CrossLine, RULE_CROSS_LINE) = {
    FIELD_AS("Direction", nBothWays).By<ReadCrossing, WriteCrossing<false>>(),
    POINTS("DetectLine", stLine),
    TRIGGERS,
};

JSON_TABLE(CrossFence, RULE_CROSS_FENCE) = {
    FIELD_AS("Direction", nBothWays).By<ReadCrossing, WriteCrossing<false>>(),
    POINTS("UpstairsLine", stUpstairsLine),
    POINTS("DownstairsLine", stDownstairsLine),
    TRIGGERS,
};

JSON_TABLE(CrossRegion, RULE_CROSS_REGION) = {
    FIELD_AS("Direction", nBothWays).By<ReadCrossing, WriteCrossing<true>>(),
    POINTS("DetectRegion", stRegion),
    LIST_AS("Action", nAction, nActionNum).Words(kActions).Counts(),
    FIELD_AS("MinTargets", nMinTargets),
    FIELD_AS("MaxTargets", nMaxTargets),
    FIELD_AS("MinDuration", nMinDuration),
    FIELD_AS("AppearReportInterval", nAppearReportInterval),
    FIELD_AS("DisappearReportInterval", nDisappearReportInterval),
    FIELD_AS("EnterReportInterval", nEnterReportInterval),
    FIELD_AS("LeaveReportInterval", nLeaveReportInterval),
};

JSON_TABLE(Counting, RULE_COUNTING) = {
    FIELD_AS("Type", nByRegion).Words(kCountingKinds, 0, "Region"),
    FIELD_AS("UpperLimit", nUpperLimit),
    FIELD_AS("Direction", nBothWays).By<ReadCrossing, WriteCrossing<false>>(),
    POINTS("DetectRegion", stRegion),
    POINTS("DetectLine", stLine),
};

JSON_TABLE(LeftObject, RULE_LEFT_OBJECT) = {
    POINTS("DetectRegion", stRegion),
    TRIGGERS,
    FIELD_AS("MinDuration", nMinDuration),
    FIELD_AS("MinSizeWidthHeight", nMinSizeWidthHeight),
};

JSON_TABLE(Wander, RULE_WANDER) = {
    POINTS("DetectRegion", stRegion),
    TRIGGERS,
    FIELD_AS("MinDuration", nMinDuration),
    FIELD_AS("TriggerTargetsNumber", nTriggerTargetsNumber),
    FIELD_AS("TotalStayingInterval", nTotalStayingInterval),
    FIELD_AS("TotalLingeringDistance", nTotalLingeringDistance),
};

JSON_TABLE(Retrograde, RULE_RETROGRADE) = {
    POINTS("DetectRegion", stRegion),
    TRIGGERS,
    POINTS("Direction", stDirection),
    FIELD_AS("Sensitivity", nSensitivity),
    FIELD_AS("RetrogradeRange", nRetrogradeRange),
};

JSON_TABLE(WatchedRegion, RULE_WATCHED_REGION) = {
    POINTS("DetectRegion", stRegion),
    FIELD_AS("Sensitivity", nSensitivity),
    FIELD_AS("MinDuration", nMinDuration),
};

JSON_TABLE(Face, RULE_FACE) = {
    POINTS("DetectRegion", stRegion),
    LIST_AS("HumanFaceTypes", szFaceType, nFaceTypeNum).Counts(),
};

JSON_TABLE(Parking, RULE_PARKING) = {
    POINTS("DetectRegion", stRegion),
    TRIGGERS,
    FIELD_AS("MinDuration", nMinDuration),
    FIELD_AS("ParkingSpaceNumber", nParkingSpaceNumber),
};

JSON_TABLE(Diagnosis, RULE_DIAGNOSIS) = {
    FIELD_AS("TimeInterval", nTimeInterval),
};

JSON_TABLE(Gathering, RULE_GATHERING) = {
    POINTS("DetectRegion", stRegion),
    POINTS("MinDetectRect", stMinDetectRect),
    FIELD_AS("TriggerTargetsNumber", nTriggerTargetsNumber),
    FIELD_AS("Sensitivity", nSensitivity),
};

JSON_TABLE(Fight, RULE_FIGHT) = {
    POINTS("DetectRegion", stRegion),
    FIELD_AS("DetectMode", nDetectMode).Words(kDetectModes),
    FIELD_AS("MinDuration", nMinDuration),
    FIELD_AS("Sensitivity", nSensitivity),
};

JSON_TABLE(Invasion, RULE_INVASION) = {
    FIELD_AS("WarningInterval", nWarningInterval),
    FIELD_AS("MinSizeArea", nMinSizeArea),
};

struct CRuleLayout {
    int32_t nTypes[10] = {};  // the rest are 0, which is no type
    CJsonRows rows;
    const char* szThreshold = nullptr;  // what a diagnosis calls its threshold
};

constexpr int32_t kCrossLineType = QVNET_EVENT_CROSS_LINE_DETECTION;

constexpr CRuleLayout kLayouts[] = {
    {{kCrossLineType}, kTable<CrossLine>},
    {{QVNET_EVENT_CROSS_FENCE_DETECTION}, kTable<CrossFence>},
    {{QVNET_EVENT_CROSS_REGION_DETECTION}, kTable<CrossRegion>},
    {{QVNET_EVENT_FLOW_STAT, QVNET_EVENT_NUMBER_STAT}, kTable<Counting>},
    {{QVNET_EVENT_LEFT_DETECTION, QVNET_EVENT_TAKEN_AWAY_DETECTION, QVNET_EVENT_SSB_REMNANTS}, kTable<LeftObject>},
    {{QVNET_EVENT_WANDER_DETECTION, QVNET_EVENT_SSB_PEOPEL_HOVER}, kTable<Wander>},
    {{QVNET_EVENT_RETROGRADE_DETECTION}, kTable<Retrograde>},
    {{QVNET_EVENT_DENSITY_DETECTION, QVNET_EVENT_SSB_TRAILING_WITH_DRAWALS, QVNET_EVENT_SSB_PEOPEL_FELL,
      QVNET_EVENT_ATM_PANEL_PASTE, QVNET_EVENT_ATM_KEYBOARD_PASTE, QVNET_EVENT_ATM_CARDPORT_PASTE,
      QVNET_EVENT_ATM_KEYMASK_PASTE, QVNET_EVENT_ATM_PEOPLE_ENTER, QVNET_EVENT_ATM_PEOPLE_LEAVE,
      QVNET_EVENT_ATM_PEOPLE_LONG_OPERATION},
     kTable<WatchedRegion>},
    {{QVNET_EVENT_FACE_DETECTION, QVNET_EVENT_ABNORMAL_FACE_DETECTION, QVNET_EVENT_ATM_FACE_CAPTURE,
      QVNET_EVENT_ATM_FACE_UNNOMAL},
     kTable<Face>},
    {{QVNET_EVENT_PARKING_SPACE_DETECTION, QVNET_EVENT_PLATE_LICENSE_DETECTION}, kTable<Parking>},
    {{QVNET_EVENT_DARK_BRIGHTNESS_DETECTION}, kTable<Diagnosis>, "DarkThreshold"},
    {{QVNET_EVENT_LIGHT_BRIGHTNESS_DETECTION}, kTable<Diagnosis>, "BrightThreshold"},
    {{QVNET_EVENT_BLUR_DETECTION}, kTable<Diagnosis>, "BlurThreshold"},
    {{QVNET_EVENT_NOISE_DETECTION}, kTable<Diagnosis>, "NoiseThreshold"},
    {{QVNET_EVENT_STRIATION_DETECTION}, kTable<Diagnosis>, "AdditiveThreshold"},
    {{QVNET_EVENT_VIDEO_LOSS_DETECTION}, kTable<Diagnosis>, "NoSignalThreshold"},
    {{QVNET_EVENT_UNBALANCE_DETECTION}, kTable<Diagnosis>, "ColorThreshold"},
    {{QVNET_EVENT_JITTER_DETECTION, QVNET_EVENT_VIDEO_FROZEN_DETECTION, QVNET_EVENT_COVER_DETECTION,
      QVNET_EVENT_SCENE_CHANGE_DETECTION, QVNET_EVENT_CAMERA_MOVED_DETECTION, QVNET_EVENT_PTZ_ABNORMAL_DETECTION},
     kTable<Diagnosis>},
    {{QVNET_EVENT_SSB_PEOPELS_GATHER}, kTable<Gathering>},
    {{QVNET_EVENT_SSB_FIGHTING, QVNET_EVENT_SSB_HIJACKING}, kTable<Fight>},
    {{QVNET_EVENT_SSB_SPORTS_INVADE}, kTable<Invasion>},
};

// One without rows for the types that have no parameters.
CRuleLayout GetLayout(int32_t nType) {
    for (const CRuleLayout& layout : kLayouts) {
        if (nType != 0 && std::ranges::count(layout.nTypes, nType) > 0) return layout;
    }
    return {};
}

// --- What all rules have

constexpr CJsonWord kMeasureModes[] = {{"Pixel", 0}, {"Metric", 1}, {"CalibratedPixel", 2}};
constexpr CJsonWord kFilterTypes[] = {{"ByLength", 0}, {"ByWidthHeight", 1}, {"ByArea", 2}};

JSON_TABLE(CalibrateBox, RULE_CALIBRATE_BOX) = {
    FIELD_AS("CenterPoint", nCenter),
    FIELD_AS("Ratio", fRatio),
};

JSON_TABLE(SizeFilter, RULE_SIZE_FILTER) = {
    NeedsObject(""),
    PRESET(nPresent, 1),
    FIELD_AS("MeasureMode", nMeasureMode).Words(kMeasureModes),
    FIELD_AS("Type", nType).Words(kFilterTypes),
    FIELD_AS("MinSize", fMinSize),
    FIELD_AS("MaxSize", fMaxSize),
    LIST_AS("CalibrateBoxs", stBox, nBoxNum).Of<CalibrateBox>().KeepsPlaces(),
};

JSON_TABLE(RuleHeader, ANALYSE_RULE) = {
    NeedsObject(""),
    FIELD_AS("Enable", nEnable).Flag(),
    FIELD_AS("Name", szName),
    FIELD_AS("Config.DetectID", nDetectID),
    FIELD_AS("Config.ReportInterval", nReportInterval),
    FIELD_AS("SceneType", szSceneType),
    LIST_AS("ObjectTypes", szObjectType, nObjectTypeNum).Counts(),
    FIELD_AS("PtzPresetId", nPtzPresetId),
    FIELD_AS("EventHandler", stHandler).By<ParseEventHandler, BuildEventHandler>(),
};

bool ParseRule(CJsonView value, int32_t nType, ANALYSE_RULE& rule) {
    if (!ReadFields(value, rule, kTable<RuleHeader>)) return false;
    const CJsonView config = value["Config"];
    ReadFields(config["SizeFilter"], rule.stSizeFilter, kTable<SizeFilter>);
    const CRuleLayout layout = GetLayout(nType);
    ReadRows(config, &rule.parameters, layout.rows, JsonReading::kStrict);
    if (layout.szThreshold) GetJsonInt(config[layout.szThreshold], rule.parameters.stDiagnosis.nThreshold);
    return true;
}

void BuildRule(CJsonRef place, int32_t nType, const ANALYSE_RULE& rule, bool bSizeFilter) {
    WriteFields(place, rule, kTable<RuleHeader>);
    const CJsonRef config = place["Config"];
    if (bSizeFilter) WriteFields(config["SizeFilter"], rule.stSizeFilter, kTable<SizeFilter>);
    const CRuleLayout layout = GetLayout(nType);
    WriteRows(config, &rule.parameters, layout.rows);
    if (layout.szThreshold) config[layout.szThreshold] = rule.parameters.stDiagnosis.nThreshold;
}

// A rule of the device, and what the structure holds of it.
struct CHeldRule {
    CJsonView json;
    ANALYSE_RULE rule;
};

// The rules that the structure has room for. Those from nRest on are beyond it.
std::vector<CHeldRule> ReadRules(CJsonView rules, int32_t nType, size_t& nRest) {
    std::vector<CHeldRule> held;
    for (nRest = 0; nRest < rules.GetSize() && held.size() < std::extent_v<decltype(ANALYSE_RULE_CFG::stRule)>;
         ++nRest) {
        held.push_back({rules[nRest], {}});
        if (!ParseRule(rules[nRest], nType, held.back().rule)) held.pop_back();
    }
    return held;
}

// A line has a size filter without asking for one, but none that wasn't there and hasn't been changed.
void ChangeRule(CJsonRef place, int32_t nType, const CHeldRule& held, const ANALYSE_RULE& rule) {
    const RULE_SIZE_FILTER& filter = rule.stSizeFilter;
    const bool bNewFilter = std::memcmp(&filter, &held.rule.stSizeFilter, sizeof(filter)) != 0;
    CJson before;
    CJson after;
    BuildRule(before.Root(), nType, held.rule, held.rule.stSizeFilter.nPresent != 0);
    BuildRule(after.Root(), nType, rule, filter.nPresent != 0 || (nType == kCrossLineType && bNewFilter));
    for (CJson* const pRule : {&before, &after})
        AddUnreadLinks((*pRule)["EventHandler"], held.json["EventHandler"]);
    place = held.json;
    CarryChanges(place, before.View(), after.View());
}

// Where the rules stand under the name of their type.
CJsonView FindScene(CJsonView table) {
    return table.IsArray() ? table[0] : table;
}

}  // namespace

bool CF6JsonRuleCfg::BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const {
    const bool bWrites = strMethod == "configManager.setConfig";
    if (nChannel < 0 || (!bWrites && strMethod != "configManager.getConfig")) return false;
    CJson request;
    request["params"]["name"] = "VideoAnalyseRuleV2.[" + std::to_string(nChannel) + "]." + AlarmCodeToName(m_nRuleType);
    if (bWrites && !ChangeTable(request["params"])) return false;
    BuildF6Request(request, strText, strMethod, -1);
    return true;
}

bool CF6JsonRuleCfg::ChangeTable(CJsonRef params) const {
    const std::string strType = AlarmCodeToName(m_nRuleType);
    if (!m_pInput || strType == "All") return false;
    CJson scene;
    scene.Root() = FindScene(params.View()["table"]);
    const CJsonView rules = scene.View()[strType];
    size_t nRest = 0;
    std::vector<CHeldRule> held = ReadRules(rules, m_nRuleType, nRest);

    params["table"].SetArray();
    const CJsonRef table = params["table"].At(0);  // stays null without rules or anything beside them
    for (const std::string& strName : scene.View().GetNames())
        if (strName != strType) table[strName] = scene.View()[strName];
    for (const ANALYSE_RULE& rule : InUse(m_pInput->stRule, m_pInput->nRuleNum)) {
        const CJsonRef place = table[strType].Append();
        const auto it = std::ranges::find(held, FieldText(rule.szName),
                                          [](const CHeldRule& other) { return FieldText(other.rule.szName); });
        if (it == held.end()) {
            BuildRule(place, m_nRuleType, rule, rule.stSizeFilter.nPresent != 0 || m_nRuleType == kCrossLineType);
        } else {
            ChangeRule(place, m_nRuleType, *it, rule);
            held.erase(it);
        }
    }
    for (size_t i = nRest; i < rules.GetSize(); ++i)
        table[strType].Append() = rules[i];
    return true;
}

bool CF6JsonRuleCfg::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    if (out.size() != sizeof(ANALYSE_RULE_CFG)) return false;
    std::ranges::fill(out, uint8_t{0});
    CJson reply;
    if (!reply.Parse(strReply)) return false;
    const CJsonView table = reply.View()["params"]["table"];
    if (table.IsAbsent() || table.IsNull()) return false;

    auto& config = *reinterpret_cast<ANALYSE_RULE_CFG*>(out.data());
    size_t nRest = 0;
    for (const CHeldRule& held : ReadRules(FindScene(table)[AlarmCodeToName(m_nRuleType)], m_nRuleType, nRest))
        config.stRule[config.nRuleNum++] = held.rule;
    nOutLength = out.size();
    return true;
}
