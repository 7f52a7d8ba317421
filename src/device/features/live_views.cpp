#include "device/features/live_views.h"

#include <algorithm>
#include <array>
#include <utility>

#include "framework/sdk_data_center.h"
#include "protocol/config_messages.h"
#include "qvnet/login.h"
#include "runtime/address.h"
#include "runtime/byte_writer.h"
#include "runtime/diagnostics.h"
#include "runtime/log_writer.h"

using AX_OS::CRefPtr;
using CoreFrame::CCommMdlRef;
using std::chrono::milliseconds;

namespace {

constexpr uint32_t kFirstVersionWithLinks = 5;  // older devices send everything over the main link

bool StreamsOnMainLink(const CDeviceCommInfo& info) {
    return info.nVersion < kFirstVersionWithLinks || info.nLoginKind == QVNET_LOGIN_ADDRESS_OLD ||
           info.nLoginKind == QVNET_LOGIN_SERIAL_OLD || info.nLoginKind == QVNET_LOGIN_P2P;
}

// What a request for datagrams has in place of the stream of each channel.
void WriteDatagramBlock(CRealPlay& request, const CNetAddress& receiver) {
    std::array<uint8_t, 40> block{};
    CFieldWriter fields(block.data(), block.size());
    fields.U32At(0, receiver.nAddress);
    fields.U16At(4, receiver.nPort);
    fields.U8At(6, static_cast<uint8_t>(request.m_nChannel));
    fields.U8At(7, static_cast<uint8_t>(request.m_nStart));
    fields.U8At(8, static_cast<uint8_t>(request.m_nStreamType));
    request.m_nNoExtension = 1;
    request.WriteBytes(0, block);
}

}  // namespace

CLiveViews::CLiveViews(IDeviceConnection& connection)
    : CDeviceFeature(connection), m_work(connection.MakeWork([this](uint32_t, EEventKind) { return RunJobs(); })) {}

void CLiveViews::Stop() {
    m_work->End();
    m_pQueue->Close();
}

void CLiveViews::OnSessionDropped() {
    m_slots.Clear();
    const bool bOver = m_work->IsStopped();
    std::unique_lock lock(m_mutex);
    const auto setups = std::exchange(m_setups, {});
    m_bOver |= bOver;
    lock.unlock();
    for (const auto& [nCallId, setup] : setups) {
        for (const Order& order : setup.orders)
            AnswerOrder(order, kRefused);
    }
    if (bOver) RunJobs();  // nobody else does any more, and none of them waits now
}

// --- Requests

bool CLiveViews::OnRequest(const Request& request) {
    const auto play = request.Cast<CRealPlay>();
    if (!play || play->m_nMode == CRealPlay::kSnapshot) return false;
    const Order order{play,
                      {play->m_nChannel, play->m_nStreamType},
                      m_slots.GetEra(),
                      Clock::now() + milliseconds(play->GetTimeout())};
    if (order.key.nStream >= CVideoChannel::kStreams) {
        AnswerOrder(order, kRefused);
    } else if (play->m_nStart == 1) {
        AddJob([this, order] { return StartRealPlay(order); });
    } else {
        AddJob([this, order] {
            StopRealPlay(order);
            return true;
        });
    }
    return true;
}

void CLiveViews::AddJob(Job job) {
    {
        std::lock_guard lock(m_mutex);
        m_jobs.push_back(std::move(job));
    }
    m_work->UpdateEvent(CDeviceWork::kFirstEvent, 0);
}

int32_t CLiveViews::RunJobs() {
    constexpr int32_t kMostMs = 50;
    // One whose link hangs lets the others go first. But many that are started at once go one after the other, however
    // long that takes: a device takes few connections at a time, and may soon close those that nobody claims.
    constexpr milliseconds kPatience(250);
    std::vector<Job> waiting;
    for (;;) {
        Job job;  // let go after the lock, with the links that it may hold
        std::unique_lock lock(m_mutex);
        if (!m_jobs.empty()) {
            job = std::move(m_jobs.front());
            m_jobs.pop_front();
            lock.unlock();
            const bool bDone = job();
            lock.lock();
            if (bDone) {
                m_nPauseMs = 0;
                continue;
            }
            waiting.push_back(std::move(job));
            if (Clock::now() - std::exchange(m_openingTime, Clock::time_point::max()) >= kPatience) continue;
        }
        if (waiting.empty()) return kWhenRequested;
        for (; !waiting.empty(); waiting.pop_back())
            m_jobs.push_front(std::move(waiting.back()));
        if (!m_bOver) return m_nPauseMs = std::min(m_nPauseMs + 1, kMostMs);
    }
}

