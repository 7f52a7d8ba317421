// The recordings of a simulated device: it finds them and plays them, with and without F6.
//
//     CSimulatedDevice device;
//     CDeviceRecordings recordings(device, true);     // before the login: it says in which protocol it plays
//     recordings.Add({.nStart = 0, .nSeconds = 60, .strBytes = MakeRecordedFrames(1, 100)});
//
// Times are seconds after 2024-03-05 00:00:00. A recording's bytes are spread evenly over its time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>

#include "runtime/date_time.h"
#include "simulator/simulated_device.h"

struct CRecording {
    uint8_t nChannel = 0;
    bool bSubStream = false;
    uint32_t nStart = 0;
    uint32_t nSeconds = 60;
    std::string strBytes{};
    uint8_t nType = 1;  // 0 to 3
};

struct CRecordingRules {
    bool bNewEntries = true;  // the form in which a device without F6 lists them
    size_t nPiece = 1024;
    uint32_t nPerSecond = 0;  // pieces; 0: as fast as the connection takes them
    bool bIgnoresPause = false;
    bool bWaitsForSeek = false;  // a new stream sends nothing before it is moved, or the rules change
    bool bBytesWithEnd = false;  // without F6: the last piece carries the end, instead of an empty one behind it
};

CDateTime GetRecordingTime(uint32_t nSeconds);
// Frames of exactly 1 KiB: pictures, every tenth a key picture, and as every fifth a block of sound. No two seeds give
// the same. They can be cut and saved, but not decoded.
std::string MakeRecordedFrames(uint8_t nSeed, size_t nKiB);

class CDeviceRecordings {
  public:
    CDeviceRecordings(CSimulatedDevice& device, bool bF6);

    void Add(CRecording recording);  // in the order of their times
    void SetRules(const CRecordingRules& rules);

    // What has been started, and has neither reached its end nor been stopped.
    size_t CountStreams() const;
    size_t CountPausedStreams() const;
    size_t CountOpenSearches() const;
    // Calls that have named a stream which the device never made, or has been told to destroy.
    size_t CountStrayCalls() const;

  private:
    class CStore;
    const std::shared_ptr<CStore> m_pStore;  // the device's answers share it
};
