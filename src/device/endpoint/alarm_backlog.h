// All that waits for one login: alarms for their pictures, pictures for their alarms, events for a slow callback.
//
// Together they stay within the setting "alarms.limit" (64 MiB). Room is made by dropping pictures that have no alarm,
// then what is only remembered; when that isn't enough, the newest is refused.
#pragma once

#include <atomic>
#include <chrono>
#include <cstddef>
#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "device/connection/device_work.h"
#include "device/endpoint/endpoint_listener.h"

// A listener in which things wait. It is called without a lock.
class IAlarmStore {
  public:
    using Clock = std::chrono::steady_clock;
    static constexpr Clock::time_point kNever = Clock::time_point::max();

    // What can be given up, in the order in which it is.
    enum ESpare { kStrayPicture, kRemembered };
    virtual bool DropOldest(ESpare eSpare) = 0;  // false when it has none

    // Deals with what is due, and returns when the next thing will be.
    virtual Clock::time_point OnTime(Clock::time_point now) = 0;

  protected:
    ~IAlarmStore() = default;
};

// It takes no message: it is among the listeners to live and to stop with them.
class CAlarmBacklog final : public CEndpointListener {
  public:
    using Clock = IAlarmStore::Clock;
    // So many bytes of the limit, until its last copy is gone. Empty when there was no room.
    using Share = std::shared_ptr<void>;

    explicit CAlarmBacklog(CApiCommMdl& endpoint);
    ~CAlarmBacklog() override { m_timer->End(); }

    void AddStore(IAlarmStore& store) { m_stores.push_back(&store); }  // while the endpoint is constructed

    // These call the stores, so none of their locks may be held. A picture without an alarm displaces only its like.
    Share Take(size_t nBytes, bool bStrayPicture = false);
    bool Tell(size_t nBytes, std::function<void()> event);  // CApiCommMdl::Tell for an event that holds so much

    bool TellTaken(std::function<void()> event);  // for one that holds its shares itself
    void WakeAt(Clock::time_point time);          // calls the stores then at the latest

    bool OnMessage(const CoreFrame::CPduRef&) override { return false; }
    void Stop() override;

  private:
    bool TryToTake(size_t nBytes);
    bool DropOldest(IAlarmStore::ESpare eSpare);
    int32_t OnTime();

    const size_t m_nLimit;
    const std::shared_ptr<std::atomic<size_t>> m_pTaken;  // shares may outlive the login
    std::vector<IAlarmStore*> m_stores;
    const AX_OS::CRefPtr<CDeviceWork> m_timer;

    std::mutex m_mutex;
    enum { kUnused, kRunning, kStopped } m_eTimer = kUnused;
    Clock::time_point m_wake = IAlarmStore::kNever;
};
