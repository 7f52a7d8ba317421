// The frame of the device protocol, "kodvrip".
//
//   0  command          3  protocol version in the high four bits, 8 in the low ones
//   4  length of the extension, 32 bits            1, 2 and 8 to 31  as the command wants
//
// The extension follows the header. For the commands 0xF5 and 0xF6 it is a JSON text.
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "protocol/frame.h"

// Which way a command goes: a reply and a device's own message are told apart by their command alone.
EFrameKind DvripCommandDirection(uint8_t nCommand);

class CDvripBase : public CFrame {
  public:
    static constexpr uint8_t kJsonF5 = 0xF5;
    static constexpr uint8_t kJsonF6 = 0xF6;

    CDvripBase() = default;  // an empty frame
    // A frame to send. A JSON text that doesn't parse or isn't shorter than the capacity leaves the extension empty.
    CDvripBase(EFrameKind eKind, uint8_t nCommand, std::string_view strText, int32_t nSubId, uint8_t nVersion,
               size_t nCapacity);

    // Takes one frame from the start of the data. Returns how many bytes are left behind it: all, and an empty frame,
    // when it isn't whole yet.
    //
    // Whether an F5 message is a request stands in its text. An F5 reply that carries none has the sub id -2, or -3
    // when the device doesn't know the request. One whose text isn't read is a reply.
    size_t Parse(std::span<const uint8_t> data, bool bReadText = true);

    // The extension grows as needed, unless the frame was made without any.
    bool WriteBytes(size_t nOffset, std::span<const uint8_t> source, EFramePart ePart);

    // Of an F5 frame; empty for all others.
    std::string GetJsonName() const { return m_pJson ? m_pJson->strName : std::string(); }
    std::string GetOperateType() const { return m_pJson ? m_pJson->strOperateType : std::string(); }
    int32_t GetJsonChannel() const { return m_pJson ? m_pJson->nChannel : -1; }  // -1 for none

  private:
    struct JsonBody {
        std::string strName;
        std::string strOperateType;
        int32_t nChannel;
    };
    void ParseF5();

    std::unique_ptr<JsonBody> m_pJson;
};
