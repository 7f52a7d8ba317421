// What a playback or download hands to the application, the render and its files.
#include "media/render/video_render.h"
#include "media/sessions/playback_mdl.h"
#include "protocol/playback_messages.h"

bool CPlaybackMdl::IsEndOfRecord(const CoreFrame::CInnerProtocolStack& pdu) {
    const auto* const pFrame = dynamic_cast<const CPlaybackData*>(&pdu);
    return pFrame ? pFrame->IsEnd() : GetPayload(pdu).empty();
}

// --- Pieces

CPlaybackMdl::EOutcome CPlaybackMdl::OnPlaybackData(CTask& task) {
    const CCallbackGate::CPass pass(GetGate());
    if (!pass) return kDone;
    const auto piece = GetPayload(*task.pdu);
    if (task.eStep == kOfferPiece) {
        ForgetOldPlace(task);
        if (!OfferPiece(task, piece)) return kWaits;
        DeliverFrames(task, piece);
        if (IsCurrent(task)) SavePiece(piece);
        task.eStep = kFeedRender;
    }
    const auto pRender = m_media.NeedsRender() && IsCurrent(task) ? FindVideoRender() : nullptr;
    if (pRender && pRender->InputData(piece.data(), piece.size()) == 0) return kWaits;
    ReportProgress(task, piece.size(), true);
    return kDone;
}

// False when the callback has refused the piece, and is to get it again.
bool CPlaybackMdl::OfferPiece(CTask& task, std::span<const uint8_t> piece) {
    constexpr int32_t kTries = 20;
    constexpr std::chrono::milliseconds kNextTry(200);
    if (!m_plan.onData || (m_media.nDataFlags & QVNET_WANT_RAW) == 0 || !IsCurrent(task)) return true;
    if (m_plan.onData(GetModuleId(), QVNET_DATA_RAW, piece.data(), static_cast<uint32_t>(piece.size())) >= 1) {
        return true;
    }
    if (++task.nRefusals == kTries) return true;
    task.due = Clock::now() + kNextTry;
    return false;
}

// The last message of a record may bring bytes, too.
void CPlaybackMdl::OnDownloadData(const CTask& task) {
    const CCallbackGate::CPass pass(GetGate());
    if (!pass) return;
    const auto piece = GetPayload(*task.pdu);
    ForgetOldPlace(task);
    const bool bStored = SavePiece(piece);
    const bool bRaw = (m_media.nDataFlags & QVNET_WANT_RAW) != 0 && !m_plan.bSavesMp4;
    if (bRaw && m_plan.onData && !piece.empty() && IsCurrent(task)) {
        m_plan.onData(GetModuleId(), QVNET_DATA_RAW, piece.data(), static_cast<uint32_t>(piece.size()));
    }
    DeliverFrames(task, piece);
    ReportProgress(task, piece.size(), bStored);
}

// Before the first piece after a seek: one of the old place may have been under way while the seek emptied the render.
void CPlaybackMdl::ForgetOldPlace(const CTask& task) {
    if (std::exchange(m_nDeliveredEpoch, task.nEpoch) == task.nEpoch) return;
    ResetFrames();
    if (const auto pRender = FindVideoRender()) pRender->ResetBuffer();
}

// --- Frames and what has been decoded

template <class Record>
void CPlaybackMdl::DeliverRecord(uint32_t nDataType, const Record& record) {
    if (!m_bStarted || m_bStopped || !m_plan.onData) return;
    m_plan.onData(GetModuleId(), nDataType, reinterpret_cast<const uint8_t*>(&record), uint32_t{sizeof(record)});
}

void CPlaybackMdl::DeliverFrames(const CTask& task, std::span<const uint8_t> piece) {
    if (!m_plan.onData) return;
    SplitFrames(piece, m_media.nDataFlags, [&](const FrameInfo& frame) {
        if (!IsCurrent(task)) return;
        if (frame.nKind == FrameKind_Video) {
            DeliverRecord(QVNET_DATA_VIDEO_FRAME,
                          PlaybackVideoFrame{MakeVideoFrameInfo(frame), frame.pPayload, frame.nPayloadLength, {}});
        } else {
            DeliverRecord(QVNET_DATA_AUDIO_FRAME,
                          PlaybackAudioFrame{MakeAudioFrameInfo(frame), frame.pPayload, frame.nPayloadLength, {}});
        }
    });
}

void CPlaybackMdl::OnDecodedVideo(std::span<const uint8_t> picture, int32_t nWidth, int32_t nHeight, int32_t nTimeMs) {
    const auto nLength = static_cast<uint32_t>(picture.size());
    DeliverRecord(QVNET_DATA_DECODED_VIDEO, PlaybackPicture{nWidth, nHeight, picture.data(), nLength, nTimeMs, {}});
}

void CPlaybackMdl::OnDecodedAudio(std::span<const uint8_t> samples, const DecodedSoundInfo& info) {
    const auto nLength = static_cast<uint32_t>(samples.size());
    DeliverRecord(QVNET_DATA_DECODED_AUDIO, PlaybackSound{info, samples.data(), nLength, {}});
}

// --- Positions

void CPlaybackMdl::ReportProgress(const CTask& task, size_t nBytes, bool bStored) {
    std::unique_lock lock(m_mutex);
    if (!IsCurrent(task)) return;
    m_nReceived += nBytes;
    const uint64_t nKiB = m_nPositionBase + m_nReceived / 1024;
    lock.unlock();
    ReportPosition(bStored ? m_plan.records.ToPosition(nKiB) : QVNET_DOWNLOAD_FAILED);
}

void CPlaybackMdl::ReportPosition(uint32_t nPosition) {
    if (m_bStopped) return;
    const uint32_t nTotal = m_plan.records.GetTotal();
    if (m_plan.onPosition) m_plan.onPosition(GetModuleId(), nTotal, nPosition);
    if (m_plan.onTimePosition) {
        const size_t nRecord = m_nRecord;
        m_plan.onTimePosition(GetModuleId(), nTotal, nPosition, static_cast<int32_t>(nRecord), m_plan.records[nRecord]);
    }
}

void CPlaybackMdl::ReportEnd(bool bFailed) {
    const CCallbackGate::CPass pass(GetGate());
    if (!pass) return;
    if (m_plan.bDownload) {
        if (bFailed) ReportPosition(QVNET_DOWNLOAD_FAILED);
    } else if (m_plan.onData && !m_bStopped) {
        m_plan.onData(GetModuleId(), QVNET_DATA_RAW, nullptr, 0U);
    }
    ReportPosition(QVNET_POSITION_END);
}
