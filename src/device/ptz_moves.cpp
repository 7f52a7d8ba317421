#include "device/ptz_moves.h"

bool CPtzMoves::IsContinuous(uint8_t nCommand) {
    return nCommand <= 5 || (nCommand >= 7 && nCommand <= 10) || (nCommand >= 32 && nCommand <= 35);
}

void CPtzMoves::Set(const Request& request) {
    std::lock_guard lock(m_mutex);
    m_requests[request->m_nChannel] = request;
}

bool CPtzMoves::Remove(uint8_t nChannel) {
    std::lock_guard lock(m_mutex);
    return m_requests.erase(nChannel) > 0;
}

bool CPtzMoves::Repeat(const std::function<void(const Request&)>& send) const {
    std::lock_guard lock(m_mutex);
    for (const auto& [nChannel, request] : m_requests)
        send(request);
    return !m_requests.empty();
}

bool CPtzMoves::IsEmpty() const {
    std::lock_guard lock(m_mutex);
    return m_requests.empty();
}

void CPtzMoves::Clear() {
    std::lock_guard lock(m_mutex);
    m_requests.clear();
}
