// What the folders above give to the framework: the modules that it makes, and what it needs of them.
#pragma once

#include <cstdint>
#include <functional>
#include <string>

#include "framework/comm_mdl.h"
#include "message/inner_messages.h"
#include "qvnet/callbacks.h"
#include "runtime/callback_pair.h"
#include "runtime/data_center_ex.h"

// --- Factories, registered once before the framework starts

enum EModuleKind : int32_t {
    // The modules of operation handles, by the category of the handle.
    kLiveViewModule = 0,
    kPlaybackModule = 1,  // and download
    kTalkModule = 2,
    kFileModule = 3,
    kSerialModule = 4,  // and tunnels
    kQuerySession = 5,  // has no module
    kLocalPlaybackModule = 6,
    // Others.
    kDeviceModule,  // the connection to a device
    kDDNSModule,
    kSearchModule,
    kPnpModule,
};

// Makes a module. The handle and the login are 0 for modules that have none.
using ModuleFactory = std::function<CoreFrame::CCommMdlRef(int32_t nHandle, int32_t nLoginID)>;
void SetModuleFactory(EModuleKind eKind, ModuleFactory factory);
CoreFrame::CCommMdlRef MakeModule(EModuleKind eKind, int32_t nHandle = 0, int32_t nLoginID = 0);  // empty without one

// --- A login

// The record that the settings store keeps of a login. Its operations call nobody.
class ILoginRecord : public IDeviceRecord {
  public:
    virtual void AddCommModule(int32_t nCategory, int32_t nHandle) = 0;
    virtual void RemoveCommModule(int32_t nCategory, int32_t nHandle) = 0;
    // False until the call that logs in has returned to the application.
    virtual bool IsLoginFinished() const = 0;
    // The serial of a device that has opened the connection itself; empty for all others.
    virtual std::string GetReverseSerial() const = 0;
};

// A login's API endpoint, through which the exported functions reach the device.
class IApiCommMdl : public CoreFrame::CCommMdl {
  public:
    using CCommMdl::CCommMdl;
    virtual int32_t GetLoginID() const = 0;
    // Subscribes again to the alarms that the application listens to.
    virtual void RenewAlarms() {}
    // The device has forgotten the login, and what belonged to it.
    virtual void OnDeviceLost() {}
    // Nothing more comes from that session. The next one counts anew.
    virtual void OnSessionOver() {}
    // It has been restored. Asks the device who it is, as it may have been replaced or upgraded.
    virtual void OnDeviceBack(const CDeviceEvent&) {}
};

// A module of kLiveViewModule.
class ILiveView {
  public:
    virtual ~ILiveView() = default;
    // Asks the device for the stream, again after its connection was lost, and waits for the answer.
    virtual int32_t StartRealStream() = 0;
    // True from before its stop is sent: a start that the device connection finds after that is void.
    virtual bool IsStopped() const { return false; }
    // A piece of the stream was dropped, since too much of it waits. Never waits itself.
    virtual void OnPieceDropped() {}
};

// --- A server at which devices register themselves

class IListenServer : public AX_OS::IReferable {
  public:
    virtual void StopServer() = 0;
    // A device that waits for its serial may have it now.
    virtual void OnSerialFree() {}
    virtual CCallbackPair<ServiceCallBack> GetServiceCallback() const = 0;
};