void CLiveViews::AnswerOrder(const Order& order, EStatus eStatus) {
    const auto answer = CRealPlayAck::Create(eStatus == kPlaying ? 0 : -2);
    answer->m_nResult = eStatus;
    m_connection.Post(answer, order.request);
}

// The module that has sent a start. Empty when it has been stopped meanwhile: its stop may even have come first.
CCommMdlRef CLiveViews::FindView(const Order& order) {
    const auto module = CSDKDataCenter::GetInstance().FindCommMdl(order.request->GetSrcCommMdl());
    const auto* const pView = dynamic_cast<const ILiveView*>(module.Get());
    return pView && pView->IsStopped() ? nullptr : module;
}

// Until when a start may wait for its link, so that its sender still hears of a failure.
CLiveViews::Clock::time_point CLiveViews::GetLinkEnd(const Order& order) {
    constexpr int64_t kAnswerMs = 100;
    return order.end - milliseconds(std::min(int64_t{order.request->GetTimeout()} / 2, kAnswerMs));
}

uint8_t CLiveViews::GetTransport(const CDeviceCommInfo& info) {
    return info.nLoginKind == QVNET_LOGIN_UDP ? 1 : info.nLoginKind == QVNET_LOGIN_MULTICAST ? 2 : 0;
}

// --- Starting

// Begins anew after each wait for the link: much may have changed.
bool CLiveViews::StartRealPlay(const Order& order) {
    const auto refuse = [&] {
        AnswerOrder(order, kRefused);
        return true;
    };
    const auto info = m_connection.GetDeviceInfo();
    if (!m_connection.IsLoggedIn() || order.nEra != m_slots.GetEra()) {
        WriteLog("DEVICE OFFLINE %s:%u %u, CANT PLAY", info.strAddress.c_str(), info.nPort, order.key.nChannel);
        return refuse();
    }
    const CCommMdlRef view = FindView(order);
    const Channel channel = m_connection.GetChannel(order.key.nChannel);
    if (!view && channel) channel->StopOpening();
    if (!view || !channel) return refuse();
    m_nChannelCount = info.nChannelCount;

    // Another start of the combined view may ask for other pictures, but not one that is repeated.
    CStreamSlot slot = m_slots.GetStreamSlot(order.key);
    const bool bRepeated = slot.IsActive() && std::ranges::count(*slot.watchers, view) > 0;
    if (bRepeated || order.key.nChannel != info.nChannelCount) {
        if (slot.IsActive()) {
            slot.AddWatcher(view);
            AnswerOrder(order, m_slots.SetStreamSlot(order.key, slot, order.nEra) ? kPlaying : kRefused);
            return true;
        }
        if (JoinSetup(order)) return true;
    }
    const int32_t nLink = OpenLink(order, info, *channel);
    if (nLink == 0) {
        m_openingTime = channel->GetOpeningTime();
        return false;
    }
    if (nLink < 0) return refuse();
    const bool bF6 = order.request->m_nF6 == 1;
    if (bF6 && SendSetup(order, info)) return true;  // the answer follows the device's
    if (!bF6 && StartStream(order, view, info, channel)) return true;
    ReleaseLink(order);
    return refuse();
}

// 0 as long as the link is being opened, then 1, or -1. 1 also when the stream needs no link of its own, or the device
// will open it.
int32_t CLiveViews::OpenLink(const Order& order, const CDeviceCommInfo& info, CVideoChannel& channel) {
    if (StreamsOnMainLink(info)) {
        channel.UseConnection(order.key.nStream);  // the login may have opened one all the same
        return 1;
    }
    if (info.nListenServerId > 0) {
        channel.MarkWaitingReverse();
        return 1;
    }
    if (order.key.nChannel == info.nChannelCount) return 1;

    const CRealPlay& request = *order.request;
    // The datagrams come on the same network.
    const auto mainLink = m_connection.GetLink(kMainLink).Cast<CSDKTcpClient>();
    const std::string strLocal = mainLink ? Ipv4ToText(mainLink->GetLocalAddress().nAddress) : "";
    if (info.nLoginKind == QVNET_LOGIN_MULTICAST) {
        const bool bOpen =
            channel.OpenDatagramLink(order.key.nStream, {.bMulticast = true,
                                                         .strAddress = request.m_strMediaAddress,
                                                         .nPort = request.m_nMediaPort + request.m_nChannel,
                                                         .strLocal = strLocal,
                                                         .strSource = info.strAddress});
        return bOpen ? 1 : -1;
    }
    if (info.nLoginKind == QVNET_LOGIN_UDP) {
        const bool bOpen =
            mainLink && channel.OpenDatagramLink(order.key.nStream, {.strAddress = request.m_strMediaAddress,
                                                                     .nPort = request.m_nMediaPort,
                                                                     .strLocal = strLocal});
        return bOpen ? 1 : -1;
    }
    const CVideoChannel::Target target{info.nLoginKind == QVNET_LOGIN_SERIAL, info.strAddress, info.nPort,
                                       info.nSessionId};
    return channel.PollConnect(order.key.nStream, target, info.bClaimWait, GetLinkEnd(order));
}

