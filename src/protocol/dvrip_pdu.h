// Messages of the device protocol. There is one class for each command and direction:
//
//   auto request = CDevStatus::Create();    CDevStatusAck is what the device answers
//   request->m_nType = 1;
//
// The classes stand in login_messages.h, alarm_messages.h, query_messages.h, media_messages.h, playback_messages.h,
// config_messages.h and control_messages.h.
//
// Adding one: declare it there with its command and its table, and name it in dvrip_pdu.cpp if devices send it. A
// member without a meaning of its own is one that the library only carries; it is called after its place.
#pragma once

#include "protocol/dvrip_frame.h"
#include "protocol/frame_pdu.h"

class CDvripPDU : public CFramePdu<CDvripBase> {
  public:
    // Makes the class that the frame's command and kind stand for. Empty, and the frame untouched, when there is none.
    static AX_OS::CRefPtr<CDvripPDU> CreateFromFrame(CDvripBase&& frame);

    std::string GetProtocolType() const override { return "kodvrip"; }
    std::string GetContentType() const override;
    std::string GetJsonName() const { return m_frame.GetJsonName(); }
    std::string GetOperateType() const { return m_frame.GetOperateType(); }
    int32_t GetJsonChannel() const { return m_frame.GetJsonChannel(); }

    // The extension from an offset. Empty when nothing is left.
    std::span<const uint8_t> GetExtBuffer(size_t nOffset = 0) const;
    // A text field of the extension, up to its first zero byte or its full width.
    std::string ReadExtText(size_t nOffset, size_t nWidth) const;
};

class IDvripRequst : public CDvripPDU {
  public:
    using ReplyRef = AX_OS::CRefPtr<CDvripPDU>;
    // The reply that the library makes itself: sub id 0 for success. Empty for requests that have no reply.
    virtual ReplyRef CreateAck(int32_t nSubId) const = 0;
};

class IDvripResponse : public CDvripPDU {};

template <class Self, uint8_t nCommand, class Reply = void>
using CDvripRequest = CRequestClass<Self, IDvripRequst, nCommand, Reply>;

template <class Self, uint8_t nCommand>
using CDvripReply = CPduClass<Self, IDvripResponse, nCommand, kReply>;
