#include "protocol/dvrip_frame.h"

#include <limits>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/json/json.h"
#include "runtime/text_bytes.h"

namespace {

constexpr uint8_t kDefaultVersion = 6;
constexpr size_t kLengthOffset = 4;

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
