// Subscriptions to a device's alarms, and the frames in which it reports them.
//
// Devices want a pause between two subscriptions, and some events want a link of their own. So these requests stand in
// a line that is worked off in its order, without holding up any other.
#pragma once

#include <cstdint>
#include <deque>
#include <mutex>

#include "device/features/device_feature.h"
#include "protocol/alarm_messages.h"

class CAlarms final : public CDeviceFeature {
  public:
    explicit CAlarms(IDeviceConnection& connection);

    bool Start() override { return m_work->Begin(1); }
    void Stop() override;
    bool OnRequest(const Request& request) override;
    bool OnInnerMessage(const InnerMessage& message) override;
    bool OnFrame(const Answer& frame, uint32_t nSlot) override;
    bool OnF6Message(const CF6ProtocolAck& frame, const InnerMessage& message, const CoreFrame::CPduRef& call) override;
    void OnSessionDropped() override;

  private:
    using Subscription = AX_OS::CRefPtr<CDevAlarmEvent>;
    using AlarmInfo = AX_OS::CRefPtr<CIAlarmInfo>;

    void Enqueue(CoreFrame::CPduRef request);
    int32_t WorkOff();
    void OnAlarmEventReq(const Subscription& request);
    void SendF6RequestWithResult(const AX_OS::CRefPtr<CInterF6AlarmSubscribe>& request);
    void OnConnectReq(const InnerMessage& request);

    void OnAlarmEventAck(const AX_OS::CRefPtr<CDevAlarmEventAck>& frame);
    void OnAlarmInfo(const AlarmInfo& frame);
    void OnF5Notify(const Answer& frame);

    const AX_OS::CRefPtr<CDeviceWork> m_work;

    std::mutex m_mutex;
    std::deque<CoreFrame::CPduRef> m_line;
    std::deque<Subscription> m_followers;  // of the request that was sent last: they go before the line
    bool m_bWorking = false;
};
