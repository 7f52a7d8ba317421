#include "media/sessions/play_file_comm_mdl.h"

#include <algorithm>
#include <optional>

#include "media/render/video_render.h"
#include "media/sessions/record_list.h"
#include "runtime/data_center_ex.h"
#include "runtime/error_codes.h"
#include "runtime/public_time.h"

namespace {

constexpr uint32_t kPositionEvent = 17;
constexpr uint32_t kPositionPeriodMs = 1000;

}  // namespace

void CPlayFileCommMdl::SetPlayParam(const PlayFileParam& param) {
    std::lock_guard lock(m_mutex);
    m_param = param;
}

PlayFileParam CPlayFileCommMdl::GetPlayParam() const {
    std::lock_guard lock(m_mutex);
    return m_param;
}

std::shared_ptr<CVideoRender> CPlayFileCommMdl::GetVideoRender() {
    std::lock_guard lock(m_mutex);
    if (!m_pRender) m_pRender = std::make_shared<CVideoRender>(m_param.hWindow);
    return m_pRender;
}

bool CPlayFileCommMdl::StartPlay() {
    const PlayFileParam param = GetPlayParam();
    if (GetVideoRender()->OpenFile(param.strPath.c_str()) != 0) return false;
    if (param.position && CEventDriver::Start() == 0) AddEvent(kPositionEvent, kPositionPeriodMs);
    return true;
}

void CPlayFileCommMdl::StopPlay() {
    GetGate().Shut();
    GetVideoRender()->Close();
    CEventDriver::Stop();
}

int32_t CPlayFileCommMdl::PausePlay(bool bPause) {
    {
        std::lock_guard lock(m_mutex);
        m_param.bPaused = bPause;
    }
    return GetVideoRender()->Pause(bPause);
}

int32_t CPlayFileCommMdl::SeekPlay(uint32_t nSeconds, uint32_t nOffset) {
    const auto pRender = GetVideoRender();
    const uint32_t nTotal = pRender->GetFileTime();
    if (nSeconds != kNoOffset) {
        return nSeconds < nTotal ? pRender->SetPlayedTime(nSeconds)
                                 : CSDKDataCenterEx::SetLastError(QVNET_ERROR_PARAMETER);
    }
    const uint64_t nFileSize = GetPlayParam().nFileSize;
    if (nOffset == kNoOffset || nOffset >= nFileSize) return CSDKDataCenterEx::SetLastError(QVNET_ERROR_PARAMETER);
    return pRender->SetPlayedTime(static_cast<uint32_t>(uint64_t{nTotal} * nOffset / nFileSize));
}

PlaybackTimes CPlayFileCommMdl::GetPlayTimes() {
    const auto pRender = GetVideoRender();
    const uint32_t nTotal = pRender->GetFileTime();
    uint32_t nPlayed = 0;
    std::optional<DateTime> picture;
    do {  // both of one second, though the file plays on
        nPlayed = pRender->GetPlayedTime();
        picture = pRender->GetOsdTime();
    } while (nPlayed != pRender->GetPlayedTime());

    std::lock_guard lock(m_mutex);
    if (picture && nTotal > 0 && m_param.start.dwYear == 0) {
        // At the end the played time is a second ahead of the picture.
        const int64_t nStart = ToDeviceSeconds(*picture) - std::min(nPlayed, nTotal - 1);
        m_param.start = FromDeviceSeconds(nStart);
        m_param.end = FromDeviceSeconds(nStart + nTotal);
    }
    return {picture.value_or(DateTime()), m_param.start, m_param.end};
}

int32_t CPlayFileCommMdl::OnEvent(uint32_t nId, EEventKind) {
    if (nId != kPositionEvent) return 0;
    ReportPosition();
    return kPositionPeriodMs;
}

void CPlayFileCommMdl::ReportPosition() {
    const PlayFileParam param = GetPlayParam();
    const auto pRender = GetVideoRender();
    const uint32_t nTotal = pRender->GetFileTime();
    const uint32_t nPlayed = pRender->GetPlayedTime();
    const CCallbackGate::CPass pass(GetGate());
    if (pass && !param.bPaused && pRender->IsOpen()) param.position(GetModuleId(), nTotal, nPlayed);
}
