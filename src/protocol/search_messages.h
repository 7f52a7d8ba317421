// Messages of the search protocol, which finds devices in the local network and changes their network settings without
// a login. They follow the pattern of dvrip_pdu.h.
#pragma once

#include "protocol/frame_pdu.h"
#include "protocol/search_frame.h"

class CSearchPDU : public CFramePdu<CSearchBase> {
  public:
    // As CDvripPDU::CreateFromFrame.
    static AX_OS::CRefPtr<CSearchPDU> CreateFromFrame(CSearchBase&& frame);

    std::string GetProtocolType() const override { return "kosearch"; }
    std::string GetContentType() const override { return "octets"; }

    // The data part, or the extra part, from an offset. Empty when nothing is left.
    std::span<const uint8_t> GetDataBuffer(size_t nOffset = 0, EFramePart ePart = kFrameBody) const;
};

class ISearchRequst : public CSearchPDU {
  public:
    using ReplyRef = AX_OS::CRefPtr<CSearchPDU>;
    virtual ReplyRef CreateAck(int32_t nSubId) const = 0;
};

class ISearchResponse : public CSearchPDU {};

template <class Self, uint8_t nCommand, class Reply>
using CKoSearchRequest = CRequestClass<Self, ISearchRequst, nCommand, Reply>;

template <class Self, uint8_t nCommand>
using CKoSearchReply = CPduClass<Self, ISearchResponse, nCommand, kReply>;

// Makes all devices answer.
class CSearchDevice final : public CKoSearchRequest<CSearchDevice, 0xA3, class CSearchDeviceAck> {
  public:
    uint8_t m_nValueA = 0;
    uint8_t m_nValueB = 0;
    uint32_t m_nMode = 0;  // not sent: which ports the search goes through

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(1, m_nValueA);
        header.U8(16, m_nValueB);
    }
};

// The data part describes the device, the extra part holds its texts.
class CSearchDeviceAck final : public CKoSearchReply<CSearchDeviceAck, 0xB3> {
  public:
    uint8_t m_nExtraLength = 0;  // follows the extra part when the message is built
    uint8_t m_nDeviceType = 0;
    uint8_t m_nForm = 0;
    uint8_t m_nFlags = 0;

  private:
    void Fields(CHeaderTable& header) override {
        if (!header.IsPacking()) header.U8(2, m_nExtraLength);
        header.U8(8, m_nDeviceType);
        header.U8(16, m_nForm);
        header.U8(20, m_nFlags);
    }
};

// Short names and passwords have fields of their own; longer ones go into the credentials text.
class CSearchLogin final : public CKoSearchRequest<CSearchLogin, 0xD2, class CSearchLoginAck> {
  public:
    std::string m_strUserName;  // 8 bytes
    std::string m_strPassword;  // 8 bytes
    std::string m_strCredentials;
    std::string m_strIdentity;  // of the device that is meant

  private:
    void Fields(CHeaderTable& header) override;
};

class CSearchLoginAck final : public CKoSearchReply<CSearchLoginAck, 0xB0> {
  public:
    uint8_t m_nResult = 0;  // 0 accepted
    uint8_t m_nReason = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nResult);
        header.U8(9, m_nReason);
    }
};

// The data part is the block of settings.
class CSearchSetConfig final : public CKoSearchRequest<CSearchSetConfig, 0xC1, class CSearchSetConfigAck> {
  public:
    std::string m_strIdentity;  // of the device that is meant

  private:
    void Fields(CHeaderTable& header) override;
};

class CSearchSetConfigAck final : public CKoSearchReply<CSearchSetConfigAck, 0xC1> {
  public:
    uint8_t m_nResult = 0;  // 0 accepted

  private:
    void Fields(CHeaderTable& header) override { header.U8(8, m_nResult); }
};
