// Frames of the device protocol, as the simulated device reads and writes them.
//
// A frame is a header of 32 bytes and a body. Header bytes are named by their offsets, as the protocol's tables do;
// numbers are little-endian. Written apart from the library's own codecs, so that a mistake there shows here.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "runtime/json/json.h"

class CDeviceFrame {
  public:
    static constexpr size_t kHeaderSize = 32;

    explicit CDeviceFrame(uint8_t nCommand = 0, std::string strBody = "");

    uint8_t GetCommand() const { return m_header[0]; }
    uint8_t GetVersion() const { return m_header[3] >> 4; }
    uint8_t Get8(size_t nOffset) const;
    uint16_t Get16(size_t nOffset) const;
    uint32_t Get32(size_t nOffset) const;
    std::string GetHeader(size_t nOffset, size_t nSize) const;  // some of the header's bytes as they are
    const std::string& GetBody() const { return m_strBody; }

    // An offset beyond the header throws std::out_of_range, here and above.
    CDeviceFrame& Set8(size_t nOffset, uint8_t nValue);
    CDeviceFrame& Set16(size_t nOffset, uint16_t nValue);
    CDeviceFrame& Set32(size_t nOffset, uint32_t nValue);
    CDeviceFrame& SetHeader(size_t nOffset, std::string_view strBytes);
    CDeviceFrame& SetVersion(uint8_t nVersion) { return Set8(3, static_cast<uint8_t>(nVersion << 4 | 8)); }
    CDeviceFrame& SetBody(std::string strBody);

    // The bytes on the wire. The length field can be made to lie by some bytes.
    std::string Encode(int32_t nLengthError = 0) const;
    void AppendHeader(std::string& strBytes, size_t nBody) const;  // for a body that is appended apart
    // Takes a frame off the front of what was received; the bytes used, or 0 while it is incomplete.
    size_t Decode(std::string_view strReceived);

  private:
    std::array<uint8_t, kHeaderSize> m_header{};
    std::string m_strBody;
};

// What an answer is: no frame, one or several.
class CFrames : public std::vector<CDeviceFrame> {
  public:
    using std::vector<CDeviceFrame>::vector;
    CFrames(CDeviceFrame frame) { push_back(std::move(frame)); }

    std::string Encode(int32_t nLengthError = 0) const;
};

// What the device was asked. The pieces of an F6 call are one request.
class CDeviceRequest : public CDeviceFrame {
  public:
    int m_nLink = 0;               // the connection it came on
    uint32_t m_nSession = 0;       // of the login it belongs to; 0 before there is one
    std::string m_strName;         // "Name" of an F5 request, "method" of an F6 call
    std::string m_strTail;         // what followed the JSON text of an F6 call
    std::vector<size_t> m_pieces;  // the sizes in which an F6 call came
    std::shared_ptr<const CJson> m_pJson;

    // Reads the body of an F5 or F6 request; false when it is no JSON.
    bool ParseJson();
    CJsonView GetJson() const { return m_pJson ? m_pJson->View() : CJsonView(); }
};

using Answer = std::function<CFrames(const CDeviceRequest&)>;

// Which requests are meant: all of a command, those of a command with one type byte, those of an F5 name or F6 method,
// or whatever a function says, which looks at the request and at nothing else of the device.
class CAsked {
  public:
    CAsked(int nCommand);
    CAsked(int nCommand, int nType);
    CAsked(const char* szName);
    template <class Match, class = std::enable_if_t<std::is_invocable_r_v<bool, Match, const CDeviceRequest&>>>
    CAsked(Match match) : m_match(std::move(match)) {}
    static CAsked Anything();

    bool operator()(const CDeviceRequest& request) const { return m_match(request); }

  private:
    std::function<bool(const CDeviceRequest&)> m_match;
};

// The header byte that says what a request of this command is about: its information type, configuration type,
// operation and so on.
size_t GetTypeOffset(uint8_t nCommand);

// JSON messages. Texts are written as they are.
CDeviceFrame F5Message(std::string strJson);
struct CF6Header {
    uint32_t nId = 0;
    uint32_t nSession = 0;
    uint8_t nStatus = 0;  // other than 0: for a waiting call only
};
CFrames F6Message(std::string_view strJson, std::string_view strTail = "", CF6Header header = {},
                  size_t nPieceSize = 32000);

// Answers for CSimulatedDevice::On. An F6 reply gets the "id" and "session" of its call.
Answer F5Reply(std::string strJson, uint8_t nResult = 0, uint8_t nSecondResult = 0);
Answer F6Reply(std::string strJson, std::string strTail = "");
