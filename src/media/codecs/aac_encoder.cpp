#include "media/codecs/aac_encoder.h"

#include <faac.h>

#include <algorithm>
#include <cstring>
#include <iterator>
#include <mutex>
#include <optional>
#include <ratio>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

#include "media/codecs/g711.h"
#include "media/render/player_access.h"
#include "protocol/qvav/codecs.h"
#include "runtime/diagnostics.h"

namespace {

constexpr size_t kMaxSpeechSamples = 4096;  // of one speech frame
// What an ADTS header can name, and what is sure to fit in the encoder's output.
constexpr uint32_t kMaxChannels = 8;
constexpr uint32_t kMinRate = 7350;  // of AAC
constexpr uint32_t kHeldBack = 4;    // frames that the encoder gives out only at the end
constexpr uint32_t kSwallowed = 2;   // frames that are lost at the beginning, and not held back, from FAAC 1.31 on

bool IsSpeech(AACDecoderKind kind) {
    return kind >= AACDecoderKind::Speech80 && kind <= AACDecoderKind::SpeechB200;
}

struct Encoder {
    faacEncHandle handle = nullptr;
    uint32_t nSampleRate = 0;
    uint32_t nChannels = 0;
    unsigned long nSamples = 0;  // the encoder's types
    unsigned long nMaxOutputBytes = 0;
};

// FAAC takes 12 MB for an encoder and uses little of them, until the allocator has got such a block back once: from
// then on it fills each with zeros. So encoders stay open. Once they hold nothing back any more they serve other
// files.
class CIdleEncoders {
  public:
    static CIdleEncoders& GetInstance() {
        static auto* const pIdle = new CIdleEncoders;
        return *pIdle;
    }
    std::optional<Encoder> Take(uint32_t nSampleRate, uint32_t nChannels) {
        std::lock_guard lock(m_mutex);
        const auto encoder = std::ranges::find_if(m_encoders, [&](const Encoder& idle) {
            return idle.nSampleRate == nSampleRate && idle.nChannels == nChannels;
        });
        if (encoder == m_encoders.end()) return std::nullopt;
        const Encoder taken = *encoder;
        m_encoders.erase(encoder);
        return taken;
    }
    void Put(const Encoder& encoder) {
        std::lock_guard lock(m_mutex);
        if (m_encoders.size() < m_encoders.capacity()) {
            m_encoders.push_back(encoder);
        } else {
            faacEncClose(encoder.handle);
        }
    }

    void Free() {
        std::lock_guard lock(m_mutex);
        for (const Encoder& encoder : m_encoders)
            faacEncClose(encoder.handle);
        m_encoders.clear();
    }

  private:
    static constexpr size_t kMostIdle = 256;

    CIdleEncoders() { m_encoders.reserve(kMostIdle); }

    std::mutex m_mutex;
    std::vector<Encoder> m_encoders;
};

}  // namespace

struct AACEncContext {
    Encoder encoder;
    std::vector<int16_t> silence;  // that makes a frame
    AACDecoderKind kind{};
    uint32_t nSampleRate = 0;
    uint32_t nChannels = 0;
    uint32_t nInputSamples = 0;  // that make one AAC frame
    uint32_t nRepeat = 1;        // how often each is given to the encoder: twice at a rate too low for AAC
    size_t nInputCapacity = 0;
    std::vector<uint8_t> input;  // device audio since the last encode
    std::vector<int16_t> pcm;    // decoded, waiting for a full frame
    uint64_t nEncoded = 0;       // samples
    std::vector<uint8_t> aac;
    uint32_t nOldFrames = 0;  // to come of the silence behind the sound before, if the encoder has served already
    uint32_t nHeldBack = kHeldBack;  // frames to come after the last sample
    bool bFinished = false;          // that has come

    const SpeechDecoder* pDecoder = nullptr;
    SpeechDecoderState decoderState{};
    std::vector<uint8_t> speechFrame;  // header and one frame
    size_t nSpeechFill = 0;            // what has come of that frame, header included

    ~AACEncContext() {
        if (encoder.handle) {
            for (; nHeldBack > 0; --nHeldBack)
                Encode(silence);
            CIdleEncoders::GetInstance().Put(encoder);
        }
        if (decoderState.pCodec) pDecoder->HI_VOICE_Free(decoderState);
    }

    std::chrono::microseconds ToDuration(uint64_t nSamples) const {
        return std::chrono::microseconds(nSamples / nChannels * std::micro::den / nSampleRate);
    }
    bool OpenEncoder();
    bool MakeEncoder();
    bool OpenSpeechDecoder();
    void DecodeInput();
    void DecodeSpeech();
    uint32_t EncodeFrame();
    uint32_t Encode(std::span<int16_t> samples);
};

