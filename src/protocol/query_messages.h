// What a device is asked for: its information and abilities, its log, its recordings, its accounts and names. The
// answers carry what was asked for in their extensions.
#pragma once

#include "protocol/dvrip_pdu.h"

class CDevSystemInfo final : public CDvripRequest<CDevSystemInfo, 0xA4, class CDevSystemInfoAck> {
  public:
    static constexpr uint8_t kSerialNumber = 7;  // a type

    uint8_t m_nType = 0;
    uint8_t m_nByte12 = 0;  // 255 for type 4
    uint8_t m_nByte20 = 0;  // 1 for type 31

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nType);
        header.U8(12, m_nByte12);
        header.U8(20, m_nByte20);
    }
};

class CDevSystemInfoAck final : public CDvripReply<CDevSystemInfoAck, 0xB4> {
  public:
    uint8_t m_nType = 0;
    uint8_t m_nByte9 = 0;
    uint16_t m_nWord10 = 0;
    uint8_t m_nByte12 = 0;
    uint8_t m_nByte13 = 0;
    uint8_t m_nResult = 0;  // 0 success
    uint8_t m_nByte18 = 0;
    uint8_t m_nByte20 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nType);
        header.U8(9, m_nByte9);
        header.U16(10, m_nWord10);
        header.U8(12, m_nByte12);
        header.U8(13, m_nByte13);
        header.U8(16, m_nResult);
        header.U8(18, m_nByte18);
        header.U8(20, m_nByte20);
    }
};

class CDevDSPCapacity final : public CDvripRequest<CDevDSPCapacity, 0x83, class CDevDSPCapacityAck> {
  public:
    uint8_t m_nChannel = 0;
    uint8_t m_nType = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.U8(9, m_nType);
    }
};

class CDevDSPCapacityAck final : public CDvripReply<CDevDSPCapacityAck, 0x83> {
  public:
    uint8_t m_nResult = 0;  // 0 success
    uint8_t m_nByte9 = 0;
    uint8_t m_nByte10 = 0;
    uint8_t m_nByte15 = 0;
    uint32_t m_nWord16 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nResult);
        header.U8(9, m_nByte9);
        header.U8(10, m_nByte10);
        header.U8(15, m_nByte15);
        header.U32(16, m_nWord16);
    }
};

// The protocols that a device speaks on its serial ports and with PTZ cameras.
class CDevProtocal final : public CDvripRequest<CDevProtocal, 0xCD, class CDevProtocalAck> {
  public:
    uint8_t m_nType = 0;
    uint8_t m_nParam = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nType);
        header.U8(9, m_nParam);
    }
};

class CDevProtocalAck final : public CDvripReply<CDevProtocalAck, 0xE4> {
  public:
    uint8_t m_nByte8 = 0;
    uint8_t m_nByte9 = 0;
    uint32_t m_nWord10 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nByte8);
        header.U8(9, m_nByte9);
        header.U32(10, m_nWord10);
    }
};

class CDevQueryLog final : public CDvripRequest<CDevQueryLog, 0xA2, class CDevQueryLogAck> {
  public:
    uint8_t m_nMode = 0;  // 1 by type, 2 by the condition text in the extension
    uint8_t m_nType = 0;
    uint8_t m_nXml = 0;  // 1 for an answer in XML

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(9, m_nMode);
        header.U8(16, m_nType);
        header.U8(17, m_nXml);
    }
};

// One piece of the answer, or all of them joined.
class CDevQueryLogAck final : public CDvripReply<CDevQueryLogAck, 0xB2> {
  public:
    uint32_t m_nTotalLength = 0;
    uint8_t m_nByte12 = 0;  // 0 when a further piece must be asked for
    uint8_t m_nByte16 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nTotalLength);
        header.U8(12, m_nByte12);
        header.U8(16, m_nByte16);
    }
};

class CDevQueryRecord final : public CDvripRequest<CDevQueryRecord, 0xA5, class CDevQueryRecordAck> {
  public:
    uint8_t m_nChannel = 0;  // counts from 1; 255 for all
    uint8_t m_nType = 0;
    uint8_t m_nForm = 0;  // which of the two groups below is sent

    // Form 0.
    CDateTime m_start;
    uint8_t m_nStream = 0;  // 2 for a sub stream
    CDateTime m_end;        // for type 7 only: the others have it in the extension
    // All other forms.
    uint32_t m_nParam1 = 0;
    uint32_t m_nParam2 = 0;

    uint8_t m_nByte27 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.U8(18, m_nForm);
        if (m_nForm == 0) {
            header.DateTime(9, m_start);
            header.U8(19, m_nStream);
            header.DateTime(20, m_end);
        } else {
            header.U32(9, m_nParam1);
            header.U32(20, m_nParam2);
        }
        header.U8(16, m_nType);
        header.U8(27, m_nByte27);
    }
};

class CDevQueryRecordAck final : public CDvripReply<CDevQueryRecordAck, 0xB6> {
  public:
    uint8_t m_nByte16 = 0;
    uint8_t m_nByte17 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(16, m_nByte16);
        header.U8(17, m_nByte17);
    }
};

class CDevAccount final : public CDvripRequest<CDevAccount, 0xA6, class CDevAccountAck> {
  public:
    uint8_t m_nOperation = 0;

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nOperation); }
};

class CDevAccountAck final : public CDvripReply<CDevAccountAck, 0xB5> {
  public:
    uint8_t m_nByte8 = 0;
    uint8_t m_nResult = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nByte8);
        header.U8(12, m_nResult);
    }
};

class CDevChannelName final : public CDvripRequest<CDevChannelName, 0xA8, class CDevChannelNameAck> {
  public:
    uint8_t m_nType = 0;

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nType); }
};

class CDevChannelNameAck final : public CDvripReply<CDevChannelNameAck, 0xB8> {
  public:
    uint8_t m_nType = 0;

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nType); }
};