// False when the device isn't asked. Else the start is finished before any other job.
bool CLiveViews::StartStream(const Order& order, const CCommMdlRef& view, const CDeviceCommInfo& info,
                             const Channel& channel) {
    if (!order.request->HasSynchronize()) return false;  // opening the link took too long: nobody would end the stream
    // The slot comes first: the device may be faster than this thread.
    const CStreamSlot before = m_slots.GetStreamSlot(order.key);
    CStreamSlot slot{0, before.watchers};
    slot.AddWatcher(view);
    if (!m_slots.SetStreamSlot(order.key, slot, order.nEra)) return false;
    if (!SendRealPlayCommand(order, info, *channel)) {
        m_slots.SetStreamSlot(order.key, before, order.nEra);
        return false;
    }
    std::lock_guard lock(m_mutex);
    m_jobs.push_front([this, order, before, channel] { return FinishStart(order, before, channel); });
    return true;
}

// A device that has registered itself opens the link of a channel when it is asked for the stream.
bool CLiveViews::FinishStart(const Order& order, const CStreamSlot& before, const Channel& channel) {
    const auto info = m_connection.GetDeviceInfo();
    const bool bNeedsLink = info.nListenServerId > 0 && !StreamsOnMainLink(info) &&
                            order.key.nChannel != info.nChannelCount && info.nChannelCount > 1;
    if (bNeedsLink && channel->GetState() == CVideoChannel::kNoLink) {
        if (order.nEra == m_slots.GetEra() && Clock::now() < GetLinkEnd(order)) return false;
        WriteLog("StartRealPlay wait reverse connection FAIL, device = %s, channel = %u, state = %u.",
                 info.registration.strSerial.c_str(), order.key.nChannel, channel->GetState());
        if (m_slots.SetStreamSlot(order.key, before, order.nEra)) TakeBack(order, info, *channel);
        ReleaseLink(order);
        AnswerOrder(order, kRefused);
        return true;
    }
    const auto keyFrame = CSetIFrame::Create();
    keyFrame->m_nChannel = static_cast<uint8_t>(order.key.nChannel);
    keyFrame->m_nStreamType = static_cast<uint8_t>(order.key.nStream);
    m_connection.SendToConnection(keyFrame, kPlain);
    AnswerOrder(order, kPlaying);
    return true;
}

// --- Stopping

// Else the device would go on streaming, and dialling.
void CLiveViews::TakeBack(const Order& start, const CDeviceCommInfo& info, const CVideoChannel& channel) {
    Order stop = start;
    stop.request = CRealPlay::Create();
    stop.request->m_nChannel = start.key.nChannel;
    stop.request->m_nStreamType = start.key.nStream;
    SendRealPlayCommand(stop, info, channel);
}

void CLiveViews::StopRealPlay(const Order& order) {
    const uint32_t nEra = m_slots.GetEra();
    CStreamSlot slot = m_slots.GetStreamSlot(order.key);
    if (slot.IsActive()) {
        slot.RemoveWatcher(order.request->GetSrcCommMdl());
        const bool bLast = m_slots.SetStreamSlot(order.key, slot, nEra) && !slot.IsActive();
        const Channel channel = bLast && !m_connection.IsP2P() ? m_connection.GetChannel(order.key.nChannel) : nullptr;
        if (channel) channel->ReleaseConnection(order.key.nStream);  // the device may close it with the stream
        if (channel && order.request->m_nF6 == 1) {
            EndSession(slot.nStreamId);
        } else if (channel) {
            SendRealPlayCommand(order, m_connection.GetDeviceInfo(), *channel);
        }
    }
    ReleaseLink(order);
    AnswerOrder(order, kPlaying);
}

// With the last view that watches the stream or waits for it. A datagram link ends then.
void CLiveViews::ReleaseLink(const Order& order) {
    if (m_slots.GetStreamSlot(order.key).IsActive()) return;
    {
        std::lock_guard lock(m_mutex);
        for (const auto& [nCallId, setup] : m_setups) {
            if (setup.orders.front().key == order.key) return;
        }
    }
    for (const Channel& channel : m_connection.GetChannels()) {
        if (channel->GetChannel() != order.key.nChannel) continue;
        channel->ReleaseConnection(order.key.nStream);
        channel->CloseDatagramLink(order.key.nStream);
    }
}

