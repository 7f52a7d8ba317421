#include "media/sessions/media_comm_mdl.h"

#include <algorithm>
#include <utility>

#include "message/inner_messages.h"
#include "protocol/media_messages.h"
#include "protocol/playback_messages.h"
#include "protocol/qvav/codecs.h"
#include "runtime/callback_slots.h"

using CoreFrame::CPduRef;

static_assert(sizeof(VideoFrameInfo) == 72 && offsetof(VideoFrameInfo, nSequence) == 40);
static_assert(sizeof(AudioFrameInfo) == 68 && offsetof(AudioFrameInfo, nSequence) == 36);
static_assert(sizeof(DecodedSoundInfo) == 8);

namespace {

struct CodeRow {
    uint32_t nInFrame;
    uint8_t nInRecord;
    uint8_t nBits = 0;
};

constexpr CodeRow kVideoEncodings[] = {
    {QvavCodec::kH264, QVNET_VIDEO_H264},    {QvavCodec::kMotionJpeg, QVNET_VIDEO_MOTION_JPEG},
    {QvavCodec::kH264B, QVNET_VIDEO_H264_B}, {QvavCodec::kMotionJpegB, QVNET_VIDEO_MOTION_JPEG},
    {QvavCodec::kH265, QVNET_VIDEO_H265},
};
constexpr CodeRow kAudioEncodings[] = {
    {QvavCodec::kPcm8, QVNET_SOUND_SAMPLES, 8},  {QvavCodec::kPcm8B, QVNET_SOUND_SAMPLES, 8},
    {QvavCodec::kPcm8C, QVNET_SOUND_SAMPLES, 8}, {QvavCodec::kALaw, QVNET_SOUND_A_LAW, 16},
    {QvavCodec::kMuLaw, QVNET_SOUND_MU_LAW, 16}, {QvavCodec::kAac, QVNET_SOUND_AAC, 16},
};
constexpr CodeRow kSampleRates[] = {{3, 1}, {4, 2}, {6, 3}, {7, 4}, {8, 5}, {9, 6}};

// Zeros for a number that isn't listed.
CodeRow FindCode(std::span<const CodeRow> rows, uint32_t nInFrame) {
    for (const CodeRow& row : rows) {
        if (row.nInFrame == nInFrame) return row;
    }
    return {};
}

FrameTime GetFrameTime(const FrameInfo& frame) {
    return {frame.nYear + 2000, frame.nMonth, frame.nDay, frame.nHour, frame.nMinute, frame.nSecond};
}

}  // namespace

CMediaCommMdl::CMediaCommMdl(int32_t nHandle, int32_t nLoginId, int32_t nStreamQueues)
    : CSDKMediaMdl(nHandle, nLoginId, nStreamQueues) {}

CMediaCommMdl::~CMediaCommMdl() = default;

void CMediaCommMdl::Stop() {
    CloseStream();
    m_saver.Shut();
}

CPduRef CMediaCommMdl::DealApiRequest(const CPduRef& request, bool bWait) {
    bool bServed = false;
    if (const auto frame = request.Cast<IDvripRequst>()) {
        constexpr uint8_t kCommands[] = {CRealPlay::kCommand, CTalkData::kCommand, CDevPlayback::kCommand,
                                         CDevStopPlayback::kCommand, CDevRecordVideo::kCommand};
        bServed = std::ranges::count(kCommands, frame->GetCommand()) > 0;
    } else if (const auto call = request.Cast<CInterPdu>()) {
        bServed = call->GetInnerId() == kInterF6Playback || call->GetInnerId() == kInterF6StopPlayback;
    }
    return bServed ? SendToDevice(request, bWait) : nullptr;
}

MediaParam CMediaCommMdl::GetMediaParam() const {
    std::lock_guard lock(m_paramMutex);
    return m_param;
}

void CMediaCommMdl::SetMediaParam(const std::function<void(MediaParam&)>& change) {
    std::lock_guard lock(m_paramMutex);
    change(m_param);
}

// --- The stream

void CMediaCommMdl::CloseStream() {
    GetGate().Shut();
    CloseRender();
}

void CMediaCommMdl::WaitStreamIdle() {
    CloseStream();
    GetGate().AwaitEmpty();
}

std::span<const uint8_t> CMediaCommMdl::GetPayload(const CoreFrame::CInnerProtocolStack& pdu) {
    if (const auto* const pFrame = dynamic_cast<const CDvripPDU*>(&pdu)) return pFrame->GetExtBuffer();
    if (const auto* const pInner = dynamic_cast<const CInterPdu*>(&pdu)) return pInner->GetTailData();
    return {};
}

// --- Traffic

uint32_t CMediaCommMdl::GetFlux() {
    m_bCounting = true;
    return m_nFlux.exchange(0);
}

void CMediaCommMdl::AddFlux(size_t nBytes) {
    constexpr uint64_t kRestart = ~uint32_t{32000};
    if (!m_bCounting) return;
    uint32_t nFlux = m_nFlux;
    while (!m_nFlux.compare_exchange_weak(nFlux, nFlux + nBytes < kRestart ? static_cast<uint32_t>(nFlux + nBytes) : 0))
        ;
}

// --- Frames

