// What the exported functions share: the application's switches, callbacks and network parameters, each thread's last
// error, and the record of every login.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <map>
#include <mutex>
#include <span>
#include <vector>

#include "runtime/callback_pair.h"
#include "runtime/locks.h"
#include "runtime/ref_ptr.h"

// Names one callback of the application and its type; see callback_slots.h for the list.
template <class Function>
struct CCallbackSlot {
    int32_t nPair;  // 1 to 31
};

// The values that QVNET_SetNetworkParam sets, in its order. Times are in milliseconds.
struct CNetworkParam {
    uint32_t nWaitTime = 5000;  // for a reply, when the request has no wait of its own
    uint32_t nConnectTime = 1500;
    uint32_t nConnectTryNum = 1;
    uint32_t nSubConnectSpaceTime = 10;
    uint32_t nKeyFrameWaitTime = 1000;  // for QVNET_MakeKeyFrame
    uint32_t nParam6 = 256000;
    uint32_t nParam7 = 1000;
};

// What the store needs of a login's record.
class IDeviceRecord : public AX_OS::IReferable {
  public:
    // The operation handles of a category (0 to 6) that belong to the login.
    virtual std::vector<int32_t> GetCommModules(int32_t nCategory) = 0;
};

class CSDKDataCenterEx {
  public:
    static constexpr size_t kSwitches = 64;
    static constexpr int32_t kCallbacks = 31;

    static CSDKDataCenterEx& GetInstance();
    // Puts everything back to its first state, the last errors of all threads included. Threads that still hold the
    // store may go on using it.
    static void DestroyInstance();

    // Switch words: 0 holds the default login command in its lowest byte, 1 sends log lines to the debugger output, 2
    // to the log file. The others are kept.
    void SetSwitches(std::span<const uint32_t, kSwitches> switches);
    uint32_t GetSwitch(size_t nWord) const { return m_switches[nWord]; }

    template <class Function>
    void SetCallback(CCallbackSlot<Function> slot, Function pFunction, void* pUser) {
        m_callbacks[slot.nPair - 1].Set(reinterpret_cast<AnyFunction>(pFunction), pUser);
    }
    template <class Function>
    CCallbackPair<Function> GetCallback(CCallbackSlot<Function> slot) const {
        return Typed<Function>(m_callbacks[slot.nPair - 1].Get());
    }

    // Replaces the fields that are not 0.
    void SetNetworkParam(const CNetworkParam& param);
    void SetConnectTime(uint32_t nWait, uint32_t nCount);
    CNetworkParam GetNetworkParam() const;

    // Keeps the calling thread's last error. Returns 0, the result of a function that fails.
    static int32_t SetLastError(uint32_t nCode);
    static uint32_t GetLastError();

    // A login's own snapshot callback; a null function removes it.
    template <class Function>
    void SetSnapCallback(int32_t nLoginID, Function pFunction, void* pUser) {
        SetAnySnapCallback(nLoginID, {reinterpret_cast<AnyFunction>(pFunction), pUser});
    }
    template <class Function>
    CCallbackPair<Function> GetSnapCallback(int32_t nLoginID) const {
        return Typed<Function>(GetAnySnapCallback(nLoginID));
    }

    // Stores a login's record, replacing an earlier one.
    void AddDeviceInfo(int32_t nLoginID, AX_OS::CRefPtr<IDeviceRecord> record);
    // Empty for an unknown login.
    AX_OS::CRefPtr<IDeviceRecord> GetDeviceInfo(int32_t nLoginID) const;
    template <class Record>
    AX_OS::CRefPtr<Record> GetDeviceInfo(int32_t nLoginID) const {
        return GetDeviceInfo(nLoginID).template Cast<Record>();
    }
    std::vector<int32_t> GetLoginIDs() const;

    // Ends the operations of a login, and its record with them.
    void ReleaseDeviceModules(int32_t nLoginID);
    // How a handle is freed; registered by whoever gives handles out.
    void SetFreeHandle(std::function<void(int32_t)> freeHandle);

  private:
    using AnyFunction = void (*)();
    using AnyCallback = CCallbackPair<AnyFunction>;

    CSDKDataCenterEx();
    void Reset();
    void SetAnySnapCallback(int32_t nLoginID, AnyCallback callback);
    AnyCallback GetAnySnapCallback(int32_t nLoginID) const;
    template <class Function>
    static CCallbackPair<Function> Typed(AnyCallback callback) {
        return {reinterpret_cast<Function>(callback.pFunction), callback.pUser};
    }

    std::atomic<uint32_t> m_switches[kSwitches] = {};
    CSharedCallback<AnyFunction> m_callbacks[kCallbacks];
    mutable std::mutex m_paramMutex;
    CNetworkParam m_networkParam;
    mutable std::mutex m_snapMutex;
    std::map<int32_t, AnyCallback> m_snapCallbacks;
    mutable AX_OS::CReadWriteMutex m_deviceMutex;
    std::map<int32_t, AX_OS::CRefPtr<IDeviceRecord>> m_devices;
    std::function<void(int32_t)> m_freeHandle;
};
