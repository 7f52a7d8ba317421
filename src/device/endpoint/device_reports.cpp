#include "device/endpoint/device_reports.h"

#include <span>
#include <string>

#include "device/endpoint/login_callbacks.h"
#include "f5/reverse_link.h"
#include "f6/event_parser.h"
#include "message/inner_messages.h"
#include "protocol/config_messages.h"
#include "protocol/control_messages.h"
#include "protocol/query_messages.h"

static_assert(sizeof(QVNET_NVR_SEARCH_RESULT) == 168);
static_assert(sizeof(QVNET_FRONT_END_RESULT) == 16);

bool CDeviceReportListener::OnMessage(const CoreFrame::CPduRef& message) {
    if (const auto values = message.Cast<CInterF6SensorNotify>()) {
        if (const auto* const pReport = values->GetRecord<CSensorReport>()) OnSensorNotify(*pReport);
    } else if (const auto notification = message.Cast<CJsonF5Config>()) {
        OnReverseInfo(*notification);
    } else if (const auto found = message.Cast<CNVRSearchAck>()) {
        OnNVRSearchAck(*found);
    } else if (const auto result = message.Cast<CIPCOperateAck>()) {
        OnIPCOperateAck(*result);
    } else {
        return false;
    }
    return true;
}

void CDeviceReportListener::OnSensorNotify(const CSensorReport& report) {
    m_backlog.Tell(sizeof(report) + std::span(report.values).size_bytes(), [this, report] {
        const SENSOR_POINT_VALUE* const pValues = report.values.empty() ? nullptr : report.values.data();
        const auto nCount = static_cast<int32_t>(report.values.size());
        const auto isWanted = [this] {
            return !m_endpoint.IsStopped() && !m_endpoint.GetLoginParam(&LoginParam::bSensorsStopped);
        };
        if (isWanted()) CallApplication(m_endpoint, kSensorCallback, report.source.nSensorID, pValues, nCount);
        if (isWanted()) CallApplication(m_endpoint, kSensorExCallback, &report.source, pValues, nCount);
    });
}

void CDeviceReportListener::OnReverseInfo(const CDvripPDU& frame) {
    if (frame.GetOperateType() != "Notify" || frame.GetJsonName() != "REVERSE_INFO") return;
    QVNET_REV_LINK_INFO info{};
    const std::string strText = frame.ReadExtText(0, frame.GetExtBuffer().size());
    if (CJsonRevLinkRet().ParseJson(strText, info)) TellRecord(info, kRevLinkCallback);
}

void CDeviceReportListener::OnNVRSearchAck(const CDvripPDU& frame) {
    TellExtension(frame, kNvrSearchCallback);
}

void CDeviceReportListener::OnIPCOperateAck(const CDvripPDU& frame) {
    TellExtension(frame, kFrontEndCallback);
}

template <class Record>
void CDeviceReportListener::TellExtension(const CDvripPDU& frame, Slot<Record> slot) {
    Record record{};
    if (frame.GetExtBuffer().size() != sizeof(record)) return;
    frame.ReadExtData(0, record.byData);
    TellRecord(record, slot);
}

template <class Record>
void CDeviceReportListener::TellRecord(const Record& record, Slot<Record> slot) {
    m_backlog.Tell(sizeof(record), [this, record, slot] { CallApplication(m_endpoint, slot, &record); });
}
