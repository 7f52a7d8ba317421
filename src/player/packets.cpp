#include "player/packets.h"

#include <algorithm>

#include "protocol/qvav/codecs.h"

namespace {

AVCodecID GetPictureCodec(uint32_t nCodec) {
    switch (nCodec) {
        case QvavCodec::kMpeg4:
            return AV_CODEC_ID_MPEG4;
        case QvavCodec::kH264:
        case QvavCodec::kH264B:
            return AV_CODEC_ID_H264;
        case QvavCodec::kMotionJpeg:
        case QvavCodec::kMotionJpegB:
            return AV_CODEC_ID_MJPEG;
        case QvavCodec::kH265:
            return AV_CODEC_ID_HEVC;
        default:
            return AV_CODEC_ID_NONE;
    }
}

AVCodecID GetSoundCodec(uint32_t nCodec) {
    // Speech is G.726. The first family is taken to fill its bytes from the top bit, the second from the lowest.
    if (QvavCodec::IsSpeech(nCodec)) {
        return nCodec < QvavCodec::kSpeechB ? AV_CODEC_ID_ADPCM_G726 : AV_CODEC_ID_ADPCM_G726LE;
    }
    switch (nCodec) {
        case QvavCodec::kPcm8:
        case QvavCodec::kPcm8B:
        case QvavCodec::kPcm8C:
            return AV_CODEC_ID_PCM_S8;
        case QvavCodec::kPcm16:
            return AV_CODEC_ID_PCM_S16LE;
        case QvavCodec::kALaw:
            return AV_CODEC_ID_PCM_ALAW;
        case QvavCodec::kMuLaw:
            return AV_CODEC_ID_PCM_MULAW;
        case QvavCodec::kAmr:
            return AV_CODEC_ID_AMR_NB;
        case QvavCodec::kAac:
            return AV_CODEC_ID_AAC;
        default:
            return AV_CODEC_ID_NONE;
    }
}

}  // namespace

StreamFormat GetSoundFormat(uint32_t nCodec, uint32_t nSampleRate, uint32_t nChannels) {
    if (nSampleRate == 0 && nCodec != QvavCodec::kAac) return {};
    StreamFormat format{
        .eCodec = GetSoundCodec(nCodec), .nSampleRate = nSampleRate, .nChannels = std::max(nChannels, 1U)};
    if (QvavCodec::IsSpeech(nCodec)) format.nCodeBits = 2 + QvavCodec::GetSpeechVariant(nCodec);
    return format;
}

std::optional<PlayPacket> CPacketMaker::Make(const FrameInfo& frame) {
    std::optional<PlayPacket> packet = Describe(frame);
    if (!packet) return std::nullopt;
    packet->pData = MakeAvPacket({frame.pPayload, frame.nPayloadLength});
    if (!packet->pData) return std::nullopt;
    return packet;
}

std::optional<PlayPacket> CPacketMaker::Describe(const FrameInfo& frame) {
    if (frame.nPayloadLength == 0) return std::nullopt;
    if (frame.nKind == FrameKind_Video) return DescribePicture(frame);
    if (frame.nKind == FrameKind_Audio) return DescribeSound(frame);
    return std::nullopt;
}

std::optional<PlayPacket> CPacketMaker::DescribePicture(const FrameInfo& frame) {
    // Only a key picture is sure to name its codec.
    const AVCodecID eCodec = frame.nCodec == 0 ? m_pictures.eCodec : GetPictureCodec(frame.nCodec);
    const bool bKey = frame.nVideoKind == 1 || eCodec == AV_CODEC_ID_MJPEG;
    if (frame.nVideoKind == 1) {
        m_pictures = {.eCodec = eCodec, .nWidth = frame.nWidth, .nHeight = frame.nHeight};
        m_timeline.SetRate(frame.nFrameRate);
    } else if (bKey) {
        m_pictures.eCodec = eCodec;
    }
    if (eCodec == AV_CODEC_ID_NONE || eCodec != m_pictures.eCodec) return std::nullopt;
    return PlayPacket{PlayPacket::kPicture, m_pictures, bKey, m_timeline.Next(GetPackedTime(frame))};
}

std::optional<PlayPacket> CPacketMaker::DescribeSound(const FrameInfo& frame) {
    PlayPacket packet{PlayPacket::kSound,
                      GetSoundFormat(frame.nCodec, QvavCodec::GetSampleRate(frame.nSampleRateCode), frame.nChannels),
                      true};
    if (packet.format.eCodec == AV_CODEC_ID_NONE) return std::nullopt;
    if (m_bSoundKeepsTime) packet.stamp = m_timeline.Next(GetPackedTime(frame));
    return packet;
}

void CPacketMaker::Interrupt() {
    m_pictures = {};
    m_timeline.Interrupt();
}
