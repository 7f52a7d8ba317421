#include "media/formats/mp4_recorder.h"

#include <algorithm>
#include <filesystem>
#include <system_error>
#include <utility>

#include "protocol/qvav/codecs.h"

namespace {

uint8_t VideoTrackCodec(uint32_t nCodec) {
    switch (nCodec) {
        case QvavCodec::kH264:
        case QvavCodec::kH264B:
            return MP4_H264;
        case QvavCodec::kH265:
            return MP4_H265;
        default:
            return MP4_NoCodec;
    }
}

uint8_t ToAAC(AACDecoderKind kind) {
    return static_cast<uint8_t>(MP4_ToAAC + static_cast<uint8_t>(kind));
}

uint8_t AudioTrackCodec(uint32_t nCodec) {
    if (nCodec == QvavCodec::kAac) return MP4_AAC;
    if (nCodec == QvavCodec::kALaw) return ToAAC(AACDecoderKind::G711ALaw);
    if (nCodec == QvavCodec::kMuLaw) return ToAAC(AACDecoderKind::G711MuLaw);
    if (QvavCodec::IsSpeech(nCodec)) {
        return static_cast<uint8_t>(ToAAC(AACDecoderKind::Speech80) + (nCodec - QvavCodec::kSpeech));
    }
    return MP4_NoCodec;
}

// "clip_1.mp4" beside "clip.mp4".
std::string NumberedPath(const std::filesystem::path& path, uint32_t n) {
    std::filesystem::path numbered = path;
    numbered.replace_filename(path.stem().string() + "_" + std::to_string(n) + path.extension().string());
    return numbered.string();
}

}  // namespace

int32_t CMp4Recorder::Open(const char* szPath) {
    if (!szPath) return 0;
    if (!m_pMuxer) {
        MP4_CreateMuxer(m_pMuxer);
        if (MP4_OpenFile(*m_pMuxer, szPath) != 0) {
            MP4_FreeMuxer(m_pMuxer);
            return 0;
        }
        m_strPath = szPath;
    }
    if (!m_pSplitter) FrameSplitter_Create(m_pSplitter);
    return m_pSplitter ? 1 : 0;
}

int32_t CMp4Recorder::WriteFrame(const uint8_t* pData, size_t nLength) {
    if (!m_pSplitter || !pData || nLength == 0) return 0;
    FrameSplitter_Split(m_pSplitter.get(), {pData, nLength}, [this](const FrameInfo& frame) {
        m_bUnbroken = m_bUnbroken && frame.nSequence == m_nLastFrame + 1;
        m_nLastFrame = frame.nSequence;
        int32_t nResult = 0;
        if (frame.nKind == FrameKind_Video) nResult = WriteVideo(frame);
        if (frame.nKind == FrameKind_Audio) nResult = WriteAudio(frame);
        if (nResult != 0) m_bFailed = true;
    });
    return m_bFailed ? -1 : 0;
}

int32_t CMp4Recorder::WriteVideo(const FrameInfo& frame) {
    const bool bKey = frame.nVideoKind == 1;
    m_bSeenPicture = true;
    if (bKey) m_bStarted = true;
    if (!m_bStarted) return 0;
    // Some devices number pictures and sound in one row, others apart.
    const bool bFollows = m_nLastVideo == 0 || frame.nSequence == m_nLastVideo + 1 || m_bUnbroken;
    if (!bKey && !bFollows) {
        m_bStarted = false;
        return 0;
    }
    m_nLastVideo = frame.nSequence;
    m_bUnbroken = true;
    const bool bBroken = !m_pMuxer || m_pMuxer->bFailed;  // a full disk may have room again
    if (bKey && (bBroken || IsPictureChanged(frame) || m_bNewSound)) {
        StartNextFile();
        IsPictureChanged(frame);  // keeps the new file's values
    }
    if (!m_pMuxer) return -1;
    m_bSeenKey |= bKey;
    if (bKey && m_pMuxer->video.nCodec == MP4_NoCodec) {
        MP4_SetVideoTrack(*m_pMuxer, VideoTrackCodec(frame.nCodec), frame.nWidth, frame.nHeight, frame.nFrameRate);
    }
    if (!m_times) m_times.emplace(m_pMuxer->video.nFrameRate);
    const size_t nPictures = m_pMuxer->video.samples.size();
    const int32_t nResult = MP4_WriteVideoData(*m_pMuxer, frame.pPayload, frame.nPayloadLength);
    if (m_pMuxer->video.samples.size() > nPictures) {
        m_bHasPicture = true;
        m_nPictureTime = GetPackedTime(frame);
        if (m_times->Add(GetPackedTime(frame), bFollows)) WriteWaitingSound();
    }
    return nResult;
}

