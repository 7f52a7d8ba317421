// Reading and writing a device's configuration, and the carriers of the two JSON protocols.
#pragma once

#include "protocol/dvrip_pdu.h"

// Which configuration block a request is for. Most types have one block; others have one for each channel or index,
// whose number travels in different places.
class CConfigTarget {
  public:
    void SetTarget(int32_t nType, uint32_t nIndex);

    uint8_t m_nType = 0;
    uint8_t m_nByte17 = 0;
    uint8_t m_nByte18 = 0;
    uint8_t m_nByte24 = 0;
    uint8_t m_nByte25 = 0;

  protected:
    void TargetFields(CHeaderTable& header) {
        header.Constant(8, "config");
        header.U8(16, m_nType);
        header.U8(17, m_nByte17);
        header.U8(18, m_nByte18);
        header.U8(24, m_nByte24);
        header.U8(25, m_nByte25);
    }
};

class CDevConfigInfo final : public CDvripRequest<CDevConfigInfo, 0xA3, class CDevConfigInfoAck>, public CConfigTarget {
  private:
    void Fields(CHeaderTable& header) override { TargetFields(header); }
};

// The extension is the block.
class CDevConfigInfoAck final : public CDvripReply<CDevConfigInfoAck, 0xB3> {
  public:
    uint8_t m_nType = 0;
    uint8_t m_nByte17 = 0;
    uint8_t m_nByte18 = 0;
    uint8_t m_nResult = 0;  // 0 success
    uint8_t m_nByte24 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(16, m_nType);
        header.U8(17, m_nByte17);
        header.U8(18, m_nByte18);
        header.U8(19, m_nResult);
        header.U8(24, m_nByte24);
    }
};

// The extension is the block. Devices want it in a frame of version 5.
class CDevConfigSet final : public CDvripRequest<CDevConfigSet, 0xC1, class CDevConfigSetAck>, public CConfigTarget {
  public:
    void SetTarget(int32_t nType, uint32_t nIndex);

    uint8_t m_nByte20 = 0;  // the first byte of a block of type 13 or 14, whose extension begins with the fifth

  private:
    void Fields(CHeaderTable& header) override {
        TargetFields(header);
        header.U8(20, m_nByte20);
    }
};

class CDevConfigSetAck final : public CDvripReply<CDevConfigSetAck, 0xC1> {
  public:
    uint8_t m_nResult = 0;  // 0 success
    uint8_t m_nByte9 = 0;
    uint8_t m_nByte16 = 0;
    uint8_t m_nByte17 = 0;
    uint8_t m_nByte18 = 0;
    uint8_t m_nByte24 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nResult);
        header.U8(9, m_nByte9);
        header.U8(16, m_nByte16);
        header.U8(17, m_nByte17);
        header.U8(18, m_nByte18);
        header.U8(24, m_nByte24);
    }
};

// The extension holds the names of all channels in UTF-8, with "&&" between them.
class CSetChannelName final : public CDvripRequest<CSetChannelName, 0xC6, class CSetChannelNameAck> {
  private:
    void Fields(CHeaderTable& header) override { header.Constant(8, "config"); }
};
class CSetChannelNameAck final : public CDvripReply<CSetChannelNameAck, 0xC6> {};

// Takes the configuration out of a device as a file, or puts it back, in blocks.
class CImExDevConfig final : public CDvripRequest<CImExDevConfig, 0xF3, class CImExDevConfigAck> {
  public:
    static constexpr uint8_t kExport = 2;
    static constexpr uint8_t kImport = 3;
    static constexpr uint8_t kStopExport = 4;
    enum EStep : uint8_t { kStart = 1, kData = 2, kEnd = 3 };

    uint8_t m_nOperation = 0;
    uint8_t m_nFileKind = 0;
    uint8_t m_nStep = 0;  // of an import
    uint8_t m_nData = 0;  // 1 with the data and the end of an import
    uint8_t m_nByte12 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nOperation);
        header.U8(9, m_nFileKind);
        header.U8(10, m_nStep);
        header.U8(11, m_nData);
        header.U8(12, m_nByte12);
    }
};

class CImExDevConfigAck final : public CDvripReply<CImExDevConfigAck, 0xF3> {
  public:
    uint8_t m_nOperation = 0;  // as in the request; 255 at the end of an export
    uint8_t m_nState = 0;    // of an export: 1 no data, 3 the end; of an import: 4 go on, 5 refused, 6 to 8 the result
    uint8_t m_nRefused = 0;  // 1: the device doesn't export

    bool IsOfExport() const { return m_nOperation == CImExDevConfig::kExport || m_nOperation == 255; }

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nOperation);
        header.U8(10, m_nState);
        header.U8(12, m_nRefused);
    }
};

class CJsonF5ConfigAck final : public CDvripReply<CJsonF5ConfigAck, 0xF5> {
  public:
    uint32_t m_nWord8 = 0;
    uint8_t m_nResult = 0;  // 0 success, 3 not supported, 5 and 6 refused
    uint8_t m_nSecondResult = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nWord8);
        header.U8(12, m_nResult);
        header.U8(13, m_nSecondResult);
    }
};

// The extension is a JSON text, without a terminator.
class CJsonF5Config final : public CDvripRequest<CJsonF5Config, 0xF5, CJsonF5ConfigAck> {
  public:
    uint32_t m_nWord12 = 0;

    using CRequestClass::CreateAck;
    ReplyRef CreateAck(std::string_view strJson, int32_t nSubId) const {
        return CJsonF5ConfigAck::CreateWithText(strJson, nSubId);
    }

  private:
    void Fields(CHeaderTable& header) override { header.U32(12, m_nWord12); }
};

// One piece of an F6 message: a JSON text and the binary tail that may follow it.
class CF6Protocol final : public CDvripRequest<CF6Protocol, 0xF6, class CF6ProtocolAck> {
  public:
    uint32_t m_nRequestId = 0;
    uint8_t m_nPiece = 0;        // counts from 0
    uint32_t m_nJsonLength = 0;  // of the whole text, and of the whole tail
    uint32_t m_nTailLength = 0;
    uint32_t m_nSessionId = 0;  // from the answer to the login

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nRequestId);
        header.U8(15, m_nPiece);
        header.U32(16, m_nJsonLength);
        header.U32(20, m_nTailLength);
        header.U32(24, m_nSessionId);
    }
};

class CF6ProtocolAck final : public CDvripReply<CF6ProtocolAck, 0xF6> {
  public:
    uint32_t m_nRequestId = 0;
    uint8_t m_nStatus = 0;  // 0 for a message to deliver
    uint8_t m_nByte13 = 0;
    uint8_t m_nPiece = 0;
    uint32_t m_nJsonLength = 0;
    uint32_t m_nTailLength = 0;
    uint32_t m_nSessionId = 0;
    uint32_t m_nWord28 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nRequestId);
        header.U8(12, m_nStatus);
        header.U8(13, m_nByte13);
        header.U8(15, m_nPiece);
        header.U32(16, m_nJsonLength);
        header.U32(20, m_nTailLength);
        header.U32(24, m_nSessionId);
        header.U32(28, m_nWord28);
    }
};

// Devices send it; nothing comes of it.
class CGeneralInfoAck final : public CDvripReply<CGeneralInfoAck, 0x64> {
  public:
    uint32_t m_nWord8 = 0;
    uint8_t m_nByte12 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nWord8);
        header.U8(12, m_nByte12);
    }
};