// Tells the device which channels shall send the stream of this index. The order's own slot says so already.
bool CLiveViews::SendRealPlayCommand(const Order& order, const CDeviceCommInfo& info, const CVideoChannel& channel) {
    CRealPlay& request = *order.request;
    const uint32_t nCount = std::min<uint32_t>(info.nChannelCount, CRealPlay::kMaxChannels);
    request.m_nChannelCount = static_cast<int32_t>(nCount);
    for (uint32_t i = 0; i < nCount; ++i) {
        request.m_channelCodes[i] = m_slots.GetStreamSlot({i, order.key.nStream}).IsActive() ? 1 : 0;
        request.m_channelBytes[i] = static_cast<uint8_t>(order.key.nStream);
    }
    if (order.key.nChannel < request.m_channelCodes.size()) {
        request.m_channelCodes[order.key.nChannel] = request.m_nStart == 1 ? 1 : 0;
    }
    request.m_nTransport = GetTransport(info);
    if (info.nLoginKind == QVNET_LOGIN_UDP) {
        WriteDatagramBlock(request, channel.GetLocalAddress(order.key.nStream));
    } else if (info.nLoginKind == QVNET_LOGIN_MULTICAST && info.nVersion < kFirstVersionWithLinks) {
        WriteDatagramBlock(request, {});
    } else if (order.key.nChannel >= CRealPlay::kMaxChannels && order.key.nChannel != info.nChannelCount) {
        return false;  // the request has no place for it
    }
    return m_connection.SendToConnection(order.request, kPlain) >= 0;
}

// --- Data

bool CLiveViews::OnFrame(const Answer& frame, uint32_t nSlot) {
    if (frame->GetCommand() != CRealMedia::kCommand) return false;
    const auto piece = frame.Cast<CRealMedia>();
    if (!piece || piece->m_nStreamType == CRealMedia::kSnapshot) return false;
    OnMediaData(piece, nSlot);
    return true;
}

void CLiveViews::OnMediaData(const CRefPtr<CRealMedia>& piece, uint32_t nSlot) {
    constexpr uint32_t kCombinedMark = 99, kMostChannelsWithMark = 32;
    const uint32_t nCount = m_nChannelCount;
    if (nSlot >= CVideoChannel::kFirstSlot) {
        OnRealStream(piece, nSlot - CVideoChannel::kFirstSlot, piece->m_nStreamType);
    } else if (piece->m_nChannel == nCount || (piece->m_nChannel == kCombinedMark && nCount <= kMostChannelsWithMark)) {
        OnRealStream(piece, nCount, 0);
    } else {
        OnRealStream(piece, piece->m_nChannel, piece->m_nStreamType);
    }
}

void CLiveViews::OnRealStream(const CRefPtr<CRealMedia>& piece, uint32_t nChannel, uint8_t nStreamType) {
    static constexpr std::array<uint8_t, CVideoChannel::kStreams> kStreamTypes = {0, 5, 6, 7};
    const auto it = std::ranges::find(kStreamTypes, nStreamType);
    if (it == kStreamTypes.end()) {
        return DebugLine("[KoNetSDK]Received Unexpected Real Stream Type = %d!\n", nStreamType);
    }
    const size_t nBytes = piece->GetExtBuffer().size();
    CStreamSlot slot = m_slots.GetStreamSlot({nChannel, static_cast<uint32_t>(it - kStreamTypes.begin())});
    if (nBytes == 0 || !slot.IsActive()) return;
    m_connection.AddFlux(static_cast<uint32_t>(nBytes + CFrame::kHeaderSize));
    m_pQueue->Push(piece, nBytes, std::move(slot.watchers));
}

bool CLiveViews::OnF6Message(const CF6ProtocolAck& frame, const InnerMessage& message, const CoreFrame::CPduRef&) {
    if (const auto piece = message.Cast<CInterF6RealVideo>()) {
        OnF6RealData(piece);
        return true;
    }
    return message->GetPduKind() == kInterResponse && TakeSetupAnswer(frame.m_nRequestId, message);
}

// The data of a combined view may name the group that it was set up with.
void CLiveViews::OnF6RealData(const CRefPtr<CInterF6RealVideo>& piece) {
    const auto own = m_slots.FindStreamSlot(static_cast<uint32_t>(piece->m_nChannel), piece->m_nSession);
    CWatchers watchers = own.value_or(nullptr);
    if (!watchers) watchers = m_slots.FindStreamSlot(m_nChannelCount, piece->m_nSession).value_or(nullptr);
    const size_t nBytes = piece->GetTailData().size();
    if (own || watchers) m_connection.AddFlux(static_cast<uint32_t>(nBytes + CFrame::kHeaderSize));
    if (watchers && nBytes > 0) m_pQueue->Push(piece, nBytes, std::move(watchers));
}
