/*
 * Judges the logins of a simulated device and builds the 0xB0 frame that answers them. Answer
 * passes a request for a challenge to Challenge and any other login to the judge for its form,
 * whose verdict leads to Accept or Refuse. Two things last between requests: the links that have
 * been challenged and the count of wrong passwords. A digest login therefore needs a challenge on
 * the same link first.
 */
#include "simulator/login_desk.h"

#include "runtime/md5.h"

namespace {

constexpr size_t kUserField = 8;
constexpr size_t kPasswordField = 16;
constexpr size_t kFieldSize = 8;
// Digest input and body texts are both cut to this length.
constexpr size_t kTextLimit = 255;

const std::string kEmptyFields(2 * kFieldSize, '\0');

std::string Padded(std::string strText) {
    strText.resize(kFieldSize);
    return strText;
}

bool HasConstants(const CDeviceFrame& frame) {
    return frame.GetHeader(24, 2) == "\x04\x01" && frame.GetHeader(30, 2) == "\xA1\xAA";
}

}  // namespace

bool CLoginDesk::IsLogin(const CDeviceRequest& request) {
    // 0xD2 counts as a login even without the constants, so Answer still has to check them.
    return request.GetCommand() == 0xD2 || (request.m_nSession == 0 && HasConstants(request));
}

CDeviceFrame CLoginDesk::Answer(const CDeviceRequest& request, uint32_t nSession, std::string& strFault) {
    if (!HasConstants(request)) {
        strFault = "a login without its constants";
        return Refuse(kMalformed);
    }
    const uint8_t nForm = request.Get8(27);
    if (nForm == 2 && request.GetHeader(kPasswordField, kFieldSize) == "********") return Challenge(request);
    const uint8_t nReason = nForm == 2 ? JudgeDigest(request, strFault) : JudgePlain(request, strFault);
    // A challenge is good for one judged login, right or wrong. It is erased after the judging,
    // because JudgeDigest looks for it.
    m_challenged.erase(request.m_nLink);
    // Comes before the verdict, so a right password doesn't help once locked. With three attempts,
    // three wrong passwords get kWrongPassword and counts 1 to 3, and the fourth login gets
    // kLocked. Unknown users and malformed logins don't count, and 0 attempts means no limit.
    if (m_settings.nAttempts != 0 && m_nFailures >= m_settings.nAttempts) return Refuse(kLocked);
    if (nReason == kChallenge) return Accept(nSession);
    if (nReason == kWrongPassword && m_settings.nAttempts != 0) ++m_nFailures;
    return Refuse(nReason);
}

CDeviceFrame CLoginDesk::Challenge(const CDeviceRequest& request) {
    if (m_settings.eLogin == ELoginForm::kPlain) return Refuse(kNoSuchUser);
    m_challenged.insert(request.m_nLink);
    CDeviceFrame answer(0xB0, "Login&&Realm=" + m_settings.strRealm + "&&Auth=" + m_settings.strAuthKind);
    return answer.SetVersion(m_settings.nVersion).Set8(8, 1).Set8(9, kChallenge);
}

CDeviceFrame CLoginDesk::Accept(uint32_t nSession) {
    m_nFailures = 0;
    std::string strTexts = m_settings.strModel;
    // The model fills bytes 0 to 63 and the serial 64 to 111, each padded with zeros or cut.
    strTexts.resize(64);
    strTexts += m_settings.strSerial;
    strTexts.resize(112);
    CDeviceFrame answer(0xB0, strTexts);
    answer.SetVersion(m_settings.nVersion).Set8(9, m_settings.bClaimWait ? 8 : 0).Set8(10, m_settings.nChannels);
    answer.Set8(2, m_settings.nByte2);
    return answer.Set8(12, m_settings.nType).Set32(16, nSession).Set8(20, m_settings.bQuick ? 1 : 0);
}

CDeviceFrame CLoginDesk::Refuse(uint8_t nReason) {
    CDeviceFrame answer(0xB0);
    answer.SetVersion(m_settings.nVersion).Set8(8, 1).Set8(9, nReason);
    if (nReason == kLocked) answer.Set16(21, m_settings.nLockTime);
    return answer.Set8(26, m_settings.nAttempts).Set8(27, m_nFailures);
}

// The judges answer kChallenge, which is no verdict, for a login that is right.

uint8_t CLoginDesk::JudgeDigest(const CDeviceRequest& request, std::string& strFault) const {
    // The fault text has to arrive empty, since any text in it makes the login malformed.
    if (!m_challenged.contains(request.m_nLink)) strFault = "a digest login without a challenge";
    if (request.GetHeader(kUserField, 2 * kFieldSize) != kEmptyFields) strFault = "a digest login with header fields";
    if (!strFault.empty()) return kMalformed;
    const std::string strText = m_settings.strUser + m_settings.strRealm + m_settings.strPassword;
    const auto digest = MD5Digest(strText.substr(0, kTextLimit));
    const std::string strDigest(digest.begin(), digest.end());
    // The expected digest ends before its first zero byte: a zero at index 5 leaves five bytes.
    return JudgeText(request.GetBody(), strDigest.substr(0, strDigest.find('\0')));
}

// Short names travel in the header. One long name moves both into the body.
uint8_t CLoginDesk::JudgePlain(const CDeviceRequest& request, std::string& strFault) const {
    const std::string strFields = request.GetHeader(kUserField, 2 * kFieldSize);
    if (m_settings.eLogin == ELoginForm::kDigest) {
        strFault = "a plain login after a challenge";
    } else if (request.Get8(27) != 0) {
        strFault = "a login of an unknown form";
    } else if (!request.GetBody().empty() && strFields != kEmptyFields) {
        strFault = "a plain login in header and body";
    }
    if (!strFault.empty()) return kMalformed;
    if (!request.GetBody().empty()) {
        const size_t nSeparator = request.GetBody().find("&&");
        // The body is only for a name or password of eight characters or more: admin&&secret has 5
        // and 6, and is malformed.
        if (nSeparator != std::string::npos && nSeparator < kFieldSize &&
            request.GetBody().size() - nSeparator - 2 < kFieldSize) {
            strFault = "a plain login with short names in the body";
            return kMalformed;
        }
        return JudgeText(request.GetBody(), m_settings.strPassword);
    }
    if (strFields.substr(0, kFieldSize) != Padded(m_settings.strUser)) return kNoSuchUser;
    // Padded cuts to eight, so a longer name can match above by its beginning; the sizes keep that
    // from passing as right.
    const bool bRight = m_settings.strPassword.size() < kFieldSize && m_settings.strUser.size() < kFieldSize &&
                        strFields.substr(kFieldSize) == Padded(m_settings.strPassword);
    return bRight ? kChallenge : kWrongPassword;
}

uint8_t CLoginDesk::JudgeText(const std::string& strText, const std::string& strSecret) const {
    const std::string strUser = m_settings.strUser + "&&";
    if (strText == (strUser + strSecret).substr(0, kTextLimit)) return kChallenge;
    // For the user admin, admin&&x is a wrong password and root&&secret no such user.
    return strText.starts_with(strUser) ? kWrongPassword : kNoSuchUser;
}
