// libavcodec and libswscale, with owners for what they allocate.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <tuple>

extern "C" {
#include <libavcodec/avcodec.h>
#include <libswscale/swscale.h>
}

struct AvCloser {
    void operator()(AVCodecContext* pCodec) const { avcodec_free_context(&pCodec); }
    void operator()(AVFrame* pFrame) const { av_frame_free(&pFrame); }
    void operator()(AVPacket* pPacket) const { av_packet_free(&pPacket); }
    void operator()(SwsContext* pScaler) const { sws_freeContext(pScaler); }
};
using AvCodecPtr = std::unique_ptr<AVCodecContext, AvCloser>;
using AvFramePtr = std::unique_ptr<AVFrame, AvCloser>;
using AvPacketPtr = std::unique_ptr<AVPacket, AvCloser>;

// All of these give null for a failure.

// A codec that starts no threads and prints nothing. The function fills in what else it needs to know.
AvCodecPtr OpenAvCodec(const AVCodec* pKind, const std::function<void(AVCodecContext&)>& describe);
AvPacketPtr MakeAvPacket(std::span<const uint8_t> data);
AvFramePtr MakeAvImage(int32_t nWidth, int32_t nHeight, AVPixelFormat eFormat);
AvFramePtr ReceiveAvFrame(AVCodecContext& decoder);
// For encoders that hold nothing back.
AvPacketPtr EncodeAvFrame(AVCodecContext& encoder, const AVFrame& frame);

// Whether an image uses all values from 0 to 255, as JPEG does, and not those of video.
bool HasFullRange(const AVFrame& image);

// Changes the size and the format of images. It keeps its tables while these stay the same.
class CScaler {
  public:
    AvFramePtr Convert(const AVFrame& image, int32_t nWidth, int32_t nHeight, AVPixelFormat eFormat);
    // Into one that exists already. False for a failure.
    bool Convert(const AVFrame& image, AVFrame& result);

  private:
    using Shape = std::tuple<int32_t, int32_t, int32_t, bool, int32_t>;  // width, height, format, full range, colours
    static Shape GetShape(const AVFrame& image);
    void Prepare(const Shape& from, const Shape& to);

    std::unique_ptr<SwsContext, AvCloser> m_pContext;
    Shape m_from;
    Shape m_to;
};
