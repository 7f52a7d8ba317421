// The cameras of a simulated device. It follows the requests for live views in both protocols, and sends what the test
// gives it wherever the stream has been asked for: over a link, by UDP, to a multicast group or as F6 notifications.
//
//     CLiveCameras cameras(device);
//     ... start a view of channel 2 ...
//     cameras.Send({2, 0}, clip.GetStream(), 1000);
//
// It serves one login at a time. The combined view is the channel whose number is the
// channel count.
#pragma once

#include <compare>
#include <cstdint>
#include <memory>
#include <span>
#include <string>

#include "simulator/simulated_device.h"

class CLiveCameras {
  public:
    struct Stream {
        int nChannel = 0;
        int nIndex = 0;  // 0 the main stream
        auto operator<=>(const Stream&) const = default;
    };

    explicit CLiveCameras(CSimulatedDevice& device);
    ~CLiveCameras();

    // For a device that has registered at that port: it opens the link of a channel when that is asked for.
    void DialFor(uint16_t nServerPort);
    // What logins for datagrams are told. The main and the first further stream have a group each, and a channel's port
    // is the first one plus its number.
    void OfferDatagrams(const char* szMainGroup, const char* szSubGroup, uint16_t nFirstPort);

    // Waits until the stream runs, and sends the bytes in pieces of that size. Throws when it waits in vain.
    void Send(const Stream& stream, std::span<const uint8_t> bytes, size_t nPieceSize = 1000);
    // Waits until so many streams run, or F6 sessions exist; false when it waits in vain.
    bool AwaitStreams(size_t nStreams) const;
    bool AwaitSessions(size_t nSessions) const;

    // The frames of a snapshot, for CSimulatedDevice::Push.
    static CFrames MakeSnapshot(uint8_t nChannel, uint16_t nSerial, std::string_view strPicture, size_t nPieceSize);

  private:
    struct State;
    const std::shared_ptr<State> m_pState;  // shared with the device's answers
};
