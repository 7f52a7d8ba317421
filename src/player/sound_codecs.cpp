#include "player/sound_codecs.h"

#include <algorithm>
#include <cmath>

#include "protocol/qvav/codecs.h"

namespace {

constexpr uint32_t kSpeechRate = 8000;
constexpr float kFullScale = 32768;

void DescribeSound(const StreamFormat& format, AVCodecContext& codec) {
    codec.sample_rate = static_cast<int>(format.nSampleRate);
    av_channel_layout_default(&codec.ch_layout, static_cast<int>(format.nChannels));
    codec.bits_per_coded_sample = static_cast<int>(format.nCodeBits);
}

// On the scale of 16 bits. The decoders in use give no other formats than these.
float ReadSample(const AVFrame& frame, int nChannel, int nSample) {
    const auto eFormat = static_cast<AVSampleFormat>(frame.format);
    const bool bPlanar = av_sample_fmt_is_planar(eFormat) != 0;
    const uint8_t* const pPlane = frame.extended_data[bPlanar ? nChannel : 0];
    const int nAt = bPlanar ? nSample : nSample * frame.ch_layout.nb_channels + nChannel;
    switch (av_get_packed_sample_fmt(eFormat)) {
        case AV_SAMPLE_FMT_U8:
            return static_cast<float>((pPlane[nAt] - 128) * 256);
        case AV_SAMPLE_FMT_S16:
            return reinterpret_cast<const int16_t*>(pPlane)[nAt];
        case AV_SAMPLE_FMT_FLT:
            return reinterpret_cast<const float*>(pPlane)[nAt] * kFullScale;
        default:
            return 0;
    }
}

void AddMixed(const AVFrame& frame, std::vector<int16_t>& samples) {
    const int nChannels = frame.ch_layout.nb_channels;
    for (int nSample = 0; nSample < frame.nb_samples; ++nSample) {
        float sum = 0;
        for (int nChannel = 0; nChannel < nChannels; ++nChannel)
            sum += ReadSample(frame, nChannel, nSample);
        const float mean = std::clamp(sum / static_cast<float>(nChannels), -kFullScale, kFullScale - 1);
        samples.push_back(static_cast<int16_t>(std::lrint(mean)));
    }
}

// What a SpeechDecoderState points to. It serves one direction.
struct SpeechStream {
    StreamFormat format;
    CSoundDecoder decoder{};
    AvCodecPtr pEncoder{};
};

SpeechStream* GetStream(const SpeechDecoderState& state) {
    return static_cast<SpeechStream*>(state.pCodec);
}

void FreeSpeech(SpeechDecoderState& state) {
    delete GetStream(state);
    state.pCodec = nullptr;
}

bool ResetSpeech(SpeechDecoderState& state, int32_t nCodecType) {
    FreeSpeech(state);
    for (uint32_t nCodec = QvavCodec::kSpeech; QvavCodec::IsSpeech(nCodec); ++nCodec) {
        if (QvavCodec::GetSpeechType(nCodec) == nCodecType)
            state.pCodec = new SpeechStream{GetSoundFormat(nCodec, kSpeechRate)};
    }
    return state.pCodec != nullptr;
}

size_t DecodeSpeech(SpeechDecoderState& state, std::span<const uint8_t> frame, std::span<int16_t> samples) {
    SpeechStream* const pStream = GetStream(state);
    if (!pStream || frame.size() < kSpeechHeaderSize) return 0;
    const size_t nLength = 2 * size_t{frame[2]};
    if (nLength > frame.size() - kSpeechHeaderSize) return 0;
    const AvPacketPtr pData = MakeAvPacket(frame.subspan(kSpeechHeaderSize, nLength));
    if (!pData) return 0;
    const SoundBlock block = pStream->decoder.Decode(pStream->format, *pData);
    const size_t nCount = std::min(block.samples.size(), samples.size());
    std::copy_n(block.samples.begin(), nCount, samples.begin());
    return nCount;
}

bool ResetSpeechEncoder(SpeechDecoderState& state, int32_t nCodecType) {
    if (!ResetSpeech(state, nCodecType)) return false;
    SpeechStream& stream = *GetStream(state);
    stream.pEncoder = OpenAvCodec(avcodec_find_encoder(stream.format.eCodec), [&](AVCodecContext& codec) {
        DescribeSound(stream.format, codec);
        codec.sample_fmt = AV_SAMPLE_FMT_S16;
        codec.bit_rate = int64_t{stream.format.nCodeBits} * kSpeechRate;
    });
    if (!stream.pEncoder) return false;
    // The encoder asks for blocks of thousands of samples, but works sample by sample.
    stream.pEncoder->frame_size = kSpeechBlockSamples;
    return true;
}

size_t EncodeSpeech(SpeechDecoderState& state, std::span<const int16_t> samples, std::span<uint8_t> frame) {
    SpeechStream* const pStream = GetStream(state);
    const AvFramePtr pBlock(av_frame_alloc());
    if (!pStream || !pStream->pEncoder || !pBlock || samples.size() != kSpeechBlockSamples) return 0;
    pBlock->format = AV_SAMPLE_FMT_S16;
    pBlock->nb_samples = kSpeechBlockSamples;
    av_channel_layout_default(&pBlock->ch_layout, 1);
    if (av_frame_get_buffer(pBlock.get(), 0) < 0) return 0;
    std::copy(samples.begin(), samples.end(), reinterpret_cast<int16_t*>(pBlock->data[0]));

    const AvPacketPtr pData = EncodeAvFrame(*pStream->pEncoder, *pBlock);
    if (!pData || kSpeechHeaderSize + static_cast<size_t>(pData->size) > frame.size()) return 0;
    const uint8_t header[kSpeechHeaderSize] = {0, 1, static_cast<uint8_t>(pData->size / 2), 0};
    std::copy_n(pData->data, pData->size, std::ranges::copy(header, frame.begin()).out);
    return kSpeechHeaderSize + static_cast<size_t>(pData->size);
}

}  // namespace

const SpeechDecoder kSpeechCodec{ResetSpeech, DecodeSpeech, FreeSpeech, ResetSpeechEncoder, EncodeSpeech};

SoundBlock CSoundDecoder::Decode(const StreamFormat& format, const AVPacket& data) {
    if (format != m_format) {
        m_format = format;
        m_pCodec = OpenAvCodec(avcodec_find_decoder(format.eCodec),
                               [&](AVCodecContext& codec) { DescribeSound(format, codec); });
    }
    SoundBlock block;
    if (!m_pCodec || avcodec_send_packet(m_pCodec.get(), &data) < 0) return block;
    while (const AvFramePtr pFrame = ReceiveAvFrame(*m_pCodec)) {
        if (pFrame->sample_rate <= 0 || pFrame->ch_layout.nb_channels <= 0) continue;
        block.nSampleRate = static_cast<uint32_t>(pFrame->sample_rate);
        AddMixed(*pFrame, block.samples);
    }
    return block;
}
