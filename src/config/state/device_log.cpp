#include "config/state/device_log.h"

#include <algorithm>
#include <cstdio>
#include <cstring>
#include <span>
#include <string>
#include <vector>

#include "config/abilities.h"
#include "config/dev_config_converter.h"
#include "config/state/xml_log.h"
#include "config/tables/text_table.h"
#include "device/requests/device_requests.h"
#include "runtime/byte_reader.h"
#include "runtime/date_time.h"
#include "runtime/text.h"
#include "runtime/text_bytes.h"

static_assert(sizeof(DeviceLogCondition) == 60);
static_assert(sizeof(DeviceLogRecord) == 108);

namespace {

// --- Entries of 16 bytes

// The device sends all of them; the condition counts from its first one.
uint32_t ReadBinaryRecords(std::span<const uint8_t> answer, const DeviceLogCondition& condition,
                           std::span<DeviceLogRecord> records) {
    constexpr size_t kRecord = 16;
    const size_t nEnd = std::min<size_t>(answer.size() / kRecord, condition.dwEndRecord);
    uint32_t nCount = 0;
    for (size_t i = condition.dwFirstRecord; i < nEnd && nCount < records.size(); ++i) {
        CByteReader source(answer.subspan(i * kRecord, kRecord));
        DeviceLogRecord& record = records[nCount++];
        record.dwTime = source.U32At(0);
        record.dwLogType = source.U16At(4);
        record.byBinary = 1;
        std::ranges::copy(source.BytesAt(0, kRecord), record.szContent);
    }
    return nCount;
}

// --- Texts: lines such as "Type:3", with "|" between the entries

std::string MakeConditionText(const DeviceLogCondition& condition) {
    const DateTime& start = condition.stStartTime;
    const DateTime& end = condition.stEndTime;
    char szText[1024];
    std::snprintf(szText, sizeof(szText),
                  "Type:%d\r\nUsername:\r\nStartTime:%d/%d/%d/%d/%d\r\nEndTime:%d/%d/%d/%d/%d\r\n"
                  "StRecordNum:%d\r\nEdRecordNum:%d\r\n",
                  condition.dwLogType, start.dwYear, start.dwMonth, start.dwDay, start.dwHour, start.dwMinute,
                  end.dwYear, end.dwMonth, end.dwDay, end.dwHour, end.dwMinute, condition.dwFirstRecord,
                  condition.dwEndRecord);
    return szText;
}

// "2023/5/6/7/8/9"; 0 for anything else.
uint32_t ReadTime(std::string_view strTime) {
    const std::vector<std::string> fields = SplitText(strTime, "/");
    if (fields.size() != 6) return 0;
    uint32_t numbers[6];
    std::ranges::transform(fields, numbers,
                           [](const std::string& strField) { return static_cast<uint32_t>(TextToInt(strField)); });
    return PackDateTime({numbers[0], numbers[1], numbers[2], numbers[3], numbers[4], numbers[5]});
}

DeviceLogRecord ReadTextRecord(std::string_view strRecord) {
    constexpr size_t kMostContext = 63;
    // Only at the start of a line: a user may have a name such as "Timea".
    const auto getValue = [=](std::string_view strKey) {
        const std::vector<std::string> values = FindKeyLines(strRecord, strKey);
        return values.empty() ? std::string() : values.front();
    };
    const std::string strUser = getValue("Username");
    const std::string strContext = getValue("Context");
    DeviceLogRecord record{};
    record.dwLogType = static_cast<uint32_t>(TextToInt(getValue("Type")));
    record.dwTime = ReadTime(getValue("Time"));
    if (strUser.size() < sizeof(record.szUser)) SafeStrCopy(record.szUser, strUser);
    if (strContext.size() <= kMostContext) SafeStrCopy(record.szContent, strContext);
    return record;
}

uint32_t ReadTextRecords(std::string_view strAnswer, std::span<DeviceLogRecord> records) {
    const std::vector<std::string> texts = SplitText(strAnswer, "|");
    const size_t nCount = std::min(texts.size(), records.size());
    std::transform(texts.begin(), texts.begin() + static_cast<ptrdiff_t>(nCount), records.begin(), ReadTextRecord);
    return static_cast<uint32_t>(nCount);
}

bool FindsEntries(int32_t nLoginID) {
    constexpr uint32_t kWaitMs = 1000;
    CAbilities abilities;
    return QueryAbilities(nLoginID, abilities, kWaitMs) == kSuccess && abilities[kAbilityLog] != 0;
}

}  // namespace

uint32_t QueryLogEx(int32_t nLoginID, uint32_t nLogType, void* pBuffer, uint32_t nSize, uint32_t* pnReturned,
                    const uint32_t* pnOptions, uint32_t nWaitMs) {
    if (nLoginID < 1 || !pBuffer || !pnReturned) return QVNET_ERROR_PARAMETER;
    const bool bXml = pnOptions && *pnOptions == 1;
    if (bXml && !CDevConfigConverter::CheckLogFormat(nLoginID, nWaitMs)) return QVNET_ERROR_BAD_DATA;
    const CLogQuery query{.nLogType = static_cast<uint8_t>(nLogType), .nXml = bXml, .strCondition = {}};
    const auto nBytes = static_cast<int32_t>(std::min<uint32_t>(nSize, INT32_MAX));
    if (!bXml) return QueryDevLog(nLoginID, query, {pBuffer, nBytes, pnReturned}, nWaitMs);

    *pnReturned = 0;
    std::memset(pBuffer, 0, nSize);
    std::string strXml;
    const uint32_t nResult = QueryDevLog(nLoginID, query, {strXml, nSize}, nWaitMs);
    if (nResult != kSuccess) return nResult;
    std::vector<XmlLogRecord> records(nSize / sizeof(XmlLogRecord));
    const uint32_t nRead = ParseXmlLog(strXml, records, *pnReturned);
    if (*pnReturned > 0) std::memcpy(pBuffer, records.data(), *pnReturned * sizeof(XmlLogRecord));
    return nRead;
}

uint32_t QueryDeviceLog(int32_t nLoginID, const DeviceLogCondition* pCondition, DeviceLogRecord* pRecords,
                        uint32_t nSize, uint32_t* pnCount, uint32_t nWaitMs) {
    if (nLoginID < 1 || !pCondition || !pRecords || !pnCount) return QVNET_ERROR_PARAMETER;
    *pnCount = 0;
    std::memset(pRecords, 0, nSize);
    CLogQuery query{.nLogType = static_cast<uint8_t>(pCondition->dwLogType), .strCondition = {}};
    const bool bText = FindsEntries(nLoginID);
    if (bText) {
        query.nForm = 2;
        query.strCondition = MakeConditionText(*pCondition);
    }
    std::string strAnswer;
    const uint32_t nResult = QueryDevLog(nLoginID, query, {strAnswer, nSize}, nWaitMs);
    if (nResult != kSuccess) return nResult;
    const std::span records(pRecords, nSize / sizeof(DeviceLogRecord));
    const std::span bytes = TextAsBytes(strAnswer);
    *pnCount = bText ? ReadTextRecords(strAnswer.c_str(), records) : ReadBinaryRecords(bytes, *pCondition, records);
    return kSuccess;
}
