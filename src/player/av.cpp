#include "player/av.h"

#include <algorithm>

extern "C" {
#include <libavutil/opt.h>
}

namespace {

// JPEG's formats are those of video with another range. libswscale complains when it is given their own names.
int32_t GetVideoFormat(int32_t nFormat) {
    switch (nFormat) {
        case AV_PIX_FMT_YUVJ411P:
            return AV_PIX_FMT_YUV411P;
        case AV_PIX_FMT_YUVJ420P:
            return AV_PIX_FMT_YUV420P;
        case AV_PIX_FMT_YUVJ422P:
            return AV_PIX_FMT_YUV422P;
        case AV_PIX_FMT_YUVJ440P:
            return AV_PIX_FMT_YUV440P;
        case AV_PIX_FMT_YUVJ444P:
            return AV_PIX_FMT_YUV444P;
        default:
            return nFormat;
    }
}

}  // namespace

AvCodecPtr OpenAvCodec(const AVCodec* pKind, const std::function<void(AVCodecContext&)>& describe) {
    AvCodecPtr pCodec(pKind ? avcodec_alloc_context3(pKind) : nullptr);
    if (!pCodec) return nullptr;
    pCodec->thread_count = 1;
    pCodec->log_level_offset = AV_LOG_MAX_OFFSET;  // the level of the log itself is the application's
    describe(*pCodec);
    if (avcodec_open2(pCodec.get(), pKind, nullptr) < 0) return nullptr;
    return pCodec;
}

AvPacketPtr MakeAvPacket(std::span<const uint8_t> data) {
    AvPacketPtr pPacket(data.empty() ? nullptr : av_packet_alloc());
    if (!pPacket || av_new_packet(pPacket.get(), static_cast<int>(data.size())) < 0) return nullptr;
    std::copy(data.begin(), data.end(), pPacket->data);
    return pPacket;
}

AvFramePtr MakeAvImage(int32_t nWidth, int32_t nHeight, AVPixelFormat eFormat) {
    AvFramePtr pImage(av_frame_alloc());
    if (!pImage) return nullptr;
    pImage->width = nWidth;
    pImage->height = nHeight;
    pImage->format = eFormat;
    if (av_frame_get_buffer(pImage.get(), 0) < 0) return nullptr;
    return pImage;
}

AvFramePtr ReceiveAvFrame(AVCodecContext& decoder) {
    AvFramePtr pFrame(av_frame_alloc());
    if (!pFrame || avcodec_receive_frame(&decoder, pFrame.get()) < 0) return nullptr;
    return pFrame;
}

AvPacketPtr EncodeAvFrame(AVCodecContext& encoder, const AVFrame& frame) {
    AvPacketPtr pPacket(av_packet_alloc());
    if (!pPacket || avcodec_send_frame(&encoder, &frame) < 0) return nullptr;
    if (avcodec_receive_packet(&encoder, pPacket.get()) < 0) return nullptr;
    return pPacket;
}

bool HasFullRange(const AVFrame& image) {
    return image.color_range == AVCOL_RANGE_JPEG || GetVideoFormat(image.format) != image.format;
}

CScaler::Shape CScaler::GetShape(const AVFrame& image) {
    return {image.width, image.height, GetVideoFormat(image.format), HasFullRange(image), image.colorspace};
}

AvFramePtr CScaler::Convert(const AVFrame& image, int32_t nWidth, int32_t nHeight, AVPixelFormat eFormat) {
    AvFramePtr pResult = MakeAvImage(nWidth, nHeight, eFormat);
    if (!pResult) return nullptr;
    // JPEG has but one way to make colours.
    pResult->colorspace = eFormat == AV_PIX_FMT_YUV420P ? image.colorspace : AVCOL_SPC_BT470BG;
    if (!Convert(image, *pResult)) return nullptr;
    return pResult;
}

bool CScaler::Convert(const AVFrame& image, AVFrame& result) {
    if (GetShape(image) != m_from || GetShape(result) != m_to) Prepare(GetShape(image), GetShape(result));
    return m_pContext &&
           sws_scale(m_pContext.get(), image.data, image.linesize, 0, image.height, result.data, result.linesize) > 0;
}

void CScaler::Prepare(const Shape& from, const Shape& to) {
    m_from = from;
    m_to = to;
    m_pContext.reset(sws_alloc_context());
    if (!m_pContext) return;
    const std::pair<const char*, int64_t> options[] = {
        {"srcw", std::get<0>(from)},      {"srch", std::get<1>(from)},    {"src_format", std::get<2>(from)},
        {"src_range", std::get<3>(from)}, {"dstw", std::get<0>(to)},      {"dsth", std::get<1>(to)},
        {"dst_format", std::get<2>(to)},  {"dst_range", std::get<3>(to)}, {"sws_flags", SWS_BILINEAR}};
    for (const auto& [szName, nValue] : options)
        av_opt_set_int(m_pContext.get(), szName, nValue, 0);
    if (sws_init_context(m_pContext.get(), nullptr, nullptr) < 0) return m_pContext.reset();
    constexpr int kUnchanged = 1 << 16;  // contrast and saturation
    sws_setColorspaceDetails(m_pContext.get(), sws_getCoefficients(std::get<4>(from)), std::get<3>(from),
                             sws_getCoefficients(std::get<4>(to)), std::get<3>(to), 0, kUnchanged, kUnchanged);
}
