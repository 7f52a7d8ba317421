#include "f5/network_cards.h"

static_assert(sizeof(NET_CARD_MODE_CFG) == 24);

namespace {

JSON_TABLE(NetCardMode, NET_CARD_MODE_CFG) = {
    FIELD(nSize),
    FIELD(nMode),
};

}  // namespace

CJosnNetCardMode::CJosnNetCardMode() : CF5Setting("NET_CARD_MODE", kTable<NetCardMode>) {}
