// The device configuration by command numbers, as far as F6 devices answer it with their configuration tables.
//
// A setting is a message class of f6/ (see CF6Setting) and its row in f6_config_converter.cpp.
#pragma once

#include <cstdint>

#include "qvnet/port_config.h"

class CF6ConfigConverter {
  public:
    static bool HasCommand(uint32_t nCommand);
    // Both return 0 or the reason of the failure.
    static uint32_t GetF6DevConfig(int32_t nLoginID, uint32_t nCommand, uint32_t nExtra, int32_t nChannel,
                                   void* pBuffer, uint32_t nSize, uint32_t* pnReturned, uint32_t nWaitMs);
    static uint32_t SetF6DevConfig(int32_t nLoginID, uint32_t nCommand, uint32_t nExtra, int32_t nChannel,
                                   const void* pBuffer, uint32_t nSize, uint32_t nWaitMs);

    // The serial ports, which command 6 reaches, too. Reading adds what each port is, and the list of protocols.
    // Whoever writes holds the login's configuration lock.
    static uint32_t GetCommAttrCfg(int32_t nLoginID, COMM_ATTR_CFG& config, int32_t nPort, uint32_t nWaitMs);
    static uint32_t SetCommAttrCfg(int32_t nLoginID, const COMM_ATTR_CFG& config, int32_t nPort, uint32_t nWaitMs);
};
