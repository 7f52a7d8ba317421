#include "device/features/talks.h"

#include <algorithm>
#include <utility>

#include "framework/sdk_data_center.h"
#include "runtime/diagnostics.h"
#include "runtime/intervals.h"

using std::chrono::milliseconds;

namespace {

constexpr int32_t kRefused = -2;

}  // namespace

// --- Requests

bool CTalks::OnRequest(const Request& request) {
    const auto talk = request.Cast<CTalkData>();
    if (!talk) return false;
    const bool bSound = !talk->GetExtBuffer().empty();
    const bool bStart = !bSound && talk->m_nOperation == CTalkData::kTalk;
    const auto owner = bStart ? CSDKDataCenter::GetInstance().FindCommMdl(talk->GetSrcCommMdl()) : nullptr;

    std::lock_guard lock(m_mutex);
    if (bSound) {
        SendSound(*talk);
    } else if (owner) {
        m_waiting.push_back({talk, std::make_shared<const std::vector<CoreFrame::CCommMdlRef>>(1, owner),
                             Clock::now() + milliseconds(talk->GetTimeout())});
        SendNextStart();
    } else if (talk->m_nOperation == CTalkData::kStop) {
        StopTalk(talk);
    }
    return true;
}

void CTalks::SendNextStart() {
    while (!m_asked.request && !m_waiting.empty()) {
        const TalkStart start = m_waiting.front();
        const CTalkData& request = *start.request;
        if (!request.HasSynchronize()) {  // its sender has given up
            m_waiting.pop_front();
            continue;
        }
        CTalkChannel& channel = m_channels[request.m_nChannel];
        if (channel.eState != kRunning && !AreStopsSettled()) return;
        m_waiting.pop_front();
        if (channel.eState == kRunning || m_connection.SendToConnection(start.request, kPlain) < 0) {
            m_connection.AnswerItself(start.request, kRefused);
            continue;
        }
        SendTalkPlay(request.m_nChannel, true);
        channel = {kRequested, request.m_nTalkValue, request.GetSrcCommMdl(), start.owner};
        m_asked = start;
    }
}

// Whether the next answer can only be that to a start. Of a device that knows no fences that is assumed after a while.
bool CTalks::AreStopsSettled() {
    if (m_nSettled == m_nStops) return true;
    if (m_bFenced) return false;
    CAnswerFence& fence = m_connection.GetPending().GetFence();
    m_bFenced = fence.Await([this, nStops = m_nStops] { OnFencePassed(nStops); });
    const milliseconds hold(Intervals().nLateAnswerMs);
    // Behind the hold the device needs some time to answer, too.
    const TalkStart& next = m_waiting.front();
    const auto latest = next.end - milliseconds(next.request->GetTimeout()) * 3 / 4;
    if (m_bFenced || Clock::now() < std::min(m_lastStop + hold, latest)) return false;
    m_nSettled = m_nStops;
    return true;
}

void CTalks::OnFencePassed(uint32_t nStops) {
    std::lock_guard lock(m_mutex);
    m_bFenced = false;
    m_nSettled = std::max(m_nSettled, nStops);
    SendNextStart();
}

void CTalks::NoteStop(Clock::time_point time) {
    ++m_nStops;
    m_lastStop = time;
}

void CTalks::StopTalk(const Talk& request) {
    const std::string strSender = request->GetSrcCommMdl();
    std::erase_if(m_waiting, [&](const TalkStart& start) { return start.request->GetSrcCommMdl() == strSender; });
    if (CTalkChannel* const pChannel = FindOwnChannel(*request)) {
        request->m_nTalkValue = pChannel->nTalkValue;
        *pChannel = {};
        m_connection.SendToConnection(request, kPlain);
        SendTalkPlay(request->m_nChannel, false);
        NoteStop(Clock::now());
    }
    if (request->HasSynchronize()) m_connection.AnswerItself(request, 0);
}

