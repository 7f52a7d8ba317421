// The numbers that an application knows the library's objects by, and the modules behind them.
//
// One lock guards all tables. It is never held while a module is stopped or the application is called.
#pragma once

#include <any>
#include <condition_variable>
#include <cstdint>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "framework/data_center.h"
#include "framework/session_interfaces.h"
#include "message/inner_messages.h"
#include "protocol/parsers.h"
#include "runtime/id_pool.h"

class CSDKDataCenter : public CDataCenter {
  public:
    static constexpr int32_t kCategories = 7;  // of operation handles; see EModuleKind

    static CSDKDataCenter& GetInstance();

    // For the core manager. First everything that belongs to a login or a listening server ends, and nothing new is
    // taken; last, when no connection receives any more, all is as it was before Init.
    bool Init(int32_t nCmdDealMdls, std::shared_ptr<const CommandRouteTable> pRoutes);
    void ClearAll();
    void Reset();

    // --- Logins. The ids count down from 0x7FFFFFFE.

    int32_t NewLoginID();  // 0 when there is none, or the library isn't running
    // Ends a login and everything of it. False for an unknown one, also when another thread is ending it or has done
    // so. In any case no callback of the login begins afterwards.
    bool DelLogin(int32_t nLoginID);
    // The same for a login whose end the application hasn't asked for, and is to be told of: by an event of
    // CCallbackThreads::Connections that first takes the loss. There is none when DelLogin has come in between.
    bool DelLostLogin(int32_t nLoginID);
    bool TakeUntoldLoss(int32_t nLoginID);
    // Waits for another thread that is ending the login, as long as CCallbackWait allows.
    void AwaitLoginEnd(int32_t nLoginID);

    // The names of a login's API endpoint and device connection. The first name stays. False when the login has another
    // one, or has ended meanwhile: then the module is the caller's to unregister.
    bool SetApiCommTag(int32_t nLoginID, const std::string& strName);
    bool SetDeviceCommTag(int32_t nLoginID, const std::string& strName);
    AX_OS::CRefPtr<IApiCommMdl> GetApiCommMdl(int32_t nLoginID) const;
    std::string GetDeviceCommTag(int32_t nLoginID) const;                 // empty when there is none
    int32_t GetLoginIDByDeviceCommTag(const std::string& strName) const;  // -1 when there is none

    // --- Operation handles. Those of category i count up from i * 100000000 + 2.

    int32_t AllocHandle(int32_t nCategory);  // 0 when there is none
    // A handle of a query session. It keeps what the search has to remember, which ends with it, however it is freed.
    int32_t AllocDataHandle(int32_t nLoginID, std::any search);
    std::any GetDataHandle(int32_t nHandle) const;  // a copy; empty for an unknown handle
    // The module of a handle. With a login it is made when there is none yet; a local playback, which has no login,
    // gives its own handle. Empty when the handle or the login has ended.
    CoreFrame::CCommMdlRef GetHandleCommMdl(int32_t nCategory, int32_t nHandle, int32_t nLoginID = 0);
    // Stops the handle's module and frees the handle. No callback of it begins afterwards, and one that runs is waited
    // for (CCallbackGate), also when the handle has been freed before.
    void FreeHandle(int32_t nCategory, int32_t nHandle);
    void ReleaseHandle(int32_t nHandle);  // the same without the wait
    static int32_t GetHandleType(int32_t nHandle);  // its category, or 7

    // --- Devices that have registered themselves, by serial

    struct ReverseDevice {
        std::string strModule;  // the device connection; empty while the serial is only reserved
        bool bTaken = false;    // by a login
        int32_t nServerId = 0;
        CDeviceEvent event{};  // what the application is told of it
    };
    // Without a module it reserves the serial, and the same server may add the module later. False when the serial has
    // a record already, the server has been removed, or there are too many (10000, the setting "server.max_devices").
    bool AddReverseDevice(const std::string& strSerial, const std::string& strModule, int32_t nServerId,
                          const CDeviceEvent& event = {});
    // Stops the device connection. With the name of one, only that: the serial may have another by now. The application
    // is told that the device is gone, if it is to be, and hears of the next one with the serial after that.
    void DelReverseDevice(const std::string& strSerial, const std::string& strModule = {}, bool bTell = false);
    // The record as it was before it is marked as taken; nothing for an unknown serial.
    std::optional<ReverseDevice> GetReverseDevice(const std::string& strSerial, bool bMarkTaken);
    // Whether the application is to hear now that this connection has come, or, without a module, that the device is
    // gone. It counts as told then.
    bool TakeDeviceEvent(int32_t nServerId, const std::string& strSerial, const std::string& strModule);

    // --- Listening servers. The ids count up from 1.

    int32_t AddListenServer(AX_OS::CRefPtr<IListenServer> server);
    // Stops a server and ends the sessions of its devices, and tells the application of each before it returns. False
    // for an unknown one.
    bool DelListenServer(int32_t nId);
    AX_OS::CRefPtr<IListenServer> GetListenServer(int32_t nId) const;
    // For whoever has ended a device, once the application has been told: another with its serial may be waiting.
    void AdmitWaitingDevices() const;

    // --- Searches. These modules are not registered.

    CoreFrame::CCommMdlRef GetSearchCommMdl();  // a new one; empty while a search runs
    void ReleaseSearchCommMdl(const CoreFrame::CCommMdlRef& module);
    int32_t NewPnpID();
    CoreFrame::CCommMdlRef GetPnpCommMdl(int32_t nId);  // made on first use; empty for an unknown id
    void DelPnpCommMdl(int32_t nId);

  private:
    struct Login {
        std::string strApiTag;
        std::string strDeviceTag;
    };
    struct Handle {
        std::string strModule;  // empty until it is made
        int32_t nLoginID = 0;
        std::any search;
    };
    using ReverseDevices = std::map<std::string, ReverseDevice>;

    CSDKDataCenter();
    bool EndLogin(int32_t nLoginID, bool bLost);
    bool SetTag(std::string Login::*pTag, int32_t nLoginID, const std::string& strName);
    bool BindHandle(int32_t nHandle, int32_t nLoginID, const CoreFrame::CCommMdlRef& module);
    ReverseDevices TakeDevicesOf(int32_t nServerId);

    CKodvripParser m_dvripParser;
    CKoSearchParser m_searchParser;
    CIdPool m_loginIDs;
    CIdPool m_pnpIDs;
    CIdPool m_serverIDs;
    std::vector<std::unique_ptr<CIdPool>> m_handleIDs;  // for each category

    mutable std::mutex m_mutex;  // guards all that follows
    bool m_bRunning = false;
    std::map<int32_t, Login> m_logins;
    std::set<int32_t> m_endingLogins;
    std::condition_variable m_loginEnded;
    std::set<int32_t> m_untoldLosses;
    std::map<int32_t, Handle> m_handles;
    ReverseDevices m_reverseDevices;
    std::map<int32_t, AX_OS::CRefPtr<IListenServer>> m_listenServers;
    CoreFrame::CCommMdlRef m_searchMdl;
    std::map<int32_t, CoreFrame::CCommMdlRef> m_pnpMdls;
    std::map<int32_t, std::set<std::string>> m_toldDevices;  // as connected, by server
};
