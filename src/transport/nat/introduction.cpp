#include "transport/nat/introduction.h"

#include "runtime/address.h"

namespace {

constexpr size_t kSize = 504;
constexpr size_t kAddressField = 16;  // of a text, which the port follows

struct CReadField {
    void operator()(size_t nOffset, uint8_t& nField) const { nField = packet.U8At(nOffset); }
    void operator()(size_t nOffset, uint16_t& nField) const { nField = packet.U16At(nOffset); }
    void operator()(size_t nOffset, uint32_t& nField) const { nField = packet.U32At(nOffset); }
    void operator()(size_t nOffset, int32_t& nField) const { nField = packet.I32At(nOffset); }
    void operator()(size_t nOffset, std::string& strField) const { strField = packet.TextAt(nOffset, kWQTextField); }
    void operator()(size_t nOffset, CNetAddress& address) const {
        address = {TextToIpv4(packet.TextAt(nOffset, kAddressField).c_str()), packet.U16At(nOffset + kAddressField)};
    }
    const CWQPacket& packet;
};

struct CWriteField {
    void operator()(size_t nOffset, uint8_t nField) const { message.U8At(nOffset, nField); }
    void operator()(size_t nOffset, uint16_t nField) const { message.U16At(nOffset, nField); }
    void operator()(size_t nOffset, uint32_t nField) const { message.U32At(nOffset, nField); }
    void operator()(size_t nOffset, int32_t nField) const { message.U32At(nOffset, static_cast<uint32_t>(nField)); }
    void operator()(size_t nOffset, const std::string& strField) const {
        message.TextAt(nOffset, kWQTextField, strField);
    }
    void operator()(size_t nOffset, const CNetAddress& address) const {
        if (address.nPort) message.TextAt(nOffset, kAddressField, Ipv4ToText(address.nAddress));
        message.U16At(nOffset + kAddressField, address.nPort);
    }
    CWQMessage& message;
};

}  // namespace

template <class Self, class Field>
void CWQIntroduction::ForEachField(Self& self, const Field& field) {
    field(4, self.nSessionId);
    field(8, self.strId);
    field(108, self.strPeerId);
    field(208, self.address);
    field(226, self.nLocalPort);
    field(228, self.strLocalAddresses);
    field(328, self.nPeerSessionId);
    field(332, self.relay);
    field(351, self.nMode);
    field(352, self.nSeconds);
    field(356, self.nVersion);
    field(360, self.nNatType);
    field(364, self.strPublicAddresses);
    field(464, self.nRefusal);
}

CWQIntroduction::CWQIntroduction(const CWQPacket& packet) {
    ForEachField(*this, CReadField{packet});
}

CWQMessage CWQIntroduction::Write() const {
    CWQMessage message(kWQIntroduction, kSize);
    ForEachField(*this, CWriteField{message});
    return message;
}
