// How the simulated device judges logins. Used by the device's thread only.
//
// A login has two steps. The first asks for a challenge: form 2, eight asterisks as the password, nothing else. The
// device answers with a realm, and the digest login follows, or it refuses and gets the plain login. What a login has
// to look like is checked to the byte; one that doesn't is refused for kMalformed, whatever the password.
#pragma once

#include <cstdint>
#include <set>
#include <string>

#include "simulator/device_frame.h"
#include "simulator/device_settings.h"

class CLoginDesk {
  public:
    // Reasons in header byte 9 of a refusal.
    enum EReason : uint8_t {
        kWrongPassword = 0,
        kNoSuchUser = 1,
        kAlreadyLoggedIn = 3,
        kLocked = 4,
        kBlacklisted = 5,
        kBusy = 6,
        kMalformed = 0x7E,
        kChallenge = 0x7F,
    };

    explicit CLoginDesk(const CDeviceSettings& settings) : m_settings(settings) {}

    // An application may choose another command than 0xD2; the login's constants then tell.
    static bool IsLogin(const CDeviceRequest& request);

    // The answer; a login that is accepted gets the session's number. What breaks the protocol is told in strFault.
    CDeviceFrame Answer(const CDeviceRequest& request, uint32_t nSession, std::string& strFault);
    void Forget(int nLink) { m_challenged.erase(nLink); }

  private:
    CDeviceFrame Challenge(const CDeviceRequest& request);
    CDeviceFrame Accept(uint32_t nSession);
    CDeviceFrame Refuse(uint8_t nReason);
    uint8_t JudgeDigest(const CDeviceRequest& request, std::string& strFault) const;
    uint8_t JudgePlain(const CDeviceRequest& request, std::string& strFault) const;
    uint8_t JudgeText(const std::string& strText, const std::string& strSecret) const;

    const CDeviceSettings m_settings;
    std::set<int> m_challenged;  // links that have been given the realm
    uint8_t m_nFailures = 0;
};