bool AACEncContext::OpenEncoder() {
    nRepeat = nSampleRate < kMinRate ? 2 : 1;
    const auto idle = CIdleEncoders::GetInstance().Take(nSampleRate * nRepeat, nChannels);
    if (!idle && !MakeEncoder()) return false;
    if (idle) encoder = *idle;

    nInputSamples = static_cast<uint32_t>(encoder.nSamples) / nRepeat;
    nInputCapacity = size_t{4} * nInputSamples;
    input.reserve(nInputCapacity);
    aac.resize(encoder.nMaxOutputBytes);
    silence.resize(encoder.nSamples);
    const char* const szVersion = faacEncGetCurrentConfiguration(encoder.handle)->name;
    const uint32_t nSwallowed = szVersion && std::string_view(szVersion) >= "1.31" ? kSwallowed : 0;
    nHeldBack -= nSwallowed;
    if (idle) {
        nOldFrames = nHeldBack - 1;
    } else {
        for (uint32_t i = 0; i < nSwallowed; ++i)
            Encode(silence);
    }
    return true;
}

bool AACEncContext::MakeEncoder() {
    Encoder made{nullptr, nSampleRate * nRepeat, nChannels};
    made.handle = faacEncOpen(made.nSampleRate, nChannels, &made.nSamples, &made.nMaxOutputBytes);
    if (!made.handle) return false;
    DebugLine("nInputSamples = %lu, nMaxOutputBytes = %lu\n", made.nSamples, made.nMaxOutputBytes);

    faacEncConfigurationPtr pConfig = faacEncGetCurrentConfiguration(made.handle);
    pConfig->aacObjectType = LOW;
    pConfig->allowMidside = 1;
    pConfig->outputFormat = ADTS_STREAM;
    pConfig->inputFormat = FAAC_INPUT_16BIT;
    if (!faacEncSetConfiguration(made.handle, pConfig)) {
        faacEncClose(made.handle);
        return false;
    }
    encoder = made;
    return true;
}

bool AACEncContext::OpenSpeechDecoder() {
    pDecoder = GetSpeechCodec();
    const uint32_t nCodec =
        QvavCodec::kSpeech + static_cast<uint32_t>(kind) - static_cast<uint32_t>(AACDecoderKind::Speech80);
    if (!pDecoder || !pDecoder->HI_VOICE_DecReset(decoderState, QvavCodec::GetSpeechType(nCodec))) return false;
    speechFrame.resize(kSpeechHeaderSize + QvavCodec::GetSpeechBlockSize(nCodec));
    speechFrame[1] = 1;
    speechFrame[2] = static_cast<uint8_t>(QvavCodec::GetSpeechBlockSize(nCodec) / 2);
    nSpeechFill = kSpeechHeaderSize;
    return true;
}

void AACEncContext::DecodeInput() {
    if (IsSpeech(kind)) {
        DecodeSpeech();
    } else if (kind == AACDecoderKind::G711ALaw) {
        std::transform(input.begin(), input.end(), std::back_inserter(pcm), g711_alaw_to_pcm16);
    } else if (kind == AACDecoderKind::G711MuLaw) {
        std::transform(input.begin(), input.end(), std::back_inserter(pcm),
                       [](uint8_t nCode) { return g711_alaw_to_pcm16(g711_ulaw_to_alaw(nCode)); });
    } else if (kind == AACDecoderKind::Pcm16) {
        const size_t nFill = pcm.size();
        const size_t nSamples = input.size() / 2;
        pcm.resize(nFill + nSamples);
        std::memcpy(pcm.data() + nFill, input.data(), 2 * nSamples);
        input.erase(input.begin(), input.begin() + static_cast<ptrdiff_t>(2 * nSamples));
        return;  // half a sample waits for the rest
    }
    input.clear();
}

// A frame may come in pieces: what is there of it waits behind its header for the rest.
void AACEncContext::DecodeSpeech() {
    std::span<const uint8_t> data(input);
    while (!data.empty()) {
        const size_t nPiece = std::min(data.size(), speechFrame.size() - nSpeechFill);
        std::copy_n(data.begin(), nPiece, speechFrame.begin() + static_cast<ptrdiff_t>(nSpeechFill));
        nSpeechFill += nPiece;
        data = data.subspan(nPiece);
        if (nSpeechFill < speechFrame.size()) return;

        nSpeechFill = kSpeechHeaderSize;
        const size_t nFill = pcm.size();
        pcm.resize(nFill + kMaxSpeechSamples);
        const size_t nSamples =
            pDecoder->HI_VOICE_DecodeFrame(decoderState, speechFrame, std::span(pcm).subspan(nFill));
        pcm.resize(nFill + std::min(nSamples, kMaxSpeechSamples));
    }
}

