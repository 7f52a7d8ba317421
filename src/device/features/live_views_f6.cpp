// The live streams of F6 devices: each is a session that is set up, played, stopped and torn down.
#include <utility>

#include "device/features/live_views.h"
#include "device/requests/f6_message_calls.h"
#include "f6/live_view.h"
#include "message/f6_results.h"

namespace {

template <class Message>
AX_OS::CRefPtr<CInterPdu> MakeSessionCall(const char* szMethod, const typename Message::Input& input) {
    Message message;
    message.m_pInput = &input;
    return MakeF6Call(message, szMethod);
}

}  // namespace

// False when no set-up of the stream is under way whose answer can still be hoped for.
bool CLiveViews::JoinSetup(const Order& order) {
    const auto now = Clock::now();
    std::lock_guard lock(m_mutex);
    for (auto& [nCallId, setup] : m_setups) {
        if (setup.orders.front().key != order.key || setup.orders.front().end <= now) continue;
        setup.orders.push_back(order);
        return true;
    }
    return false;
}

bool CLiveViews::SendSetup(const Order& order, const CDeviceCommInfo& info) {
    const CRealPlay& request = *order.request;
    DEV_VIDEO_INPUT_SETUP input{static_cast<int32_t>(order.key.nChannel), static_cast<int32_t>(order.key.nStream),
                                GetTransport(info), 0, request.m_nScreen};
    if (order.key.nChannel == info.nChannelCount && request.m_nPictureCount != 0) {
        input.nSceneMode = request.m_nPictureCount;
        input.nChannel = request.m_nPictureIndex;
    }
    const InnerMessage call = MakeSessionCall<CF6JsonSetup>("devVideoInput.setup", input);
    if (!call || m_connection.IsP2P() || !AddSetup(call->m_nF6Id, order)) return false;
    m_connection.SendF6Request(call);
    return true;
}

// False when the session has dropped while the link was being opened: no answer would come.
bool CLiveViews::AddSetup(uint32_t nCallId, const Order& order) {
    // A set-up that has been given up is kept for a while: what a late answer brings has to be torn down.
    constexpr std::chrono::minutes kLatestAnswer(2);
    const auto oldest = Clock::now() - kLatestAnswer;
    std::lock_guard lock(m_mutex);
    if (order.nEra != m_slots.GetEra()) return false;
    std::erase_if(m_setups, [oldest](const auto& entry) { return entry.second.orders.back().end < oldest; });
    m_setups[nCallId] = {{order}};
    return true;
}

// False when the call was no set-up.
bool CLiveViews::TakeSetupAnswer(uint32_t nCallId, const InnerMessage& answer) {
    {
        std::lock_guard lock(m_mutex);
        const auto it = m_setups.find(nCallId);
        if (it == m_setups.end()) return false;
        if (std::exchange(it->second.bAnswered, true)) return true;  // copies must not pile up behind a job that waits
    }
    AddJob([this, nCallId, answer] {
        OnF6RealPlaySetupAck(nCallId, answer);
        return true;
    });
    return true;
}

void CLiveViews::OnF6RealPlaySetupAck(uint32_t nCallId, const InnerMessage& answer) {
    std::unique_lock lock(m_mutex);
    const auto node = m_setups.extract(nCallId);
    lock.unlock();
    if (node.empty()) return;
    const Setup& setup = node.mapped();

    CF6VideoSession session{};
    if (answer->m_nResult >= 0 && CF6JsonSetup().ParseJson(answer->GetJsonText(), session)) {
        PlaySession(setup, session.nSessionId);
    } else {
        for (const Order& order : setup.orders)
            AnswerOrder(order, answer->m_nResult == kF6NoResource ? kNoResource : kRefused);
    }
    ReleaseLink(setup.orders.front());
}

void CLiveViews::PlaySession(const Setup& setup, int32_t nSessionId) {
    const Order& first = setup.orders.front();
    const CStreamSlot before = m_slots.GetStreamSlot(first.key);
    const bool bRuns = before.IsActive() && before.nStreamId == nSessionId;
    CStreamSlot slot{nSessionId, before.watchers};
    bool bWanted = false;
    for (const Order& order : setup.orders) {
        const CoreFrame::CCommMdlRef view = FindView(order);
        if (view) slot.AddWatcher(view);
        bWanted |= !view.IsNull();
    }
    // The slot comes first, or the first frames would find nobody.
    const bool bPlays = bWanted && m_slots.SetStreamSlot(first.key, slot, first.nEra);
    if (bPlays) {
        if (before.IsActive() && !bRuns) EndSession(before.nStreamId);
        SendSessionCall("devVideoInput.play", nSessionId);
    } else if (!bRuns && first.nEra == m_slots.GetEra()) {
        EndSession(nSessionId);
    }
    for (const Order& order : setup.orders)
        AnswerOrder(order, bPlays ? kPlaying : kRefused);
}

void CLiveViews::EndSession(int32_t nSessionId) {
    SendSessionCall("devVideoInput.stop", nSessionId);
    SendSessionCall("devVideoInput.teardown", nSessionId);
}

// Nobody waits for the answer.
void CLiveViews::SendSessionCall(const char* szMethod, int32_t nSessionId) {
    if (const auto call = MakeSessionCall<CF6JsonVideoSession>(szMethod, {nSessionId}))
        m_connection.SendF6Request(call);
}
