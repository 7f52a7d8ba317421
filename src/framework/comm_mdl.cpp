#include "framework/comm_mdl.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <exception>
#include <utility>

#include "framework/cmd_deal_mdl.h"
#include "message/module_name.h"
#include "runtime/callback_threads.h"
#include "runtime/diagnostics.h"

namespace CoreFrame {

namespace {

std::vector<std::unique_ptr<CStreamQueue>> MakeStreams(int32_t nCount) {
    std::vector<std::unique_ptr<CStreamQueue>> streams;
    for (int32_t i = 0; i < nCount; ++i)
        streams.push_back(std::make_unique<CStreamQueue>(GetStreamLimit()));
    return streams;
}

}  // namespace

CCommMdl::CCommMdl(bool bPolled, int32_t nStreamQueues)
    : IModule(MakeModuleId("CommMdl")), m_bPolled(bPolled), m_streams(MakeStreams(nStreamQueues)) {}

CCommMdl::~CCommMdl() = default;

int32_t CCommMdl::PostPdu(const CPduRef& pdu, const CPduRef& request) {
    if (request) {
        const EReplyResult eResult = pdu->SetRequestPdu(request);
        if (eResult != kReplyUnawaited) return eResult;
    }
    pdu->SetSrcCommMdl(GetName());
    const auto cmdDealMdl = GetCmdDealMdl();
    return cmdDealMdl ? cmdDealMdl->InputFromCommMdl(pdu) : kNotRunning;
}

CPduRef CCommMdl::SendPduSync(const CPduRef& request) {
    const auto pWaiter = std::make_shared<AX_OS::CSynchronize>();
    request->SetSynchronize(pWaiter);
    PostAndWait(request, pWaiter);
    CPduRef reply;
    request->DetachSynchronize(reply);
    return reply;
}

void CCommMdl::SendPduSetSync(const AX_OS::CRefPtr<CPduSet>& set) {
    const auto pWaiter = std::make_shared<AX_OS::CMultiSynchronize>(static_cast<int32_t>(set->GetCount()));
    set->SetSynchronize(pWaiter);
    PostAndWait(set, pWaiter);
    CPduRef none;
    set->DetachSynchronize(none);
}

void CCommMdl::PostAndWait(const CPduRef& request, const std::shared_ptr<AX_OS::CSynchronize>& pWaiter) {
    using std::chrono::milliseconds;
    using std::chrono::steady_clock;
    {
        std::lock_guard lock(m_mutex);
        if (m_bRetired) return;
        m_waiters.insert(pWaiter);
    }
    // Posting takes its share of the time when this thread delivers the request itself.
    const auto end = steady_clock::now() + milliseconds(std::max(request->GetTimeout(), 0));
    if (PostPdu(request) == kPosted) {
        const auto left = std::chrono::ceil<milliseconds>(end - steady_clock::now());
        pWaiter->Wait(static_cast<uint32_t>(std::max<int64_t>(left.count(), 0)));
    }
    std::lock_guard lock(m_mutex);
    m_waiters.erase(pWaiter);
}

void CCommMdl::SetPostCallback(AX_OS::CRefPtr<CCmdDealMdl> cmdDealMdl) {
    std::lock_guard lock(m_mutex);
    std::swap(m_cmdDealMdl, cmdDealMdl);  // the old one is let go after the lock
}

AX_OS::CRefPtr<CCmdDealMdl> CCommMdl::GetCmdDealMdl() const {
    std::lock_guard lock(m_mutex);
    return m_cmdDealMdl;
}

void CCommMdl::Retire() {
    {
        std::lock_guard lock(m_mutex);
        m_bRetired = true;
        for (const auto& pWaiter : m_waiters) {
            while (pWaiter->Signal() > 0) {
                // one signal for each reply that is missing
            }
        }
    }
    for (const auto& pStream : m_streams)
        pStream->Close();
}

int32_t CCommMdl::PushStreamPdu(const CPduRef& pdu) {
    int32_t nKey = -1;
    {
        std::lock_guard lock(m_mutex);
        const auto it = m_streamKeys.find(pdu->GetCmdId());
        if (it != m_streamKeys.end()) nKey = it->second;
    }
    CStreamQueue* const pStream = FindStream(nKey);
    if (!pStream) return -1;

    const auto pushed = pStream->Push(pdu);
    if (pushed.bOverflow) OnStreamOverflow(nKey);
    if (pushed.nLevel == 0) return 0;
    OnStreamPushed(nKey, pushed.nLevel);
    if (pStream->Claim(true)) Drain(nKey);
    return 0;
}

bool CCommMdl::DrainStream(int32_t nKey) {
    constexpr int32_t kMessagesInTurn = 64;
    CStreamQueue& queue = *FindStream(nKey);
    for (int32_t i = 0; i < kMessagesInTurn; ++i) {
        CPduRef pdu;
        int32_t nLevel = 0;
        if (!queue.Pop(pdu, nLevel)) return false;
        try {
            OnStreamPopped(nKey, nLevel);
            if (pdu) DealPdu(pdu);
        } catch (const std::exception& error) {
            DebugLine("[qvnetsdk] %s: a stream message was dropped: %s\n", GetName().c_str(), error.what());
        } catch (...) {  // an application's callback may throw anything
            DebugLine("[qvnetsdk] %s: a stream message was dropped\n", GetName().c_str());
        }
        if (!pdu && queue.Leave()) return false;
    }
    return true;
}

// The queue sees to it that one thread at a time drains it. One that is never empty takes turns with the others.
void CCommMdl::Drain(int32_t nKey) {
    static std::atomic<int64_t> s_nTurns{0};
    const auto turn = [self = CCommMdlRef(this), nKey] {
        if (self->DrainStream(nKey)) self->Drain(nKey);
    };
    CCallbackThreads::Streams().Post(++s_nTurns, turn, CCallbackThreads::kOwn);
}

void CCommMdl::SetStreamKey(std::string strCmdId, int32_t nKey) {
    std::lock_guard lock(m_mutex);
    m_streamKeys[std::move(strCmdId)] = nKey;
}

CStreamQueue* CCommMdl::FindStream(int32_t nKey) const {
    return nKey >= 0 && nKey < GetStreamQueueCount() ? m_streams[static_cast<size_t>(nKey)].get() : nullptr;
}

void CCommMdl::HoldStream(int32_t nKey) {
    if (CStreamQueue* pStream = FindStream(nKey)) pStream->Hold(true);
}

void CCommMdl::ReleaseStream(int32_t nKey) {
    CStreamQueue* const pStream = FindStream(nKey);
    if (!pStream) return;
    pStream->Hold(false);
    if (pStream->Claim(false)) Drain(nKey);
}

void CCommMdl::PauseStream(int32_t nKey) {
    if (CStreamQueue* pStream = FindStream(nKey)) pStream->Pause(true);
}

void CCommMdl::ResumeStream(int32_t nKey) {
    if (CStreamQueue* pStream = FindStream(nKey)) pStream->Pause(false);
}

void CCommMdl::ClearStreamQueue(int32_t nKey) {
    if (CStreamQueue* pStream = FindStream(nKey)) pStream->Clear();
}

bool CCommMdl::IsStreamHeld(int32_t nKey) const {
    const CStreamQueue* const pStream = FindStream(nKey);
    return pStream && pStream->IsHeld();
}

}  // namespace CoreFrame