uint32_t AACEncContext::EncodeFrame() {
    std::vector<int16_t> frame;
    frame.reserve(size_t{nInputSamples} * nRepeat);
    for (size_t nAt = 0; nAt < nInputSamples; nAt += nChannels) {
        const int16_t* const pSample = pcm.data() + nAt;  // of all channels
        for (uint32_t i = 0; i < nRepeat; ++i)
            frame.insert(frame.end(), pSample, pSample + nChannels);
    }
    pcm.erase(pcm.begin(), pcm.begin() + nInputSamples);
    nEncoded += nInputSamples;
    return Encode(frame);
}

uint32_t AACEncContext::Encode(std::span<int16_t> samples) {
    // The parameter's type is that of the widest samples; the configuration says that these have 16 bits.
    const int32_t nSize =
        faacEncEncode(encoder.handle, reinterpret_cast<int32_t*>(samples.data()), static_cast<uint32_t>(samples.size()),
                      aac.data(), static_cast<uint32_t>(aac.size()));
    if (nOldFrames == 0) return static_cast<uint32_t>(std::max(nSize, 0));
    --nOldFrames;
    return 0;
}

void AACEncCloser::operator()(AACEncContext* pContext) const {
    delete pContext;
}

int32_t AAC_EncOpen(AACEncContextPtr& pContext, uint32_t nSampleRate, uint32_t nSampleSize, uint32_t nChannels,
                    AACDecoderKind kind) {
    pContext.reset();
    if (nSampleRate == 0 || nSampleSize != 16 || nChannels == 0 || nChannels > kMaxChannels) return -1;
    AACEncContextPtr pNew(new AACEncContext);
    pNew->kind = kind;
    pNew->nSampleRate = nSampleRate;
    pNew->nChannels = nChannels;
    if (!pNew->OpenEncoder()) return -1;
    if (IsSpeech(kind) && !pNew->OpenSpeechDecoder()) return -1;
    pContext = std::move(pNew);
    return static_cast<int32_t>(pContext->nInputSamples);
}

void AAC_EncClose(AACEncContextPtr& pContext) {
    pContext.reset();
}

void AAC_EncFreeIdle() {
    CIdleEncoders::GetInstance().Free();
}

int32_t AAC_EncAppend(AACEncContext* pContext, const uint8_t* pData, size_t nLength) {
    if (!pContext) {
        DebugLine("pHandle Invalid !\n");
        return -1;
    }
    if (nLength > pContext->nInputCapacity - pContext->input.size()) {
        DebugLine("pAACEncContext->buffer_ptr > pAACEncContext->buffer_end !\n");
        return -1;
    }
    pContext->input.insert(pContext->input.end(), pData, pData + nLength);
    return 0;
}

const uint8_t* AAC_EncEncode(AACEncContext* pContext, uint32_t* pnOutLength) {
    if (!pContext) {
        DebugLine("pHandle Invalid !\n");
        return nullptr;
    }
    // New input waits while frames do: so a caller who doesn't take them all fills the input, not the memory.
    if (pContext->pcm.size() < pContext->nInputSamples) pContext->DecodeInput();
    if (pContext->pcm.size() >= pContext->nInputSamples) {
        *pnOutLength = pContext->EncodeFrame();
        return pContext->aac.data();
    }
    if (!pContext->bFinished || pContext->nHeldBack == 0) return nullptr;
    --pContext->nHeldBack;
    *pnOutLength = pContext->Encode(pContext->silence);
    return pContext->aac.data();
}

void AAC_EncAppendSilence(AACEncContext& context, std::chrono::microseconds duration) {
    const int64_t nSamples = duration.count() * context.nSampleRate / std::micro::den * context.nChannels;
    context.pcm.resize(context.pcm.size() +
                       static_cast<size_t>(std::clamp<int64_t>(nSamples, 0, context.nInputSamples)));
}

std::chrono::microseconds AAC_EncGetDuration(const AACEncContext& context) {
    return context.ToDuration(context.nEncoded + context.pcm.size());
}

std::chrono::microseconds AAC_EncGetDuration(const AACEncContext& context, size_t nBytes) {
    if (context.kind == AACDecoderKind::Pcm16) return context.ToDuration(nBytes / 2);
    if (!IsSpeech(context.kind)) return context.ToDuration(nBytes);
    constexpr size_t kSpeechBlock = 320;  // samples
    return context.ToDuration(nBytes / (context.speechFrame.size() - kSpeechHeaderSize) * kSpeechBlock);
}

void AAC_EncFinish(AACEncContext& context) {
    context.DecodeInput();
    const size_t nFrames = (context.pcm.size() + context.nInputSamples - 1) / context.nInputSamples;
    context.pcm.resize(nFrames * context.nInputSamples);
    context.bFinished = true;
}
