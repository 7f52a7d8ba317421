#include "f5/device_options.h"

static_assert(sizeof(COM_TYPE_CFG) == 24);
static_assert(sizeof(SECURITY_CENTER_CFG) == 10);
static_assert(sizeof(ALGORITHM_CFG) == 152);

namespace {

JSON_TABLE(ComType, COM_TYPE_CFG) = {
    FIELD(nSize),
    FIELD(nCommType),
};

JSON_TABLE(SecurityCenter, SECURITY_CENTER_CFG) = {
    FIELD(bWebEnable),
    FIELD(bRTSPEnable),
};

JSON_TABLE(Algorithm, ALGORITHM_CFG) = {
    FIELD(nVoteRadius), FIELD(nWidth),        FIELD(nObjHeight), FIELD(nPix),      FIELD(nForegroundTh),
    FIELD(nVoteThrd),   FIELD(nLearningRate), FIELD(nAreaThrd),  FIELD(nWaitThrd), FIELD(nDistThrd),
};

}  // namespace

CJsonComType::CJsonComType() : CF5Setting("COM_TYPE", kTable<ComType>) {}
CJsonSecurityCenter::CJsonSecurityCenter() : CF5Setting("SECURITY_CENTER", kTable<SecurityCenter>) {}
CJsonAlgorithmConfig::CJsonAlgorithmConfig() : CF5Setting("ALGORITHM_CONFIG", kTable<Algorithm>) {}
