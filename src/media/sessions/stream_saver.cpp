#include "media/sessions/stream_saver.h"

#include <filesystem>
#include <system_error>
#include <utility>

#include "media/formats/mp4_recorder.h"

CStreamSaver::CStreamSaver() = default;
CStreamSaver::~CStreamSaver() = default;

// A new file is deleted when the probe closes it, for it is empty.
bool CStreamSaver::CanSaveTo(const char* szPath) {
    std::error_code error;
    const bool bIsThere = std::filesystem::exists(std::filesystem::symlink_status(szPath, error));
    CSDKFile probe;
    return probe.Open(szPath, bIsThere ? "a+b" : "w+b");
}

bool CStreamSaver::Open(const char* szPath, bool bMp4) {
    std::lock_guard lock(m_mutex);
    if (m_bShut) return false;
    if (bMp4) {
        if (m_pRecorder) return false;
        auto pRecorder = std::make_unique<CMp4Recorder>();
        if (pRecorder->Open(szPath) == 0) return false;
        m_pRecorder = std::move(pRecorder);
    } else {
        if (m_rawFile.IsOpen()) {
            if (!CanSaveTo(szPath)) return false;  // and the recording that runs goes on
            if (!m_rawFile.Close()) m_bFailed = true;
        }
        if (!m_rawFile.Open(szPath, "w+b")) return false;
    }
    if (!m_bSaving.exchange(true)) m_bFailed = false;
    return true;
}

bool CStreamSaver::Write(std::span<const uint8_t> piece) {
    if (!m_bSaving || piece.empty()) return true;
    std::lock_guard lock(m_mutex);
    bool bWritten = !m_rawFile.IsOpen() || m_rawFile.Write(piece.data(), piece.size());
    if (m_pRecorder && m_pRecorder->WriteFrame(piece.data(), piece.size()) != 0) bWritten = false;
    if (!bWritten) m_bFailed = true;
    return bWritten;
}

bool CStreamSaver::Close() {
    Finish(false);
    std::lock_guard lock(m_mutex);
    return !std::exchange(m_bFailed, false);
}

bool CStreamSaver::Finish(bool bWholeStream) {
    std::lock_guard lock(m_mutex);
    m_bSaving = false;
    if (m_pRecorder && m_pRecorder->Close(bWholeStream) == 0) m_bFailed = true;
    m_pRecorder.reset();
    if (m_rawFile.IsOpen() && !m_rawFile.Close()) m_bFailed = true;
    return !m_bFailed;
}

void CStreamSaver::Shut() {
    {
        std::lock_guard lock(m_mutex);
        m_bShut = true;
    }
    Close();
}
