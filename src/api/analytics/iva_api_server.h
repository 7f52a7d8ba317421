// Devices that analyse what they see.
#pragma once

#include <cstdint>

#include "api/api_server.h"
#include "qvnet/analytics_linkage.h"

class CIvaApiServer : public CApiServer<CIvaApiServer> {
  public:
    int32_t GetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, ALARMASSC_CFG* pConfig, int32_t nChannel);
    int32_t SetAlarmAssc(int32_t lLoginID, int32_t nAlarmType, const ALARMASSC_CFG* pConfig, int32_t nChannel);
    int32_t GetWorkSheet(int32_t lLoginID, int32_t nAlarmType, ALARMWORKSHEET_CFG* pConfig, int32_t nChannel);
    int32_t SetWorkSheet(int32_t lLoginID, int32_t nAlarmType, const ALARMWORKSHEET_CFG* pConfig, int32_t nChannel);
};