void CMediaCommMdl::SplitFrames(std::span<const uint8_t> piece, uint32_t nDataFlags,
                                const std::function<void(const FrameInfo&)>& onFrame) {
    if ((nDataFlags & (QVNET_WANT_VIDEO_FRAMES | QVNET_WANT_AUDIO_FRAMES)) == 0) return ResetFrames();
    if (!m_pSplitter && FrameSplitter_Create(m_pSplitter) != FrameSplitter_Ok) return;
    FrameSplitter_Split(m_pSplitter.get(), piece, [&](const FrameInfo& frame) {
        const bool bPicture = frame.nKind == FrameKind_Video && (nDataFlags & QVNET_WANT_VIDEO_FRAMES) != 0;
        const bool bSound = frame.nKind == FrameKind_Audio && (nDataFlags & QVNET_WANT_AUDIO_FRAMES) != 0;
        if ((bPicture || bSound) && !IsStreamClosed()) onFrame(frame);
    });
}

VideoFrameInfo CMediaCommMdl::MakeVideoFrameInfo(const FrameInfo& frame) {
    VideoFrameInfo info{};
    info.byEncode = FindCode(kVideoEncodings, frame.nCodec).nInRecord;
    info.byFrameType = static_cast<uint8_t>(frame.nVideoKind - 1);
    info.byFrameRate = static_cast<uint8_t>(frame.nFrameRate);
    info.nWidth = frame.nWidth;
    info.nHeight = frame.nHeight;
    info.time = GetFrameTime(frame);
    info.nStamp = frame.nHeaderValue;
    info.nSequence = frame.nSequence;
    return info;
}

AudioFrameInfo CMediaCommMdl::MakeAudioFrameInfo(const FrameInfo& frame) {
    AudioFrameInfo info{};
    if (QvavCodec::IsSpeech(frame.nCodec)) {
        info.byEncode = frame.nCodec < QvavCodec::kSpeechB ? QVNET_SOUND_SPEECH : QVNET_SOUND_SPEECH_B;
        info.nVariant = QvavCodec::GetSpeechVariant(frame.nCodec);
        info.byBits = static_cast<uint8_t>(16 + 8 * info.nVariant);
    } else {
        const CodeRow encoding = FindCode(kAudioEncodings, frame.nCodec);
        info.byEncode = encoding.nInRecord;
        info.byBits = encoding.nBits;
    }
    info.byChannels = static_cast<uint8_t>(std::max(frame.nChannels, 1U));
    info.bySampleRate = FindCode(kSampleRates, frame.nSampleRateCode).nInRecord;
    info.time = GetFrameTime(frame);
    info.nStamp = frame.nHeaderValue;
    info.nSequence = frame.nSequence;
    return info;
}

// --- The render

std::shared_ptr<CVideoRender> CMediaCommMdl::FindVideoRender() const {
    std::lock_guard lock(m_renderMutex);
    return m_pRender;
}

std::shared_ptr<CVideoRender> CMediaCommMdl::GetVideoRender() {
    if (auto pRender = FindVideoRender()) return pRender;
    std::unique_lock opening(m_openMutex);
    if (auto pRender = FindVideoRender(); pRender || IsStreamClosed()) return pRender;

    const MediaParam param = GetMediaParam();
    auto ePort = CVideoRender::kFreePort;
    if (param.eRenderMode == kRenderTalk) {
        ePort = param.nStreamType == 0 ? CVideoRender::kTalkSamplesPort : CVideoRender::kTalkFramesPort;
    }
    const auto pRender = std::make_shared<CVideoRender>(param.hWindow, MakeRenderCallbacks());
    if (pRender->OpenStream(param.eRenderMode == kRenderPlayback, ePort) != 0) return nullptr;
    std::lock_guard lock(m_renderMutex);
    if (!m_bRenderEnded) m_pRender = pRender;
    return m_pRender;
}

void CMediaCommMdl::CloseRender() {
    std::unique_lock lock(m_renderMutex);
    m_bRenderEnded = true;
    const auto pRender = std::exchange(m_pRender, nullptr);
    lock.unlock();
    if (pRender) pRender->Close();
}

// They hold the module until the render is closed.
PlayCallbacks CMediaCommMdl::MakeRenderCallbacks() {
    const AX_OS::CRefPtr<CMediaCommMdl> self(this);
    PlayCallbacks callbacks;
    callbacks.wantsPictures = [self] { return (self->GetMediaParam().nDataFlags & QVNET_WANT_DECODED_VIDEO) != 0; };
    callbacks.onPicture = [self](const DecodedPicture& picture) {
        const CCallbackGate::CPass pass(self->GetGate());
        if (!pass) return;
        self->OnDecodedVideo(picture.data, picture.nWidth, picture.nHeight, static_cast<int32_t>(picture.nTimeMs));
    };
    callbacks.onSound = [self](const DecodedSound& sound) {
        const CCallbackGate::CPass pass(self->GetGate());
        if (!pass || (self->GetMediaParam().nDataFlags & QVNET_WANT_DECODED_AUDIO) == 0) return;
        self->OnDecodedAudio(sound.data, {1, 0, 16, 0, sound.nSampleRate});
    };
    callbacks.onDraw = [self](void* pContext) {
        const CCallbackGate::CPass pass(self->GetGate());
        const auto callback = CSDKDataCenterEx::GetInstance().GetCallback(kDrawCallback);
        if (pass && callback) callback(self->GetLoginId(), self->GetModuleId(), pContext);
    };
    callbacks.onRoom = [self] { self->OnRenderRoom(); };
    return callbacks;
}
