/*
 * Maps the perimeter rules between structs and JSON. Three of the settings are lists of rules, for
 * single lines, pairs of lines and areas; each has a table for one rule and another for the list,
 * in which nValidNum tells how many entries are in use. The thresholds and the background update
 * are flat tables, the latter for the body only.
 */
#include "f5/analytics_rules.h"

#include "f5/analytics_shapes.h"

static_assert(sizeof(QVNET_IVA_BZS_ALGORITHM) == 56);
static_assert(sizeof(QVNET_IVA_BZS_ONE_LINE) == 120);
// All three rule lists have room for 18 entries after the size and the count: 8 + 18 × 120 = 2168
// here, 8 + 18 × 128 = 2312 for pairs of lines and 8 + 18 × 196 = 3536 for areas. A rule that
// grows therefore changes the size of its list too.
static_assert(sizeof(QVNET_IVA_BZS_ONE_LINE_ALARM_RULE) == 2168);
static_assert(sizeof(QVNET_IVA_BZS_TWO_LINE) == 128);
static_assert(sizeof(QVNET_IVA_BZS_TWO_LINE_ALARM_RULE) == 2312);
static_assert(sizeof(QVNET_IVA_BZS_AREA) == 196);
static_assert(sizeof(QVNET_IVA_BZS_AREA_ALARM_RULE) == 3536);
static_assert(sizeof(QVNET_IVA_BACKGROUND_UPDATE) == 8);

namespace {

JSON_TABLE(Algorithm, QVNET_IVA_BZS_ALGORITHM) = {
    FIELD(nSize),
    FIELD(nCmd),
    FIELD(nMinSizeWidthHeight),
    FIELD(nMaxRectArea),
    FIELD(nMinForegroundArea),
    FIELD(nThresholdTime),
    FIELD(nThresholdBlockCntLingering),
    FIELD(nStayingFrameTh),
    FIELD(nThresholdMultiPeoPersonCnt),
    FIELD(nThresholdMultiPeoFGPercent),
    FIELD(nWarningIntervalFrmsMultiPeo),
    FIELD(nThresholdMultiPeoFrmCnt),
    FIELD(nTHresholdFastMove),
    FIELD(nWarningIntervalFrmsFastMove),
};

// FIELD takes the member's name as the key, so ptDriection is spelled this way in the JSON as
// well. Renaming the member would change the key, unless FIELD_AS keeps the old one.
JSON_TABLE(OneLine, QVNET_IVA_BZS_ONE_LINE) = {
    FIELD(nSize),
    FIELD(bEnable),
    FIELD(nSerial),
    FIELD(nLineMask),
    FIELD(ptStart).Of<IvaPointTable>(),
    FIELD(ptEnd).Of<IvaPointTable>(),
    FIELD(ptDriection).Of<IvaPointTable>(),
    FIELD(nFramesConfirmCrossOneWay),
    FIELD(nFramesConfirmCrossTwoWay),
    FIELD(nFramesConfirmTouchOneWay),
    FIELD(nFramesConfirmTouchTwoWay),
    FIELD(chMemo).WholeOrEmpty(),
};

JSON_TABLE(OneLineRules, QVNET_IVA_BZS_ONE_LINE_ALARM_RULE) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(oneLine, nValidNum).Of<OneLine>(),
};

// Two lines with a direction each, predict and decide, make up one rule and share a single
// confirmation count, where OneLine has four.
JSON_TABLE(TwoLine, QVNET_IVA_BZS_TWO_LINE) = {
    FIELD(nSize),
    FIELD(bEnable),
    FIELD(nSerial),
    FIELD(ptPredictStart).Of<IvaPointTable>(),
    FIELD(ptPredictEnd).Of<IvaPointTable>(),
    FIELD(ptPredictDirection).Of<IvaPointTable>(),
    FIELD(ptDecideStart).Of<IvaPointTable>(),
    FIELD(ptDecideEnd).Of<IvaPointTable>(),
    FIELD(ptDecideDirection).Of<IvaPointTable>(),
    FIELD(nFramesConfirmClimb),
    FIELD(chMemo).WholeOrEmpty(),
};

JSON_TABLE(TwoLineRules, QVNET_IVA_BZS_TWO_LINE_ALARM_RULE) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(twoLine, nValidNum).Of<TwoLine>(),
};

// The outline goes through the shared table for a whole area, the one that the licence plate
// region uses.
JSON_TABLE(Area, QVNET_IVA_BZS_AREA) = {
    FIELD(nSize),
    FIELD(bEnable),
    FIELD(nSerial),
    FIELD(nRegionMask),
    FIELD(pynPos).Of<IvaWholeAreaTable>(),
    FIELD(nFramesConfirmEnter),
    FIELD(nFramesConfirmLeave),
    FIELD(nFramesConfirmTouch),
    FIELD(nFramesConfirmObjMove),
    FIELD(nFramesConfirmLinger),
    FIELD(nFramesConfirmAppear),
    FIELD(nFramesConfirmDisappear),
    FIELD(chMemo).WholeOrEmpty(),
};

JSON_TABLE(AreaRules, QVNET_IVA_BZS_AREA_ALARM_RULE) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(areaDetect, nValidNum).Of<Area>(),
};

JSON_TABLE(BackgroundUpdate, QVNET_IVA_BACKGROUND_UPDATE) = {
    FIELD(nSize),
    FIELD(nBackgroundUpdate),
};

}  // namespace

CJosnBZSAlgorithm::CJosnBZSAlgorithm() : CF5Setting("BZS_ABNORMALPARAM", kTable<Algorithm>) {}
CJosnBZSOneLineRule::CJosnBZSOneLineRule() : CF5Setting("BZS_RULECFGLINE", kTable<OneLineRules>) {}
CJosnBZSTwoLineRule::CJosnBZSTwoLineRule() : CF5Setting("BZS_RULECFGCLIMBWALL", kTable<TwoLineRules>) {}
CJosnBZSAreaRule::CJosnBZSAreaRule() : CF5Setting("BZS_RULECFGREGION", kTable<AreaRules>) {}
CJosnBackgroundUpdate::CJosnBackgroundUpdate() : CF5Setting("BACKGROUND_UPDATE", {.body = kTable<BackgroundUpdate>}) {}
