#include "f5/platform_accounts.h"

static_assert(sizeof(QVNET_LUMAVEL_CFG) == 64);
static_assert(sizeof(QVNET_QUOR_CFG) == 88);

namespace {

JSON_TABLE(LumaVel, QVNET_LUMAVEL_CFG) = {
    FIELD(UserName),
    FIELD(PassWord),
};

JSON_TABLE(Quor, QVNET_QUOR_CFG) = {
    FIELD(bEnable),
    FIELD(chQuorIP).WholeOrEmpty(),
    FIELD(nQuorPort),
    FIELD(chQuorDevID).WholeOrEmpty(),
    FIELD(chQuorPsw).WholeOrEmpty(),
};

}  // namespace

CJsonLumaVelCfg::CJsonLumaVelCfg() : CF5Setting("LUMAVEL_CONFIG", kTable<LumaVel>, kShown) {}
CJsonQuorCfg::CJsonQuorCfg() : CF5Setting("QUOR_CONFIG", kTable<Quor>, kShown) {}
