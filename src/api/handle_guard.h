// Operation handles and their modules, for the exported functions that give them out and take them.
//
//     CHandleGuard<CLiveViewMdl> view(kLiveViewModule, lLoginID);
//     if (!view) return 0;
//     if (!view->StartRealStream()) return 0;  // the module is stopped and the handle freed
//     return view.Keep();
#pragma once

#include <cstdint>
#include <utility>

#include "framework/sdk_data_center.h"

// The module of a handle. Empty when the handle is unknown or of another kind.
template <class Module>
AX_OS::CRefPtr<Module> FindHandleModule(EModuleKind eKind, int32_t nHandle) {
    return CSDKDataCenter::GetInstance().GetHandleCommMdl(eKind, nHandle).Cast<Module>();
}

// The same for a function that stops. A thread of the library may have freed the handle while its callback runs: then
// that is waited for here, for the application will free what it uses.
template <class Module>
AX_OS::CRefPtr<Module> FindModuleToStop(EModuleKind eKind, int32_t nHandle) {
    const auto module = CSDKDataCenter::GetInstance().GetHandleCommMdl(eKind, nHandle);
    if (!module) CSDKDataCenter::GetInstance().FreeHandle(eKind, nHandle);
    return module.Cast<Module>();
}

// Takes a handle and makes its module; frees both again unless they are kept.
template <class Module>
class CHandleGuard {
  public:
    // A local playback has no login, and leaves it out.
    explicit CHandleGuard(EModuleKind eKind, int32_t nLoginID = 0)
        : m_eKind(eKind), m_nHandle(CSDKDataCenter::GetInstance().AllocHandle(eKind)) {
        if (m_nHandle <= 0) return;
        const int32_t nOwner = eKind == kLocalPlaybackModule ? m_nHandle : nLoginID;
        m_module = CSDKDataCenter::GetInstance().GetHandleCommMdl(eKind, m_nHandle, nOwner).template Cast<Module>();
    }
    ~CHandleGuard() {
        if (m_nHandle > 0) CSDKDataCenter::GetInstance().FreeHandle(m_eKind, m_nHandle);
    }
    CHandleGuard(const CHandleGuard&) = delete;
    CHandleGuard& operator=(const CHandleGuard&) = delete;

    // False when no handle is left, or the login has ended.
    explicit operator bool() const { return !m_module.IsNull(); }
    Module* operator->() const { return m_module.Get(); }
    Module& operator*() const { return *m_module; }
    int32_t GetHandle() const { return m_nHandle; }

    // Returns the handle, which is the application's from now on.
    int32_t Keep() { return std::exchange(m_nHandle, 0); }

  private:
    const EModuleKind m_eKind;
    int32_t m_nHandle;
    AX_OS::CRefPtr<Module> m_module;
};
