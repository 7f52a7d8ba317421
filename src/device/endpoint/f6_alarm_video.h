// The video of an F6 device's events: frame by frame while they happen, in the device's pieces when it is downloaded.
#pragma once

#include <cstdint>
#include <list>
#include <span>

#include "device/endpoint/alarm_backlog.h"
#include "protocol/qvav/frame_splitter.h"
#include "qvnet/f6_events.h"

struct CF6VideoPiece;

class CF6AlarmVideoListener final : public CEndpointListener {
  public:
    CF6AlarmVideoListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog)
        : CEndpointListener(endpoint), m_backlog(backlog) {}
    bool OnMessage(const CoreFrame::CPduRef& message) override;

  private:
    struct Stream {
        int32_t nChannel = 0;
        FrameSplitterPtr pSplitter;
        F6_DATE_TIME time{};  // of its latest video frame
    };

    bool IsWanted() const;
    void OnF6AlarmVideo(const CF6VideoPiece& piece, std::span<const uint8_t> tail);
    void TellFrames(F6_ALARM_VIDEO video, std::span<const uint8_t> bytes);
    Stream& UseStream(int32_t nChannel);

    CAlarmBacklog& m_backlog;
    // The one used last is the first. A piece is cut when its turn comes, which spares the frames a copy; and as the
    // events of a login run one at a time, there is no lock.
    std::list<Stream> m_streams;
};
