// Keeps the start of a stream back until nothing of a stopped one before it can come any more.
//
// Devices label their data with a key at most, such as a channel, and go on sending for a while after a stop. So the
// key is free again when the device has answered a fence behind the stop, and no data of it has come for a moment. With
// a device that knows no fences the moment is all. One that goes on for a second behind the fence, or for two without
// any, doesn't heed stops: it takes the next start in place of one.
#pragma once

#include <chrono>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <mutex>

#include "device/connection/device_connection.h"

class CStreamKeys : public CConnectionTypes {
  public:
    using Sender = std::function<void(const Request& request)>;

    // The connection is still being constructed.
    CStreamKeys(IDeviceConnection& connection, Sender sendStart, Sender sendStop);
    bool Begin() { return m_work->Begin(1); }
    void End() { m_work->End(); }

    // Sends the start as soon as the key is free, if somebody waits for it still.
    void Start(uint32_t nKey, const Request& start);
    // Sends the stop at once.
    void Stop(uint32_t nKey, const Request& stop);
    void OnStrayData(uint32_t nKey);  // of no stream that runs
    void Clear();                     // with the end of the session

  private:
    using Clock = std::chrono::steady_clock;
    struct CStopped {
        uint32_t nStop = 0;  // the last one
        bool bPassed = false;
        Clock::time_point lastData;
        Clock::time_point latest;  // when the key is free whatever comes
        std::deque<Request> starts{};
    };

    void OnPassed(uint32_t nKey, uint32_t nStop, Clock::time_point latest);
    int32_t FreeKeys();

    IDeviceConnection& m_connection;
    const Sender m_sendStart;
    const Sender m_sendStop;
    const AX_OS::CRefPtr<CDeviceWork> m_work;

    // Guards all that follows. Held while something is sent: a start that is given up never gets behind its own stop.
    std::mutex m_mutex;
    std::map<uint32_t, CStopped> m_stopped;
    uint32_t m_nStops = 0;
};
