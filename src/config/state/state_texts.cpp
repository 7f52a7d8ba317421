#include "config/state/state_texts.h"

#include <arpa/inet.h>
#include <strings.h>

#include <initializer_list>
#include <iterator>
#include <vector>

#include "config/tables/text_table.h"
#include "runtime/byte_writer.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_LANGUAGE_LIST) == 256);
static_assert(sizeof(QVNET_TEXT_PAIR) == 384);
static_assert(sizeof(QVNET_STATE_ITEM) == 2460);
static_assert(sizeof(QVNET_STATE_LIST) == 78980);
static_assert(sizeof(QVNET_SNAP_ABILITY_ITEM) == 344);
static_assert(sizeof(QVNET_SNAP_ABILITY) == 11012);

namespace {

// A record's fields without the blanks around them.
std::vector<std::string> SplitFields(std::string_view strRecord, std::string_view strSeparator) {
    std::vector<std::string> fields = SplitText(strRecord, strSeparator);
    for (std::string& strField : fields)
        strField = TrimBlanks(strField);
    return fields;
}

// --- Languages

constexpr const char* kLanguages[] = {
    "English", "SimpChinese", "TradChinese", "Italian",  "Spanish",  "Japanese",   "Russian",    "French",
    "German",  "Portugal",    "Turkey",      "Poland",   "Romanian", "Hungarian",  "Finnish",    "Estonian",
    "Korean",  "Farsi",       "Dansk",       "Czechish", "Bulgaria", "Slovakian",  "Slovenia",   "Croatian",
    "Dutch",   "Greek",       "Ukrainian",   "Swedish",  "Serbian",  "Vietnamese", "Lithuanian", "Filipino",
    "Arabic",  "Catalan",     "Latvian",     "Thai",     "Heb",      "Bosnian",
};

// --- The text pair

TEXT_TABLE(TextPair, QVNET_TEXT_PAIR, "::") = {
    AT(0, szText1),
    AT(1, szText2),
};

// --- The state list: "name::text::1/2 3-4-5::2::id:name:value::id:name:value", with "&&" between items

TEXT_TABLE(StateItem, QVNET_STATE_ITEM, "::", "&&") = {
    AT(0, szName).Whole(),
    AT(1, szText).Whole(),
    AT(3, dwSubCount),
};
TEXT_TABLE(StateSubItem, QVNET_STATE_SUBITEM, ":") = {
    AT(0, dwId),
    AT(1, szName).Whole(),
    AT(2, dwValue),
};
constexpr size_t kValuesField = 2;
constexpr size_t kFirstSubItem = 4;

// Missing numbers are 0. False when there are none at all.
bool ReadNumbers(std::string_view strText, std::string_view strSeparator, std::initializer_list<uint32_t*> numbers) {
    const std::vector<std::string> fields = SplitText(strText, strSeparator);
    size_t nField = 0;
    for (uint32_t* const pNumber : numbers) {
        if (nField < fields.size()) *pNumber = static_cast<uint32_t>(TextToInt(fields[nField]));
        ++nField;
    }
    return !fields.empty();
}

bool ParseStateItem(const std::string& strRecord, QVNET_STATE_ITEM& item) {
    const std::vector<std::string> fields = SplitFields(strRecord, "::");
    if (fields.size() <= kValuesField || !ReadText(strRecord, item, kText<StateItem>)) return false;
    const std::vector<std::string> values = SplitFields(fields[kValuesField], " ");
    if (values.size() < 2 || !ReadNumbers(values[0], "/", {&item.dwValue1, &item.dwValue2}) ||
        !ReadNumbers(values[1], "-", {&item.dwValue3, &item.dwValue4, &item.dwValue5})) {
        return false;
    }
    constexpr int32_t kMostSubItems = std::size(QVNET_STATE_ITEM().stSubItem);
    item.dwSubCount = static_cast<uint32_t>(std::clamp(static_cast<int32_t>(item.dwSubCount), 0, kMostSubItems));
    for (size_t i = 0; i < item.dwSubCount; ++i) {
        if (kFirstSubItem + i >= fields.size() || fields[kFirstSubItem + i].empty()) return false;
        if (!ReadText(fields[kFirstSubItem + i], item.stSubItem[i], kText<StateSubItem>)) return false;
    }
    return true;
}

// --- What snapshots can be: "SNAP&...&SIZE:0:2::FREQUENCE:1:5&...", a record for each channel

using CSnapItem = QVNET_SNAP_ABILITY_ITEM;

struct CSnapValues {
    const char* szName;
    uint32_t CSnapItem::*pCount;
    std::span<uint8_t> (*getValues)(CSnapItem& item);
};
constexpr CSnapValues kSnapValues[] = {
    {"FREQUENCE", &CSnapItem::dwFrequenceCount, [](CSnapItem& item) { return std::span<uint8_t>(item.byFrequence); }},
    {"MODE", &CSnapItem::dwModeCount, [](CSnapItem& item) { return std::span<uint8_t>(item.byMode); }},
    {"FORMAT", &CSnapItem::dwFormatCount, [](CSnapItem& item) { return std::span<uint8_t>(item.byFormat); }},
    {"QUALITY", &CSnapItem::dwQualityCount, [](CSnapItem& item) { return std::span<uint8_t>(item.byQuality); }},
};

// The first field is the name of the values that follow.
void ReadSnapValues(const std::vector<std::string>& fields, CSnapItem& item) {
    const std::span values = std::span(fields).subspan(1);
    if (fields[0] == "SIZE") {
        for (const std::string& strValue : values)
            if (const int32_t nSize = TextToInt(strValue); nSize >= 0 && nSize < 32) item.dwSizeMask |= 1U << nSize;
        return;
    }
    const auto it = std::ranges::find(kSnapValues, fields[0], &CSnapValues::szName);
    if (it == std::end(kSnapValues)) {
        if (values.empty()) item.dwValue = static_cast<uint32_t>(TextToInt(fields[0]));
        return;
    }
    const std::span<uint8_t> list = it->getValues(item);
    const size_t nCount = std::min(values.size(), list.size());
    for (size_t i = 0; i < nCount; ++i)
        list[i] = static_cast<uint8_t>(TextToInt(values[i]));
    item.*(it->pCount) = static_cast<uint32_t>(nCount);
}

}  // namespace

