// What makes a device do something: cameras that move, its clock and recording, its serial ports and tunnels, its
// firmware. And the name service, which is no device but speaks the same protocol.
#pragma once

#include <array>

#include "protocol/dvrip_pdu.h"

class CDevPTZControl final : public CDvripRequest<CDevPTZControl, 0x12, class CDevPTZControlAck> {
  public:
    uint8_t m_nStop = 0;  // 1 stop, 0 start
    uint8_t m_nChannel = 0;
    uint8_t m_nCommand = 0;
    uint8_t m_nParam1 = 0;
    uint8_t m_nParam2 = 0;
    uint8_t m_nParam3 = 0;
    uint32_t m_nWideParam1 = 0;  // in place of the others for command 51
    uint32_t m_nWideParam2 = 0;
    uint32_t m_nWideParam3 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nStop);
        header.U8(9, m_nChannel);
        header.U8(10, m_nCommand);
        header.U8(11, m_nParam1);
        header.U8(12, m_nParam2);
        header.U8(16, m_nParam3);
        header.U32(20, m_nWideParam1);
        header.U32(24, m_nWideParam2);
        header.U32(28, m_nWideParam3);
    }
};
class CDevPTZControlAck final : public CDvripReply<CDevPTZControlAck, 0x12> {};

class CDevControl final : public CDvripRequest<CDevControl, 0x60, class CDevControlAck> {
  public:
    uint8_t m_nType = 0;
    uint8_t m_nParam1 = 0;
    uint8_t m_nParam2 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nType);
        header.U8(12, m_nParam1);
        header.U8(16, m_nParam2);
    }
};

class CDevControlAck final : public CDvripReply<CDevControlAck, 0x60> {
  public:
    uint8_t m_nType = 0;
    uint8_t m_nResult = 0;  // 0 success, 1 and 2 failures
    uint8_t m_nByte14 = 0;
    uint8_t m_nByte16 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nType);
        header.U8(12, m_nResult);
        header.U8(14, m_nByte14);
        header.U8(16, m_nByte16);
    }
};

// Writes information into a device, such as the text lines of a channel.
class CDevDealInfo final : public CDvripRequest<CDevDealInfo, 0x61, class CDevDealInfoAck> {
  public:
    std::array<uint8_t, 5> m_params{};

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_params[0]);
        header.U8(12, m_params[1]);
        header.U8(16, m_params[2]);
        header.U8(20, m_params[3]);
        header.U8(24, m_params[4]);
    }
};

class CDevDealInfoAck final : public CDvripReply<CDevDealInfoAck, 0x61> {
  public:
    uint8_t m_nByte8 = 0;
    uint8_t m_nByte12 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nByte8);
        header.U8(12, m_nByte12);
    }
};

// Makes a recorder look for cameras. What it finds comes in further replies.
class CNVRSearch final : public CDvripRequest<CNVRSearch, 0x90, class CNVRSearchAck> {
  public:
    uint8_t m_nOperation = 0;  // 1 start, 2 stop
    uint8_t m_nParam = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nOperation);
        header.U8(9, m_nParam);
    }
};
class CNVRSearchAck final : public CDvripReply<CNVRSearchAck, 0x90> {};

// Works on the cameras of a recorder. Results may come in further replies.
class CIPCOperate final : public CDvripRequest<CIPCOperate, 0x91, class CIPCOperateAck> {
  public:
    uint8_t m_nOperation = 0;  // 1 on, 2 off
    uint8_t m_nParam = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nOperation);
        header.U8(9, m_nParam);
    }
};

class CIPCOperateAck final : public CDvripReply<CIPCOperateAck, 0x91> {
  public:
    uint32_t m_nResult = 0;  // 0 success

  private:
    void Fields(CHeaderTable& header) override { header.U32(16, m_nResult); }
};

class CTimeManage final : public CDvripRequest<CTimeManage, 0x24, class CTimeManageAck> {
  public:
    uint8_t m_nSet = 0;  // 1 set, 0 read
    CDateTime m_time;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nSet);
        header.ShortDateTime(16, m_time);
    }
};

class CTimeManageAck final : public CDvripReply<CTimeManageAck, 0x24> {
  public:
    uint8_t m_nByte8 = 0;
    uint8_t m_nResult = 0;  // 0 success, 2 refused
    CDateTime m_time;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nByte8);
        header.U8(9, m_nResult);
        header.ShortDateTime(16, m_time);
    }
};

class CRecordControl final : public CDvripRequest<CRecordControl, 0xC5, class CRecordControlAck> {
  public:
    std::array<uint8_t, 16> m_control{};

  private:
    void Fields(CHeaderTable& header) override { header.Bytes(8, m_control); }
};
class CRecordControlAck final : public CDvripReply<CRecordControlAck, 0xC5> {};

// A key of the network keyboard.
class CNetKeyControl final : public CDvripRequest<CNetKeyControl, 0x99, class CNetKeyControlAck> {
  public:
    uint8_t m_nByte17 = 0;
    uint8_t m_nKey = 0;
    uint8_t m_nByte19 = 0;
    uint8_t m_nByte20 = 0;
    uint8_t m_nByte22 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.Constant(16, 0x90);
        header.U8(17, m_nByte17);
        header.U8(18, m_nKey);
        header.U8(19, m_nByte19);
        header.U8(20, m_nByte20);
        header.U8(22, m_nByte22);
    }
};
class CNetKeyControlAck final : public CDvripReply<CNetKeyControlAck, 0x99> {};

class CInfoRefresh final : public CDvripRequest<CInfoRefresh, 0x31, class CInfoRefreshAck> {
  public:
    uint8_t m_nChannel = 0;
    uint8_t m_nByte16 = 0;
    uint8_t m_nByte17 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.U8(16, m_nByte16);
        header.U8(17, m_nByte17);
    }
};

