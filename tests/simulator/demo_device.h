// A simulated recorder with something to show: live pictures and sound on every channel, a few recordings of the day
// that its clock tells, an alarm input that goes on and off, somebody to talk to, and values for a few settings.
//
// The pictures are encoded by ffmpeg when the first one is made.
#pragma once

#include <chrono>
#include <string>
#include <thread>

#include "simulator/alarm_source.h"
#include "simulator/device_recordings.h"
#include "simulator/simulated_device.h"
#include "simulator/talk_partner.h"

class CDemoDevice {
  public:
    explicit CDemoDevice(uint16_t nPort = 0, std::chrono::milliseconds alarmPeriod = std::chrono::seconds(2));

    CSimulatedDevice& GetDevice() { return m_device; }

  private:
    void SetUpPictures();
    void SetUpSettings();
    void RaiseAlarms(const std::stop_token& stop, std::chrono::milliseconds period);

    CSimulatedDevice m_device;
    CDeviceRecordings m_recordings{m_device, false};
    CAlarmSource m_alarms{m_device};
    CTalkPartner m_talk{m_device};
    std::jthread m_alarmThread;
};
