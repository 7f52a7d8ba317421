// Messages that travel as frames: what the classes of both device protocols have in common.
//
// A class tells its fields and their places once, in Fields(). The rest follows: a message that is made for sending is
// packed when it is first encoded, one that is made from a received frame has its fields read.
#pragma once

#include <algorithm>
#include <mutex>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "message/protocol_message.h"
#include "protocol/frame.h"
#include "protocol/header_table.h"
#include "runtime/auto_buffer.h"

template <class Frame>
class CFramePdu : public CoreFrame::CInnerProtocolStack {
  public:
    using FrameType = Frame;

    // A message without a frame has empty texts, the unknown kind, and nothing to read or encode.
    std::string GetCmdId() const override { return m_frame.IsEmpty() ? "" : std::to_string(GetCommand()); }
    std::string GetSubId() const override { return m_frame.IsEmpty() ? "" : std::to_string(m_frame.GetSubId()); }
    int32_t GetPduKind() const override { return m_frame.GetKind(); }
    uint8_t GetCommand() const { return m_frame.GetCommand(); }
    uint8_t GetVersion() const { return m_frame.GetVersion(); }

    // A copy of the whole frame. The first call packs the fields; later changes to them don't reach the frame.
    AX_OS::CRefPtr<CAutoBuffer> Encode() {
        {
            std::lock_guard lock(m_packMutex);
            CHeaderTable header(m_frame, CHeaderTable::kPack);
            if (!std::exchange(m_bPacked, true) && !m_frame.IsEmpty()) Fields(header);
        }
        const auto bytes = m_frame.GetFrameBytes();
        return CAutoBuffer::CreateCopy(static_cast<int32_t>(bytes.size()), bytes.data());
    }

    bool ReadBytes(size_t nOffset, std::span<uint8_t> destination, EFramePart ePart) const {
        return m_frame.ReadBytes(nOffset, destination, ePart);
    }
    // Fills the destination with the body from an offset, and with zeros behind it. Returns how many bytes the body
    // gave, or -1 without a frame.
    int32_t ReadExtData(size_t nOffset, std::span<uint8_t> destination) const {
        if (m_frame.IsEmpty()) return -1;
        const auto body = m_frame.GetBody();
        const auto source = body.subspan(std::min(nOffset, body.size()));
        const size_t nCount = std::min(source.size(), destination.size());
        std::copy_n(source.begin(), nCount, destination.begin());
        std::fill(destination.begin() + static_cast<ptrdiff_t>(nCount), destination.end(), uint8_t{0});
        return static_cast<int32_t>(nCount);
    }
    // Writes straight into the frame, whenever that is.
    bool WriteBytes(size_t nOffset, std::span<const uint8_t> source, EFramePart ePart = kFrameBody) {
        return m_frame.WriteBytes(nOffset, source, ePart);
    }
    bool WriteBytes(size_t nOffset, std::string_view strSource, EFramePart ePart = kFrameBody) {
        return WriteBytes(nOffset, {reinterpret_cast<const uint8_t*>(strSource.data()), strSource.size()}, ePart);
    }

  protected:
    // The table of the class. Its members have their initial values when it reads.
    virtual void Fields(CHeaderTable&) {}

    void SetFrame(Frame&& frame) { m_frame = std::move(frame); }
    void ReadFrame(Frame&& frame) {
        SetFrame(std::move(frame));
        CHeaderTable header(m_frame, CHeaderTable::kRead);
        Fields(header);
    }

    Frame m_frame;

  private:
    std::mutex m_packMutex;
    bool m_bPacked = false;
};

// A class of messages: its command, its direction, and how its objects are made.
template <class Self, class Base, uint8_t nCommand, EFrameKind eKind>
class CPduClass : public Base {
  public:
    static constexpr uint8_t kCommand = nCommand;
    static constexpr EFrameKind kKind = eKind;

    // A message to send; never empty. Version 0 is the usual one. The capacity is what the body takes without growing;
    // with one beyond any reason (1 GiB) the message has no frame and can't be encoded.
    static AX_OS::CRefPtr<Self> Create(int32_t nSubId = 0, uint8_t nVersion = 0,
                                       size_t nCapacity = CFrame::kDefaultCapacity) {
        return CreateWithText({}, nSubId, nVersion, nCapacity);
    }
    // The same with a text in its body.
    static AX_OS::CRefPtr<Self> CreateWithText(std::string_view strText, int32_t nSubId = 0, uint8_t nVersion = 0,
                                               size_t nCapacity = CFrame::kDefaultCapacity) {
        auto pdu = AX_OS::MakeRef<Self>();
        pdu->SetFrame({eKind, nCommand, strText, nSubId, nVersion, nCapacity});
        return pdu;
    }
    // A message that was received. It takes the frame over as it is.
    static AX_OS::CRefPtr<Self> CreateReceived(typename Base::FrameType&& frame) {
        auto pdu = AX_OS::MakeRef<Self>();
        pdu->ReadFrame(std::move(frame));
        return pdu;
    }
};

// A class of requests with the class of their replies, if they have any.
template <class Self, class Base, uint8_t nCommand, class Reply>
class CRequestClass : public CPduClass<Self, Base, nCommand, kRequest> {
  public:
    typename Base::ReplyRef CreateAck(int32_t nSubId) const override {
        if constexpr (std::is_void_v<Reply>) {
            return nullptr;
        } else {
            return Reply::Create(nSubId);
        }
    }
};
