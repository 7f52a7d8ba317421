// The switchboard between communication modules and service-function modules.
//
// A communication module is bound to one command-deal module, a service-function module to all of them. Messages pass
// through pairs of pipes, one pair for each pipe number:
//
//   0 all others    1 media data    2 talk data    3 alarms
//
// What communication modules post takes the first pipe of a pair, to the service-function modules that the routing
// table names. What those post takes the second one, to the communication modules that the message names. A direct
// message that names some goes to them at once, and a stream message into their queues.
#pragma once

#include <atomic>
#include <chrono>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "framework/comm_mdl.h"
#include "framework/command_route_table.h"
#include "framework/message_pipe.h"
#include "framework/svr_func_mdl.h"
#include "runtime/worker.h"

namespace CoreFrame {

class CCmdDealMdl : public AX_OS::IReferable {
  public:
    explicit CCmdDealMdl(std::shared_ptr<const CommandRouteTable> pRoutes);

    bool Start();
    // Asks all threads to end. With several command-deal modules this comes first for each.
    void StopPipeThreads();
    // Returns when no message is being delivered any more, and lets all modules go. They have been stopped before.
    void Stop();

    void AddCommMdl(const CCommMdlRef& module);
    // The module still gets what is under way to it, for two seconds.
    void RemoveCommMdl(const CCommMdlRef& module);
    void AddSvrFuncMdl(const CSvrFuncMdlRef& module);
    void RemoveSvrFuncMdl(const CSvrFuncMdlRef& module);

    int32_t InputFromCommMdl(const CPduRef& pdu);
    int32_t InputFromSvrFuncMdl(const CPduRef& pdu);

  private:
    using Clock = std::chrono::steady_clock;
    struct Removal {
        Clock::time_point due;
        CCommMdlRef module;
    };
    struct PipePair {
        explicit PipePair(CCmdDealMdl& owner);
        CMessagePipe fromCommMdl;
        CMessagePipe fromSvrFuncMdl;
    };
    static constexpr int32_t kPipePairs = 4;

    int32_t RouteCommPdu(const CPduRef& pdu);
    PipePair* SelectPipes(CInnerProtocolStack& pdu);  // null when the routing table gives a pipe that isn't there
    bool HasTarget(const CInnerProtocolStack& pdu) const;

    void DeliverToSvrFuncMdl(const CPduRef& pdu);
    void DeliverToCommMdl(const CPduRef& pdu);
    void DeliverTo(const std::vector<std::string>& svrFuncMdls, const CPduRef& pdu);
    CCommMdlRef FindCommMdl(const std::string& strName) const;

    std::chrono::milliseconds KeepHouse();
    void UnbindRemoved();
    bool PollCommMdls(bool& bBusy);
    void PrintStatistics();
    std::chrono::milliseconds UntilRemoval() const;

    const std::string m_strName;
    const std::shared_ptr<const CommandRouteTable> m_pRoutes;
    std::atomic<bool> m_bRunning{false};

    mutable std::mutex m_mutex;  // guards the modules
    std::map<std::string, CCommMdlRef> m_commMdls;
    std::map<std::string, CSvrFuncMdlRef> m_svrFuncMdls;
    std::deque<Removal> m_removals;

    PipePair m_pipes[kPipePairs];
    Clock::time_point m_statisticsTime = Clock::now();  // for the housekeeper only
    CWorker m_housekeeper;                              // polls modules, and unbinds those that have been removed
};

using CCmdDealMdlRef = AX_OS::CRefPtr<CCmdDealMdl>;

}  // namespace CoreFrame