class CInfoRefreshAck final : public CDvripReply<CInfoRefreshAck, 0x31> {
  public:
    uint8_t m_nByte8 = 0;
    uint8_t m_nResult = 0;  // 0 success
    uint8_t m_nByte16 = 0;
    uint8_t m_nByte17 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nByte8);
        header.U8(9, m_nResult);
        header.U8(16, m_nByte16);
        header.U8(17, m_nByte17);
    }
};

// A serial port of the device. Data to send is the extension.
class CDevSerial final : public CDvripRequest<CDevSerial, 0x20, class CDevSerialAck> {
  public:
    static constexpr uint8_t kSetUp = 1;
    static constexpr uint8_t kData = 2;
    static constexpr uint8_t kSwitch = 3;  // makes the port transparent, or ends that
    static constexpr uint8_t kQuery = 5;

    uint8_t m_nPort = 0;  // counts from 1, but from 0 for kData and kSwitch
    uint8_t m_nOperation = 0;
    std::array<uint8_t, 4> m_params{};  // of the line
    uint8_t m_nEnable = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nPort);
        header.U8(9, m_nOperation);
        header.Bytes(10, m_params);
        header.U8(14, m_nEnable);
    }
};

// Answers a request, or brings data or settings in its extension.
class CDevSerialAck final : public CDvripReply<CDevSerialAck, 0x20> {
  public:
    uint8_t m_nPort = 0;
    uint8_t m_nOperation = 0;
    uint8_t m_nResult = 0;  // 0 success

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nPort);
        header.U8(9, m_nOperation);
        header.U8(10, m_nResult);
    }
};

// A tunnel to something behind the device. Data is the extension.
class CTunnelFields {
  public:
    static constexpr uint8_t kOpen = 1;
    static constexpr uint8_t kData = 2;
    static constexpr uint8_t kClose = 3;

    uint8_t m_nOperation = 0;  // in a reply 0 for success, or kData
    uint32_t m_nTunnelId = 0;  // each request's own serial number, which its answer repeats
    uint8_t m_nKind = 0;
    uint8_t m_nByte17 = 0;
    uint8_t m_nByte20 = 0;  // the number of the tunnel

  protected:
    void TunnelFields(CHeaderTable& header) {
        header.U8(8, m_nOperation);
        header.U32(9, m_nTunnelId);
        header.U8(16, m_nKind);
        header.U8(17, m_nByte17);
        header.U8(20, m_nByte20);
    }
};

class CTunnelProto final : public CDvripRequest<CTunnelProto, 0x44, class CTunnelProtoAck>, public CTunnelFields {
  private:
    void Fields(CHeaderTable& header) override { TunnelFields(header); }
};

class CTunnelProtoAck final : public CDvripReply<CTunnelProtoAck, 0x44>, public CTunnelFields {
  private:
    void Fields(CHeaderTable& header) override { TunnelFields(header); }
};

// Asks a DDNS server for the address of a device.
class CDDNSRequest final : public CDvripRequest<CDDNSRequest, 0x81, class CDDNSRequestAck> {
  public:
    uint8_t m_nKind = 0;
    uint8_t m_nByte9 = 0;

    // Not sent.
    std::string m_strServerAddress;
    uint32_t m_nServerPort = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nKind);
        header.U8(9, m_nByte9);
    }
};

class CDDNSRequestAck final : public CDvripReply<CDDNSRequestAck, 0x82> {
  public:
    uint8_t m_nByte8 = 0;
    uint8_t m_nResult = 0;  // 0 success

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nByte8);
        header.U8(12, m_nResult);
    }
};

// Firmware for the device: a start, the blocks of the file in the extensions, an end.
class CDevUpgrage final : public CDvripRequest<CDevUpgrage, 0xC7, class CDevUpgrageAck> {
  public:
    static constexpr uint8_t kStart = 1;
    static constexpr uint8_t kEnd = 2;
    static constexpr uint8_t kData = 3;
    static constexpr uint32_t kBlockSize = 4096;

    uint8_t m_nStep = 0;
    std::string m_strStep;       // "start" or "End"
    uint32_t m_nBlockIndex = 0;  // in its place with data; counts from 0
    uint8_t m_nValue1 = 0;
    uint8_t m_nValue2 = 0;
    uint8_t m_nBlockCount = 0;  // at the end
    uint32_t m_nChecksum = 0;   // CRC-32 of the file, at the start
    uint32_t m_nFileSize = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nValue1);
        header.U8(9, m_nBlockCount);
        header.U32(16, m_nChecksum);
        header.U8(20, m_nValue2);
        header.U8(24, m_nStep);
        header.U32(28, m_nFileSize);
        if (m_nStep == kData) {
            header.U32(10, m_nBlockIndex);
        } else {
            header.Text(10, 6, m_strStep);
        }
    }
};

class CDevUpgrageAck final : public CDvripReply<CDevUpgrageAck, 0xBA> {
  public:
    std::string m_strText;  // "start" accepted, "right" done, "error" failed; more may follow these words
    uint8_t m_nState = 0;   // 2 for progress
    uint8_t m_nByte25 = 0;
    uint8_t m_nPosition = 0;

    bool IsAccepted() const { return m_strText.starts_with("start"); }
    bool IsDone() const { return m_strText.starts_with("right"); }
    bool HasFailed() const { return m_strText.starts_with("error"); }

  private:
    void Fields(CHeaderTable& header) override {
        header.Text(9, 6, m_strText);
        header.U8(24, m_nState);
        header.U8(25, m_nByte25);
        header.U8(26, m_nPosition);
    }
};
