// Features of particular families of devices. Here are their commands; their settings need only GetF5 and SetF5.
#pragma once

#include <cstdint>

#include "api/api_server.h"

class COEMApiServer : public CApiServer<COEMApiServer> {
  public:
    int32_t Insert_Card(int32_t lLoginID, const char* szCardNo, int32_t nStatus);
    int32_t GetCardOperatorTime(int32_t lLoginID, int32_t* pnBeforePush, int32_t* pnAfterPop);
    int32_t SetCardOperatorTime(int32_t lLoginID, int32_t nBeforePush, int32_t nAfterPop);

    int32_t GetRecordingTime(int32_t lLoginID, int32_t* pnDaysLimit, int32_t* pnChannelCount);
    int32_t SetRecordingTime(int32_t lLoginID, int32_t nDaysLimit, int32_t nChannelCount);
    int32_t CalculateLeftRecordingTime(int32_t lLoginID, int32_t* pnDays);

    int32_t Firmware_Upgrade(int32_t lLoginID, const char* szFileName);
};
