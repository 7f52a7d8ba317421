// The hosts with which a device works that it tells as texts: stHostF, stHostG and stService of the network settings.
#pragma once

#include "config/config_call.h"
#include "config/network/network_interfaces.h"
#include "qvnet/network_config.h"

// Hosts that the device doesn't tell stay empty, and are noted as gaps.
void ReadHosts(const CConfigCall& call, const CNetInterfaces& interfaces, QVNET_NET_CFG& config, CNetworkGaps& gaps);
// Whether their texts can be written.
bool CanWriteHosts(const QVNET_NET_CFG& config);
// Writes both hosts, also when one fails. What the device tells and the structure can't show stays.
bool WriteHosts(const CConfigCall& call, const CNetInterfaces& interfaces, const CNetworkGaps& gaps,
                const QVNET_NET_CFG& config);

// Returns why the device hasn't told it.
uint32_t ReadService(const CConfigCall& call, QVNET_NET_SERVICE& service);
