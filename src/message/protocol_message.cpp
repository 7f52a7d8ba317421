#include "message/protocol_message.h"

#include <algorithm>

namespace CoreFrame {

std::atomic<uint32_t>& NextSerial() {
    static std::atomic<uint32_t> nNext{0};
    return nNext;
}

CInnerProtocolStack::CInnerProtocolStack()
    : m_strSerial(std::to_string(static_cast<int32_t>(NextSerial()++))), m_created(std::chrono::steady_clock::now()) {}

int64_t CInnerProtocolStack::GetBirthTime() const {
    const auto age = std::chrono::steady_clock::now() - m_created;
    const auto born = (std::chrono::system_clock::now() - age).time_since_epoch();
    return std::chrono::duration_cast<std::chrono::seconds>(born).count();
}

std::string CInnerProtocolStack::GetSrcCommMdl() const {
    std::lock_guard lock(m_mutex);
    return m_strSrcCommMdl;
}

void CInnerProtocolStack::SetSrcCommMdl(std::string strName) {
    std::lock_guard lock(m_mutex);
    m_strSrcCommMdl = std::move(strName);
}

std::string CInnerProtocolStack::GetSrcSvrFuncMdl() const {
    std::lock_guard lock(m_mutex);
    return m_strSrcSvrFuncMdl;
}

void CInnerProtocolStack::SetSrcSvrFuncMdl(std::string strName) {
    std::lock_guard lock(m_mutex);
    m_strSrcSvrFuncMdl = std::move(strName);
}

void CInnerProtocolStack::AddDstCommMdl(std::string strName) {
    std::lock_guard lock(m_mutex);
    m_dstCommMdls.push_back(std::move(strName));
}

size_t CInnerProtocolStack::GetDstCommMdlCount() const {
    std::lock_guard lock(m_mutex);
    return m_dstCommMdls.size();
}

std::vector<std::string> CInnerProtocolStack::GetDstCommMdls() const {
    std::lock_guard lock(m_mutex);
    return m_dstCommMdls;
}

void CInnerProtocolStack::SetPipe(int32_t nPipe) {
    if (nPipe >= 0 && nPipe <= kMaxPipe) m_nPipe = nPipe;
}

void CInnerProtocolStack::SetSynchronize(std::shared_ptr<AX_OS::CSynchronize> pWaiter) {
    std::lock_guard lock(m_mutex);
    m_pWaiter = std::move(pWaiter);
    m_bSynchronous = true;
}

bool CInnerProtocolStack::HasSynchronize() const {
    std::lock_guard lock(m_mutex);
    return m_pWaiter != nullptr;
}

int32_t CInnerProtocolStack::Wait() const {
    std::unique_lock lock(m_mutex);
    const auto pWaiter = m_pWaiter;
    lock.unlock();
    return pWaiter ? pWaiter->Wait(static_cast<uint32_t>(std::max(GetTimeout(), 0))) : 0;
}

EReplyResult CInnerProtocolStack::SetRequestPdu(const CPduRef& request) {
    {
        std::unique_lock lock(request->m_mutex);
        if (request->m_pWaiter && !request->m_linked) {
            request->m_linked = CPduRef(this);
            const auto pWaiter = request->m_pWaiter;
            lock.unlock();  // the sender takes it as soon as it wakes
            pWaiter->Signal();
            return kReplyTaken;
        }
        if (request->m_bSynchronous) return kReplyAbandoned;
    }
    std::lock_guard lock(m_mutex);
    m_linked = request;
    return kReplyUnawaited;
}

CPduRef CInnerProtocolStack::GetRequestPdu() const {
    std::lock_guard lock(m_mutex);
    return m_linked;
}

bool CInnerProtocolStack::DetachSynchronize(CPduRef& reply) {
    std::lock_guard lock(m_mutex);
    const bool bWaited = m_pWaiter != nullptr;
    m_pWaiter.reset();
    reply = std::move(m_linked);
    return bWaited && !reply;
}

std::string CPduSet::AddPdu(const CPduRef& pdu) {
    std::lock_guard lock(m_setMutex);
    if (m_members.try_emplace(pdu->GetSerial(), pdu).second) m_order.push_back(pdu->GetSerial());
    return pdu->GetSerial();
}

size_t CPduSet::GetCount() const {
    std::lock_guard lock(m_setMutex);
    return m_members.size();
}

CPduRef CPduSet::GetNextPdu() {
    std::lock_guard lock(m_setMutex);
    if (m_order.empty()) return nullptr;
    std::rotate(m_order.begin(), m_order.begin() + 1, m_order.end());
    return m_members[m_order.back()];
}

CPduRef CPduSet::GetNextReply() {
    const CPduRef pdu = GetNextPdu();
    return pdu ? pdu->GetRequestPdu() : nullptr;
}

CPduRef CPduSet::FindPdu(const std::string& strSerial) const {
    std::lock_guard lock(m_setMutex);
    const auto it = m_members.find(strSerial);
    return it == m_members.end() ? nullptr : it->second;
}

CPduRef CPduSet::FindReply(const std::string& strSerial) const {
    const CPduRef pdu = FindPdu(strSerial);
    return pdu ? pdu->GetRequestPdu() : nullptr;
}

std::vector<CPduRef> CPduSet::GetMembers() const {
    std::lock_guard lock(m_setMutex);
    std::vector<CPduRef> members;
    for (const auto& [strSerial, pdu] : m_members)
        members.push_back(pdu);
    return members;
}

void CPduSet::SetSynchronize(std::shared_ptr<AX_OS::CSynchronize> pWaiter) {
    for (const CPduRef& member : GetMembers())
        member->SetSynchronize(pWaiter);
    std::lock_guard lock(m_mutex);
    m_pWaiter = std::move(pWaiter);
}

bool CPduSet::DetachSynchronize(CPduRef& reply) {
    for (const CPduRef& member : GetMembers())
        member->SetSynchronize(nullptr);
    std::lock_guard lock(m_mutex);
    m_pWaiter.reset();
    reply.Reset();
    return false;
}

}  // namespace CoreFrame
