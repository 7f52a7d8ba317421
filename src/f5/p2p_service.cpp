#include "f5/p2p_service.h"

static_assert(sizeof(QVNET_P2P_SERVICE_CFG) == 60);

namespace {

JSON_TABLE(P2PService, QVNET_P2P_SERVICE_CFG) = {
    FIELD(Enable),
    FIELD(DeviceID).WholeOrEmpty(),
    FIELD(Password).WholeOrEmpty(),
    FIELD(LocalPort),
    FIELD(ConnectState),
    FIELD(TransferPlan),
    FIELD(AccountShare),
};

}  // namespace

CJsonP2PService::CJsonP2PService() : CF5Setting("P2P_SERVICE", kTable<P2PService>, kShown) {}
