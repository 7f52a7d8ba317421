#include "f5/front_end_operate.h"

static_assert(sizeof(QVNET_FRONT_END_OPERATE) == 16);

namespace {

JSON_TABLE(FrontEndOperate, QVNET_FRONT_END_OPERATE) = {
    FIELD(nOperateType),
    FIELD(nOperateParam1),
    FIELD(nOperateParam2),
    FIELD(nOperateParam3),
};

}  // namespace

CJsonFrontEndOperate::CJsonFrontEndOperate() : CF5Setting("FRONT_END_OPERATE", kTable<FrontEndOperate>) {}
