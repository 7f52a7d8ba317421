#include "media/sessions/live_view_mdl.h"

#include "protocol/media_messages.h"
#include "runtime/text.h"

// --- Starting and stopping

AX_OS::CRefPtr<CRealPlay> CLiveViewMdl::MakeRequest() const {
    const MediaParam param = GetMediaParam();
    const auto request = CRealPlay::Create();
    request->m_nChannel = static_cast<uint32_t>(param.nChannel);
    request->m_nStreamType = static_cast<uint32_t>(param.nStreamType);
    request->m_nF6 = param.bF6 ? 1 : 0;
    return request;
}

int32_t CLiveViewMdl::StartRealStream(const LiveViewParam& param) {
    m_view = param;
    m_bStarted = true;
    return StartRealStream();
}

int32_t CLiveViewMdl::StartRealStream() {
    if (!m_bStarted || m_bStopped) return 0;
    const auto request = MakeRequest();
    request->m_nStart = 1;
    request->m_nPictureCount = m_view.nPictureCount;
    request->m_nPictureIndex = m_view.nPictureGroup;
    request->m_nScreen = m_view.nScreen;
    request->m_strMediaAddress = m_view.strMediaAddress;
    request->m_nMediaPort = m_view.nMediaPort;
    const auto answer = DealApiRequest(request, true).Cast<CRealPlayAck>();
    constexpr uint32_t kNoSuccess = 3;  // what the connection answers, too
    if (!answer) return CSDKDataCenterEx::SetLastError(kNoSuccess);
    if (TextToInt(answer->GetSubId()) == 0 && answer->m_nResult == 0) return 1;
    return CSDKDataCenterEx::SetLastError(answer->m_nResult);
}

void CLiveViewMdl::StopRealStream() {
    m_bStopped = true;
    SendToDevice(MakeRequest(), true);
    WaitStreamIdle();
}

// --- The stream

void CLiveViewMdl::SetDataCallbackEx(RealDataCallBackEx pFunction, void* pUser, uint32_t nDataFlags) {
    std::lock_guard lock(m_exMutex);
    m_dataCallbackEx = {pFunction, pUser};
    m_nExFlags = nDataFlags;
    SetMediaParam([nDataFlags](MediaParam& param) { param.nDataFlags = nDataFlags; });
}

void CLiveViewMdl::DealPdu(const CoreFrame::CPduRef& pdu) {
    const auto piece = GetPayload(*pdu);
    const CCallbackGate::CPass pass(GetGate());
    if (pass && !piece.empty()) OnRealData(piece);
}

void CLiveViewMdl::OnRealData(std::span<const uint8_t> piece) {
    AddFlux(piece.size() + kFrameHeaderSize);
    // First, so that a callback that ends the saving finds its piece in the file.
    SavePiece(piece);
    if (const auto callback = m_dataCallback.Get(); callback && !IsStreamClosed()) {
        callback(GetModuleId(), QVNET_DATA_RAW, piece.data(), static_cast<uint32_t>(piece.size()));
    }
    CallEx(QVNET_WANT_RAW, QVNET_DATA_RAW, piece, nullptr);

    const MediaParam param = GetMediaParam();
    SplitFrames(piece, param.nDataFlags, [this](const FrameInfo& frame) { OnFrame(frame); });
    if (const auto pRender = param.NeedsRender() ? GetVideoRender() : nullptr) pRender->InputLiveData(piece);
}

void CLiveViewMdl::OnFrame(const FrameInfo& frame) {
    const std::span<const uint8_t> payload(frame.pPayload, frame.nPayloadLength);
    if (frame.nKind == FrameKind_Video) {
        VideoFrameInfo info = MakeVideoFrameInfo(frame);
        CallEx(QVNET_WANT_VIDEO_FRAMES, QVNET_DATA_VIDEO_FRAME, payload, &info);
    } else {
        AudioFrameInfo info = MakeAudioFrameInfo(frame);
        CallEx(QVNET_WANT_AUDIO_FRAMES, QVNET_DATA_AUDIO_FRAME, payload, &info);
    }
}

void CLiveViewMdl::OnDecodedVideo(std::span<const uint8_t> picture, int32_t nWidth, int32_t nHeight, int32_t) {
    const uintptr_t nSize = static_cast<uintptr_t>(nWidth) * 65536 + static_cast<uintptr_t>(nHeight);
    CallEx(QVNET_WANT_DECODED_VIDEO, QVNET_DATA_DECODED_VIDEO, picture, reinterpret_cast<void*>(nSize));
}

void CLiveViewMdl::OnDecodedAudio(std::span<const uint8_t> samples, const DecodedSoundInfo& info) {
    DecodedSoundInfo copy = info;
    CallEx(QVNET_WANT_DECODED_AUDIO, QVNET_DATA_DECODED_AUDIO, samples, &copy);
}

void CLiveViewMdl::CallEx(uint32_t nWanted, uint32_t nDataType, std::span<const uint8_t> data, void* pInfo) {
    std::unique_lock lock(m_exMutex);
    if (!m_dataCallbackEx || (m_nExFlags & nWanted) == 0 || IsStreamClosed()) return;
    const auto callback = m_dataCallbackEx;
    lock.unlock();
    callback(GetModuleId(), nDataType, data.data(), static_cast<uint32_t>(data.size()), pInfo);
}
