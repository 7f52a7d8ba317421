/*
 * Builds, reads and cuts up the frames of the device protocol, and makes the matchers and ready
 * answers that work on them. Setters change the header in memory and return the frame, so that
 * calls can be chained; the body length is written only when the frame is encoded. Decode goes the
 * other way and takes one whole frame from received bytes. On top of this, F5 messages are one
 * frame with a JSON body, while F6 messages may be spread over several frames, and the replies are
 * functions that make their frames anew for each request.
 */
#include "simulator/device_frame.h"

#include <algorithm>
#include <stdexcept>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"

namespace {

void CheckRange(size_t nOffset, size_t nSize) {
    // An access may end exactly at byte 32: four bytes at offset 28 pass, at 29 they throw.
    if (nOffset + nSize > CDeviceFrame::kHeaderSize) throw std::out_of_range("beyond the frame's header");
}

}  // namespace

CDeviceFrame::CDeviceFrame(uint8_t nCommand, std::string strBody) : m_strBody(std::move(strBody)) {
    m_header[0] = nCommand;
    // Version 6 makes header byte 3 0x68: the version in the upper four bits, 8 in the lower.
    SetVersion(6);
}

uint8_t CDeviceFrame::Get8(size_t nOffset) const {
    CheckRange(nOffset, 1);
    return CByteReader(m_header).U8At(nOffset);
}

uint16_t CDeviceFrame::Get16(size_t nOffset) const {
    CheckRange(nOffset, 2);
    return CByteReader(m_header).U16At(nOffset);
}

uint32_t CDeviceFrame::Get32(size_t nOffset) const {
    CheckRange(nOffset, 4);
    return CByteReader(m_header).U32At(nOffset);
}

std::string CDeviceFrame::GetHeader(size_t nOffset, size_t nSize) const {
    CheckRange(nOffset, nSize);
    const auto bytes = CByteReader(m_header).BytesAt(nOffset, nSize);
    return {bytes.begin(), bytes.end()};
}

CDeviceFrame& CDeviceFrame::Set8(size_t nOffset, uint8_t nValue) {
    return SetHeader(nOffset, {reinterpret_cast<const char*>(&nValue), 1});
}

CDeviceFrame& CDeviceFrame::Set16(size_t nOffset, uint16_t nValue) {
    // The low byte goes first: 0x1234 at offset 8 puts 0x34 there and 0x12 at offset 9.
    return Set8(nOffset, static_cast<uint8_t>(nValue)).Set8(nOffset + 1, static_cast<uint8_t>(nValue >> 8));
}

CDeviceFrame& CDeviceFrame::Set32(size_t nOffset, uint32_t nValue) {
    return Set16(nOffset, static_cast<uint16_t>(nValue)).Set16(nOffset + 2, static_cast<uint16_t>(nValue >> 16));
}

CDeviceFrame& CDeviceFrame::SetHeader(size_t nOffset, std::string_view strBytes) {
    CheckRange(nOffset, strBytes.size());
    CFieldWriter(m_header.data(), m_header.size()).TextAt(nOffset, strBytes.size(), strBytes);
    return *this;
}

CDeviceFrame& CDeviceFrame::SetBody(std::string strBody) {
    m_strBody = std::move(strBody);
    return *this;
}

std::string CDeviceFrame::Encode(int32_t nLengthError) const {
    std::string strBytes;
    strBytes.reserve(kHeaderSize + m_strBody.size());
    // A negative error wraps in the unsigned sum to the smaller length: a body of 10 bytes with an
    // error of -3 is announced as 7, yet all 10 bytes follow.
    AppendHeader(strBytes, m_strBody.size() + static_cast<size_t>(static_cast<int64_t>(nLengthError)));
    return strBytes += m_strBody;
}

void CDeviceFrame::AppendHeader(std::string& strBytes, size_t nBody) const {
    // The length goes into a copy, so the frame itself stays unchanged, and whatever a setter left
    // at offset 4 is overwritten on the wire.
    std::array<uint8_t, kHeaderSize> header = m_header;
    CFieldWriter(header.data(), header.size()).U32At(4, static_cast<uint32_t>(nBody));
    strBytes.append(header.begin(), header.end());
}