int32_t CMp4Recorder::WriteAudio(const FrameInfo& frame) {
    if (!m_bStarted || !m_pMuxer || frame.nPayloadLength == 0) return 0;
    // A new file can't begin before the next key picture; until then the pictures go on without the new sound.
    if (IsParamChanged(frame.nCodec, AudioCodec) || IsParamChanged(frame.nSampleRateCode, AudioRate) ||
        IsParamChanged(std::max(frame.nChannels, 1U), AudioChannels)) {
        m_bNewSound = true;
    }
    if (m_bNewSound) return 0;
    if (m_pMuxer->audio.nCodec == MP4_NoCodec) {
        MP4_SetAudioTrack(*m_pMuxer, AudioTrackCodec(frame.nCodec), QvavCodec::GetSampleRate(frame.nSampleRateCode), 16,
                          std::max(frame.nChannels, 1U));
    }
    const uint32_t nTime = GetPackedTime(frame);
    m_times->AddSound(nTime);
    constexpr size_t kMostWaiting = 256 * 1024;
    if (m_sound.size() + frame.nPayloadLength > kMostWaiting) WriteWaitingSound();
    m_soundBlocks.push_back({frame.nPayloadLength, std::max(m_times->GetCount(), 1U) - 1, nTime > m_nPictureTime});
    m_sound.insert(m_sound.end(), frame.pPayload, frame.pPayload + frame.nPayloadLength);
    return 0;
}

void CMp4Recorder::WriteWaitingSound() {
    // Some devices send the sound of a second at once, behind its pictures. So a block comes no later than leaves room
    // for those up to each next picture; unless they belong to the pictures that follow.
    std::vector<CPictureTimes::Time> begins(m_soundBlocks.size());
    const uint8_t* pData = m_sound.data() + m_sound.size();
    auto latest = CPictureTimes::Time::max();
    std::optional<uint32_t> nAhead;
    for (size_t i = m_soundBlocks.size(); i-- > 0;) {
        const SoundBlock& block = m_soundBlocks[i];
        pData -= block.nLength;
        if (block.bAhead) nAhead = block.nPicture;
        if (nAhead != block.nPicture) latest = std::min(latest, m_times->GetTime(block.nPicture + 1));
        latest -= MP4_GetSoundDuration(*m_pMuxer, pData, block.nLength);
        begins[i] = std::min(latest, m_times->GetTime(block.nPicture));
    }
    for (size_t i = 0; i < m_soundBlocks.size(); ++i) {
        const size_t nLength = m_soundBlocks[i].nLength;
        if (AAC_AnalyzeDataOpenStream(*m_pMuxer, pData, nLength, begins[i]) != 0) m_bFailed = true;
        pData += nLength;
    }
    m_soundBlocks.clear();
    m_sound.clear();
}

bool CMp4Recorder::IsParamChanged(uint32_t nValue, Param param) {
    const uint32_t nBefore = std::exchange(m_params[param], nValue);
    return nBefore != 0 && nBefore != nValue;
}

bool CMp4Recorder::IsPictureChanged(const FrameInfo& frame) {
    return IsParamChanged(frame.nCodec, VideoCodec) || IsParamChanged(frame.nFrameRate, FrameRate) ||
           IsParamChanged(frame.nWidth, Width) || IsParamChanged(frame.nHeight, Height);
}

void CMp4Recorder::StartNextFile() {
    FinishFile();
    std::string strNext;
    std::error_code error;
    do {
        strNext = NumberedPath(m_strPath, ++m_nLastNumber);
    } while (std::filesystem::exists(strNext, error));
    MP4_CreateMuxer(m_pMuxer);
    if (MP4_OpenFile(*m_pMuxer, strNext.c_str()) == 0) return;
    MP4_FreeMuxer(m_pMuxer);
    RemoveLastFile();
}

void CMp4Recorder::RemoveLastFile() {
    std::error_code error;
    std::filesystem::remove(NumberedPath(m_strPath, m_nLastNumber--), error);
}

void CMp4Recorder::FinishFile() {
    if (m_pMuxer) {
        WriteWaitingSound();
        if (m_times) m_pMuxer->video.steps = m_times->GetSteps();
        if (MP4_StartWriteContent(*m_pMuxer) != 0) m_bFailed = true;
        if (m_bSeenKey && m_pMuxer->video.samples.empty()) m_bFailed = true;
        // A full disk would fill with attempts.
        if (m_pMuxer->bFailed && m_pMuxer->video.samples.empty() && m_nLastNumber > 0) RemoveLastFile();
    }
    m_bSeenKey = false;
    m_times.reset();
    MP4_FreeMuxer(m_pMuxer);
    m_params = {};
    m_bNewSound = false;
}

int32_t CMp4Recorder::Close(bool bWholeStream) {
    FinishFile();
    if (bWholeStream && m_bSeenPicture && !m_bHasPicture) m_bFailed = true;
    m_bSeenPicture = m_bHasPicture = false;
    FrameSplitter_Destroy(m_pSplitter);
    m_strPath.clear();
    m_nLastNumber = 0;
    m_nLastVideo = 0;
    m_nLastFrame = 0;
    m_bStarted = false;
    return std::exchange(m_bFailed, false) ? 0 : 1;
}
