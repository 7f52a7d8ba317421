#include "device/endpoint/alarm_state.h"
#include "device/endpoint/analytics_alarms.h"
#include "device/endpoint/device_reports.h"
#include "device/endpoint/endpoint_listener.h"
#include "device/endpoint/f6_alarm_video.h"
#include "device/endpoint/f6_events.h"
#include "device/endpoint/snapshot_listener.h"

std::vector<std::unique_ptr<CEndpointListener>> MakeEndpointListeners(CApiCommMdl& endpoint) {
    std::vector<std::unique_ptr<CEndpointListener>> listeners;
    auto pBacklog = std::make_unique<CAlarmBacklog>(endpoint);
    listeners.push_back(std::make_unique<CAlarmStateListener>(endpoint, *pBacklog));
    listeners.push_back(std::make_unique<CAnalyticsAlarmListener>(endpoint, *pBacklog));
    listeners.push_back(std::make_unique<CF6EventListener>(endpoint, *pBacklog));
    listeners.push_back(std::make_unique<CF6AlarmVideoListener>(endpoint, *pBacklog));
    listeners.push_back(std::make_unique<CDeviceReportListener>(endpoint, *pBacklog));
    listeners.push_back(std::make_unique<CSnapshotListener>(endpoint, *pBacklog));
    listeners.push_back(std::move(pBacklog));
    return listeners;
}
