// The registry of all modules.
#pragma once

#include <cstddef>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "framework/cmd_deal_mdl.h"

// Whoever registers a module gives it to the framework, which holds it until it is unregistered. Modules are stopped
// without any lock of the registry.
class CDataCenter {
  public:
    // Starts the command-deal modules and what drains the stream queues. False, and nothing left behind, when a thread
    // can't be made. Modules are taken from now on.
    bool Init(int32_t nCmdDealMdls, std::shared_ptr<const CommandRouteTable> pRoutes);
    // No module is taken any more.
    void CloseRegistry();

    // Binds a module to the command-deal module that serves the module of the given name, or to the next one in turn.
    // The caller starts it. False when it is registered already, or when none is taken.
    bool RegisterCommMdl(const CoreFrame::CCommMdlRef& module, const std::string& strAffinity = {});
    // Stops a module and takes it out. Nothing for an unknown name.
    void UnregisterCommMdl(const std::string& strName);
    CoreFrame::CCommMdlRef FindCommMdl(const std::string& strName) const;  // empty when there is none

    // Binds a module to all command-deal modules. The caller starts it.
    bool RegisterSvrFuncMdl(const CoreFrame::CSvrFuncMdlRef& module);

    // Each stops all modules of its kind. When the last one returns, no thread is inside the framework any more.
    void CleanCommMdls();
    void CleanSvrFuncMdls();
    void CleanCmdDealMdls();

  private:
    void StopCommMdl(const CoreFrame::CCommMdlRef& module);

    mutable std::mutex m_registryMutex;
    bool m_bOpen = false;
    std::map<std::string, CoreFrame::CCommMdlRef> m_commMdls;
    std::map<std::string, CoreFrame::CSvrFuncMdlRef> m_svrFuncMdls;
    std::vector<CoreFrame::CCmdDealMdlRef> m_cmdDealMdls;
    size_t m_nNextCmdDealMdl = 0;
};
