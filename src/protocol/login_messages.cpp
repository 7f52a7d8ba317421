#include "protocol/login_messages.h"

void CDvripLogin::Fields(CHeaderTable& header) {
    header.Text(8, 8, m_strUserField);
    header.Text(16, 8, m_strPasswordField);
    header.Constant(24, 4);
    header.Constant(25, 1);
    header.U8(26, m_nByte26);
    header.U8(27, m_nAuthForm);
    header.U8(29, m_nReverse);
    header.Constant(30, 0xA1);
    header.Constant(31, 0xAA);

    constexpr size_t kMaxText = 256;
    if (header.IsPacking()) {
        if (m_nLoginCommand != 0) m_frame.SetCommand(m_nLoginCommand);
        WriteBytes(0, std::string_view(m_strLoginText).substr(0, kMaxText));
    } else {
        m_strLoginText = ReadExtText(0, kMaxText);
    }
}

void CDvripLoginAck::Fields(CHeaderTable& header) {
    header.U8(1, m_nByte1);
    header.U8(2, m_nByte2);
    header.U8(8, m_nResult);
    header.U8(9, m_nReason);
    header.U8(10, m_nChannelCount);
    header.U8(11, m_nByte11);
    header.U8(12, m_nDeviceType);
    header.U8(13, m_nByte13);
    header.U8(14, m_nByte14);
    header.U32(16, m_nSessionId);
    header.U8(20, m_nSubLinks);
    header.U16(21, m_nLockTime);
    header.U8(26, m_nMaxAttempts);
    header.U8(27, m_nFailedAttempts);
    header.U8(28, m_nByte28);
    header.U16(30, m_nWord30);
    if (header.IsPacking()) return;
    m_strModel = ReadExtText(0, 64);
    m_strSerial = ReadExtText(64, 48);
}

void CDevStatusAck::Fields(CHeaderTable& header) {
    header.U8(8, m_nType);
    if (header.IsPacking()) return;

    constexpr uint8_t kAlways = 0;
    struct Group {
        size_t nIndex;
        size_t nOffset;
        size_t nFlags;
        uint8_t nUnknownBit;  // of byte 13: set by a device that doesn't know the group
    };
    constexpr Group kGroups[] = {
        {0, 9, 32, kAlways}, {32, 16, 32, 0x01}, {64, 20, 32, 0x02},
        {96, 24, 32, 0x04},  {128, 28, 8, 0x10}, {136, 29, 16, kAlways},
    };
    const auto bytes = m_frame.GetHeader();
    for (const Group& group : kGroups) {
        const bool bUnknown = (bytes[13] & group.nUnknownBit) != 0;
        for (size_t i = 0; i < group.nFlags; ++i) {
            const uint8_t nFlag = bytes[group.nOffset + i / 8] >> i % 8 & 1;
            m_flags[group.nIndex + i] = bUnknown ? kUnknown : nFlag;
        }
    }
}
