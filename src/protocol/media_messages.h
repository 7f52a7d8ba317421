// Live view, snapshots and talk.
#pragma once

#include <array>

#include "protocol/dvrip_pdu.h"

// Starts and stops live streams, and asks for snapshots.
class CRealPlay final : public CDvripRequest<CRealPlay, 0x11, class CRealPlayAck> {
  public:
    static constexpr int32_t kMaxChannels = 64;
    static constexpr uint8_t kSnapshot = 10;

    CRealPlay() { m_channelCodes.fill(2); }

    // One code of two bits and one byte of the extension for each channel. Without a count of 1 to 64 the first 16
    // codes are sent as bytes, and no extension.
    std::array<uint8_t, kMaxChannels> m_channelCodes;
    std::array<uint8_t, kMaxChannels> m_channelBytes{};
    int32_t m_nChannelCount = 0;
    uint8_t m_nNoExtension = 0;  // not 0 when the extension is written by other means

    uint8_t m_nPictureCount = 0;  // of a combined view
    uint8_t m_nPictureIndex = 0;
    uint8_t m_nTransport = 0;  // 0 TCP, 1 UDP, 2 multicast
    uint8_t m_nByte27 = 0;
    uint8_t m_nMode = 0;  // kSnapshot, or live view
    uint16_t m_nWord30 = 0;

    // Not sent: what the device's session is to do.
    uint32_t m_nChannel = 0;
    uint32_t m_nStreamType = 0;  // or the serial number of the snapshot
    uint32_t m_nStart = 0;       // 1 start, 0 stop
    std::string m_strMediaAddress;
    uint32_t m_nMediaPort = 0;
    uint32_t m_nF6 = 0;      // 1 for a device that speaks F6
    int32_t m_nScreen = -1;  // of an F6 device; -1 for none

  private:
    void Fields(CHeaderTable& header) override;
    void PackChannels(CHeaderTable& header);
    void ReadChannels(CHeaderTable& header);
};

class CRealPlayAck final : public CDvripReply<CRealPlayAck, 0x11> {
  public:
    uint8_t m_nResult = 0;  // 0 success, 3 refused, 80 no free resource

  private:
    void Fields(CHeaderTable& header) override { header.U8(16, m_nResult); }
};

// Live media, or one fragment of a snapshot. The data is the extension.
class CRealMedia final : public CDvripRequest<CRealMedia, 0xBC> {
  public:
    static constexpr uint8_t kSnapshot = 10;

    CRealMedia() { SetDirect(true); }

    uint8_t m_nChannel = 0;
    uint32_t m_nWord9 = 0;
    uint8_t m_nByte16 = 0;
    uint8_t m_nByte19 = 0;
    uint8_t m_nStreamType = 0;  // 0, 5, 6 and 7 for the streams 0 to 3; kSnapshot
    uint16_t m_nFragmentId = 0;
    uint8_t m_nByte28 = 0;
    uint16_t m_nWord30 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.U32(9, m_nWord9);
        header.U8(16, m_nByte16);
        header.U8(19, m_nByte19);
        header.U8(24, m_nStreamType);
        header.U16(25, m_nFragmentId);
        header.U8(28, m_nByte28);
        header.U16(30, m_nWord30);
    }
};

// Asks for a key frame.
class CSetIFrame final : public CDvripRequest<CSetIFrame, 0x80, class CSetIFrameAck> {
  public:
    uint8_t m_nChannel = 0;
    uint8_t m_nStreamType = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.U8(9, m_nStreamType);
    }
};

class CSetIFrameAck final : public CDvripReply<CSetIFrameAck, 0x80> {
  public:
    uint8_t m_nResult = 0;

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nResult); }
};

// Sound for the device, in the extension, or the start or stop of a talk.
class CTalkData final : public CDvripRequest<CTalkData, 0x1D, class CTalkDataAck> {
  public:
    static constexpr uint8_t kTalk = 2;  // the start, or sound
    static constexpr uint8_t kStop = 3;

    CTalkData() { SetDirect(true); }

    uint8_t m_nOperation = 0;
    uint8_t m_nChannel = 0;
    uint8_t m_nTalkValue = 0;
    uint8_t m_nByte17 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        SetDirect(true);
        header.U8(8, m_nOperation);
        header.U8(12, m_nChannel);
        header.U8(13, m_nTalkValue);
        header.U8(17, m_nByte17);
    }
};

// Sound from the device, in the extension.
class CTalkDataAck final : public CDvripReply<CTalkDataAck, 0x1D> {
  public:
    CTalkDataAck() { SetDirect(true); }

    uint8_t m_nChannel = 0;

  private:
    void Fields(CHeaderTable& header) override {
        SetDirect(true);
        header.U8(8, m_nChannel);
    }
};

class CTalkPlay final : public CDvripRequest<CTalkPlay, 0xC0, class CTalkPlayAck> {
  public:
    uint8_t m_nChannel = 0;
    uint8_t m_nStart = 0;  // 1 start, 0 stop

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.U8(12, m_nStart);
    }
};

class CTalkPlayAck final : public CDvripReply<CTalkPlayAck, 0xC0> {
  public:
    uint8_t m_nResult = 0;  // 1 accepted
    uint8_t m_nChannel = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nResult);
        header.U8(12, m_nChannel);
    }
};
