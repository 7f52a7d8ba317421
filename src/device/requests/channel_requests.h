// Requests for serial ports and tunnels.
//
// Those of a channel go out through its module, to which the device's data then comes. Each waits as long as the
// network parameters say, and returns 0 or the reason of its failure.
#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "device/requests/answer_buffer.h"
#include "device/requests/playback_requests.h"

struct CSerialSettings {
    uint8_t nOperation = 0;  // of CDevSerial
    uint8_t nPort = 0;
    std::array<uint8_t, 4> line{};  // the rate, the data bits, the stop bits, the parity
    uint8_t bOn = 0;
};

uint32_t DevSerialRequest(const RequestGateway& gateway, const CSerialSettings& settings,
                          std::span<const uint8_t> data = {});
// The question for a port's parameters, which needs no channel.
uint32_t DevSerialRequest(int32_t nLoginID, const CSerialSettings& settings, CAnswerBuffer answer);

struct CTunnelAddress {
    uint8_t nType = 0;
    uint8_t nNumber = 0;  // tells the tunnels of a login apart
};

// The operations are those of CTunnelFields.
uint32_t TunnelProtoRequest(const RequestGateway& gateway, const CTunnelAddress& tunnel, uint8_t nOperation,
                            std::span<const uint8_t> data = {});
