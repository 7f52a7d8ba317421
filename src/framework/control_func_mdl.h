// The service-function module that opens device sessions, and restores those that are lost.
//
// A lost session takes this way:
//
//   lost ──5 s──> the application is told ──> restoring: a reconnect message to the device connection every 10 s
//                          │                                          │ the device is back
//                          └─ without a ReconnectCallBack, or when    └─> live views and alarms are asked for again,
//                             the device dials in itself: ended           the application is told
//
// Before a login ends like that, the application gets the events that have come: for 10 s at most.
//
// Live views that the device refuses when it is back are asked for again every 10 s.
//
// A connection that is there already answers a reconnect message by saying so again. So it doesn't matter when one
// comes back too early: the message is repeated until its answer is heard.
//
// Nothing of this waits for another login: what may take its time runs on threads of its own, in order for each login.
#pragma once

#include <chrono>
#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <vector>

#include "framework/session_interfaces.h"
#include "framework/svr_func_mdl.h"
#include "message/inner_messages.h"
#include "protocol/login_messages.h"
#include "runtime/callback_threads.h"
#include "runtime/worker.h"

class CControlFuncMdl final : public CoreFrame::CSvrFuncMdl {
  public:
    CControlFuncMdl() : CSvrFuncMdl("control.svrfun") {}
    ~CControlFuncMdl() override { Stop(); }

    bool Start() override;
    void Stop() override;
    void DealPdu(const CoreFrame::CPduRef& pdu) override;

  private:
    using Clock = std::chrono::steady_clock;
    using Offline = AX_OS::CRefPtr<CInterDeviceDiscon>;
    struct Lost {
        Clock::time_point due;  // when to look at it
        Offline message;
        bool bEventsTold = false;
    };
    struct Reconnecting {
        std::string strModule;  // the device connection that shall connect again
        uint32_t nLosses = 0;
    };

    // Opening sessions.
    void Login(const AX_OS::CRefPtr<CDvripLogin>& request);
    void QueryDDNS(const AX_OS::CRefPtr<IDvripRequst>& request);
    void PassOn(const AX_OS::CRefPtr<IDvripRequst>& request, const std::string& strModule);
    static AX_OS::CRefPtr<IApiCommMdl> FindApiMdl(const IDvripRequst& request);
    static std::string OpenModule(EModuleKind eKind, const IApiCommMdl& apiMdl);

    // Events of devices.
    void DeviceOffline(const Offline& message);
    void DeviceConnect(const CDeviceEvent& device, const std::string& strModule);

    // Lost sessions.
    std::chrono::milliseconds onDealBusiness();
    void HandleRecon();
    void EndOrReconnect(const Offline& message, bool bEventsTold);
    void TellLastEvents(const Offline& message);
    void Restore(const CDeviceEvent& device);
    void StartViews(int32_t nLoginID, const std::vector<int32_t>& views, std::vector<int32_t> refused = {});

    CWorker m_worker;                             // sleeps until something is due
    CCallbackThreads m_threads{"qvnet-restore"};  // carry the work of each login

    std::mutex m_mutex;                              // guards all that follows
    std::map<int32_t, Lost> m_lost;                  // by login: not dealt with yet
    std::map<int32_t, Reconnecting> m_reconnecting;  // by login
    Clock::time_point m_reconnectTime;               // of the next attempt
    // By login: live views that the device hasn't given again, and when to ask for them.
    std::map<int32_t, std::vector<int32_t>> m_refused;
    Clock::time_point m_refusedTime;
};
