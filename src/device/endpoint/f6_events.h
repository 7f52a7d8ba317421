// The events of an F6 device, and their pictures. A picture is told a second after the event of its index.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <span>
#include <string>
#include <vector>

#include "device/endpoint/aging_map.h"
#include "device/endpoint/alarm_backlog.h"
#include "qvnet/f6_events.h"
#include "runtime/memory_pool.h"

// Has the notifications of F6 devices read into their records when they arrive. Once, before the library starts.
void RegisterF6EventRecords();

class CF6EventListener final : public CEndpointListener, private IAlarmStore {
  public:
    CF6EventListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog);

    bool OnMessage(const CoreFrame::CPduRef& message) override;
    void OnSessionOver() override;
    void Stop() override;

  private:
    struct Picture {
        F6_ALARM_PICTURE record;
        CPooledBytes bytes;
        CAlarmBacklog::Share share;
        uint64_t nArrival = 0;  // counts up

        F6_ALARM_PICTURE Complete() const;
    };
    struct Index {
        Clock::time_point release;  // of the pictures that come from now on
        CAlarmBacklog::Share share;
    };

    bool IsWanted() const;
    void OnF6Alarm(const F6_ALARM_INFO& alarm);
    void OnF6AlarmPic(const F6_ALARM_PICTURE& record, std::span<const uint8_t> tail);
    bool IsKnown(const std::string& strIndex);
    // With the lock held.
    void Release(Picture picture, Clock::time_point time);
    void DisptchF6AlarmPic(Clock::time_point now);

    bool DropOldest(ESpare eSpare) override;
    Clock::time_point OnTime(Clock::time_point now) override;

    CAlarmBacklog& m_backlog;

    std::mutex m_mutex;
    CAgingMap<std::string, Index> m_indexes;  // of the events that were told
    CAgingMap<std::string, Picture> m_strayPictures;
    std::multimap<Clock::time_point, Picture> m_released;  // by when they are due
    uint64_t m_nArrivals = 0;
};
