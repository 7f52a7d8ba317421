#include "message/inner_messages.h"

#include <cstdlib>
#include <cstring>
#include <string_view>

#include "message/f6_results.h"
#include "message/source_address.h"
#include "runtime/locked_map.h"

using PduRef = AX_OS::CRefPtr<CInterPdu>;

namespace {

CLockedMap<EInnerId, InnerFiller>& Fillers() {
    static auto* const pFillers = new CLockedMap<EInnerId, InnerFiller>;
    return *pFillers;
}

// What a call is about stands among its parameters, or beside them when it has none.
CJsonView FindMember(CJsonView root, const char* szName) {
    const CJsonView parameter = root["params"][szName];
    return parameter.IsAbsent() ? root[szName] : parameter;
}

// An absent member keeps the field; one of another type spoils the message.
template <class T>
bool ReadValue(CJsonView value, T& nField) {
    return value.IsNull() || value.Get(nField) != JsonRead::kWrongType;
}

bool ReadId(CJsonView root, uint32_t& nId) {
    int64_t nWide = 0;
    if (!ReadValue(root["id"], nWide) || nWide < 0 || nWide > UINT32_MAX) return false;
    nId = static_cast<uint32_t>(nWide);
    return true;
}

template <class T>
PduRef Make() {
    return PduRef(new T);
}

PduRef MakeNone() {
    return nullptr;
}

struct MethodRow {
    std::string_view strMethod;
    PduRef (*toSend)();
    PduRef (*fromDevice)();
};

constexpr MethodRow kMethods[] = {
    {"eventManager.notify", Make<CInterF6Alarm>, Make<CInterF6Alarm>},
    {"eventManager.videoData", Make<CInterF6AlarmVideo>, Make<CInterF6AlarmVideo>},
    {"eventManager.pictureData", Make<CInterF6AlarmPic>, Make<CInterF6AlarmPic>},
    {"eventManager.downloadEventRecord", Make<CInterF6AlarmVideoDownload>, Make<CInterF6AlarmVideoDownload>},
    {"eventManager.downloadEventSnapshot", Make<CInterF6AlarmPicDownload>, Make<CInterF6AlarmPicDownload>},
    {"eventManager.attach", Make<CInterF6AlarmSubscribe>, Make<CInterF6AlarmSubscribe>},
    {"fileStream.factory.create", Make<CInterF6Playback>, MakeNone},
    {"fileStream.factory.destroy", Make<CInterF6StopPlayback>, Make<CInterF6StopPlayback>},
    {"sensor.notify", Make<CInterF6SensorNotify>, Make<CInterF6SensorNotify>},
    {"devComm.open", Make<CInterF6OpenComm>, MakeNone},
    {"devComm.close", Make<CInterF6CloseComm>, MakeNone},
    {"devComm.write", Make<CInterF6CommData>, Make<CInterF6CommData>},
};

PduRef MakeByMethod(CJsonView root, bool bFromDevice) {
    const std::string strMethod = root["method"].Or("");
    if (strMethod == "devVideoInput.videoData") {
        return root["realtime"].Or(true) ? Make<CInterF6RealVideo>() : Make<CInterF6PlaybackData>();
    }
    for (const MethodRow& row : kMethods) {
        if (row.strMethod == strMethod) return bFromDevice ? row.fromDevice() : row.toSend();
    }
    return bFromDevice ? Make<CInterF6CommonAck>() : Make<CInterF6Common>();
}

struct ErrorRow {
    std::string_view strWord;
    int32_t nResult;
};

constexpr ErrorRow kErrors[] = {
    {"NoResource", kF6NoResource},
    {"invaliddata", kF6InvalidData},
    {"disConn", kF6NotConnected},
    {"errPwd", kF6WrongPassword},
    {"nonDecoder", kF6NoDecoder},
    {"ipExist", kF6AddressExists},
    {"inOther", kF6InOtherWall},
    {"Device is being used", kF6InUse},
    {"InvaildDecodedPixels", kF6TooManyPixels},
    {"InvaildScaling", kF6WrongScaling},
    {"WndNumsOverLimit", kF6TooManyWindows},
};

std::string ErrorWord(CJsonView root) {
    if (root["error"].IsString()) return root["error"].Or("");
    if (root["error"]["message"].IsString()) return root["error"]["message"].Or("");
    return root["params"]["error"].Or("");
}

// Some devices leave the result out and only say what went wrong.
bool HasError(CJsonView root) {
    return !root["error"].Or("").empty() || root["error"]["message"].IsString();
}

int32_t ResultOf(CJsonView root) {
    const CJsonView result = root["result"];
    int32_t nResult = 0;
    if (result.IsAbsent() || result.IsNull()) {
        nResult = HasError(root) ? -1 : 0;
    } else if (result.IsBool()) {
        nResult = result.Or(false) ? 0 : -1;
    } else if (result.IsInteger()) {
        result.Get(nResult);
    }
    if (nResult != -1) return nResult;
    const std::string strWord = ErrorWord(root);
    for (const ErrorRow& row : kErrors) {
        if (row.strWord == strWord) return row.nResult;
    }
    return -1;
}

}  // namespace

