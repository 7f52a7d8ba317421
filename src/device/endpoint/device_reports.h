// What a device reports beside its alarms: the values of sensors, cameras that it has found or worked on, and links
// that it has opened.
#pragma once

#include "device/endpoint/alarm_backlog.h"
#include "runtime/data_center_ex.h"

class CDvripPDU;
struct CSensorReport;

class CDeviceReportListener final : public CEndpointListener {
  public:
    CDeviceReportListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog)
        : CEndpointListener(endpoint), m_backlog(backlog) {}
    bool OnMessage(const CoreFrame::CPduRef& message) override;

  private:
    template <class Record>
    using Slot = CCallbackSlot<void (*)(int32_t, const Record*, void*)>;

    void OnSensorNotify(const CSensorReport& report);
    void OnReverseInfo(const CDvripPDU& frame);
    void OnNVRSearchAck(const CDvripPDU& frame);
    void OnIPCOperateAck(const CDvripPDU& frame);
    template <class Record>
    void TellExtension(const CDvripPDU& frame, Slot<Record> slot);  // when it has exactly the size of the record
    template <class Record>
    void TellRecord(const Record& record, Slot<Record> slot);

    CAlarmBacklog& m_backlog;
};