void CTalks::SendSound(const CTalkData& request) {
    constexpr size_t kPieceSize = 1040;
    constexpr uint8_t kSoundVersion = 5;
    const CTalkChannel* const pChannel = FindOwnChannel(request);
    if (!pChannel || pChannel->eState != kRunning) return;
    for (auto sound = request.GetExtBuffer(); !sound.empty();) {
        const size_t nBytes = std::min(sound.size(), kPieceSize);
        const auto piece = CTalkData::Create(0, kSoundVersion, nBytes);
        piece->m_nOperation = request.m_nOperation;
        piece->m_nChannel = request.m_nChannel;
        piece->m_nTalkValue = request.m_nTalkValue;
        piece->WriteBytes(0, sound.first(nBytes));
        m_connection.SendToConnection(piece, kPlain);
        sound = sound.subspan(nBytes);
    }
}

void CTalks::SendTalkPlay(uint8_t nChannel, bool bStart) {
    const auto play = CTalkPlay::Create();
    play->m_nChannel = nChannel;
    play->m_nStart = bStart ? 1 : 0;
    m_connection.SendToConnection(play, kPlain);
}

CTalks::CTalkChannel* CTalks::FindOwnChannel(const CTalkData& request) {
    const auto it = m_channels.find(request.m_nChannel);
    const bool bOwn = it != m_channels.end() && it->second.eState != kIdle;
    return bOwn && it->second.strOwner == request.GetSrcCommMdl() ? &it->second : nullptr;
}

// --- What the device sends

bool CTalks::OnFrame(const Answer& frame, uint32_t) {
    if (frame->GetCommand() == CTalkPlayAck::kCommand) {
        std::lock_guard lock(m_mutex);
        if (const auto answer = frame.Cast<CTalkPlayAck>()) OnTalkAck(*answer);
        return true;
    }
    const auto sound = frame->GetCommand() == CTalkDataAck::kCommand ? frame.Cast<CTalkDataAck>() : nullptr;
    if (!sound) return false;
    std::unique_lock lock(m_mutex);
    CWatchers listener = FindListener(sound->m_nChannel);
    lock.unlock();
    if (listener) m_pQueue->Push(frame, sound->GetExtBuffer().size(), std::move(listener));
    return true;
}

void CTalks::OnTalkAck(const CTalkPlayAck& answer) {
    constexpr uint8_t kAccepted = 1;
    constexpr int32_t kFirstRefusal = 10;
    // Some devices don't name the channel. An answer that names one of another talk is that talk's.
    const bool bForStart = m_asked.request && (answer.m_nChannel == m_asked.request->m_nChannel ||
                                               !m_channels.contains(answer.m_nChannel));
    if (!bForStart) {
        m_nSettled = std::min(m_nSettled + 1, m_nStops);
        return SendNextStart();
    }
    const Talk request = std::exchange(m_asked, {}).request;
    CTalkChannel* const pChannel = FindOwnChannel(*request);
    if (answer.m_nResult != kAccepted) {
        m_connection.AnswerItself(request, kFirstRefusal + answer.m_nResult);
    } else {
        if (pChannel) pChannel->eState = kRunning;
        m_connection.AnswerItself(request, pChannel ? 0 : kRefused);
    }
    SendNextStart();
}

// Sound of a channel that nobody has asked for belongs to the first talk that runs.
CWatchers CTalks::FindListener(uint8_t nChannel) const {
    auto it = m_channels.find(nChannel);
    if (it == m_channels.end()) {
        it = std::ranges::find_if(m_channels, [](const auto& entry) { return entry.second.eState == kRunning; });
    }
    if (it == m_channels.end()) {
        DebugLine("[KoNetSDK]Received Unexpected Talk Data, No Channel = %d!\n", nChannel);
    } else if (it->second.eState != kRunning) {
        DebugLine("[KoNetSDK]CTalkChannel::OnTalkData Received Unexpected data!\n");
    } else {
        return it->second.owner;
    }
    return nullptr;
}

// An answer that comes late must not be taken for that of the next start, but neither be waited for without end.
void CTalks::Poll() {
    std::lock_guard lock(m_mutex);
    if (m_asked.request && Clock::now() >= m_asked.end + milliseconds(Intervals().nLateAnswerMs)) {
        NoteStop(m_asked.end);
        m_asked = {};
    }
    SendNextStart();
}

void CTalks::OnSessionDropped() {
    std::lock_guard lock(m_mutex);
    m_channels.clear();
    m_waiting.clear();
    m_asked = {};
    m_nSettled = m_nStops;
    m_bFenced = false;
}
