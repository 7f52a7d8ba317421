#include "f5/nvr_channel_names.h"

static_assert(sizeof(NVR_NET_CH_NAME_CFG) == 2696);
static_assert(sizeof(NVR_NET_CH_NAME_EX_CFG) == 86532);

namespace {

JSON_TABLE(Names, NVR_NET_CH_NAME_CFG) = {
    FIELD(nSize).Signed(),
    FIELD(nValidNum).Signed(),
    LIST(bSyncFront, nValidNum),
    LIST(chName, nValidNum),
};

JSON_TABLE(NamesEx, NVR_NET_CH_NAME_EX_CFG) = {
    FIELD(nValidNum),
    LIST(bSyncFront, nValidNum),
    LIST(chName, nValidNum),
};

}  // namespace

CJosnNetChName::CJosnNetChName() : CF5Setting("NVR_NET_CH_NAME", kTable<Names>, kShown) {}
CJsonNetChName::CJsonNetChName()
    : CF5Setting("NVR_NET_CH_NAME",
                 {.reply = kTable<NamesEx>, .body = kTable<NamesEx>, .bLongTexts = true, .eEntries = kGiven}) {}
