// What a simulated device is.
#pragma once

#include <cstdint>
#include <map>
#include <string>

enum class ELoginForm {
    kDigest,  // asks for the digest login and takes no other
    kPlain,   // knows no digest login: refuses to be asked for a challenge, then takes the plain login
};

struct CDeviceSettings {
    uint16_t nPort = 0;  // 0: any free one

    // Logging in.
    std::string strUser = "admin";
    std::string strPassword = "simulated";
    std::string strRealm = "Login to the simulated device";
    std::string strAuthKind = "Default";
    ELoginForm eLogin = ELoginForm::kDigest;
    uint8_t nAttempts = 0;  // wrong passwords until the device locks itself; 0: it never does, and reports no count
    uint16_t nLockTime = 30;

    // What a login answer tells.
    uint8_t nVersion = 6;  // of the protocol
    uint8_t nByte2 = 0;    // 1: the handlers of its alarms have the wide form, however few its channels
    uint8_t nType = 0;
    uint8_t nChannels = 4;
    bool bQuick = true;       // media links come with the first live view; false: the login opens one for each channel
    bool bClaimWait = false;  // media links are to wait for the answer to their claim

    // What the questions after a login tell.
    std::string strSerial = "SIM0000001";
    std::string strModel = "Simulated device";
    std::string strSoftware = "1.0.0001.2.T";
    uint8_t nAlarmInputs = 4;
    uint8_t nAlarmOutputs = 2;
    uint8_t nDisks = 1;
    // The list of enabled features. "JSONF6" with bit 0 says that the device speaks F6.
    std::map<std::string, uint32_t> features = {{"JSONF6", 1}};

    size_t nLogPiece = 1024;  // pieces of a log answer; those above 2048 bytes have to be asked for one by one
    size_t nF6Piece = 32000;  // pieces of an F6 answer
};
