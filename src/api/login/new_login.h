// A login that the application doesn't know yet.
//
//     CNewLogin login;
//     const auto endpoint = login.Open({});
//     if (!endpoint) ...
//     if (endpoint->Request(...)) return login.Keep();
//
// Unless it is kept, everything of the login ends with this object. QVNET_Cleanup waits until there are no such objects
// any more: numbers are given out anew after it, and none of them may be freed by a call that began before.
#pragma once

#include <cstdint>
#include <string>

#include "device/endpoint/api_comm_mdl.h"

class CNewLogin {
  public:
    CNewLogin();
    ~CNewLogin();
    CNewLogin(const CNewLogin&) = delete;
    CNewLogin& operator=(const CNewLogin&) = delete;

    int32_t GetId() const { return m_nLoginID; }  // 0 when there is none left, or the library doesn't run

    // Makes the endpoint through which the device is reached. With the name of a module the same threads serve both.
    // Empty when the library is being cleaned up.
    AX_OS::CRefPtr<CApiCommMdl> Open(const std::string& strAffinity);

    // Gives the login to the application: the id, or 0 when the login has ended meanwhile.
    int32_t Keep();

    static void WaitForAll();

  private:
    int32_t m_nLoginID;
    bool m_bKept = false;
};
