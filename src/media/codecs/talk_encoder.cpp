/*
 * Turns a block of talk sound into packed audio frames. Encode picks the codec by the talk type,
 * has the block encoded and wraps each result with PackSound. The speech and AMR encoders stay
 * open from one block to the next, so the blocks of a talk must come in order, and nothing here
 * locks against a second thread. A failure at any stage shows as empty bytes, which yield no
 * frame.
 */
#include "media/codecs/talk_encoder.h"

#include <array>
#include <cstring>

#include "media/codecs/amr_encoder.h"
#include "media/codecs/g711.h"
#include "protocol/qvav/codecs.h"
#include "protocol/qvav/frame_pack.h"

CTalkEncoder::~CTalkEncoder() {
    if (m_pSpeech) m_pSpeech->HI_VOICE_Free(m_voiceEncoder);
    AmrEncoderExit(&m_amrEncoder);
}

std::vector<CTalkEncoder::Bytes> CTalkEncoder::Encode(int32_t nEncodeType, uint8_t nSubType,
                                                      std::span<const uint8_t> block) {
    constexpr size_t kAmrBytes = kAmrFrameSamples * sizeof(int16_t);
    std::vector<Bytes> frames;
    const auto add = [&frames](uint8_t nCodec, std::span<const uint8_t> sound) {
        if (Bytes frame = PackSound(nCodec, sound); !frame.empty()) frames.push_back(std::move(frame));
    };
    switch (nEncodeType) {
        case QVNET_TALK_PCM8:
        case QVNET_TALK_PCM16:
            add(nEncodeType == QVNET_TALK_PCM8 ? QvavCodec::kPcm8 : QvavCodec::kPcm16, block);
            break;
        case QVNET_TALK_AMR:
            // Each 320 bytes make a frame of their own: of 700 bytes the last 60 are dropped, not
            // kept for the next call.
            for (; block.size() >= kAmrBytes; block = block.subspan(kAmrBytes))
                add(QvavCodec::kAmr, EncodeAmr(block.first(kAmrBytes)));
            break;
        case QVNET_TALK_SPEECH:
        case QVNET_TALK_SPEECH_B: {
            const uint8_t nCodec = MapVoiceFrameType(nEncodeType, nSubType);
            add(nCodec, EncodeSpeech(nCodec, block));
            break;
        }
        // Without its own case AAC would fall to the default and go out as A-law.
        case QVNET_TALK_AAC:
            break;
        default: {
            const uint8_t nCodec = nEncodeType == QVNET_TALK_MU_LAW ? QvavCodec::kMuLaw : QvavCodec::kALaw;
            add(nCodec, EncodeG711(nCodec, block));
        }
    }
    return frames;
}

CTalkEncoder::Bytes CTalkEncoder::PackSound(uint8_t nCodec, std::span<const uint8_t> sound, uint8_t nChannels) {
    CFramePack pack;
    pack.EnableExtension(CFramePack::kAudioExtension);
    pack.SetExtension(CFramePack::kAudioExtension, {nChannels, nCodec, QvavCodec::kRate8000});
    pack.SetParam(0, QvavFrame::kAudio, CFramePack::kCrc32);
    const auto nLength = static_cast<uint32_t>(sound.size());
    uint32_t nSize = 0;
    // The first Pack has no buffer and only tells the size in nSize; the second fills a frame of
    // that size.
    if (sound.empty() || pack.Pack(sound.data(), nLength, nullptr, nSize) < 0) return {};
    Bytes frame(nSize);
    return pack.Pack(sound.data(), nLength, frame.data(), nSize) > 0 ? frame : Bytes();
}

CTalkEncoder::Bytes CTalkEncoder::EncodeG711(uint8_t nCodec, std::span<const uint8_t> block) {
    const auto pEncode = nCodec == QvavCodec::kMuLaw ? g711_pcm16_to_ulaw : g711_pcm16_to_alaw;
    // The encoder writes one byte for two, so this is already the final length; a last odd byte is
    // lost.
    Bytes sound(block.size() / 2);
    uint32_t nLength = 0;
    if (!sound.empty()) pEncode(block.data(), sound.data(), static_cast<uint32_t>(block.size()), &nLength);
    return sound;
}

uint8_t CTalkEncoder::MapVoiceFrameType(int32_t nEncodeType, uint8_t nSubType) {
    const uint8_t nFamily = nEncodeType == QVNET_TALK_SPEECH ? QvavCodec::kSpeech : QvavCodec::kSpeechB;
    // A variant out of range becomes the first of its family, so that the sum can't run on into
    // other codecs.
    return static_cast<uint8_t>(nFamily + (nSubType < QvavCodec::kSpeechVariants ? nSubType : 0));
}

CTalkEncoder::Bytes CTalkEncoder::EncodeSpeech(uint8_t nCodec, std::span<const uint8_t> block) {
    std::array<int16_t, kSpeechBlockSamples> samples;
    // Unlike AMR, a block is neither split nor cut: it must be exactly one speech block.
    if (!m_pSpeech || block.size() != sizeof(samples)) return {};
    // The reset happens only when the type changes, since the encoder's state has to carry on
    // between blocks. After a failed reset the 0 makes the next block try again.
    if (const int32_t nType = QvavCodec::GetSpeechType(nCodec); nType != m_voiceCodec) {
        m_voiceCodec = m_pSpeech->HI_VOICE_EncReset(m_voiceEncoder, nType) ? nType : 0;
        if (m_voiceCodec == 0) return {};
    }
    std::memcpy(samples.data(), block.data(), sizeof(samples));
    std::array<uint8_t, kMaxSpeechFrameSize> encoded;
    const size_t nLength = m_pSpeech->HI_VOICE_EncodeFrame(m_voiceEncoder, samples, encoded);
    // The codec byte in the packed frame names the format, so the speech header is left out; a
    // result no longer than that header holds no sound.
    return nLength > kSpeechHeaderSize ? Bytes(encoded.data() + kSpeechHeaderSize, encoded.data() + nLength) : Bytes();
}

CTalkEncoder::Bytes CTalkEncoder::EncodeAmr(std::span<const uint8_t> samples) {
    constexpr int32_t kMode = 6;  // 10.2 kbit/s
    // Made at the first AMR block and then kept; if that fails the pointer stays null and the next
    // block tries again.
    if (!m_amrEncoder && AmrEncoderInit(&m_amrEncoder, 0) != 0) return {};
    std::array<int16_t, kAmrFrameSamples> input;
    // The encoder clears the low three bits of its input in place, so it gets a copy.
    std::memcpy(input.data(), samples.data(), sizeof(input));
    std::array<uint8_t, kAmrMaxFrameSize> encoded;
    const int32_t nLength = AmrEncoderFrame(m_amrEncoder, input.data(), encoded.data(), kMode, 0);
    // Error codes are negative. This mode has 204 bits, so a full frame takes 1 + 26 = 27 of the
    // 34 bytes.
    return nLength > 0 ? Bytes(encoded.data(), encoded.data() + nLength) : Bytes();
}
