#include "device/features/alarms.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "device/endpoint/api_comm_mdl.h"
#include "protocol/config_messages.h"
#include "runtime/diagnostics.h"

using AX_OS::CRefPtr;
using CoreFrame::CPduRef;

namespace {

constexpr uint8_t kClassByte = 12;

// Devices know no class for all alarms, nor for all of their analytics: each one has to be named.
std::deque<CRefPtr<CDevAlarmEvent>> MakeFollowers(const CDevAlarmEvent& request) {
    constexpr uint8_t kAll[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 18, 19, 20, 156};
    constexpr uint8_t kAnalytics[] = {160, 162, 163, 165};
    const bool bAnalytics = request.m_nClass == kAnalyticsClass;
    if (request.m_nOperation != kSubscribeAlarms || (!bAnalytics && request.m_nClass != kAllAlarmsClass)) return {};

    std::deque<CRefPtr<CDevAlarmEvent>> followers;
    for (const uint8_t nClass : bAnalytics ? std::span<const uint8_t>(kAnalytics) : kAll) {
        const auto& follower = followers.emplace_back(CDevAlarmEvent::Create(0, 0, 0));
        follower->m_nOperation = kSubscribeAlarms;
        follower->m_nClass = nClass;
        follower->m_nByte14 = bAnalytics ? request.m_nByte14 : 0;
        follower->m_nByte15 = bAnalytics ? request.m_nByte15 : 0;
    }
    return followers;
}

// Empty unless the fragments are exactly those from 0 to their number.
CRefPtr<CIAlarmInfo> JoinFragments(const std::vector<CFragmentJoiner::Piece>& pieces, const CIAlarmInfo& last) {
    std::vector<const CDvripPDU*> inOrder(last.m_nFragmentCount);
    size_t nSize = 0;
    for (const auto& piece : pieces) {
        const uint8_t nIndex = piece.Cast<CIAlarmInfo>()->m_nFragmentIndex;
        if (nIndex >= inOrder.size() || std::exchange(inOrder[nIndex], piece.Get())) return nullptr;
        nSize += piece->GetExtBuffer().size();
    }
    const auto whole = CIAlarmInfo::Create(0, 0, nSize);
    whole->m_nKind = last.m_nKind;
    whole->m_nSecondKey = last.m_nSecondKey;
    whole->m_nByte16 = last.m_nByte16;
    whole->m_nPicture = last.m_nPicture;
    whole->m_nMessageId = last.m_nMessageId;
    for (const CDvripPDU* const pPiece : inOrder)
        whole->WriteBytes(whole->GetExtBuffer().size(), pPiece->GetExtBuffer());
    return whole;
}

}  // namespace

CAlarms::CAlarms(IDeviceConnection& connection)
    : CDeviceFeature(connection), m_work(connection.MakeWork([this](uint32_t, EEventKind) { return WorkOff(); })) {}

void CAlarms::Stop() {
    m_work->End();
    std::lock_guard lock(m_mutex);
    m_line.clear();
}

// A subscription that was cut off must not go on over the next link, before its login.
void CAlarms::OnSessionDropped() {
    std::lock_guard lock(m_mutex);
    m_followers.clear();
}

// --- Requests

bool CAlarms::OnRequest(const Request& request) {
    if (!request.Cast<CDevAlarmEvent>()) return false;
    Enqueue(request);
    return true;
}

bool CAlarms::OnInnerMessage(const InnerMessage& message) {
    const uint32_t nId = message->GetInnerId();
    if (nId != kInterF6AlarmSubscribe && nId != kInterF6AlarmVideoDownload && nId != kInterF6AlarmPicDownload)
        return false;
    Enqueue(message);
    return true;
}

void CAlarms::Enqueue(CPduRef request) {
    std::lock_guard lock(m_mutex);
    m_line.push_back(std::move(request));
    if (!std::exchange(m_bWorking, true)) m_work->UpdateEvent(CDeviceWork::kFirstEvent, 0);
}