size_t CDeviceFrame::Decode(std::string_view strReceived) {
    CByteReader reader(strReceived.data(), strReceived.size());
    const auto header = reader.Bytes(kHeaderSize);
    const uint32_t nBody = reader.U32At(4);
    const auto body = reader.Bytes(nBody);
    // Nothing is stored before header and body are both complete, so after a 0 the frame is as it
    // was and the caller can try again with more bytes. A header that announces 5 bytes of body
    // uses up 37.
    if (reader.HasFailed()) return 0;
    std::copy(header.begin(), header.end(), m_header.begin());
    m_strBody.assign(body.begin(), body.end());
    return reader.GetPosition();
}

std::string CFrames::Encode(int32_t nLengthError) const {
    std::string strBytes;
    for (const CDeviceFrame& frame : *this)
        strBytes += frame.Encode(nLengthError);
    return strBytes;
}

bool CDeviceRequest::ParseJson() {
    auto pJson = std::make_shared<CJson>();
    if (!pJson->Parse(GetBody())) return false;
    const CJsonView root = pJson->View();
    // A missing name becomes an empty text. The request changes only after the text has parsed.
    m_strName = GetCommand() == 0xF5 ? root["Request"]["Name"].Or("") : root["method"].Or("");
    m_pJson = std::move(pJson);
    return true;
}

CAsked::CAsked(int nCommand)
    : m_match([nCommand](const CDeviceRequest& request) { return request.GetCommand() == nCommand; }) {}

CAsked::CAsked(int nCommand, int nType)
    : m_match([nCommand, nType](const CDeviceRequest& request) {
          return request.GetCommand() == nCommand && request.Get8(GetTypeOffset(request.GetCommand())) == nType;
      }) {}

// The matcher keeps its own copy of the name, so szName need not outlive the call. It compares
// with m_strName, which is empty until ParseJson has set it.
CAsked::CAsked(const char* szName)
    : m_match([strName = std::string(szName)](const CDeviceRequest& request) { return request.m_strName == strName; }) {
}

CAsked CAsked::Anything() {
    return {[](const CDeviceRequest&) { return true; }};
}

size_t GetTypeOffset(uint8_t nCommand) {
    switch (nCommand) {
        case 0x20:  // operation of a serial port
        case 0x83:
            return 9;
        case 0x12:  // movement
            return 10;
        case 0x68:  // class of alarm
        case 0xF1:  // kind of connection
        case 0xF2:
            return 12;
        case 0xA2:
        case 0xA3:
        case 0xA5:
        case 0xC1:
            return 16;
        case 0x44:  // number of the tunnel
            return 20;
        default:
            return 8;
    }
}

CDeviceFrame F5Message(std::string strJson) {
    return CDeviceFrame(0xF5, std::move(strJson));
}

// JSON text and tail are joined and cut without regard to where one ends; each piece therefore
// carries both full sizes, at 16 and 20, and its number in byte 15. A message of 70000 bytes in
// pieces of 32000 gives 32000, 32000 and 6000, numbered 0 to 2. nPieceSize must be above 0, or the
// loop would not advance.
CFrames F6Message(std::string_view strJson, std::string_view strTail, CF6Header header, size_t nPieceSize) {
    const std::string strBody = std::string(strJson).append(strTail);
    CFrames frames;
    size_t nDone = 0;
    // The body runs at least once, so an empty message still gives one frame.
    do {
        CDeviceFrame frame(0xF6, strBody.substr(nDone, nPieceSize));
        frame.Set32(8, header.nId).Set8(12, header.nStatus).Set8(15, static_cast<uint8_t>(frames.size()));
        frame.Set32(16, static_cast<uint32_t>(strJson.size())).Set32(20, static_cast<uint32_t>(strTail.size()));
        frames.push_back(frame.Set32(24, header.nSession));
        nDone += nPieceSize;
    } while (nDone < strBody.size());
    return frames;
}

Answer F5Reply(std::string strJson, uint8_t nResult, uint8_t nSecondResult) {
    return
        [=](const CDeviceRequest&) -> CFrames { return F5Message(strJson).Set8(12, nResult).Set8(13, nSecondResult); };
}

Answer F6Reply(std::string strJson, std::string strTail) {
    return [=](const CDeviceRequest& call) {
        // The text is parsed anew for each call, and "id" and "session" are replaced by those of
        // the call, so one reply can serve many calls.
        CJson reply;
        reply.Parse(strJson);
        reply["id"] = call.Get32(8);
        reply["session"] = call.m_nSession;
        return F6Message(reply.ToText(), strTail, {.nId = call.Get32(8), .nSession = call.m_nSession});
    };
}
