// The device configuration by command numbers: one table leads to the converter of each command.
//
// A converter is a pair of functions for the public structure of its command,
//
//     uint32_t GetNtpCfg(const CConfigCall& call, QVNET_NTP_CFG& config);
//     uint32_t SetNtpCfg(const CConfigCall& call, const QVNET_NTP_CFG& config);
//
// or, where there is a structure for each channel, for as many as the call is for, std::span<QVNET_RECORD_CFG> and
// std::span<const QVNET_RECORD_CFG>. It returns 0 or the reason of its failure. It needn't check what the table in
// config_commands.cpp tells: the login, the channel and the sizes. What it fills comes to it as zeros, with dwSize or
// wSize set.
#pragma once

#include <cstdint>

#include "qvnet/talk_formats.h"

class CDevConfigConverter {
  public:
    // Both return 0 or the reason of the failure.
    static uint32_t GetDevConfig(int32_t nLoginID, uint32_t nCommand, int32_t nChannel, void* pBuffer, uint32_t nSize,
                                 uint32_t* pnReturned, uint32_t nWaitMs);
    static uint32_t SetDevConfig(int32_t nLoginID, uint32_t nCommand, int32_t nChannel, const void* pBuffer,
                                 uint32_t nSize, uint32_t nWaitMs);

    // What devices tell of themselves, see QVNET_QueryDevState and QVNET_QuerySystemInfo. The same results; those of
    // single numbers are rows in dev_state.cpp and system_info.cpp.
    static uint32_t QueryDevState(int32_t nLoginID, uint32_t nType, void* pBuffer, uint32_t nSize, uint32_t* pnReturned,
                                  uint32_t nWaitMs);
    static uint32_t QuerySystemInfo(int32_t nLoginID, int32_t nType, void* pBuffer, uint32_t nSize,
                                    uint32_t* pnReturned, uint32_t nWaitMs);
    // A device that doesn't tell gets the format that all understand.
    static uint32_t QueryTalkAudioFormats(int32_t nLoginID, QVNET_CHANNEL_TALK_LIST* pList, uint32_t nWaitMs);
    // Whether the device can send its log as XML. Asks only once.
    static bool CheckLogFormat(int32_t nLoginID, uint32_t nWaitMs);
};