uint32_t QueryAccountAddresses(const CDeviceQuery& query) {
    constexpr uint8_t kAddresses = 11;
    constexpr size_t kWord = sizeof(uint32_t);
    std::string strText;
    const uint32_t nResult = DevAccountRequest(query.nLoginID, kAddresses, {}, strText, query.nWaitMs);
    if (nResult != kSuccess || strText.empty()) return QVNET_ERROR_FAILED;

    const size_t nRoom = query.buffer.size() / kWord - 1;
    CFieldWriter list(query.buffer.data(), query.buffer.size());
    uint32_t nCount = 0;
    for (const std::string& strRecord : SplitFields(strText.c_str(), "&&")) {
        if (strRecord.empty() || nCount >= nRoom) break;
        const std::vector<std::string> fields = SplitFields(strRecord, ":");  // a name and its address
        if (fields.size() == 2) list.U32At(++nCount * kWord, inet_addr(fields[1].c_str()));
    }
    list.U32At(0, nCount);
    *query.pnReturned = static_cast<uint32_t>((nCount + 1) * kWord);
    return kSuccess;
}

uint32_t QueryLanguages(const CDeviceQuery& query, QVNET_LANGUAGE_LIST& list) {
    std::string strText;
    const uint32_t nResult = query.AskText(20, strText);
    if (nResult != kSuccess) return nResult;
    const std::vector<std::string> records = SplitText(strText, "&&");
    if (records.empty() || records[0].empty()) return QVNET_ERROR_FAILED;
    for (const std::string& strName : SplitFields(records[0], "|")) {
        const auto it = std::ranges::find_if(
            kLanguages, [&](const char* szLanguage) { return strcasecmp(szLanguage, strName.c_str()) == 0; });
        if (it == std::end(kLanguages) || list.dwCount >= std::size(list.byLanguage)) continue;
        list.byLanguage[list.dwCount++] = static_cast<uint8_t>(it - std::begin(kLanguages));
    }
    return kSuccess;
}

uint32_t QueryTextPair(const CDeviceQuery& query, QVNET_TEXT_PAIR& pair) {
    std::string strText;
    const uint32_t nResult = query.AskText(29, strText);
    if (nResult != kSuccess) return nResult;
    if (SplitText(strText, "::").size() < 2) return QVNET_ERROR_FAILED;
    ReadText(strText, pair, kText<TextPair>);
    return kSuccess;
}

uint32_t QueryStateList(const CDeviceQuery& query, QVNET_STATE_LIST& list) {
    std::string strText;
    return query.AskText(30, strText) == kSuccess && ParseStateList(strText, list) ? kSuccess : QVNET_ERROR_NO_LIST;
}

uint32_t QuerySnapAbility(const CDeviceQuery& query, QVNET_SNAP_ABILITY& ability) {
    std::string strText;
    return query.AskText(31, strText) == kSuccess && ParseSnapAbility(strText, ability) ? kSuccess : QVNET_ERROR_FAILED;
}

bool ParseStateList(std::string_view strText, QVNET_STATE_LIST& list) {
    const std::vector<std::string> records = SplitText(strText, "&&");
    list.dwCount = static_cast<uint32_t>(std::min(records.size(), std::size(list.stItem)));
    for (size_t i = 0; i < list.dwCount; ++i)
        if (!ParseStateItem(records[i], list.stItem[i])) return false;
    return !records.empty();
}

bool ParseSnapAbility(std::string_view strText, QVNET_SNAP_ABILITY& ability) {
    constexpr size_t kFirstRecord = 2;
    const std::vector<std::string> records = SplitFields(strText, "&");
    if (records.size() <= kFirstRecord || strcasecmp(records[0].c_str(), "SNAP") != 0) return false;
    ability.dwCount = static_cast<uint32_t>(std::min(records.size() - kFirstRecord, std::size(ability.stItem)));
    for (size_t i = 0; i < ability.dwCount; ++i)
        for (const std::string& strItem : SplitFields(records[kFirstRecord + i], "::"))
            if (!strItem.empty()) ReadSnapValues(SplitFields(strItem, ":"), ability.stItem[i]);
    return true;
}