int32_t CAlarms::WorkOff() {
    constexpr int32_t kPauseMs = 5;
    std::unique_lock lock(m_mutex);
    while (m_followers.empty() && !m_line.empty()) {
        const CPduRef request = std::move(m_line.front());
        m_line.pop_front();
        lock.unlock();
        if (const auto event = request.Cast<CDevAlarmEvent>()) {
            OnAlarmEventReq(event);
        } else if (const auto subscription = request.Cast<CInterF6AlarmSubscribe>()) {
            SendF6RequestWithResult(subscription);
        } else {
            OnConnectReq(request.Cast<CInterPdu>());
        }
        lock.lock();
    }
    m_bWorking = !m_followers.empty();
    if (!m_bWorking) return kWhenRequested;
    const Subscription follower = std::move(m_followers.front());
    m_followers.pop_front();
    lock.unlock();
    m_connection.SendToConnection(follower, kPlain);
    return kPauseMs;
}

void CAlarms::OnAlarmEventReq(const Subscription& request) {
    if (m_connection.IsP2P()) return m_connection.AnswerItself(request, -2);
    if (request->m_nOperation == kQueryAlarms) {
        m_connection.SendToConnection(request, kAskDevice, kClassByte);
    } else if (m_connection.SendToConnection(request, kConfirm) > 0) {
        auto followers = MakeFollowers(*request);
        std::lock_guard lock(m_mutex);
        m_followers = std::move(followers);
    }
}

void CAlarms::SendF6RequestWithResult(const CRefPtr<CInterF6AlarmSubscribe>& request) {
    if (request->m_bSubscribe && !m_connection.OpenSecondSubLink()) return m_connection.RefuseF6Request(request);
    m_connection.SendF6Request(request);
}

// A download can do without the link.
void CAlarms::OnConnectReq(const InnerMessage& request) {
    m_connection.OpenSecondSubLink();
    m_connection.SendF6Request(request);
}

// --- Frames

bool CAlarms::OnFrame(const Answer& frame, uint32_t) {
    if (const auto event = frame.Cast<CDevAlarmEventAck>()) {
        OnAlarmEventAck(event);
    } else if (const auto info = frame.Cast<CIAlarmInfo>()) {
        OnAlarmInfo(info);
    } else if (frame.Cast<CJsonF5Config>()) {
        OnF5Notify(frame);
    } else {
        return false;
    }
    return true;
}

bool CAlarms::OnF6Message(const CF6ProtocolAck& frame, const InnerMessage& message, const CPduRef& call) {
    if (frame.m_nStatus != 0 || !message.Cast<CInterRecordPdu>()) return false;
    if (call) m_connection.Post(message, call);
    HandToEndpoint(message);
    return true;
}

void CAlarms::OnAlarmEventAck(const CRefPtr<CDevAlarmEventAck>& frame) {
    // A GPS report looks like the answer to its subscription, which nobody waits for, but for its line.
    const bool bGpsReport = frame->m_nClass == kGpsClass && !frame->GetExtBuffer().empty();
    if (frame->m_nByte8 == kSubscribeAlarms && !bGpsReport) return;
    if (frame->m_nByte8 == kQueryAlarms) m_connection.NormalAck(frame, CDevAlarmEvent::kCommand, kClassByte);
    HandToEndpoint(frame);
}

void CAlarms::OnAlarmInfo(const AlarmInfo& frame) {
    if (frame->m_nPicture == 0 || frame->m_nFragmentCount == 0) return HandToEndpoint(frame);
    const CFragmentJoiner::Key key{CIAlarmInfo::kCommand, frame->m_nMessageId,
                                   uint64_t{frame->m_nSecondKey} << 16 | frame->m_nKind};
    const auto pieces = m_connection.GetFragments().Add(key, frame, {.nPieces = frame->m_nFragmentCount});
    if (pieces.empty()) return;
    if (const auto whole = JoinFragments(pieces, *frame)) return HandToEndpoint(whole);
    DebugLine("[qvnetsdk] CIAlarmInfo seq error!\n");
}

void CAlarms::OnF5Notify(const Answer& frame) {
    if (frame->GetOperateType() == "Notify") HandToEndpoint(frame);
}
