#include "framework/data_center.h"

#include <utility>

#include "runtime/callback_threads.h"

using CoreFrame::CCmdDealMdl;
using CoreFrame::CCmdDealMdlRef;
using CoreFrame::CCommMdlRef;
using CoreFrame::CSvrFuncMdlRef;

bool CDataCenter::Init(int32_t nCmdDealMdls, std::shared_ptr<const CommandRouteTable> pRoutes) {
    bool bStarted = CCallbackThreads::Streams().Start();
    std::vector<CCmdDealMdlRef> cmdDealMdls;
    for (int32_t i = 0; bStarted && i < nCmdDealMdls; ++i) {
        cmdDealMdls.emplace_back(new CCmdDealMdl(pRoutes));
        bStarted = cmdDealMdls.back()->Start();
    }
    {
        std::lock_guard lock(m_registryMutex);
        m_cmdDealMdls = std::move(cmdDealMdls);
        m_nNextCmdDealMdl = 0;
        m_bOpen = bStarted;
    }
    if (!bStarted) CleanCmdDealMdls();
    return bStarted;
}

void CDataCenter::CloseRegistry() {
    std::lock_guard lock(m_registryMutex);
    m_bOpen = false;
}

bool CDataCenter::RegisterCommMdl(const CCommMdlRef& module, const std::string& strAffinity) {
    std::lock_guard lock(m_registryMutex);
    if (!m_bOpen || m_cmdDealMdls.empty() || m_commMdls.count(module->GetName()) > 0) return false;
    CCmdDealMdlRef cmdDealMdl;
    const auto affine = m_commMdls.find(strAffinity);
    if (affine != m_commMdls.end()) cmdDealMdl = affine->second->GetCmdDealMdl();
    if (!cmdDealMdl) cmdDealMdl = m_cmdDealMdls[m_nNextCmdDealMdl++ % m_cmdDealMdls.size()];
    cmdDealMdl->AddCommMdl(module);
    m_commMdls[module->GetName()] = module;
    return true;
}

void CDataCenter::UnregisterCommMdl(const std::string& strName) {
    std::unique_lock lock(m_registryMutex);
    const auto node = m_commMdls.extract(strName);
    lock.unlock();
    if (!node.empty()) StopCommMdl(node.mapped());
}

void CDataCenter::StopCommMdl(const CCommMdlRef& module) {
    module->Retire();
    module->Stop();
    const auto cmdDealMdl = module->GetCmdDealMdl();
    if (cmdDealMdl) cmdDealMdl->RemoveCommMdl(module);
}

CCommMdlRef CDataCenter::FindCommMdl(const std::string& strName) const {
    std::lock_guard lock(m_registryMutex);
    const auto it = m_commMdls.find(strName);
    return it == m_commMdls.end() ? nullptr : it->second;
}

bool CDataCenter::RegisterSvrFuncMdl(const CSvrFuncMdlRef& module) {
    std::lock_guard lock(m_registryMutex);
    if (!m_bOpen || !m_svrFuncMdls.try_emplace(module->GetName(), module).second) return false;
    for (const CCmdDealMdlRef& cmdDealMdl : m_cmdDealMdls)
        cmdDealMdl->AddSvrFuncMdl(module);
    return true;
}

void CDataCenter::CleanCommMdls() {
    CloseRegistry();
    std::unique_lock lock(m_registryMutex);
    const auto modules = std::exchange(m_commMdls, {});
    lock.unlock();
    for (const auto& [strName, module] : modules)
        StopCommMdl(module);
}

void CDataCenter::CleanSvrFuncMdls() {
    std::unique_lock lock(m_registryMutex);
    const auto modules = std::exchange(m_svrFuncMdls, {});
    const auto cmdDealMdls = m_cmdDealMdls;
    lock.unlock();
    for (const auto& [strName, module] : modules) {
        for (const CCmdDealMdlRef& cmdDealMdl : cmdDealMdls)
            cmdDealMdl->RemoveSvrFuncMdl(module);
        module->Stop();
    }
}

void CDataCenter::CleanCmdDealMdls() {
    std::unique_lock lock(m_registryMutex);
    const auto cmdDealMdls = std::exchange(m_cmdDealMdls, {});
    lock.unlock();
    for (const CCmdDealMdlRef& cmdDealMdl : cmdDealMdls)
        cmdDealMdl->StopPipeThreads();
    for (const CCmdDealMdlRef& cmdDealMdl : cmdDealMdls)
        cmdDealMdl->Stop();
    CCallbackThreads::Streams().Stop();
}
