#include "device/requests/device_status.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/request.h"
#include "protocol/login_messages.h"
#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/str_parse.h"
#include "runtime/text.h"

namespace {

constexpr size_t kFlags = 32;  // in each group

// The record of an answer, in the caller's buffer.
class CStatusRecord {
  public:
    CStatusRecord(const CDevStatusAck& ack, std::span<uint8_t> buffer, uint32_t& nLength)
        : m_ack(ack), m_extension(ack.GetExtBuffer()), m_buffer(buffer), m_nLength(nLength) {}

    uint32_t PutStates(const CSDKDeviceInfo& device);
    uint32_t PutChannelFlags() { return PutBytes(std::span(m_ack.m_flags).first(kFlags)); }
    uint32_t PutRaw() { return m_extension.empty() ? QVNET_ERROR_WRONG_ANSWER : PutBytes(m_extension); }
    uint32_t PutTimedState();
    uint32_t PutThreeValues();
    uint32_t PutIndexedValues();
    uint32_t PutMobileNetworks();

  private:
    // A record of zeros. False when the buffer is too small for it.
    bool Begin(size_t nSize);
    uint32_t PutBytes(std::span<const uint8_t> bytes);
    void PutTime(size_t nOffset, uint32_t nPacked);
    void PutFlags(size_t nOffset, size_t nGroup, uint8_t nUnknown);
    std::string GetText() const { return m_ack.ReadExtText(0, m_extension.size()); }