void SetInnerFiller(EInnerId nInnerId, InnerFiller filler) {
    Fillers().Set(nInnerId, std::move(filler));
}

PduRef CInterPdu::createF6PDU(std::span<const uint8_t> data, size_t nTextLength, size_t nTailLength, bool bFromDevice) {
    if (nTextLength == 0 || nTextLength > data.size() || nTailLength > data.size() - nTextLength) return nullptr;
    CJson json;
    if (!json.Parse({reinterpret_cast<const char*>(data.data()), nTextLength})) return nullptr;

    const PduRef pdu = MakeByMethod(json.View(), bFromDevice);
    if (!pdu || !ReadId(json.View(), pdu->m_nF6Id) || !pdu->ReadFields(json.View())) return nullptr;
    if (bFromDevice) {
        pdu->m_nResult = ResultOf(json.View());
    } else if (pdu->m_nF6Id == 0) {
        // Without the top bit, which serial numbers reach after weeks: a device may keep the id in a signed number.
        pdu->m_nF6Id = static_cast<uint32_t>(std::strtoll(pdu->GetSerial().c_str(), nullptr, 10)) & INT32_MAX;
        if (pdu->m_nF6Id == 0) return createF6PDU(data, nTextLength, nTailLength, false);  // 0 would be no id
        json["id"] = pdu->m_nF6Id;
    }
    // What brings data waits in a queue that counts only the tails, and all of its text has been read.
    const bool bData = pdu->m_nInnerId == kInterF6PlaybackData || pdu->m_nInnerId == kInterF6RealVideo ||
                       pdu->m_nInnerId == kInterF6CommData;
    if (!bFromDevice || !bData) pdu->m_json = std::move(json);
    pdu->SetTailData(data.subspan(nTextLength, nTailLength));
    return pdu;
}

void CInterPdu::SetTailData(std::span<const uint8_t> data) {
    if (data.empty()) return;
    m_tail = CMemeryPool::GetInstance().AllocForOverwrite(data.size());
    if (m_tail) std::memcpy(m_tail->GetBuffer(), data.data(), data.size());
}

std::span<const uint8_t> CInterPdu::GetTailData() const {
    if (!m_tail) return {};
    return {m_tail->GetBuffer(), m_tail->GetSize()};
}

bool CInterRecordPdu::ReadFields(CJsonView root) {
    const InnerFiller filler = Fillers().Find(static_cast<EInnerId>(GetInnerId())).value_or(nullptr);
    if (filler) m_pRecord = filler(root);
    return true;
}

bool CInterF6AlarmSubscribe::ReadFields(CJsonView root) {
    m_bSubscribe = FindMember(root, "subcon").Or(false);
    return true;
}

bool CInterF6RealVideo::ReadFields(CJsonView root) {
    int32_t nUnit = 0;
    int32_t nKind = 0;
    ParseF6SourceAddress(FindMember(root, "uri").Or(""), nUnit, m_nChannel, nKind);
    return ReadValue(FindMember(root, "session"), m_nSession);
}

bool CInterF6PlaybackData::ReadFields(CJsonView root) {
    return ReadValue(FindMember(root, "session"), m_nSession);
}

bool CInterF6OpenComm::ReadFields(CJsonView root) {
    return ReadValue(FindMember(root, "channel"), m_nChannel);
}

bool CInterF6CloseComm::ReadFields(CJsonView root) {
    return ReadValue(FindMember(root, "channel"), m_nChannel);
}

bool CInterF6CommData::ReadFields(CJsonView root) {
    return ReadValue(FindMember(root, "channel"), m_nChannel);
}
