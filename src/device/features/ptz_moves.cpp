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
    if (!IsContinuous(move->m_nCommand)) {
        m_connection.SendToConnection(move, kConfirm);
    } else {
        m_connection.AnswerItself(move, (move->m_nStop == 1 ? End(move) : Begin(move)) ? 0 : -2);
    }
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

bool CPtzMoves::End(const Move& stop) {
    std::lock_guard lock(m_mutex);
    const auto it = m_moves.find(stop->m_nChannel);
    if (it == m_moves.end()) return true;
    it->second = {};
    if (m_connection.SendToConnection(stop, kPlain) <= 0) return false;
    m_moves.erase(it);
    return true;
}

// A requested event begins a series: its first turn comes after the first pause.
int32_t CPtzMoves::Repeat(EEventKind eKind) {
    constexpr int32_t kRepeatMs = 20;
    bool bMore = false;
    std::lock_guard lock(m_mutex);
    for (const auto& [nChannel, move] : m_moves) {
        if (!move) continue;
        if (eKind == kDueEvent) m_connection.SendToConnection(move, kPlain);
        bMore = true;
    }
    return bMore ? kRepeatMs : kWhenRequested;
}

// The cameras may move on.
void CPtzMoves::OnSessionDropped() {
    std::lock_guard lock(m_mutex);
    for (auto& [nChannel, move] : m_moves)
        move = {};
}
