#include "player/picture_decoder.h"

#include <utility>

namespace {

constexpr int64_t kMaxPixels = int64_t{8192} * 8192;  // a stream can claim any size

}  // namespace

void CPictureDecoder::Decode(const PlayPacket& packet, std::deque<PlayPicture>& pictures) {
    if (packet.format != m_format) {
        Finish(pictures);
        m_format = packet.format;
        m_pCodec = OpenAvCodec(avcodec_find_decoder(m_format.eCodec),
                               [](AVCodecContext& codec) { codec.max_pixels = kMaxPixels; });
    }
    if (!m_pCodec) return pictures.push_back({*packet.stamp});
    m_stamps.push_back(*packet.stamp);
    avcodec_send_packet(m_pCodec.get(), packet.pData.get());
    Receive(static_cast<size_t>(m_pCodec->has_b_frames), pictures);
}

void CPictureDecoder::Finish(std::deque<PlayPicture>& pictures) {
    if (!m_pCodec) return;
    avcodec_send_packet(m_pCodec.get(), nullptr);
    Receive(0, pictures);
    Forget();
}

void CPictureDecoder::Forget() {
    if (m_pCodec) avcodec_flush_buffers(m_pCodec.get());
    m_stamps.clear();
}

void CPictureDecoder::Receive(size_t nHeldBack, std::deque<PlayPicture>& pictures) {
    while (AvFramePtr pImage = ReceiveAvFrame(*m_pCodec)) {
        if (m_stamps.empty()) continue;
        const bool bBPicture = pImage->pict_type == AV_PICTURE_TYPE_B;
        pictures.push_back({m_stamps.front(), Normalize(std::move(pImage)), bBPicture});
        m_stamps.pop_front();
    }
    for (; m_stamps.size() > nHeldBack; m_stamps.pop_front())
        pictures.push_back({m_stamps.front()});
}

AvFramePtr CPictureDecoder::Normalize(AvFramePtr pImage) {
    if (pImage->decode_error_flags != 0 || (pImage->flags & AV_FRAME_FLAG_CORRUPT) != 0) return nullptr;
    // HD cameras make their colours in another way than older ones. Not all say so: 0, 2 and 3 tell nothing.
    constexpr int32_t kMaxOldHeight = 576;
    if (pImage->colorspace < AVCOL_SPC_FCC && pImage->colorspace != AVCOL_SPC_BT709) {
        pImage->colorspace = pImage->height > kMaxOldHeight ? AVCOL_SPC_BT709 : AVCOL_SPC_BT470BG;
    }
    if (pImage->format == AV_PIX_FMT_YUV420P && !HasFullRange(*pImage)) return pImage;
    return m_scaler.Convert(*pImage, pImage->width, pImage->height, AV_PIX_FMT_YUV420P);
}
