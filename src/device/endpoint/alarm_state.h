// The alarm states and events that a device reports of its own accord, and its signs of life.
#pragma once

#include <optional>

#include "device/endpoint/alarm_backlog.h"
#include "device/endpoint/alarm_payloads.h"
#include "device/endpoint/api_comm_mdl.h"

class CAlarmStateListener final : public CEndpointListener {
  public:
    CAlarmStateListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog)
        : CEndpointListener(endpoint), m_backlog(backlog) {}
    bool OnMessage(const CoreFrame::CPduRef& message) override;

  private:
    using Device = AX_OS::CRefPtr<CSDKDeviceInfo>;

    Device FindDevice() const;
    void OnAlarmState(const CDevStatusAck& state);
    void OnAlarmEvent(const CDevAlarmEventAck& event);
    void OnGpsReport(const CDevAlarmEventAck& event);
    // The message is told if the flag is still set when its turn comes.
    void TellMessage(std::optional<CAlarmMessage> message, const Device& device, bool LoginParam::*pFlag);

    CAlarmBacklog& m_backlog;
};
