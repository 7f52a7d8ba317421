// How the streams of a channel are encoded, and how they could be.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_encode.h"

// The table "Encode".
class CF6JsonEncode : public CF6Setting<ENCODE_CFG> {
  public:
    CF6JsonEncode();
};

// "encode.getConfigCaps". The input is how the channel encodes now.
class CF6JsonEncodeCaps : public CF6Message<ENCODE_CFG, ENCODE_CAPS> {
  public:
    explicit CF6JsonEncodeCaps(int32_t nChannel);
};
