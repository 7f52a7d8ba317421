// Streams of media frames that the simulated device sends. Used by the device's thread only.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <list>
#include <optional>
#include <string>
#include <string_view>

#include "simulator/device_frame.h"
#include "simulator/link_loop.h"

struct CStreamPlan {
    uint32_t nFrames = 0;      // 0: until it is stopped
    size_t nBytes = 1024;      // in each frame
    uint32_t nPerSecond = 25;  // 0: as fast as the connection takes them
    // The content of a frame, numbered from 0; MakeStreamBody when there is none.
    std::function<std::string(uint32_t nNumber)> body{};
    // For frames that differ in more than their content: appends the next ones, whole. False when they are the last.
    std::function<bool(std::string& strBytes)> append{};
};

// Content that tells its number and can be checked to the last byte; 4 bytes at least.
std::string MakeStreamBody(uint32_t nNumber, size_t nBytes);
// The number of a content made by MakeStreamBody; none when a byte of it is wrong.
std::optional<uint32_t> CheckStreamBody(std::string_view strBody);

class CMediaStreams {
  public:
    explicit CMediaStreams(CLinkLoop& loop) : m_loop(loop) {}

    // Sends copies of the frame with the plan's bodies, and the last frame after them when there is one. One that
    // runs already under the name goes on as it is.
    void Start(int nLink, const std::string& strName, CDeviceFrame frame, CStreamPlan plan,
               std::optional<CDeviceFrame> last = {});
    void Stop(const std::string& strName);
    void Pause(const std::string& strName, bool bPause);
    void StopAll(int nLink);

    // Sends what is due; says when more will be.
    std::optional<Clock::time_point> Pump(Clock::time_point now);

  private:
    struct CStream {
        int nLink;
        std::string strName;
        CDeviceFrame frame;
        CStreamPlan plan;
        std::optional<CDeviceFrame> last;
        Clock::time_point next;  // when the next frame is due
        uint32_t nNumber = 0;
        bool bPaused = false;
        bool bEnded = false;  // goes with the next turn
    };

    void PumpOne(CStream& stream, Clock::time_point now);
    CStream* Find(const std::string& strName);

    CLinkLoop& m_loop;
    std::list<CStream> m_streams;
};
