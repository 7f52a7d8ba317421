#include "device/features/playback_streams.h"

#include <utility>
#include <vector>

#include "device/requests/f6_message_calls.h"
#include "f6/file_stream.h"
#include "protocol/config_messages.h"
#include "protocol/playback_messages.h"
#include "runtime/log_writer.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

CPlaybackStreams::CPlaybackStreams(IDeviceConnection& connection)
    : CDeviceFeature(connection),
      m_keys(
          connection, [this](const Request& start) { SendStart(start); },
          [this](const Request& stop) { Confirm(stop); }) {}

// --- Requests

std::optional<CPlaybackStreams::Key> CPlaybackStreams::KeyOfStart(const Request& request) {
    if (const auto playback = request.Cast<CDevPlayback>()) return KeyOf(playback->m_nChannel, playback->m_nSlot);
    if (const auto download = request.Cast<CDevRecordVideo>()) return KeyOf(download->m_nChannel, download->m_nSlot);
    return {};
}

bool CPlaybackStreams::OnRequest(const Request& request) {
    if (const auto key = KeyOfStart(request)) {
        m_keys.Start(key->GetNumber(), request);
    } else if (const auto stop = request.Cast<CDevStopPlayback>()) {
        const Key stopped = KeyOf(stop->m_nChannel, stop->m_nSlot);
        Release(stopped, request->GetSrcCommMdl());
        m_keys.Stop(stopped.GetNumber(), request);
    } else {
        return false;
    }
    return true;
}

void CPlaybackStreams::SendStart(const Request& request) {
    SetOwner(*KeyOfStart(request), request->GetSrcCommMdl());
    Confirm(request);
}

bool CPlaybackStreams::OnInnerMessage(const InnerMessage& message) {
    if (const auto start = message.Cast<CInterF6Playback>()) {
        OnF6PlaybackReq(start);
    } else if (const auto stop = message.Cast<CInterF6StopPlayback>()) {
        OnF6StopPlaybackReq(stop);
    } else {
        return false;
    }
    return true;
}

void CPlaybackStreams::Confirm(const Request& request) {
    if (m_connection.IsP2P()) return m_connection.AnswerItself(request, -2);
    m_connection.SendToConnection(request, kConfirm);
}

// A module has one stream at a time. The one before has ended by itself, if it is still known here.
void CPlaybackStreams::OnF6PlaybackReq(const CRefPtr<CInterF6Playback>& request) {
    const std::string strOwner = request->GetSrcCommMdl();
    {
        std::lock_guard lock(m_mutex);
        std::erase_if(m_owners, [&](const auto& entry) { return entry.first.bF6 && entry.second == strOwner; });
    }
    SendForStart(request, request);
}

// The device may have given the id of a stream that has ended to the next one.
void CPlaybackStreams::OnF6StopPlaybackReq(const CRefPtr<CInterF6StopPlayback>& request) {
    const Key key{true, static_cast<int32_t>(request->m_nStreamObject)};
    if (Release(key, request->GetSrcCommMdl())) m_connection.SendF6Request(request);
}

// --- The two steps of an F6 start

void CPlaybackStreams::SendForStart(const InnerMessage& call, const CRefPtr<CInterF6Playback>& request) {
    {
        std::lock_guard lock(m_mutex);
        m_starts[call->m_nF6Id] = {request, Clock::now()};
    }
    m_connection.SendF6Request(call);
}

CRefPtr<CInterF6Playback> CPlaybackStreams::TakeStart(uint32_t nCallId) {
    std::lock_guard lock(m_mutex);
    const auto start = m_starts.extract(nCallId);
    return start.empty() ? nullptr : start.mapped().request;
}

bool CPlaybackStreams::OnF6Message(const CF6ProtocolAck& frame, const InnerMessage& message, const CPduRef&) {
    if (const auto data = message.Cast<CInterF6PlaybackData>()) {
        OnPlaybackData(data, data->GetTailData().size(), {true, data->m_nSession});
        return true;
    }
    const auto request = message->GetPduKind() == kInterResponse ? TakeStart(frame.m_nRequestId) : nullptr;
    if (!request) return false;
    if (request->m_nStreamObject < 0) {
        OnF6PlaybackSetupResponse(request, message);
    } else {
        OnF6PlaybackPlayResponse(request, message);
    }
    return true;
}

