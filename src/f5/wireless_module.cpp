#include "f5/wireless_module.h"

static_assert(sizeof(QVNET_NQ_WIRELESS_CFG) == 36);
static_assert(sizeof(QVNET_NQ_WIRELESS_STATE_ITEM) == 80);
static_assert(sizeof(QVNET_NQ_WIRELESS_STATE) == 2584);
static_assert(sizeof(QVNET_NQ_WIRELESS_CHANNEL) == 136);

namespace {

JSON_TABLE(WirelessCfg, QVNET_NQ_WIRELESS_CFG) = {
    FIELD(nSize), FIELD(nPid), FIELD(nCid), FIELD(nChannel), FIELD(nEncryption), FIELD(nBand),
};

JSON_TABLE(WirelessLink, QVNET_NQ_WIRELESS_STATE_ITEM) = {
    FIELD(szBcdmaId).WholeOrEmpty(),
    FIELD(szVersion).WholeOrEmpty(),
    FIELD(nPid),
    FIELD(nCid),
    FIELD(nStn),
    FIELD(nState),
};

JSON_TABLE(WirelessState, QVNET_NQ_WIRELESS_STATE) = {
    FIELD(nSize),
    FIELD(nValid),
    LIST(state, nValid).Of<WirelessLink>(),
};

JSON_TABLE(WirelessChannel, QVNET_NQ_WIRELESS_CHANNEL) = {
    FIELD(nSize),
    FIELD(nValid),
    LIST(bCfgSelect, nValid),
};

}  // namespace

CJsonNQWirelessCfg::CJsonNQWirelessCfg() : CF5Setting("NQ_WIRELESS_CFG", kTable<WirelessCfg>) {}
CJsonNQWirelessState::CJsonNQWirelessState() : CF5Setting("NQ_WIRELESS_STATE", {.reply = kTable<WirelessState>}) {}
CJsonNQWirelessChannel::CJsonNQWirelessChannel()
    : CF5Setting("NQ_WIRELESS_CHANNEL", {.body = kTable<WirelessChannel>}) {}
