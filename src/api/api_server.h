// The exported functions, and the servers behind them.
//
// What reads or writes one F5 setting is one line: GetF5 or SetF5 (settings/common_f5_api_server.h). Most others do
// their work in their own file, inside Report or ApiCall, or WithF6 (f6/f6_exports.h) when only F6 devices have it.
//
// Each feature area has a server for what its functions share: one object, made on first use, that lives as long as the
// process. The work of some functions is a method of it, to which they forward in one line:
//
//     int32_t QVNET_Logout(int32_t lLoginID) {
//         return Forward<&CRegApiServer::Logout>(lLoginID);
//     }
//
// The functions come in families. A family has one public header with its structures and functions, and one source of
// the same name in its server's folder: include/qvnet/wifi.h and api/settings/wifi.cpp.
//
//     server               folder          server               folder
//     CManApiServer        management/     CMediaApiServer      media/
//     CRegApiServer        login/          CMessageApiServer    alarms/
//     CConfigApiServer     config/         CIvaApiServer        analytics/
//     CCommonF5ApiServer   settings/       CFaceApiServer       faces/
//     CCommonF6ApiServer   f6/             CIOTApiServer        sensors/
//     CNvrApiServer        nvr/            CDecoderApiServer    decoders/
//     COEMApiServer        oem/            CP2PApiServer        p2p/
#pragma once

#include <exception>
#include <functional>

#include "runtime/callback_wait.h"
#include "runtime/data_center_ex.h"
#include "runtime/diagnostics.h"
#include "runtime/error_codes.h"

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
    const CCallbackWait wholeCall;
    try {
        return work();
    } catch (const std::exception& error) {
        DebugLine("[qvnetsdk] an exported function threw: %s\n", error.what());
    }
    CSDKDataCenterEx::SetLastError(QVNET_ERROR_FAILED);
    return decltype(work())();
}

enum EOnSuccess { kKeepLastError, kClearLastError };

// Turns kSuccess or the reason of a failure into what an exported function returns, 1 or 0, and into the last error.
inline int32_t ToResult(uint32_t nError, EOnSuccess eOnSuccess = kKeepLastError) {
    if (nError != kSuccess || eOnSuccess == kClearLastError) CSDKDataCenterEx::SetLastError(nError);
    return nError == kSuccess ? 1 : 0;
}

// The whole of an exported function whose work returns kSuccess or the reason of its failure.
template <class Work>
int32_t Report(Work work, EOnSuccess eOnSuccess = kKeepLastError) noexcept {
    return ApiCall([&] { return ToResult(work(), eOnSuccess); });
}

template <class Server, class Method>
Server& GetServerOf(Method Server::*) {
    return Server::GetInstance();
}

template <auto pMethod, class... Args>
auto Forward(Args... args) noexcept {
    return ApiCall([&] { return std::invoke(pMethod, GetServerOf(pMethod), args...); });
}
