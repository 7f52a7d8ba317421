// A device's configuration, states and logs, and what is switched or moved by hand: cameras, alarm outputs, the clock.
//
// Most of it is done by functions of config/ and device/ that return 0 or the reason of their failure. An exported
// function hands these on in one line, and needs no method here:
//
//     int32_t QVNET_IOControl(int32_t lLoginID, int32_t nType, const void* pRecords, uint32_t nSize) {
//         return Report([&] { return IOControl(lLoginID, nType, pRecords, nSize); });
//     }
#pragma once

#include <cstdint>

#include "api/api_server.h"
#include "qvnet/device_config.h"

class CConfigApiServer : public CApiServer<CConfigApiServer> {
  public:
    // All return 0 or the reason of the failure.
    static uint32_t GetDevConfig(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                 void* pBuffer, uint32_t dwSize, uint32_t* pdwReturned, uint32_t nWait);
    static uint32_t SetDevConfig(int32_t lLoginID, uint32_t dwCommand, uint32_t dwExtra, int32_t lChannel,
                                 const void* pBuffer, uint32_t dwSize, uint32_t nWait);

    static uint32_t QueryDeviceTime(int32_t lLoginID, DateTime* pTime, uint32_t nWait);
    static uint32_t SetupDeviceTime(int32_t lLoginID, const DateTime* pTime);
    static uint32_t SetupChannelOsdString(int32_t lLoginID, int32_t lChannel, const ChannelOsdString* pString,
                                          uint32_t nSize);
    static uint32_t QVPTZControlEx(int32_t lLoginID, int32_t lChannel, uint32_t dwCommand, uint32_t dwParam1,
                                   uint32_t dwParam2, uint32_t dwParam3, int32_t bStop);
};
