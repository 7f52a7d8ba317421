// The message by which two parties learn of each other: a party's request for a link, or its answer to one. It travels
// through the service, which adds what it sees of the sender.
#pragma once

#include "transport/nat/packet.h"

struct CWQIntroduction {
    CWQIntroduction() = default;
    explicit CWQIntroduction(const CWQPacket& packet);
    CWQMessage Write() const;

    uint32_t nSessionId = 0;  // the sender's, as all that is no peer's
    std::string strId;
    std::string strPeerId;
    CNetAddress address;  // by which others reach the sender, as far as it is known
    uint16_t nLocalPort = 0;
    std::string strLocalAddresses;  // with commas between them, like the public ones
    uint32_t nPeerSessionId = 0;    // 0 in a request
    CNetAddress relay;
    uint8_t nMode = 0;
    uint32_t nSeconds = 0;
    uint32_t nVersion = kWQVersion;
    int32_t nNatType = 0;
    std::string strPublicAddresses;
    int32_t nRefusal = 0;  // below 0 when the sender wants no link

  private:
    template <class Self, class Field>
    static void ForEachField(Self& self, const Field& field);
};
