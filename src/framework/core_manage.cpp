#include "framework/core_manage.h"

#include <algorithm>
#include <chrono>
#include <thread>
#include <utility>

#include "framework/control_func_mdl.h"
#include "framework/event_driver.h"
#include "framework/filter_func_mdls.h"
#include "framework/sdk_data_center.h"
#include "runtime/callback_threads.h"
#include "runtime/diagnostics.h"
#include "runtime/host_lookup.h"
#include "runtime/memory_pool.h"
#include "transport/nat/nat_connection.h"
#include "transport/socket_engine.h"

namespace {

// One for each processor, within bounds.
int32_t GetCmdDealMdlCount() {
    constexpr uint32_t kMaxCount = 6;
    const uint32_t nProcessors = std::thread::hardware_concurrency();
    return static_cast<int32_t>(nProcessors == 0 ? 2 : std::min(nProcessors, kMaxCount));
}

}  // namespace

CSDKManage::CSDKManage(std::shared_ptr<const CommandRouteTable> pRoutes) : m_pRoutes(std::move(pRoutes)) {}

int32_t CSDKManage::Start() {
    const int32_t nResult = IOCPStartup();
    if (nResult != 0) return nResult;
    m_bStarted = true;
    const bool bThreads =
        CCallbackThreads::Connections().Start() && CCallbackThreads::Events().Start() && CHostLookup::Threads().Start();
    if (bThreads && StartDriverPool() && StartModules()) return 0;
    Stop();
    return -1;
}

bool CSDKManage::StartModules() {
    CSDKDataCenter& center = CSDKDataCenter::GetInstance();
    if (!center.Init(GetCmdDealMdlCount(), m_pRoutes)) return false;
    const CoreFrame::CSvrFuncMdlRef modules[] = {new CAlarmFuncMdl, new CConfigFuncMdl, new CControlFuncMdl,
                                                 new CMediaFuncMdl};
    return std::all_of(std::begin(modules), std::end(modules),
                       [&](const auto& module) { return center.RegisterSvrFuncMdl(module) && module->Start(); });
}

// From the outside in: what could bring new work goes first, and each thing before what it stands on.
void CSDKManage::Stop() {
    if (!std::exchange(m_bStarted, false)) return;
    CSDKDataCenter& center = CSDKDataCenter::GetInstance();
    center.ClearAll();
    CCallbackThreads::Events().Stop();
    CCallbackThreads::Connections().Stop();
    StopDriverPool();
    CHostLookup::Threads().Stop();
    CleanModules();
    WQNatGlobalCleanup();
    IOCPCleanup();
    center.Reset();
    CMemeryPool::GetInstance().Clear();
}

void CSDKManage::CleanModules() {
    using Clock = std::chrono::steady_clock;
    const auto start = Clock::now();
    const auto elapsed = [start] {
        return static_cast<int32_t>(
            std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - start).count());
    };
    CSDKDataCenter& center = CSDKDataCenter::GetInstance();
    DebugLine("***********>>>>>>>>>>>>> Ready to Clean CommMdl.\n");
    center.CleanCommMdls();
    DebugLine("***********>>>>>>>>>>>>> Ready to Clean SvrFuncMdl, make time: %d.\n", elapsed());
    center.CleanSvrFuncMdls();
    DebugLine("***********>>>>>>>>>>>>> Ready to Clean CommandDealMdl: %d.\n", elapsed());
    center.CleanCmdDealMdls();
    DebugLine("***********>>>>>>>>>>>>> Finished Cleaning All Mdl: %d.\n", elapsed());
}
