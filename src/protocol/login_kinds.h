// The groups that the kinds of login (QVNET_LOGIN_...) fall into.
#pragma once

#include <cstdint>

#include "qvnet/login.h"

// Over the connection that the device has opened.
constexpr bool IsRegisteredLogin(uint32_t nKind) {
    return nKind == QVNET_LOGIN_REGISTERED || nKind == QVNET_LOGIN_REGISTERED_OLD;
}

// To wherever the NAT-traversal service knows the device.
constexpr bool IsSerialLogin(uint32_t nKind) {
    return nKind == QVNET_LOGIN_SERIAL || nKind == QVNET_LOGIN_SERIAL_OLD;
}

// With frames of version 3.
constexpr bool IsOldLogin(uint32_t nKind) {
    return nKind == QVNET_LOGIN_ADDRESS_OLD || nKind == QVNET_LOGIN_REGISTERED_OLD || nKind == QVNET_LOGIN_SERIAL_OLD;
}
