#include "f5/network_cards.h"

static_assert(sizeof(NET_CARD_MODE_CFG) == 24);
static_assert(sizeof(NET_CARD_IP_LIST) == 200);

namespace {

JSON_TABLE(NetCardMode, NET_CARD_MODE_CFG) = {
    FIELD(nSize),
    FIELD(nMode),
};

JSON_TABLE(Card, NET_CARD_IP_ENTRY) = {
    FIELD(sUseIPAddr), FIELD(sUseIPMask), FIELD(sUseGatewayIP),
    FIELD(sCfgIPAddr), FIELD(sCfgIPMask), FIELD(sCfgGatewayIP),
};

JSON_TABLE(Cards, NET_CARD_IP_LIST) = {
    FIELD(nSize),
    FIELD(nCardNum),
    LIST(ipInfo, nCardNum).Of<Card>(),
};

}  // namespace

CJosnNetCardMode::CJosnNetCardMode() : CF5Setting("NET_CARD_MODE", kTable<NetCardMode>) {}
CJsonNetCardIPInfo::CJsonNetCardIPInfo() : CF5Setting("NET_CARD_IP_INFO", {.reply = kTable<Cards>}) {}
