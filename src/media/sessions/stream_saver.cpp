#include "media/sessions/stream_saver.h"

#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstring>
#include <filesystem>
#include <system_error>
#include <utility>

#include "media/formats/mp4_recorder.h"
#include "runtime/callback_wait.h"
#include "runtime/intervals.h"
#include "runtime/threads.h"

// Has the files, unless another thread has kept them for too long. A timed mutex would do, but the thread sanitizer
// doesn't know that one.
class CStreamSaver::CTurn {
  public:
    explicit CTurn(CStreamSaver& saver) : m_saver(saver) {
        std::unique_lock lock(saver.m_mutex);
        const auto await = [&](std::chrono::milliseconds longest) {
            m_bHasFiles = saver.m_returned.wait_for(lock, longest, [&] { return !saver.m_bTaken; });
        };
        if (AX_OS::IsLibraryThread()) {
            await(std::chrono::milliseconds(Intervals().nCallbackEndWaitMs));
        } else {
            CCallbackWait::Spend(await);
        }
        if (m_bHasFiles) saver.m_bTaken = true;
    }
    ~CTurn() {
        if (!m_bHasFiles) return;
        std::lock_guard lock(m_saver.m_mutex);
        m_saver.m_bTaken = false;
        m_saver.m_returned.notify_all();
    }
    CTurn(const CTurn&) = delete;
    CTurn& operator=(const CTurn&) = delete;
    explicit operator bool() const { return m_bHasFiles; }

  private:
    CStreamSaver& m_saver;
    bool m_bHasFiles = false;
};

CStreamSaver::CStreamSaver() = default;
CStreamSaver::~CStreamSaver() = default;

// What is there isn't opened: whoever reads a pipe would take that for the whole. A new file is deleted when the probe
// closes it, for it is empty.
bool CStreamSaver::CanSaveTo(const char* szPath) {
    std::error_code error;
    if (!std::filesystem::exists(std::filesystem::symlink_status(szPath, error))) {
        CSDKFile probe;
        return probe.Open(szPath, "w+b");
    }
    if (strnlen(szPath, CSDKFile::kMaxPath) == CSDKFile::kMaxPath) return false;
    if (std::filesystem::is_directory(szPath, error)) return false;
    return access(szPath, W_OK) == 0 || errno == ENOENT;  // a link to a file that is yet to be made
}

bool CStreamSaver::Open(const char* szPath, bool bMp4) {
    const CTurn turn(*this);
    if (!turn || m_bShut) return false;
    if (!m_bSaving) FinishFiles(false);  // what an end has given up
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
    if (!m_bSaving) m_bFailed = false;
    m_bSaving = true;
    return true;
}

bool CStreamSaver::Write(std::span<const uint8_t> piece) {
    if (!m_bSaving || piece.empty()) return true;
    const CTurn turn(*this);
    bool bWritten = static_cast<bool>(turn);
    if (turn) {
        if (m_rawFile.IsOpen() && !m_rawFile.Write(piece.data(), piece.size())) bWritten = false;
        if (m_pRecorder && m_pRecorder->WriteFrame(piece.data(), piece.size()) != 0) bWritten = false;
        if (!m_bSaving) FinishFiles(false);  // somebody has given up waiting
    }
    if (!bWritten) m_bFailed = true;
    return bWritten;
}

bool CStreamSaver::Close() {
    Finish(false);
    return !m_bFailed.exchange(false);
}

bool CStreamSaver::Finish(bool bWholeStream) {
    const CTurn turn(*this);
    m_bSaving = false;  // not before: what has come meanwhile is still written, or belongs to the next file
    if (turn) {
        FinishFiles(bWholeStream);
    } else {
        m_bFailed = true;
        m_rawFile.CancelWrite();
    }
    return !m_bFailed;
}

void CStreamSaver::FinishFiles(bool bWholeStream) {
    if (m_pRecorder && m_pRecorder->Close(bWholeStream) == 0) m_bFailed = true;
    m_pRecorder.reset();
    if (m_rawFile.IsOpen() && !m_rawFile.Close()) m_bFailed = true;
}

void CStreamSaver::Shut() {
    m_bShut = true;
    Close();
}
