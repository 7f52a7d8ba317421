// The alarms of a device's video analytics. Their pictures travel apart from them, before or after, or never.
#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "device/endpoint/aging_map.h"
#include "device/endpoint/alarm_backlog.h"
#include "runtime/memory_pool.h"

class CIAlarmInfo;

struct CAnalyticsPicture {
    uint32_t nValue1 = 0;
    uint32_t nValue2 = 0;
    CPooledBytes bytes;
    CAlarmBacklog::Share share;
};

struct CAnalyticsAlarm {
    uint32_t nId = 0;
    uint16_t nType = 0;
    uint8_t nAnnounced = 0;  // pictures
    size_t nArrived = 0;     // of which only as many are kept as the application's record has room for
    std::vector<uint8_t> record;
    std::vector<CAnalyticsPicture> pictures;
    CAlarmBacklog::Share share;
};

class CAnalyticsAlarmListener final : public CEndpointListener, private IAlarmStore {
  public:
    CAnalyticsAlarmListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog);

    bool OnMessage(const CoreFrame::CPduRef& message) override;
    void OnSessionOver() override;
    void Stop() override;

    // Takes a device's record and the picture that may follow it. The record is an alarm, or only says to which one the
    // picture belongs.
    void DealPic(std::span<const uint8_t> buffer, uint32_t nValue1, uint32_t nValue2, bool bAlarm);

  private:
    void OnIAlarmInfo(const CIAlarmInfo& frame);
    void DealIAlarmInfo(const CIAlarmInfo& frame);
    bool IsWaiting(uint32_t nId);
    // With the lock held.
    void Collect(CAnalyticsAlarm alarm, CAnalyticsPicture picture);
    void DisptchAlarmInfo(CAnalyticsAlarm alarm);

    bool DropOldest(ESpare eSpare) override;
    Clock::time_point OnTime(Clock::time_point now) override;

    CAlarmBacklog& m_backlog;
    std::array<int32_t, 4> m_videoStates{};  // by channel; for the login's events only, which run one at a time

    std::mutex m_mutex;
    CAgingMap<uint32_t, CAnalyticsAlarm> m_alarms;  // that wait for pictures, by id
    CAgingMap<uint32_t, CAnalyticsPicture> m_strayPictures;
};
