#include "media/jobs/face_job.h"

#include <utility>

#include "device/requests/f6_message_calls.h"

CFaceJob::CFaceJob(CFileCommMdl& module, FileParam param, int32_t nPauseMs)
    : CFileJob(module, std::move(param)), m_nPauseMs(nPauseMs) {}

bool CFaceJob::Begin() {
    if (m_bBegun.exchange(true)) return false;
    if (!Prepare()) {
        m_bBegun = false;
        return Fail(QVNET_ERROR_FILE);
    }
    m_bRunning = true;
    BeginSteps(static_cast<uint32_t>(m_nPauseMs));
    return true;
}

uint32_t CFaceJob::Finish() {
    m_bRunning = false;
    return TellEnd();
}

uint32_t CFaceJob::CallEndMethod(CF6JsonParser&& message, std::string_view strMethod) const {
    constexpr uint32_t kWaitMs = 3000;
    return CallF6(GetLoginId(), message, strMethod, -1, kWaitMs);
}
