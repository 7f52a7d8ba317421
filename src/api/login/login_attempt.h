// One login to a device, from the application's request to the filled device record.
#pragma once

#include <cstdint>

#include "qvnet/login.h"
#include "runtime/error_codes.h"

// How a login has ended.
struct CLoginOutcome {
    uint32_t nError = kSuccess;  // the last error
    uint32_t nCode = QVNET_LOGIN_SUCCESS;
    int32_t nRemainingAttempts = -1;
    int32_t nLockTime = -1;

    void Report(LoginErrorInfo& error) const;
};

// Logs in on the calling thread. The id is set, and the information filled unless it is null, when it succeeds.
CLoginOutcome LogIn(const LoginRequestV30* pRequest, uint32_t nWaitMs, DeviceInfoV30* pInfo, int32_t& nLoginID);
