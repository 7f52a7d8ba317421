#include "framework/cmd_deal_mdl.h"

#include <algorithm>
#include <exception>
#include <iterator>
#include <vector>

#include "message/module_name.h"
#include "runtime/diagnostics.h"
#include "runtime/intervals.h"
#include "runtime/memory_pool.h"

using std::chrono::milliseconds;

namespace CoreFrame {

CCmdDealMdl::PipePair::PipePair(CCmdDealMdl& owner)
    : fromCommMdl("qvnet-service",
                  [&owner](const CPduRef& pdu) {
                      if (pdu->IsDirect() && pdu->GetDstCommMdlCount() > 0) {
                          owner.DeliverToCommMdl(pdu);
                      } else {
                          owner.DeliverToSvrFuncMdl(pdu);
                      }
                  }),
      fromSvrFuncMdl("qvnet-deliver", [&owner](const CPduRef& pdu) { owner.DeliverToCommMdl(pdu); }) {}

CCmdDealMdl::CCmdDealMdl(std::shared_ptr<const CommandRouteTable> pRoutes)
    : m_strName(MakeModuleId("CmdDealMdl")),
      m_pRoutes(std::move(pRoutes)),
      m_pipes{PipePair(*this), PipePair(*this), PipePair(*this), PipePair(*this)} {}

bool CCmdDealMdl::Start() {
    // The loss of a device is told once, through this pipe.
    m_bRunning = m_pipes[0].fromCommMdl.Start() && m_housekeeper.Start("qvnet-house", [this] { return KeepHouse(); });
    return m_bRunning;
}

void CCmdDealMdl::StopPipeThreads() {
    m_bRunning = false;
    for (PipePair& pair : m_pipes) {
        pair.fromCommMdl.StopThread();
        pair.fromSvrFuncMdl.StopThread();
    }
}

void CCmdDealMdl::Stop() {
    StopPipeThreads();
    m_housekeeper.Stop();
    for (PipePair& pair : m_pipes) {
        pair.fromCommMdl.Join();
        pair.fromSvrFuncMdl.Join();
    }

    std::unique_lock lock(m_mutex);
    const auto commMdls = std::exchange(m_commMdls, {});
    const auto svrFuncMdls = std::exchange(m_svrFuncMdls, {});
    const auto removals = std::exchange(m_removals, {});
    lock.unlock();
    for (const auto& [strName, module] : commMdls)
        module->SetPostCallback(nullptr);
    for (const auto& [strName, module] : svrFuncMdls)
        module->RemovePostCallback(this);
}

void CCmdDealMdl::AddCommMdl(const CCommMdlRef& module) {
    module->SetPostCallback(CCmdDealMdlRef(this));
    std::unique_lock lock(m_mutex);
    m_commMdls[module->GetName()] = module;
    lock.unlock();
    if (module->IsPolled()) m_housekeeper.Wake();
}

void CCmdDealMdl::RemoveCommMdl(const CCommMdlRef& module) {
    std::unique_lock lock(m_mutex);
    m_removals.push_back({Clock::now() + milliseconds(Intervals().nRemovalHoldMs), module});
    lock.unlock();
    m_housekeeper.Wake();
}

void CCmdDealMdl::AddSvrFuncMdl(const CSvrFuncMdlRef& module) {
    module->AddPostCallback(CCmdDealMdlRef(this));
    std::lock_guard lock(m_mutex);
    m_svrFuncMdls[module->GetName()] = module;
}

void CCmdDealMdl::RemoveSvrFuncMdl(const CSvrFuncMdlRef& module) {
    {
        std::lock_guard lock(m_mutex);
        m_svrFuncMdls.erase(module->GetName());  // the caller holds it
    }
    module->RemovePostCallback(this);
}

// --- Posting

int32_t CCmdDealMdl::InputFromCommMdl(const CPduRef& pdu) {
    const auto set = pdu.Cast<CPduSet>();
    if (!set) return RouteCommPdu(pdu);
    int32_t nResult = kPosted;
    for (size_t i = set->GetCount(); i > 0; --i) {
        const CPduRef member = set->GetNextPdu();
        member->SetSrcCommMdl(set->GetSrcCommMdl());
        nResult = RouteCommPdu(member);
    }
    return nResult;
}

int32_t CCmdDealMdl::RouteCommPdu(const CPduRef& pdu) {
    if (!m_bRunning) return kNotRunning;
    if (pdu->IsStream()) {
        DeliverToCommMdl(pdu);
        return kPosted;
    }
    PipePair* const pPipes = SelectPipes(*pdu);
    return pPipes ? pPipes->fromCommMdl.Push(pdu) : kPosted;
}

// A service-function module posts to every command-deal module. The message travels only where one of its targets is.
int32_t CCmdDealMdl::InputFromSvrFuncMdl(const CPduRef& pdu) {
    if (!m_bRunning) return kNotRunning;
    PipePair* const pPipes = SelectPipes(*pdu);
    return pPipes && HasTarget(*pdu) ? pPipes->fromSvrFuncMdl.Push(pdu) : kPosted;
}

CCmdDealMdl::PipePair* CCmdDealMdl::SelectPipes(CInnerProtocolStack& pdu) {
    int32_t nPipe = pdu.GetPipe();
    if (nPipe < 0 || nPipe >= kPipePairs) {
        nPipe = m_pRoutes->FindPipe(pdu);
        pdu.SetPipe(nPipe);
    }
    return nPipe >= 0 && nPipe < kPipePairs ? &m_pipes[nPipe] : nullptr;
}

bool CCmdDealMdl::HasTarget(const CInnerProtocolStack& pdu) const {
    auto targets = pdu.GetDstCommMdls();
    // Next functions are bound everywhere: the message takes the road on which it came.
    if (!m_pRoutes->FindNextFunctions(pdu).empty()) targets = {pdu.GetSrcCommMdl()};
    std::lock_guard lock(m_mutex);
    return std::any_of(targets.begin(), targets.end(),
                       [this](const std::string& strName) { return m_commMdls.count(strName) > 0; });
}

// --- Delivery

void CCmdDealMdl::DeliverToSvrFuncMdl(const CPduRef& pdu) {
    DeliverTo(m_pRoutes->FindDealFunctions(*pdu), pdu);
}

void CCmdDealMdl::DeliverToCommMdl(const CPduRef& pdu) {
    const auto nextFunctions = m_pRoutes->FindNextFunctions(*pdu);
    if (!nextFunctions.empty()) return DeliverTo(nextFunctions, pdu);
    for (const std::string& strName : pdu->GetDstCommMdls()) {
        const CCommMdlRef module = FindCommMdl(strName);
        if (!module) continue;
        if (pdu->IsStream()) {
            module->PushStreamPdu(pdu);
        } else if (pdu->IsMarked()) {
            module->DealMarkedPdu(pdu);
        } else {
            module->DealPdu(pdu);
        }
    }
}

void CCmdDealMdl::DeliverTo(const std::vector<std::string>& svrFuncMdls, const CPduRef& pdu) {
    for (const std::string& strName : svrFuncMdls) {
        std::unique_lock lock(m_mutex);
        const auto it = m_svrFuncMdls.find(strName);
        const CSvrFuncMdlRef module = it == m_svrFuncMdls.end() ? nullptr : it->second;
        lock.unlock();
        if (module) module->DealPdu(pdu);
    }
}

CCommMdlRef CCmdDealMdl::FindCommMdl(const std::string& strName) const {
    std::lock_guard lock(m_mutex);
    const auto it = m_commMdls.find(strName);
    return it == m_commMdls.end() ? nullptr : it->second;
}

// --- Housekeeping

milliseconds CCmdDealMdl::KeepHouse() {
    UnbindRemoved();
    bool bBusy = false;
    const bool bPolled = PollCommMdls(bBusy);
    PrintStatistics();
    const bool bPoolKeepsSome = CMemeryPool::GetInstance().Shrink();
    if (!bPolled && !bPoolKeepsSome) return UntilRemoval();
    return std::min(UntilRemoval(), milliseconds(bBusy ? Intervals().nBusyPollMs : Intervals().nPollMs));
}

void CCmdDealMdl::UnbindRemoved() {
    std::vector<CCommMdlRef> removed;
    {
        const auto now = Clock::now();
        std::lock_guard lock(m_mutex);
        while (!m_removals.empty() && m_removals.front().due <= now) {
            removed.push_back(std::move(m_removals.front().module));
            m_removals.pop_front();
            m_commMdls.erase(removed.back()->GetName());
        }
    }
    for (const CCommMdlRef& module : removed)
        module->SetPostCallback(nullptr);
}

// False when no module wants to be polled.
bool CCmdDealMdl::PollCommMdls(bool& bBusy) {
    std::vector<CCommMdlRef> polled;
    {
        std::lock_guard lock(m_mutex);
        for (const auto& [strName, module] : m_commMdls) {
            if (module->IsPolled()) polled.push_back(module);
        }
    }
    for (const CCommMdlRef& module : polled) {
        if (!m_bRunning) break;
        try {
            bBusy |= module->Poll();
        } catch (const std::exception& error) {
            DebugLine("[qvnetsdk] %s: %s\n", module->GetName().c_str(), error.what());
        } catch (...) {  // an application's callback may throw anything
            DebugLine("[qvnetsdk] %s: polling threw\n", module->GetName().c_str());
        }
    }
    return !polled.empty();
}

void CCmdDealMdl::PrintStatistics() {
    constexpr std::chrono::seconds kInterval(20);
    const auto now = Clock::now();
    if (now - m_statisticsTime <= kInterval) return;
    m_statisticsTime = now;
    std::unique_lock lock(m_mutex);
    const size_t nModules = m_commMdls.size();
    lock.unlock();
    for (int32_t i = 0; i < 2 * kPipePairs; ++i) {
        const PipePair& pair = m_pipes[i / 2];
        const size_t nMessages = (i % 2 == 0 ? pair.fromCommMdl : pair.fromSvrFuncMdl).GetSize();
        if (nMessages == 0) continue;
        DebugLine("<<<****** ****** [NetSDK][%s( mdl num:%d )] inner pipe ( %d ) data number :%d  ****** ******>>>\n",
                  m_strName.c_str(), static_cast<int32_t>(nModules), i, static_cast<int32_t>(nMessages));
    }
}

milliseconds CCmdDealMdl::UntilRemoval() const {
    std::lock_guard lock(m_mutex);
    if (m_removals.empty()) return CWorker::kUntilWoken;
    return std::max(std::chrono::ceil<milliseconds>(m_removals.front().due - Clock::now()), milliseconds(0));
}

}  // namespace CoreFrame
