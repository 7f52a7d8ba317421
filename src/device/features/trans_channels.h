// Serial ports and tunnels: whoever opens one owns it, and gets what the device sends over it.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "device/features/device_feature.h"
#include "framework/comm_mdl.h"
#include "protocol/control_messages.h"
#include "runtime/locked_map.h"

class CTransChannels final : public CDeviceFeature {
  public:
    using CDeviceFeature::CDeviceFeature;

    bool OnRequest(const Request& request) override;
    bool OnInnerMessage(const InnerMessage& message) override;
    bool OnFrame(const Answer& frame, uint32_t nSlot) override;
    bool OnF6Message(const CF6ProtocolAck& frame, const InnerMessage& message, const CoreFrame::CPduRef& call) override;

  private:
    enum EKind { kSerialPort, kTunnel, kF6Port };
    using ChannelKey = std::pair<EKind, int32_t>;  // with the number of the port or tunnel

    void OnSerialReq(const AX_OS::CRefPtr<CDevSerial>& request);
    void OnSerialAck(const AX_OS::CRefPtr<CDevSerialAck>& frame);
    void OnTunnelReq(const AX_OS::CRefPtr<CTunnelProto>& request);
    void OnTunnelAck(const AX_OS::CRefPtr<CTunnelProtoAck>& frame);
    void OnF6OpenCommReq(const AX_OS::CRefPtr<CInterF6OpenComm>& request);
    void OnF6CloseCommReq(const AX_OS::CRefPtr<CInterF6CloseComm>& request);
    void OnF6CommData(const AX_OS::CRefPtr<CInterF6CommData>& message);
    void Deliver(const ChannelKey& channel, const CoreFrame::CPduRef& data) const;
    CoreFrame::CCommMdlRef FindOwner(const ChannelKey& channel) const;
    bool IsTakenOver(const ChannelKey& port, const CoreFrame::CPduRef& request) const;

    // The names of their modules. An owner is entered before its request goes out: data may come at once.
    CLockedMap<ChannelKey, std::string> m_owners;
};
