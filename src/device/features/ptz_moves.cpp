#include "device/features/ptz_moves.h"

namespace {

// Whether a command moves a camera until it is told to stop. All others are done once.
bool IsContinuous(uint8_t nCommand) {
    return nCommand <= 5 || (nCommand >= 7 && nCommand <= 10) || (nCommand >= 32 && nCommand <= 35);
}

}  // namespace

CPtzMoves::CPtzMoves(IDeviceConnection& connection)
    : CDeviceFeature(connection),
      m_work(connection.MakeWork([this](uint32_t, EEventKind eKind) { return Repeat(eKind); })) {}

bool CPtzMoves::OnRequest(const Request& request) {
    if (request->GetCommand() != CDevPTZControl::kCommand) return false;
    const auto move = request.Cast<CDevPTZControl>();
    if (!move || m_connection.IsP2P()) {
        m_connection.AnswerItself(request, -2);
    } else {
        OnPTZControlReq(move);
    }
    return true;
}

void CPtzMoves::OnPTZControlReq(const Move& move) {
    if (IsContinuous(move->m_nCommand)) {
        if (move->m_nStop != 1) return m_connection.AnswerItself(move, Begin(move) ? 0 : -2);
        if (!Remove(move->m_nChannel)) return m_connection.AnswerItself(move, 0);  // it doesn't move
    }
    m_connection.SendToConnection(move, kConfirm);
}

// A move that fails isn't repeated: its caller wouldn't stop it.
bool CPtzMoves::Begin(const Move& move) {
    {
        std::lock_guard lock(m_mutex);
        if (m_connection.SendToConnection(move, kPlain) <= 0) return false;
        m_moves[move->m_nChannel] = move;
    }
    m_work->UpdateEvent(CDeviceWork::kFirstEvent, 0);
    return true;
}

bool CPtzMoves::Remove(uint8_t nChannel) {
    std::lock_guard lock(m_mutex);
    return m_moves.erase(nChannel) > 0;
}

// A requested event begins a series: its first turn comes after the first pause.
int32_t CPtzMoves::Repeat(EEventKind eKind) {
    constexpr int32_t kRepeatMs = 20;
    std::lock_guard lock(m_mutex);
    if (eKind == kDueEvent) {
        for (const auto& [nChannel, move] : m_moves)
            m_connection.SendToConnection(move, kPlain);
    }
    return m_moves.empty() ? -1 : kRepeatMs;
}

void CPtzMoves::OnSessionDropped() {
    std::lock_guard lock(m_mutex);
    m_moves.clear();
}
