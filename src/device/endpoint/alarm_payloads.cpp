#include "device/endpoint/alarm_payloads.h"

#include <strings.h>

#include <algorithm>
#include <array>
#include <charconv>
#include <cstddef>
#include <cstring>
#include <string_view>

#include "device/endpoint/sdk_device_info.h"
#include "device/requests/device_status.h"
#include "protocol/alarm_messages.h"
#include "protocol/login_messages.h"
#include "qvnet/analytics_records.h"
#include "qvnet/device_state.h"
#include "runtime/byte_reader.h"
#include "runtime/str_parse.h"
#include "runtime/text.h"
#include "runtime/text_bytes.h"

static_assert(sizeof(QVNET_AUDIO_LEVELS) == 8580);
static_assert(sizeof(QVNET_ALARM_ENTRIES) == 164);
static_assert(sizeof(QVNET_FIBER_STATES) == 260);
static_assert(sizeof(QVNET_DSP_STATE) == 40);
static_assert(sizeof(QVNET_DECODER_CHANNEL_ALARM) == 16);
static_assert(sizeof(QVNET_GPS_INFO) == 136);
static_assert(offsetof(QVNET_GPS_INFO, fValues) == 80 && offsetof(QVNET_GPS_INFO, bFlags) == 124);

namespace {

using Bytes = std::span<const uint8_t>;
using Payload = std::optional<std::vector<uint8_t>>;

template <class Record>
Payload AsPayload(const Record* pRecords, size_t nCount = 1) {
    const auto* const pBytes = reinterpret_cast<const uint8_t*>(pRecords);
    return std::vector<uint8_t>(pBytes, pBytes + nCount * sizeof(Record));
}

std::optional<CAlarmMessage> AsMessage(int32_t nCode, Payload payload) {
    if (!payload) return std::nullopt;
    return CAlarmMessage{nCode, std::move(*payload)};
}

// --- Bytes and masks

template <size_t nSize, size_t nOffset = 0>
Payload SomeBytes(Bytes extension, const CSDKDeviceInfo&) {
    if (extension.empty()) return std::nullopt;
    std::vector<uint8_t> bytes(nSize);
    for (size_t i = 0; i < nSize && nOffset + i < extension.size(); ++i)
        bytes[i] = extension[nOffset + i];
    return bytes;
}

template <class Record>
Payload AtLeast(Bytes extension, const CSDKDeviceInfo&) {
    return extension.size() < sizeof(Record) ? std::nullopt : AsPayload(extension.data(), extension.size());
}

std::vector<uint8_t> AlarmMaskToBytes(Bytes mask, size_t nFlags) {
    std::vector<uint8_t> flags(nFlags);
    for (size_t i = 0; i < std::min(nFlags, mask.size() * 8); ++i)
        flags[i] = mask[i / 8] >> i % 8 & 1;
    return flags;
}

template <size_t nFlags>
Payload Flags(Bytes extension, const CSDKDeviceInfo&) {
    return AlarmMaskToBytes(extension, nFlags);
}

template <EInfoNumber eCount>
Payload FlagsOf(Bytes extension, const CSDKDeviceInfo& device) {
    return AlarmMaskToBytes(extension, device.GetInfo(eCount));
}

template <EInfoNumber eCount>
Payload OneWordOf(Bytes extension, const CSDKDeviceInfo& device) {
    return extension.size() == sizeof(uint32_t) ? FlagsOf<eCount>(extension, device) : std::nullopt;
}

Payload ParseEntryList(Bytes extension, const CSDKDeviceInfo&) {
    QVNET_ALARM_ENTRIES list{};
    constexpr size_t kEntry = sizeof(list.byEntries[0]);
    if (extension.size() % kEntry != 0) return std::nullopt;
    list.dwCount = static_cast<uint32_t>(std::min(extension.size() / kEntry, std::size(list.byEntries)));
    std::memcpy(list.byEntries, extension.data(), list.dwCount * kEntry);
    return AsPayload(&list);
}

// --- Texts

constexpr std::string_view kLineEnd = "\r\n";

std::string_view TextUpToZero(Bytes extension) {
    return CByteReader(extension).Text(extension.size());
}

// Decoders send two bytes behind their lines. Where these are a line end, the last line needs it.
std::string_view AsDecoderText(Bytes extension) {
    const std::string_view strAll = BytesAsText(extension);
    if (strAll.ends_with(kLineEnd)) return TextUpToZero(extension);
    return TextUpToZero(extension.first(extension.size() - std::min(extension.size(), kLineEnd.size())));
}

// What stands between the next key and the end of its line, however long. The text goes on behind the key.
std::optional<std::string_view> TakeValue(std::string_view& strText, std::string_view strKey) {
    const size_t nKey = strText.find(strKey);
    if (nKey == std::string_view::npos) return std::nullopt;
    strText.remove_prefix(nKey + strKey.size());
    const size_t nEnd = strText.find(kLineEnd);
    if (nEnd == std::string_view::npos) return std::nullopt;
    return strText.substr(0, nEnd);
}

// "1::Audio-High&&2::Audio-Low"
Payload ParseDecoderAudioHigh(Bytes extension) {
    CStrParse parts;
    CStrParse fields;
    parts.SetSeparator("&&");
    fields.SetSeparator("::");
    if (!parts.SetText(TextUpToZero(extension))) return std::nullopt;
    QVNET_AUDIO_LEVELS record{};
    record.dwCount = static_cast<uint32_t>(std::min<ptrdiff_t>(parts.GetCount(), std::ssize(record.levels)));
    for (QVNET_AUDIO_LEVEL& level : std::span(record.levels, record.dwCount)) {
        if (!fields.SetText(parts.GetString())) return std::nullopt;
        level.nNumber = fields.GetInt(0);
        level.bHigh = strcasecmp(fields.GetString(1).c_str(), "Audio-High") == 0;
    }
    return AsPayload(&record);
}

Payload ParseDecoderAbility(Bytes extension, const CSDKDeviceInfo&) {
    std::string_view strText = AsDecoderText(extension);
    const auto nAbility = static_cast<uint8_t>(TextToInt(TakeValue(strText, "DecoderAbility:").value_or("")));
    return AsPayload(&nAbility);
}

Payload ParseFiberState(Bytes extension, const CSDKDeviceInfo&) {
    std::string_view strText = TextUpToZero(extension);
    QVNET_FIBER_STATES record{};
    while (record.dwCount < std::size(record.byStates)) {
        const auto strState = TakeValue(strText, "FiberState:");
        if (!strState) break;
        record.byStates[record.dwCount++] = static_cast<uint8_t>(TextToInt(*strState));
    }
    return AsPayload(&record);
}

// "1&3": a bit for each number.
uint32_t NumbersToMask(std::string_view strNumbers, int32_t nFirst) {
    CStrParse numbers;
    numbers.SetSeparator("&");
    numbers.SetText(strNumbers);
    uint32_t nMask = 0;
    for (int32_t i = 0; i < numbers.GetCount(); ++i) {
        const int32_t nNumber = numbers.GetInt(i);
        if (nNumber >= nFirst && nNumber - nFirst < 32) nMask |= 1U << (nNumber - nFirst);
    }
    return nMask;
}

Payload ParseDSPState(Bytes extension, const CSDKDeviceInfo&) {
    std::string_view strText = TextUpToZero(extension);
    const auto strState = TakeValue(strText, "DSPState:");
    if (!strState) return std::nullopt;
    QVNET_DSP_STATE record{};
    record.nState = TextToInt(*strState);
    if (const auto strErrors = TakeValue(strText, "ErrorID:"); strErrors && record.nState > 0) {
        record.dwErrors = NumbersToMask(*strErrors, 0);
        record.dwChannels = NumbersToMask(TakeValue(strText, "DecodeChannel:").value_or(""), 1);
    }
    return AsPayload(&record);
}

Payload ParseDecoderChannel(Bytes extension, const CSDKDeviceInfo& device) {
    std::string_view strText = AsDecoderText(extension);
    std::vector<QVNET_DECODER_CHANNEL_ALARM> channels;
    while (channels.size() < device.GetInfo(kInfoChannelCount)) {
        const auto strChannel = TakeValue(strText, "Channel:");
        if (!strChannel) break;
        channels.push_back({TextToInt(*strChannel), {}});
    }
    return AsPayload(channels.data(), channels.size());
}

// --- Which type gives what

struct CMessageRow {
    uint8_t nType;
    int32_t nCode;
    Payload (*pMake)(Bytes extension, const CSDKDeviceInfo& device);
};

constexpr CMessageRow kStates[] = {
    {3, QVNET_MSG_STATE_3, SomeBytes<16>},
    {6, QVNET_MSG_STATE_6, SomeBytes<16>},
    {8, QVNET_MSG_STATE_8, SomeBytes<4>},
    {9, QVNET_MSG_STATE_9, SomeBytes<4>},
};

constexpr CMessageRow kEvents[] = {
    {1, QVNET_MSG_ALARM_INPUTS, OneWordOf<kInfoMostInputs>},
    {2, QVNET_MSG_EVENT_2, OneWordOf<kInfoChannelCount>},
    {3, QVNET_MSG_EVENT_3, OneWordOf<kInfoChannelCount>},
    {4, QVNET_MSG_EVENT_4, OneWordOf<kInfoChannelCount>},
    {5, QVNET_MSG_AUDIO, Flags<16>},
    {6, QVNET_MSG_EVENT_6, Flags<1>},
    {7, QVNET_MSG_EVENT_7, Flags<32>},
    {9, QVNET_MSG_EVENT_9, FlagsOf<kInfoChannelCount>},
    {10, QVNET_MSG_EVENT_10, Flags<16>},
    {11, QVNET_MSG_EVENT_11, Flags<16>},
    {12, QVNET_MSG_EVENT_12, Flags<16>},
    {13, QVNET_MSG_DECODER_ABILITY, ParseDecoderAbility},
    {14, QVNET_MSG_FIBER_STATES, ParseFiberState},
    {15, QVNET_MSG_EVENT_15, Flags<16>},
    {16, QVNET_MSG_EVENT_16, Flags<16>},
    {17, QVNET_MSG_DSP_STATE, ParseDSPState},
    {18, QVNET_MSG_DECODER_CHANNELS, ParseDecoderChannel},
    {19, QVNET_MSG_EVENT_19, Flags<0>},
    {20, QVNET_MSG_EVENT_20, Flags<0>},
    {156, QVNET_MSG_ENTRY_LIST, ParseEntryList},
    {kAnalyticsClass, QVNET_MSG_ANALYTICS, AtLeast<IVA_SCENE_RECORD>},
    {kAnalyticsDebugClass, QVNET_MSG_ANALYTICS_DEBUG, SomeBytes<1, 15>},
    {kAnalyticsStaffClass, QVNET_MSG_ANALYTICS_STAFF, AtLeast<IVA_STAFF_RECORD>},
    {kAnalyticsPlateClass, QVNET_MSG_ANALYTICS_PLATE, AtLeast<IVA_PLATE_RECORD>},
};

std::optional<CAlarmMessage> MakeByRow(std::span<const CMessageRow> rows, uint8_t nType, Bytes extension,
                                       const CSDKDeviceInfo& device) {
    const auto row = std::ranges::find(rows, nType, &CMessageRow::nType);
    return row == rows.end() ? std::nullopt : AsMessage(row->nCode, row->pMake(extension, device));
}

// With a point, whatever the application's locale; 0 for what is no number.
double TextToDouble(std::string_view strText) {
    strText = TrimBlanks(strText);
    if (strText.starts_with('+')) strText.remove_prefix(1);
    double fValue = 0;
    std::from_chars(strText.data(), strText.data() + strText.size(), fValue);
    return fValue;
}

}  // namespace

