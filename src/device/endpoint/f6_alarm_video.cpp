#include "device/endpoint/f6_alarm_video.h"

#include <algorithm>
#include <vector>

#include "device/endpoint/login_callbacks.h"
#include "f6/event_parser.h"
#include "message/inner_messages.h"

namespace {

F6_DATE_TIME TimeOf(const FrameInfo& frame) {
    constexpr uint32_t kCentury = 2000;
    const auto number = [](uint32_t nField) { return static_cast<int32_t>(nField); };
    return {number(kCentury + frame.nYear),
            number(frame.nMonth),
            number(frame.nDay),
            number(frame.nHour),
            number(frame.nMinute),
            number(frame.nSecond),
            0,
            0,
            0};
}

}  // namespace

bool CF6AlarmVideoListener::OnMessage(const CoreFrame::CPduRef& message) {
    const auto notification = message.Cast<CInterF6AlarmVideo>();
    const auto* const pPiece = notification ? notification->GetRecord<CF6VideoPiece>() : nullptr;
    if (pPiece) OnF6AlarmVideo(*pPiece, notification->GetTailData());
    return pPiece != nullptr;
}

bool CF6AlarmVideoListener::IsWanted() const {
    return !m_endpoint.IsStopped() && !m_endpoint.GetLoginParam(&LoginParam::bF6EventsStopped) &&
           FindCallback(m_endpoint, kF6VideoCallback);
}

void CF6AlarmVideoListener::OnF6AlarmVideo(const CF6VideoPiece& piece, std::span<const uint8_t> tail) {
    m_backlog.Tell(sizeof(piece) + tail.size(), [this, piece, bytes = CPooledBytes(tail)] {
        F6_ALARM_VIDEO video = piece.video;
        if (video.bRealTime != 0) return TellFrames(video, {bytes.data(), bytes.size()});
        video.pData = bytes.data();
        video.dwLength = static_cast<uint32_t>(bytes.size());
        CallApplication(m_endpoint, kF6VideoDownloadCallback, &video, piece.nSize, piece.nOffset);
    });
}

void CF6AlarmVideoListener::TellFrames(F6_ALARM_VIDEO video, std::span<const uint8_t> bytes) {
    if (!IsWanted()) return;
    if (bytes.empty()) return CallApplication(m_endpoint, kF6VideoCallback, &video);

    Stream& stream = UseStream(video.nChannel);
    FrameSplitter_Split(stream.pSplitter.get(), bytes, [&](const FrameInfo& frame) {
        if (frame.nKind == FrameKind_Video) stream.time = TimeOf(frame);
        video.stTime = stream.time;
        video.pData = frame.pFrame;
        video.dwLength = frame.nFrameLength;
        if (IsWanted()) CallApplication(m_endpoint, kF6VideoCallback, &video);  // the last frame's may have ended it
    });
}

CF6AlarmVideoListener::Stream& CF6AlarmVideoListener::UseStream(int32_t nChannel) {
    constexpr size_t kMaxStreams = 64;
    if (const auto it = std::ranges::find(m_streams, nChannel, &Stream::nChannel); it != m_streams.end()) {
        m_streams.splice(m_streams.begin(), m_streams, it);
    } else {
        if (m_streams.size() == kMaxStreams) m_streams.pop_back();
        m_streams.emplace_front().nChannel = nChannel;
    }
    Stream& stream = m_streams.front();
    if (!stream.pSplitter) FrameSplitter_Create(stream.pSplitter);  // without one no frame is found
    return stream;
}
