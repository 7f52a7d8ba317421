#include "media/sessions/late_callbacks.h"

#include <algorithm>

#include "runtime/threads.h"

CLateCallbacks& CLateCallbacks::GetInstance() {
    static auto* const pInstance = new CLateCallbacks;
    return *pInstance;
}

void CLateCallbacks::Add(int32_t nHandle, int32_t nLoginId, Clock::time_point end) {
    std::lock_guard lock(m_mutex);
    m_sessions[nHandle] = {nLoginId, end};
}

void CLateCallbacks::Remove(int32_t nHandle) {
    std::lock_guard lock(m_mutex);
    m_sessions.erase(nHandle);
    m_removed.notify_all();
}

void CLateCallbacks::AwaitHandle(int32_t nHandle) {
    Await([=](int32_t nOther, const CSession&) { return nOther == nHandle; });
}

void CLateCallbacks::AwaitLogin(int32_t nLoginId) {
    Await([=](int32_t, const CSession& session) { return session.nLoginId == nLoginId; });
}

void CLateCallbacks::Await(const std::function<bool(int32_t, const CSession&)>& isMeant) {
    if (AX_OS::IsLibraryThread()) return;
    std::unique_lock lock(m_mutex);
    for (;;) {
        Clock::time_point end;
        for (const auto& [nHandle, session] : m_sessions) {
            if (isMeant(nHandle, session)) end = std::max(end, session.end);
        }
        if (end <= Clock::now()) return;
        m_removed.wait_until(lock, end);
    }
}
