#include "protocol/dvrip_frame.h"

#include <array>
#include <limits>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/json/json.h"
#include "runtime/text_bytes.h"

namespace {

constexpr uint8_t kDefaultVersion = 6;
constexpr size_t kLengthOffset = 4;

constexpr uint8_t kRequests[] = {
    0x11, 0x12, 0x17, 0x1E, 0x23, 0x25, 0x61, 0x62, 0x68, 0x6A, 0x81, 0x88, 0xA1,
    0xA2, 0xA3, 0xA4, 0xA5, 0xA6, 0xA9, 0xB9, 0xBB, 0xBC, 0xC2, 0xC5, 0xC6, 0xC7,
    0xC8, 0xC9, 0xCA, 0xCB, 0xCC, 0xCD, 0xD0, 0xD2, 0xE0, 0xE1, 0xE6, 0xEE, 0xFB,
};
constexpr uint8_t kReplies[] = {
    0x10, 0x1A, 0x1B, 0x1D, 0x20, 0x24, 0x31, 0x44, 0x60, 0x64, 0x69, 0x80, 0x82, 0x83, 0x90, 0x91, 0x99, 0xB0, 0xB1,
    0xB2, 0xB3, 0xB4, 0xB5, 0xB6, 0xB8, 0xBA, 0xBE, 0xBF, 0xC0, 0xC1, 0xD3, 0xE3, 0xE4, 0xF1, 0xF2, 0xF3, 0xF5, 0xF6,
};

constexpr auto kDirections = [] {
    std::array<EFrameKind, 256> directions{};
    directions.fill(kUnknownKind);
    for (const uint8_t nCommand : kRequests)
        directions[nCommand] = kRequest;
    for (const uint8_t nCommand : kReplies)
        directions[nCommand] = kReply;
    return directions;
}();

std::string OperateType(CJsonView part) {
    return part["OperateType"].Or("");
}

bool IsNotification(CJsonView root) {
    return OperateType(root["Notify"]) == "Notify";
}

std::string JsonName(CJsonView root) {
    return root[IsNotification(root) ? "Notify" : "Request"]["Name"].Or("");
}

std::string JsonOperateType(CJsonView root) {
    const std::string strType = OperateType(root["Request"]);
    if (strType == "GetConfig" || strType == "AckGetConfig") return "GetConfig";
    if (strType == "SetConfig" || strType == "AckSetConfig") return "SetConfig";
    return IsNotification(root) ? "Notify" : "";
}

int32_t JsonChannel(CJsonView root) {
    return root["Request"]["Channel"].Or(-1);
}

bool IsF5Request(CJsonView root) {
    if (root["Request"].IsAbsent()) return IsNotification(root);
    const std::string strType = OperateType(root["Request"]);
    return strType == "GetConfig" || strType == "SetConfig" || strType == "Notify";
}

}  // namespace

EFrameKind DvripCommandDirection(uint8_t nCommand) {
    return kDirections[nCommand];
}

CDvripBase::CDvripBase(EFrameKind eKind, uint8_t nCommand, std::string_view strText, int32_t nSubId, uint8_t nVersion,
                       size_t nCapacity)
    : CFrame(eKind, nCommand, nSubId, nVersion == 0 ? kDefaultVersion : nVersion, nCapacity) {
    if (strText.empty()) return;
    if (nCommand == kJsonF5 || nCommand == kJsonF6) {
        CJson json;
        const bool bValid = json.Parse(strText);
        if (bValid && nCommand == kJsonF5)
            m_pJson.reset(new JsonBody{JsonName(json.View()), JsonOperateType(json.View()), JsonChannel(json.View())});
        if (!bValid || strText.size() >= nCapacity) return;
    }
    WriteBytes(0, TextAsBytes(strText), kFrameBody);
}

size_t CDvripBase::Parse(std::span<const uint8_t> data, bool bReadText) {
    *this = CDvripBase();
    const uint32_t nExtLength = CByteReader(data).U32At(kLengthOffset);
    if (!Cut(data, nExtLength)) return data.size();
    if (GetCommand() == kJsonF5 && bReadText) {
        ParseF5();
    } else {
        m_nKind = DvripCommandDirection(GetCommand());
    }
    return data.size() - GetFrameBytes().size();
}

void CDvripBase::ParseF5() {
    m_nKind = kReply;
    const std::string_view strText = BytesAsText(GetBody());
    if (strText.empty()) return;
    CJson json;
    if (!json.Parse(strText)) {
        if (strText.substr(0, strText.find('\0')) == "Err:unsupport") m_nSubId = -3;
        return;
    }
    const CJsonView root = json.View();
    m_pJson.reset(new JsonBody{JsonName(root), JsonOperateType(root), JsonChannel(root)});
    if (IsF5Request(root)) {
        m_nKind = kRequest;
    } else if (root["Request"].IsAbsent() && root["Notify"].IsAbsent()) {
        m_nSubId = -2;
    }
}

bool CDvripBase::WriteBytes(size_t nOffset, std::span<const uint8_t> source, EFramePart ePart) {
    if (IsEmpty() || source.empty()) return false;
    if (ePart == kFrameHeader) return WriteHeader(nOffset, source);
    constexpr size_t kMaxLength = std::numeric_limits<uint32_t>::max();
    if (GetCapacity() == 0 || nOffset > kMaxLength || source.size() > kMaxLength - nOffset) return false;
    if (!Grow(nOffset + source.size())) return false;
    WriteBody(nOffset, source);
    const auto header = GetHeader();
    CFieldWriter(header.data(), header.size()).U32At(kLengthOffset, static_cast<uint32_t>(GetBody().size()));
    return true;
}
