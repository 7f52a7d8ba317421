// The application's side of a login: the one door to its device, and what the application has set for it.
//
//   const auto apiMdl = CApiCommMdl::Find(nLoginID);
//   if (!apiMdl) return QVNET_ERROR_INVALID_HANDLE;
//   auto request = CDevSystemInfo::Create();
//   request->m_nType = 7;
//   request->SetTimeout(1000);
//   const auto answer = apiMdl->Request(request).Cast<CDevSystemInfoAck>();
//   if (!answer) ... the device hasn't answered in time
//
// What the device says unasked comes here as well, through DealPdu. The listeners (endpoint_listener.h) turn it into
// callbacks of the application.
#pragma once

#include <array>
#include <atomic>
#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <stdexcept>
#include <string>
#include <utility>
#include <vector>

#include "device/endpoint/endpoint_listener.h"
#include "framework/session_interfaces.h"
#include "protocol/login_messages.h"
#include "qvnet/talk_formats.h"
#include "runtime/callback_threads.h"

// What the application has set for a login. A feature that keeps something here adds its members.
struct LoginParam {
    std::string strDeviceAddress;
    uint32_t nDevicePort = 0;
    bool bAlarmListen = false;      // alarm states are told to the application
    bool bAlarmSubscribed = false;  // alarm events are; a reconnection subscribes again
    uint32_t nAnalyticsAlarms = 0;  // a mask of the analytics alarms among them
    bool bAnalyticsListen = false;  // which have a subscription of their own, and a reconnection repeats it, too
    uint32_t nDebugKind = 0;        // the EDebugKind of analytics records that the login has subscribed to
    bool bF6EventsStopped = false;  // those that are still on their way aren't told

    std::vector<int32_t> sensorSubscriptions;  // their ids
    bool bSensorsStopped = false;              // with the last of them: values that are on their way aren't told

    std::array<CCallbackPair<void (*)()>, 36> callbacks;  // by the number of their slot: see login_callbacks.h

    uint32_t nTalkMode = 0;                       // 0: the library plays the sound of the login's talks
    QVNET_TALK_TYPE talkFormat{-1, 0, 0, 0, {}};  // its encode type is below 0 until one has been agreed

    int32_t nDownloadFileMode = 0;  // QVNET_DOWNLOAD_RAW or another
};

class CApiCommMdl final : public IApiCommMdl {
  public:
    explicit CApiCommMdl(int32_t nLoginID) : m_nLoginID(nLoginID), m_listeners(MakeEndpointListeners(*this)) {}

    // The endpoint of a login; empty when there is none.
    static AX_OS::CRefPtr<CApiCommMdl> Find(int32_t nLoginID);
    // The same for a function that ends callbacks. When the login has ended, its last event is waited for here.
    static AX_OS::CRefPtr<CApiCommMdl> FindToStop(int32_t nLoginID);

    // Sends a request to the device and waits for the answer, for the request's time-out at most; a time-out of 0
    // becomes the one of the network parameters. Empty without an answer, and at once when there is no connection to
    // the device any more, or the message is none that can be asked.
    CoreFrame::CPduRef Request(const CoreFrame::CPduRef& request);
    // Sends a request and returns at once.
    void Post(const CoreFrame::CPduRef& request);

    // The login's parameters: a copy, or a change of some of them in one step.
    //
    //   apiMdl->ChangeLoginParam([&](LoginParam& param) { param.bAlarmListen = true; });
    //
    // The function runs under the lock, so it does nothing but change the record. Its result is passed on.
    LoginParam GetLoginParam() const;
    template <class Change>
    auto ChangeLoginParam(Change change) {
        std::lock_guard lock(m_paramMutex);
        return change(m_param);
    }
    // One of them.
    template <class T>
    T GetLoginParam(T LoginParam::*pMember) const {
        std::lock_guard lock(m_paramMutex);
        return m_param.*pMember;
    }

    // The listener of that class, for what the application sets in it.
    template <class Listener>
    Listener& GetListener() const {
        for (const auto& pListener : m_listeners) {
            if (auto* const pFound = dynamic_cast<Listener*>(pListener.get())) return *pFound;
        }
        throw std::logic_error("no such listener");
    }
    // Runs a callback of the application in its place among the login's events, unless the login ends before. False
    // when too many wait.
    bool Tell(std::function<void()> event, CCallbackThreads::ELimit eLimit = CCallbackThreads::kOfQueue);
    // For whoever has just switched a callback off: waits for the event that runs, as a logout does.
    void AwaitEvent() const;
    bool IsStopped() const { return m_bStopped; }  // for an event that calls the application more than once

    int32_t GetLoginID() const override { return m_nLoginID; }
    void RenewAlarms() override;
    void OnDeviceLost() override;
    void OnSessionOver() override;
    void OnDeviceBack(const CDeviceEvent& device) override;

    void DealPdu(const CoreFrame::CPduRef& pdu) override;
    void Stop() override;

  private:
    bool Address(CoreFrame::CInnerProtocolStack& request) const;

    const int32_t m_nLoginID;
    std::atomic<bool> m_bStopped{false};

    mutable std::mutex m_paramMutex;
    LoginParam m_param;

    const std::vector<std::unique_ptr<CEndpointListener>> m_listeners;
};
