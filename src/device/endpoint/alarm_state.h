// The states that a device reports of its own accord, and its signs of life.
#pragma once

#include "device/endpoint/endpoint_listener.h"

class CDevStatusAck;

class CAlarmStateListener final : public CEndpointListener {
  public:
    using CEndpointListener::CEndpointListener;
    bool OnMessage(const CoreFrame::CPduRef& message) override;

  private:
    void OnAlarmState(const CDevStatusAck& state);
};
