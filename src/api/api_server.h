// The exported functions, and the servers behind them.
//
// Each feature area has a server: one object, made on first use, that lives as long as the process. Its functions are
// declared and documented in a public header and forward to it in one line:
//
//     int32_t QVNET_Logout(int32_t lLoginID) {
//         return Forward<&CRegApiServer::Logout>(lLoginID);
//     }
//
// One more function is therefore a declaration in the header, a method, and such a line at the end of the server's
// source. Functions that read or write one setting of a device need no method: see GetF5 in common_f5_api_server.h.
// tests/api/exports.tsv says which server a function belongs to.
//
//     server               header          source
//     CManApiServer        management.h    man_api_server.cpp
//     CRegApiServer        login.h         reg_api_server.cpp
//     CCommonF5ApiServer   settings.h      common_f5_api_server.cpp
//     CCommonF6ApiServer   f6.h            common_f6_api_server.cpp
//     CIvaApiServer        analytics.h     iva_api_server.cpp
//     CNvrApiServer        nvr.h           nvr_api_server.cpp
//     none                 obsolete.h      obsolete_api.cpp
#pragma once

#include <exception>
#include <functional>

#include "device/error_codes.h"
#include "runtime/data_center_ex.h"
#include "runtime/diagnostics.h"

template <class Server>
class CApiServer {
  public:
    static Server& GetInstance() {
        static auto* const pInstance = new Server;
        return *pInstance;
    }
    CApiServer(const CApiServer&) = delete;
    CApiServer& operator=(const CApiServer&) = delete;

  protected:
    CApiServer() = default;
    ~CApiServer() = default;
};

// Does the work of an exported function. What is thrown ends here, as a failure: the application may be written in C.
template <class Work>
auto ApiCall(Work work) noexcept -> decltype(work()) {
    try {
        return work();
    } catch (const std::exception& error) {
        DebugLine("[qvnetsdk] an exported function threw: %s\n", error.what());
    }
    CSDKDataCenterEx::SetLastError(kErrorRefused);
    return decltype(work())();
}

template <class Server, class Method>
Server& GetServerOf(Method Server::*) {
    return Server::GetInstance();
}

template <auto pMethod, class... Args>
auto Forward(Args... args) noexcept {
    return ApiCall([&] { return std::invoke(pMethod, GetServerOf(pMethod), args...); });
}
