// The serial ports of a device: their settings, what each is, the protocols they speak, and data for one of them.
#pragma once

#include <array>
#include <cstdint>

#include "f6/f6_message.h"
#include "qvnet/port_config.h"

// By their codes in the public structures.
inline constexpr std::array<uint32_t, 10> kBaudRates{300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200};
// 0 for a rate that has no code.
uint32_t BaudRateIndex(uint32_t nRate);

// The table "Comm". The channel is the number of a port.
class CF6JsonCommAttr : public CF6Setting<COMM_ATTR_CFG> {
  public:
    CF6JsonCommAttr();
};
// The member "Attribute" of one of its entries: the rate, the data bits, the parity and the stop bits.
void WriteCommAttribute(CJsonRef attribute, const COMM_PORT_ATTR& port);

// "devComm.getCaps", with the port as the channel.
class CF6JsonCommCaps : public CF6Message<CF6None, COMM_PORT_CAPS> {
  public:
    CF6JsonCommCaps();
};

// "commPort.getProtocolList"
class CF6JsonCommProtocolList : public CF6Message<CF6None, COMM_PROTOCOL_LIST> {
  public:
    CF6JsonCommProtocolList();
};

// "devComm.write", with the port as the channel. So many bytes follow as the call's tail.
class CF6JsonCommWrite : public CF6Message<CF6None, CF6None> {
  public:
    explicit CF6JsonCommWrite(uint32_t nLength);
};
