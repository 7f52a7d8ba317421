// Parsers cut the bytes of a connection into messages. A connection names its parser by an id.
#pragma once

#include <cstddef>
#include <cstdint>

#include "message/protocol_message.h"

enum EParserId : int32_t {
    kDvripParser = 0,
    kSearchParser = 1,
};

// Takes the messages that a parser cuts, on the parsing thread.
class IPduReceiver {
  public:
    virtual ~IPduReceiver() = default;
    virtual void OnRecvPdu(CoreFrame::CPduRef pdu) = 0;
    // False while the peer may be anybody: its texts and long frames aren't worth the memory that they take.
    virtual bool IsPeerKnown() { return true; }
};

// One parser serves all connections at once and keeps nothing between two calls.
class IInnerParser {
  public:
    virtual ~IInnerParser() = default;
    // Hands every whole message to the receiver, in order. Returns how many bytes at the end were not consumed, or a
    // negative value when the bytes can't be parsed.
    virtual int32_t Parse(const uint8_t* pData, int32_t nLength, IPduReceiver& receiver) = 0;
};

// A null parser removes the entry. The registry doesn't own the parsers: one must live until no connection can receive
// any more.
void SetProtocolParser(int32_t nParserId, IInnerParser* pParser);
IInnerParser* GetProtocolParser(int32_t nParserId);  // null when there is none
