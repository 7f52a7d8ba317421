// Logs in to a device and tells what it is:
//
//     device_login ADDRESS PORT USER PASSWORD
//
// When the login fails, it says why and ends with 1.
#include <charconv>
#include <cstdint>
#include <cstdio>
#include <cstring>

#include "qvnet/login.h"
#include "qvnet/management.h"

namespace {

const char* Explain(const LoginErrorInfo& error) {
    switch (error.nCode) {
        case QVNET_LOGIN_PASSWORD_WRONG:
            return "The password is wrong.";
        case QVNET_LOGIN_NO_SUCH_USER:
            return "The device knows no such user.";
        case QVNET_LOGIN_TIMEOUT:
            return "The device doesn't answer.";
        case QVNET_LOGIN_ALREADY_LOGGED_IN:
            return "This user is logged in already, and the device allows one login at a time.";
        case QVNET_LOGIN_ACCOUNT_LOCKED:
            return "The device has locked this account, after too many wrong passwords for example.";
        case QVNET_LOGIN_BLACKLISTED:
            return "The device refuses this user or this computer.";
        case QVNET_LOGIN_DEVICE_BUSY:
            return "The device is busy.";
        case QVNET_LOGIN_SUBCONNECT_FAILED:
        case QVNET_LOGIN_CONNECT_FAILED:
            return "No connection to the device. Are the address and the port right, and is it switched on?";
        case QVNET_LOGIN_PARAMETER_ERROR:
            return "An address and a user name are needed.";
        case QVNET_LOGIN_ADDRESS_WRONG:
            return "There is no host of that name.";
        default:
            return "The device refuses the login and gives no reason.";
    }
}

int LogIn(const LoginRequestV30& request) {
    LoginErrorInfo error;
    DeviceInfoV30 info;
    const int32_t lLoginID = QVNET_Login_V30(&request, &error, &info, 0);
    if (lLoginID == 0) {
        std::fprintf(stderr, "The login has failed. %s\n", Explain(error));
        if (error.nRemainingAttempts >= 0) std::fprintf(stderr, "Attempts left: %d\n", error.nRemainingAttempts);
        return 1;
    }
    std::printf("Device:   %s\n", info.szModel);
    std::printf("Serial:   %s\n", info.szSerialNumber);
    std::printf("Software: %s\n", info.szSoftwareVersion);
    std::printf("Channels: %u\n", info.dwChanNum);
    QVNET_Logout(lLoginID);
    return 0;
}

}  // namespace

int main(int nArguments, char** pArguments) {
    LoginRequestV30 request{};
    uint16_t nPort = 0;
    const char* const szPort = nArguments == 5 ? pArguments[2] : "";
    if (std::from_chars(szPort, szPort + std::strlen(szPort), nPort).ec != std::errc{}) {
        std::fprintf(stderr, "Usage: %s ADDRESS PORT USER PASSWORD\n", pArguments[0]);
        return 2;
    }
    request.nPort = nPort;
    std::snprintf(request.szAddress, sizeof(request.szAddress), "%s", pArguments[1]);
    std::snprintf(request.szUserName, sizeof(request.szUserName), "%s", pArguments[3]);
    std::snprintf(request.szPassword, sizeof(request.szPassword), "%s", pArguments[4]);

    if (QVNET_Init(nullptr, nullptr) == 0) {
        std::fprintf(stderr, "The library can't start: error 0x%08X\n", QVNET_GetLastError());
        return 1;
    }
    const int nResult = LogIn(request);
    QVNET_Cleanup();
    return nResult;
}
