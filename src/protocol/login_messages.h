// Logging in, tying further connections to a login, and a device's states.
#pragma once

#include <array>

#include "protocol/dvrip_pdu.h"

// What one login sends, and the parameters that the device's session logs in with.
class CDvripLogin final : public CDvripRequest<CDvripLogin, 0xD2, class CDvripLoginAck> {
  public:
    std::string m_strUserField;      // short names only: the login text carries longer ones
    std::string m_strPasswordField;  // as the user field
    uint8_t m_nByte26 = 0;
    uint8_t m_nAuthForm = 0;  // 0 plain, 1 and 2 with a challenge
    uint8_t m_nReverse = 0;   // 2 when the device has opened the connection
    std::string m_strLoginText;
    uint8_t m_nLoginCommand = 0;  // takes the place of the command byte, unless it is 0

    // Not sent.
    std::string m_strAddress;   // or the serial of the device
    std::string m_strHostName;  // whose address that was when the login was made; empty for one given in numbers
    uint32_t m_nPort = 0;
    std::string m_strUserName;
    std::string m_strPassword;
    uint32_t m_nLoginKind = 0;
    uint32_t m_nAuthMode = 0;
    int32_t m_nLoginId = 0;

  private:
    void Fields(CHeaderTable& header) override;
};

class CDvripLoginAck final : public CDvripReply<CDvripLoginAck, 0xB0> {
  public:
    uint8_t m_nByte1 = 0;
    uint8_t m_nByte2 = 0;
    uint8_t m_nResult = 0;  // 0 accepted, 1 refused for the reason below, 3 refused
    uint8_t m_nReason = 0;  // 127 asks for authentication; the extension holds the challenge
    uint8_t m_nChannelCount = 0;
    uint8_t m_nByte11 = 0;
    uint8_t m_nDeviceType = 0;
    uint8_t m_nByte13 = 0;
    uint8_t m_nByte14 = 0;
    uint32_t m_nSessionId = 0;
    uint8_t m_nSubLinks = 0;
    uint16_t m_nLockTime = 0;
    uint8_t m_nMaxAttempts = 0;
    uint8_t m_nFailedAttempts = 0;
    uint8_t m_nByte28 = 0;
    uint16_t m_nWord30 = 0;
    std::string m_strModel;
    std::string m_strSerial;

    bool HasFlag31() const { return (m_nWord30 >> 11 & 1) != 0; }  // bit 3 of byte 31

  private:
    void Fields(CHeaderTable& header) override;
};

class CRelateLogin final : public CDvripRequest<CRelateLogin, 0xF1, class CRelateLoginAck> {
  public:
    uint32_t m_nSessionId = 0;  // from the answer to the login
    uint8_t m_nLinkType = 0;    // 1 the media of a channel, 3 and 5 the two further links of a session
    uint8_t m_nChannel = 0;     // counts from 1
    uint8_t m_nByte17 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nSessionId);
        header.U8(12, m_nLinkType);
        header.U8(13, m_nChannel);
        header.U8(17, m_nByte17);
    }
};

class CRelateLoginAck final : public CDvripReply<CRelateLoginAck, 0xF1> {
  public:
    uint32_t m_nSessionId = 0;
    uint8_t m_nLinkType = 0;
    uint8_t m_nChannel = 0;
    uint8_t m_nResult = 0;  // 0 or 2 accepted

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nSessionId);
        header.U8(12, m_nLinkType);
        header.U8(13, m_nChannel);
        header.U8(14, m_nResult);
    }
};

class CDevStatus final : public CDvripRequest<CDevStatus, 0xA1, class CDevStatusAck> {
  public:
    uint8_t m_nType = 0;

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nType); }
};

// Also comes unasked while a login listens for alarms, and as a heartbeat with type 0.
class CDevStatusAck final : public CDvripReply<CDevStatusAck, 0xB1> {
  public:
    static constexpr uint8_t kUnknown = 127;

    uint8_t m_nType = 0;
    // Six groups of flags, each 0, 1 or unknown: 32 from the indexes 0, 32, 64 and 96, 8 from 128 and 16 from 136.
    // Only read.
    std::array<uint8_t, 152> m_flags{};

  private:
    void Fields(CHeaderTable& header) override;
};