    const CDevStatusAck& m_ack;
    const std::span<const uint8_t> m_extension;
    const std::span<uint8_t> m_buffer;
    uint32_t& m_nLength;
    CFieldWriter m_record{nullptr, 0};
};

bool CStatusRecord::Begin(size_t nSize) {
    if (m_buffer.size() < nSize) return false;
    std::fill_n(m_buffer.begin(), nSize, uint8_t{0});
    m_record = CFieldWriter(m_buffer.data(), nSize);
    return true;
}

uint32_t CStatusRecord::PutBytes(std::span<const uint8_t> bytes) {
    if (m_buffer.empty()) return kSuccess;
    const size_t nCount = std::min(bytes.size(), m_buffer.size());
    std::copy_n(bytes.begin(), nCount, m_buffer.begin());
    m_nLength = static_cast<uint32_t>(nCount);
    return kSuccess;
}

// Six words.
void CStatusRecord::PutTime(size_t nOffset, uint32_t nPacked) {
    constexpr uint32_t kCentury = 2000;  // the record counts from there
    const CDateTime time = UnpackDateTime(nPacked);
    for (const uint32_t nField :
         {time.nYear - kCentury, time.nMonth, time.nDay, time.nHour, time.nMinute, time.nSecond}) {
        m_record.U32At(nOffset, nField);
        nOffset += sizeof(uint32_t);
    }
}

void CStatusRecord::PutFlags(size_t nOffset, size_t nGroup, uint8_t nUnknown) {
    for (size_t i = 0; i < kFlags; ++i) {
        const uint8_t nFlag = m_ack.m_flags[nGroup * kFlags + i];
        m_record.U8At(nOffset + i, nFlag == CDevStatusAck::kUnknown ? nUnknown : nFlag);
    }
}

uint32_t CStatusRecord::PutStates(const CSDKDeviceInfo& device) {
    constexpr size_t kSize = 104;
    if (!Begin(kSize)) return kSuccess;
    m_record.U32At(0, device.GetInfo(kInfoChannelCount));
    m_record.U32At(4, device.GetInfo(kInfoAlarmInputs));
    PutFlags(8, 1, CDevStatusAck::kUnknown);
    PutFlags(40, 3, 0);
    PutFlags(72, 2, CDevStatusAck::kUnknown);
    m_nLength = kSize;
    return kSuccess;
}

uint32_t CStatusRecord::PutTimedState() {
    constexpr size_t kSize = 48;
    constexpr size_t kShortForm = 24;
    constexpr size_t kLongForm = 36;
    constexpr size_t kLongerForm = 40;
    constexpr size_t kTime = 4, kValues = 28, kState = 44, kFurther = 46;
    if (!Begin(kSize)) return kSuccess;
    m_nLength = kSize;

    CByteReader source(m_extension);
    const auto values = source.BytesAt(4, 16);
    if (m_extension.size() == kShortForm) {
        constexpr uint16_t kSince = 1, kOver = 4;
        const uint16_t nState = source.U16At(20);
        m_record.U8At(0, nState != 0 ? 1 : 0);
        m_record.U16At(kState, nState == kOver ? 0 : nState);
        if (nState != kSince) return kSuccess;
        PutTime(kTime, source.U32At(0));
        m_record.BytesAt(kValues, values);
    } else if (m_extension.size() == kLongForm || m_extension.size() == kLongerForm) {
        PutTime(kTime, source.U32At(0));
        m_record.BytesAt(kValues, values);
        m_record.U8At(3, source.U8At(20));
        m_record.U8At(2, source.U8At(24));
        m_record.U8At(1, source.U8At(28));
        m_record.U8At(0, source.U8At(32));
        m_record.U16At(kState, 0xFFFF);
        if (m_extension.size() == kLongerForm) m_record.U16At(kFurther, source.U16At(36));
    }
    return kSuccess;
}

uint32_t CStatusRecord::PutThreeValues() {
    constexpr size_t kSize = 12;
    constexpr size_t kAnswerSize = 64;
    constexpr uint8_t kThreshold = 50;
    if (m_buffer.size() < kSize) return kSuccess;
    if (m_extension.size() != kAnswerSize) return QVNET_ERROR_FAILED;
    Begin(kSize);
    m_record.U32At(0, m_extension[1] > kThreshold ? 1 : 0);
    m_record.U32At(4, m_extension[3]);
    m_record.U32At(8, m_extension[2]);
    m_nLength = kSize;
    return kSuccess;
}

// The text is a list of "index:0:value" with "&&" between them.
uint32_t CStatusRecord::PutIndexedValues() {
    constexpr size_t kMaxText = 1024;
    constexpr size_t kMaxLength = 16;
    if (m_buffer.empty()) return kSuccess;
    const std::string strText = GetText();
    if (strText.empty() || m_extension.size() > kMaxText) return QVNET_ERROR_WRONG_ANSWER;

    const size_t nCount = m_buffer.size() / sizeof(uint32_t);
    CFieldWriter values(m_buffer.data(), nCount * sizeof(uint32_t));
    std::string_view strRecord;
    std::string_view strRest = strText;
    while (SplitAtSeparator(strRest, "&&", strRecord, strRest) && !TrimBlanks(strRecord).empty()) {
        CStrParse fields;
        if (!fields.SetText(TrimBlanks(strRecord)) || fields.GetCount() != 3) return QVNET_ERROR_WRONG_ANSWER;
        const int32_t nIndex = fields.GetInt(0);
        if (fields.GetInt(1) != 0 || nIndex < 0 || static_cast<size_t>(nIndex) >= nCount) continue;
        values.U32At(static_cast<size_t>(nIndex) * sizeof(uint32_t), static_cast<uint32_t>(fields.GetInt(2)));
    }
    m_nLength = static_cast<uint32_t>(sizeof(uint32_t) * std::min(nCount, kMaxLength));
    return kSuccess;
}

uint32_t CStatusRecord::PutMobileNetworks() {
    constexpr size_t kSize = 280;
    constexpr std::string_view kNetworks[] = {"TD-SCDMA", "WCDMA", "CDMA1x", "EDGE", "EVDO"};
    if (!Begin(kSize)) return kSuccess;
    if (m_extension.empty()) return QVNET_ERROR_WRONG_ANSWER;

    const std::string strText = GetText();
    char szValue[64];
    size_t nOffset = sizeof(uint32_t);
    for (const std::string_view strNetwork : kNetworks) {
        const std::string strKey = std::string(strNetwork) + ":";
        if (FindKeyValue(strText, strKey, "\r\n", szValue, sizeof(szValue)) == std::string_view::npos) {
            return QVNET_ERROR_WRONG_ANSWER;
        }
        m_record.U32At(nOffset, static_cast<uint32_t>(TextToInt(szValue)));
        nOffset += sizeof(uint32_t);
    }
    FindKeyValue(strText, "NetType:", "\r\n", szValue, sizeof(szValue));
    const auto* const pUsed = std::find(std::begin(kNetworks), std::end(kNetworks), szValue);
    if (pUsed != std::end(kNetworks)) m_record.U32At(nOffset, static_cast<uint32_t>(pUsed - kNetworks + 1));
    m_record.U32At(0, kSize);
    m_nLength = kSize;
    return kSuccess;
}

uint32_t PutRecord(int32_t nType, const CSDKDeviceInfo& device, CStatusRecord record) {
    switch (nType) {
        case 0:
            return record.PutStates(device);
        case 1:
            return record.PutChannelFlags();
        case 4:
            return record.PutTimedState();
        case 11:
            return record.PutThreeValues();
        case 12:
            return record.PutIndexedValues();
        case 13:
            return record.PutMobileNetworks();
        case 99:
            return record.PutRaw();
        default:
            return kSuccess;
    }
}

}  // namespace

uint32_t QueryDevStatus(int32_t nLoginID, int32_t nType, std::span<uint8_t> buffer, uint32_t& nLength,
                        uint32_t nWaitMs) {
    constexpr int32_t kLastType = 20;
    constexpr int32_t kIndexedValues = 12;
    if (nLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    const auto device = CSDKDeviceInfo::Find(nLoginID);
    if (!device) return QVNET_ERROR_INVALID_HANDLE;
    const auto request = CDevStatus::Create();
    request->m_nType = static_cast<uint8_t>(nType <= kLastType ? nType : 1);
    if (nType == kIndexedValues) request->WriteBytes(0, std::array<uint8_t, 4>{0x00, 0xFF, 0x00, 0x00});
    return AskDevice<CDevStatusAck>(nLoginID, request, nWaitMs, {}, [&](const CDevStatusAck& ack) {
        return PutRecord(nType, *device, {ack, buffer, nLength});
    });
}

uint32_t QueryDevStatus(int32_t nLoginID, int32_t nType, uint32_t nWaitMs) {
    uint32_t nLength = 0;
    return QueryDevStatus(nLoginID, nType, {}, nLength, nWaitMs);
}

void PutDeviceFlags(const CDevStatusAck& ack, const CSDKDeviceInfo& device, std::span<uint8_t> buffer) {
    uint32_t nLength = 0;
    CStatusRecord(ack, buffer, nLength).PutStates(device);
}