std::optional<CAlarmMessage> MakeStateMessage(const CDevStatusAck& state, const CSDKDeviceInfo& device) {
    constexpr uint8_t kAllFlags = 0, kLastFlags = 10;
    if (state.m_nType == kLastFlags) {
        const auto flags = std::span(state.m_flags).last<16>();
        return AsMessage(QVNET_MSG_STATE_10, AsPayload(flags.data(), flags.size()));
    }
    if (state.m_nType != kAllFlags) return MakeByRow(kStates, state.m_nType, state.GetExtBuffer(), device);
    CAlarmMessage message{QVNET_MSG_STATES, std::vector<uint8_t>(sizeof(QVNET_DEV_FLAGS))};
    PutDeviceFlags(state, device, message.payload);
    return message;
}

std::optional<CAlarmMessage> MakeEventMessage(const CDevAlarmEventAck& event, const CSDKDeviceInfo& device) {
    constexpr uint8_t kAudio = 5, kAsText = 1;
    const Bytes extension = event.GetExtBuffer();
    if (extension.empty()) return std::nullopt;
    if (event.m_nClass == kAudio && event.m_nByte13 == kAsText) {
        return AsMessage(QVNET_MSG_AUDIO_LEVELS, ParseDecoderAudioHigh(extension));
    }
    return MakeByRow(kEvents, event.m_nClass, extension, device);
}

std::optional<QVNET_GPS_INFO> ParseCommaList(Bytes extension) {
    constexpr size_t kFields = 10;
    std::vector<std::string_view> fields;
    std::string_view strField;
    for (auto strRest = TextUpToZero(extension);
         fields.size() < kFields && SplitAtSeparator(strRest, ",", strField, strRest);) {
        if (!strField.empty()) fields.push_back(strField);
    }
    if (fields.size() < kFields) return std::nullopt;

    const auto digits = [strTime = fields[5]](size_t nOffset, size_t nCount) {
        return static_cast<uint32_t>(TextToInt(strTime.substr(std::min(nOffset, strTime.size()), nCount)));
    };
    QVNET_GPS_INFO info;
    std::memset(&info, 0, sizeof(info));
    info.stTime = {digits(0, 4), digits(4, 2), digits(6, 2), digits(8, 2), digits(10, 2), digits(12, 2)};
    std::ranges::transform(std::array{fields[1], fields[0], fields[3], fields[4], fields[2]}, info.fValues,
                           TextToDouble);
    info.bFlags[0] = fields[6].starts_with('1');
    info.bFlags[1] = fields[7].starts_with('1');
    info.wCount = static_cast<uint16_t>(TextToInt(fields[8]));
    return info;
}
