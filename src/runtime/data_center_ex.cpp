#include "runtime/data_center_ex.h"

#include <utility>

using AX_OS::CReadWriteMutexLock;

namespace {

// Raised when the store is reset: errors set before then are forgotten.
std::atomic<uint32_t> g_nErrorEpoch{0};

struct LastError {
    uint32_t nCode = 0;
    uint32_t nEpoch = 0;
};
thread_local LastError t_lastError;

void TakeIfSet(uint32_t& nField, uint32_t nNew) {
    if (nNew != 0) nField = nNew;
}

}  // namespace

CSDKDataCenterEx::CSDKDataCenterEx() = default;

CSDKDataCenterEx& CSDKDataCenterEx::GetInstance() {
    static auto* const pInstance = new CSDKDataCenterEx;
    return *pInstance;
}

void CSDKDataCenterEx::DestroyInstance() {
    GetInstance().Reset();
}

void CSDKDataCenterEx::Reset() {
    for (auto& word : m_switches)
        word = 0;
    for (auto& callback : m_callbacks)
        callback.Set(nullptr, nullptr);
    {
        std::lock_guard lock(m_paramMutex);
        m_networkParam = {};
    }
    {
        std::lock_guard lock(m_snapMutex);
        m_snapCallbacks.clear();
    }
    std::map<int32_t, AX_OS::CRefPtr<IDeviceRecord>> devices;  // let go after the lock
    {
        CReadWriteMutexLock lock(m_deviceMutex);
        devices.swap(m_devices);
    }
    ++g_nErrorEpoch;
}

void CSDKDataCenterEx::SetSwitches(std::span<const uint32_t, kSwitches> switches) {
    for (size_t i = 0; i < kSwitches; ++i)
        m_switches[i] = switches[i];
}

void CSDKDataCenterEx::SetNetworkParam(const CNetworkParam& param) {
    std::lock_guard lock(m_paramMutex);
    TakeIfSet(m_networkParam.nWaitTime, param.nWaitTime);
    TakeIfSet(m_networkParam.nConnectTime, param.nConnectTime);
    TakeIfSet(m_networkParam.nConnectTryNum, param.nConnectTryNum);
    TakeIfSet(m_networkParam.nSubConnectSpaceTime, param.nSubConnectSpaceTime);
    TakeIfSet(m_networkParam.nKeyFrameWaitTime, param.nKeyFrameWaitTime);
    TakeIfSet(m_networkParam.nParam6, param.nParam6);
    TakeIfSet(m_networkParam.nParam7, param.nParam7);
}

void CSDKDataCenterEx::SetConnectTime(uint32_t nWait, uint32_t nCount) {
    std::lock_guard lock(m_paramMutex);
    m_networkParam.nConnectTime = nWait;
    m_networkParam.nConnectTryNum = nCount;
}

CNetworkParam CSDKDataCenterEx::GetNetworkParam() const {
    std::lock_guard lock(m_paramMutex);
    return m_networkParam;
}

int32_t CSDKDataCenterEx::SetLastError(uint32_t nCode) {
    t_lastError = {nCode, g_nErrorEpoch};
    return 0;
}

uint32_t CSDKDataCenterEx::GetLastError() {
    return t_lastError.nEpoch == g_nErrorEpoch ? t_lastError.nCode : 0;
}

void CSDKDataCenterEx::SetAnySnapCallback(int32_t nLoginID, AnyCallback callback) {
    std::lock_guard lock(m_snapMutex);
    if (callback) {
        m_snapCallbacks[nLoginID] = callback;
    } else {
        m_snapCallbacks.erase(nLoginID);
    }
}

CSDKDataCenterEx::AnyCallback CSDKDataCenterEx::GetAnySnapCallback(int32_t nLoginID) const {
    std::lock_guard lock(m_snapMutex);
    const auto it = m_snapCallbacks.find(nLoginID);
    return it == m_snapCallbacks.end() ? AnyCallback{} : it->second;
}

void CSDKDataCenterEx::AddDeviceInfo(int32_t nLoginID, AX_OS::CRefPtr<IDeviceRecord> record) {
    CReadWriteMutexLock lock(m_deviceMutex);
    m_devices[nLoginID] = std::move(record);
}

AX_OS::CRefPtr<IDeviceRecord> CSDKDataCenterEx::GetDeviceInfo(int32_t nLoginID) const {
    CReadWriteMutexLock lock(m_deviceMutex, false);
    const auto it = m_devices.find(nLoginID);
    return it == m_devices.end() ? nullptr : it->second;
}

std::vector<int32_t> CSDKDataCenterEx::GetLoginIDs() const {
    CReadWriteMutexLock lock(m_deviceMutex, false);
    std::vector<int32_t> ids;
    for (const auto& [nLoginID, record] : m_devices)
        ids.push_back(nLoginID);
    return ids;
}

void CSDKDataCenterEx::SetFreeHandle(std::function<void(int32_t)> freeHandle) {
    CReadWriteMutexLock lock(m_deviceMutex);
    m_freeHandle = std::move(freeHandle);
}

void CSDKDataCenterEx::ReleaseDeviceModules(int32_t nLoginID) {
    AX_OS::CRefPtr<IDeviceRecord> record;
    std::function<void(int32_t)> freeHandle;
    {
        CReadWriteMutexLock lock(m_deviceMutex);
        const auto it = m_devices.find(nLoginID);
        if (it == m_devices.end()) return;
        record = it->second;
        freeHandle = m_freeHandle;
        m_devices.erase(it);
    }
    if (!freeHandle) return;
    for (int32_t nCategory = 0; nCategory <= 6; ++nCategory) {
        for (const int32_t nHandle : record->GetCommModules(nCategory))
            freeHandle(nHandle);
    }
}