void CPlaybackStreams::OnF6PlaybackSetupResponse(const CRefPtr<CInterF6Playback>& request, const InnerMessage& answer) {
    if (answer->m_nResult < 0) {
        m_connection.Post(answer, request);
        return;
    }
    request->m_nStreamObject = answer->m_nResult;
    SetOwner({true, request->m_nStreamObject}, request->GetSrcCommMdl());
    WriteLog("OnF6PlaybackSetupResponse key = %d", request->m_nStreamObject);
    if (!request->HasSynchronize()) return Destroy(*request);
    CF6JsonFileStreamPlay play;
    play.m_pInput = &request->m_nStreamObject;
    SendForStart(MakeF6Call(play, "fileStream.play"), request);
}

void CPlaybackStreams::OnF6PlaybackPlayResponse(const CRefPtr<CInterF6Playback>& request, const InnerMessage& answer) {
    const bool bPlays = answer->m_nResult >= 0;
    if (bPlays) {
        answer->m_nResult = request->m_nStreamObject;
    } else {
        Destroy(*request);
    }
    WriteLog("OnF6PlaybackPlayResponse key = %d", answer->m_nResult);
    if (m_connection.Post(answer, request) != CoreFrame::kReplyTaken && bPlays) Destroy(*request);
}

void CPlaybackStreams::Destroy(const CInterF6Playback& request) {
    if (!Release({true, request.m_nStreamObject}, request.GetSrcCommMdl())) return;
    CF6JsonFileStreamDestroy destroy;
    destroy.m_pInput = &request.m_nStreamObject;
    m_connection.SendF6Request(MakeF6Call(destroy, "fileStream.factory.destroy"));
}

// Clears away the starts whose requesters have given up. One that has no id yet is kept for a late answer.
void CPlaybackStreams::Poll() {
    constexpr std::chrono::minutes kLatestAnswer(2);
    std::vector<CRefPtr<CInterF6Playback>> unplayed;
    {
        std::lock_guard lock(m_mutex);
        std::erase_if(m_starts, [&](const auto& entry) {
            const F6Start& start = entry.second;
            if (start.request->HasSynchronize()) return false;
            if (start.request->m_nStreamObject < 0) return Clock::now() - start.since > kLatestAnswer;
            unplayed.push_back(start.request);
            return true;
        });
    }
    for (const auto& request : unplayed)
        Destroy(*request);
}

// --- Data

bool CPlaybackStreams::OnFrame(const Answer& frame, uint32_t) {
    if (frame->GetCommand() != CPlaybackData::kCommand) return false;
    if (const auto data = frame.Cast<CPlaybackData>()) {
        OnPlaybackData(data, data->GetExtBuffer().size(), KeyOf(data->m_nChannel, data->m_nSlot));
    }
    return true;
}

void CPlaybackStreams::OnPlaybackData(const CPduRef& data, size_t nBytes, Key key) {
    constexpr size_t kHeaderSize = 32;
    m_connection.AddFlux(static_cast<uint32_t>(nBytes + kHeaderSize));
    std::unique_lock lock(m_mutex);
    const auto it = m_owners.find(key);
    const bool bOwned = it != m_owners.end();
    if (bOwned) data->AddDstCommMdl(it->second);
    lock.unlock();
    if (bOwned) {
        m_connection.Post(data);
    } else if (!key.bF6) {
        m_keys.OnStrayData(key.GetNumber());
    }
}

// --- The table

void CPlaybackStreams::SetOwner(Key key, std::string strOwner) {
    std::lock_guard lock(m_mutex);
    m_owners[key] = std::move(strOwner);
}

bool CPlaybackStreams::Release(Key key, const std::string& strOwner) {
    std::lock_guard lock(m_mutex);
    const auto it = m_owners.find(key);
    if (it == m_owners.end() || it->second != strOwner) return false;
    m_owners.erase(it);
    return true;
}

void CPlaybackStreams::OnSessionDropped() {
    m_keys.Clear();
    std::lock_guard lock(m_mutex);
    m_owners.clear();
    m_starts.clear();
}
