/*
 * Hands each message to the registered command-deal modules and merges their answers into one
 * code, once a reply has been offered to its request. One mutex guards the list of modules, and
 * posting holds it only to copy that list.
 */
#include "framework/svr_func_mdl.h"

#include <utility>

#include "framework/cmd_deal_mdl.h"

namespace CoreFrame {

CSvrFuncMdl::CSvrFuncMdl(std::string strName) : IModule(std::move(strName)) {}

CSvrFuncMdl::~CSvrFuncMdl() = default;

int32_t CSvrFuncMdl::PostPdu(const CPduRef& pdu, const CPduRef& request) {
    int32_t nResult = kReplyUnawaited;
    if (request) nResult = pdu->SetRequestPdu(request);
    if (nResult != kReplyUnawaited) return nResult;

    pdu->SetSrcSvrFuncMdl(GetName());
    std::unique_lock lock(m_mutex);
    // The copy keeps each module alive during its call, and lets a module add or remove callbacks
    // from within it without a deadlock.
    const auto cmdDealMdls = m_cmdDealMdls;
    lock.unlock();
    for (const auto& cmdDealMdl : cmdDealMdls) {
        const int32_t nPosted = cmdDealMdl->InputFromSvrFuncMdl(pdu);
        // A refusal outlasts a later success: the answers 0, -1, 0 take the result from 2 to 0, -1
        // and -1.
        if (nResult == kPosted || nPosted < nResult) nResult = nPosted;
    }
    return nResult;
}

void CSvrFuncMdl::AddPostCallback(AX_OS::CRefPtr<CCmdDealMdl> cmdDealMdl) {
    std::lock_guard lock(m_mutex);
    m_cmdDealMdls.push_back(std::move(cmdDealMdl));
}

void CSvrFuncMdl::RemovePostCallback(const CCmdDealMdl* pCmdDealMdl) {
    AX_OS::CRefPtr<CCmdDealMdl> removed;  // let go after the lock
    std::lock_guard lock(m_mutex);
    std::erase_if(m_cmdDealMdls, [&](auto& cmdDealMdl) {
        if (cmdDealMdl.Get() != pCmdDealMdl) return false;
        removed = std::move(cmdDealMdl);
        return true;
    });
}

}  // namespace CoreFrame
