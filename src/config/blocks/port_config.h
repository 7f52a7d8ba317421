// Serial and PTZ ports: command 6.
#pragma once

#include "config/config_call.h"
#include "qvnet/port_config.h"

uint32_t GetCommCfg(const CConfigCall& call, QVNET_COMM_CFG& config);
uint32_t SetCommCfg(const CConfigCall& call, const QVNET_COMM_CFG& config);

// Read from any device, written to those that speak F6.
uint32_t GetCommAttrLayout(const CConfigCall& call, COMM_ATTR_CFG& config);
uint32_t SetCommAttrLayout(const CConfigCall& call, const COMM_ATTR_CFG& config);

// What a PTZ protocol offers, as the device tells it. 0 or QVNET_ERROR_FAILED.
uint32_t GetPtzOptAttr(int32_t nLoginID, std::span<uint8_t> attributes, uint32_t nProtocol, uint32_t nWaitMs);
