#include "config/blocks/numbered_texts.h"

#include <algorithm>
#include <memory>

#include "config/blocks/block_exchange.h"
#include "config/tables/text_table.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_CONFIG11_ENTRY) == 76);
static_assert(sizeof(QVNET_CONFIG12_RECORD) == 944);
static_assert(offsetof(QVNET_CONFIG12_RECORD, dwValue684) == 684);
static_assert(offsetof(QVNET_CONFIG14, szText292) == 292);
static_assert(offsetof(QVNET_CFG_33, nLead) == 120);

namespace {

// --- Command 11. The first field of a record is its number.

constexpr CBlockPlace kBlock11{30, 1};
TEXT_TABLE(Entry11, QVNET_CONFIG11_ENTRY, "::", "&&") = {AT(1, dwValueA), AT(2, dwFlag), AT(3, dwValueB)};

// --- Command 12, which has the two separators the other way round

constexpr CBlockPlace kBlock12{140};
constexpr size_t kLongestRead12 = 8000;
constexpr size_t kLongestWritten12 = 4000;
constexpr uint32_t kSendsTenFields = 8;  // of kInfoAnswerForms

TEXT_TABLE(Record12, QVNET_CONFIG12_RECORD, "&&", "::") = {
    AT(0, dwValue0).Whole(),   AT(1, dwEnable).Flag().Whole(), AT(2, szText8).Whole(),   AT(3, szText40).Whole(),
    AT(4, dwValue296).Whole(), AT(5, szText300).Whole(),       AT(6, szText556).Whole(), AT(7, szText620).Whole(),
};
TEXT_TABLE(EndOfNine, QVNET_CONFIG12_RECORD, "&&", "::") = {AT(8, szText652)};
TEXT_TABLE(EndOfTen, QVNET_CONFIG12_RECORD, "&&", "::") = {AT(8, szText652).Whole(), AT(9, dwValue684).Whole()};

CTextTable<QVNET_CONFIG12_RECORD> EndOfRecord(bool bTenFields) {
    return (bTenFields ? kText<EndOfTen> : kText<EndOfNine>).Untrimmed();
}

bool ParseConfig12Record(const CConfigCall& call, const std::string& strRecord, QVNET_CONFIG12_RECORD& record) {
    const bool bTenFields = SplitText(strRecord, "&&").size() >= 10;
    if (strRecord.empty() || !ReadText(strRecord, record, kText<Record12>.Untrimmed()) ||
        !ReadText(strRecord, record, EndOfRecord(bTenFields))) {
        return false;
    }
    if (bTenFields) call.device->SetInfo(kInfoAnswerForms, kSendsTenFields);
    return true;
}

bool ParseConfig12Text(const CConfigCall& call, const std::vector<std::string>& records, QVNET_CONFIG12& config) {
    config.dwCount = static_cast<uint32_t>(std::min(records.size(), std::size(config.stRecord)));
    for (size_t i = 0; i < config.dwCount; ++i)
        if (!ParseConfig12Record(call, records[i], config.stRecord[i])) return false;
    return !records.empty();
}

// Changes the device's record, or makes one in place of an empty text. The end comes first, so that the other fields
// know that they aren't the last.
bool BuildConfig12Record(const QVNET_CONFIG12_RECORD& record, std::string& strRecord, bool bTenFields) {
    const auto write = strRecord.empty() ? WriteText<QVNET_CONFIG12_RECORD> : ChangeText<QVNET_CONFIG12_RECORD>;
    const bool bHasNine = SplitText(strRecord, "&&").size() == 9 && record.dwValue684 == 0;
    return write(strRecord, record, EndOfRecord(bTenFields && !bHasNine)) &&
           write(strRecord, record, kText<Record12>.Untrimmed());
}

// --- Commands 14 and 19

constexpr size_t kLongestRecord = 500;

constexpr CBlockPlace kBlock14{36};
TEXT_TABLE(Config14, QVNET_CONFIG14, "::") = {
    AT(0, dwEnable).Flag().Whole(), AT(1, dwValue8).Whole(), AT(2, szText12).Whole(),  AT(3, wValue28).Whole(),
    AT(4, dwValue32).Whole(),       AT(5, szText36).Whole(), AT(6, szText164).Whole(), AT(9, szText292),
};

bool ParseConfig14Text(const std::string& strText, QVNET_CONFIG14& config) {
    return !strText.empty() && ReadText(strText, config, kText<Config14>.Untrimmed());
}

constexpr CBlockPlace kBlock19{42};
TEXT_TABLE(Config19, QVNET_CONFIG19, "::") = {AT(0, dwEnable).Flag().Whole()};

// --- Command 33: a number, "&&", and two groups with "::" between them

constexpr CBlockPlace kBlock33{0, 1};
TEXT_TABLE(GroupA, QVNET_CFG_33, ",") = {
    AT(0, nValueA[0]), AT(1, nValueA[1]), AT(2, nValueA[4]), AT(3, nValueA[5]), AT(4, nValueA[2]), AT(5, nValueA[3]),
};
TEXT_TABLE(GroupB, QVNET_CFG_33, ",") = {
    AT(0, nValueB[0]), AT(1, nValueB[1]), AT(2, nValueB[4]), AT(3, nValueB[5]), AT(4, nValueB[2]), AT(5, nValueB[3]),
};

}  // namespace

uint32_t GetConfig11(const CConfigCall& call, QVNET_CONFIG11& config) {
    const CTextBlock block = call.QueryText(kBlock11, 512);
    if (!block.bAnswered) return QVNET_ERROR_GET_CONFIG_11;
    const std::vector<std::string> records = SplitText(block.strText, "&&");
    if (records.empty() || records.size() > std::size(config.stEntry)) return QVNET_ERROR_FAILED;
    config.dwCount = static_cast<uint32_t>(records.size());
    for (size_t i = 0; i < records.size(); ++i) {
        if (TrimBlanks(records[i]).empty()) return QVNET_ERROR_FAILED;
        ReadText(records[i], config.stEntry[i], kText<Entry11>);
    }
    return kSuccess;
}

uint32_t SetConfig11(const CConfigCall& call, const QVNET_CONFIG11& config) {
    if (config.dwCount > std::size(config.stEntry)) return QVNET_ERROR_PARAMETER;
    std::vector<std::string> records;
    for (QVNET_CONFIG11_ENTRY entry : std::span(config.stEntry, config.dwCount)) {
        entry.dwFlag = entry.dwFlag != 0;
        records.push_back(std::to_string(records.size()));
        if (!WriteText(records.back(), entry, kText<Entry11>)) return QVNET_ERROR_FAILED;
    }
    return records.empty() ? QVNET_ERROR_FAILED : call.SetupBlock(kBlock11, JoinText(records, "&&"));
}

uint32_t GetConfig12(const CConfigCall& call, QVNET_CONFIG12& config) {
    const CTextBlock block = call.QueryText(kBlock12, kLongestRead12);
    if (!block.bAnswered) return block.nResult;
    return ParseConfig12Text(call, SplitText(block.strText, "::"), config) ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t SetConfig12(const CConfigCall& call, const QVNET_CONFIG12& config) {
    constexpr size_t kShown = std::extent_v<decltype(config.stRecord)>;
    if (config.dwCount > kShown) return QVNET_ERROR_PARAMETER;
    std::vector<std::string> present = SplitText(call.QueryText(kBlock12, kLongestRead12).strText, "::");
    if (!ParseConfig12Text(call, present, *std::make_unique<QVNET_CONFIG12>())) present.clear();
    // An empty text can't be written, so the device's records would stay.
    if (config.dwCount == 0) return present.empty() ? kSuccess : QVNET_ERROR_FAILED;

    const bool bTenFields = (call.device->GetInfo(kInfoAnswerForms) & kSendsTenFields) != 0;
    std::vector<std::string> records = present;
    records.resize(config.dwCount);
    for (size_t i = 0; i < records.size(); ++i)
        if (!BuildConfig12Record(config.stRecord[i], records[i], bTenFields)) return QVNET_ERROR_PARAMETER;
    std::string strText = JoinText(records, "::");
    if (strText.size() > kLongestWritten12) return QVNET_ERROR_PARAMETER;
    // Those that the application has never seen.
    for (size_t i = kShown; config.dwCount == kShown && i < present.size(); ++i) {
        const std::string strFurther = "::" + present[i];
        if (strText.size() + strFurther.size() > kLongestWritten12) break;
        strText += strFurther;
    }
    return call.SetupBlock(kBlock12, strText);
}

uint32_t GetConfig14(const CConfigCall& call, QVNET_CONFIG14& config) {
    const CTextBlock block = call.QueryText(kBlock14, kLongestRecord);
    if (!block.bAnswered) return block.nResult;
    return ParseConfig14Text(block.strText, config) ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t SetConfig14(const CConfigCall& call, const QVNET_CONFIG14& config) {
    std::string strText = call.QueryText(kBlock14, kLongestRecord).strText;
    if (QVNET_CONFIG14 present{}; !ParseConfig14Text(strText, present)) strText.clear();
    const auto write = strText.empty() ? WriteText<QVNET_CONFIG14> : ChangeText<QVNET_CONFIG14>;
    if (!write(strText, config, kText<Config14>.Untrimmed()) || strText.size() > kLongestRecord) {
        return QVNET_ERROR_PARAMETER;
    }
    return call.SetupBlock(kBlock14, strText);
}

uint32_t GetConfig19(const CConfigCall& call, QVNET_CONFIG19& config) {
    const CTextBlock block = call.QueryText(kBlock19, kLongestRecord);
    const bool bRead = block.bAnswered && ReadText(block.strText, config, kText<Config19>.Untrimmed());
    return bRead ? kSuccess : QVNET_ERROR_FAILED;
}

uint32_t SetConfig19(const CConfigCall& call, const QVNET_CONFIG19& config) {
    return call.SetupBlock(kBlock19, config.dwEnable != 0 ? "1" : "0");
}

uint32_t GetConfig33(const CConfigCall& call, QVNET_CFG_33& config) {
    const CTextBlock block = call.QueryText(kBlock33, 1024);
    if (!block.bAnswered) return QVNET_ERROR_GET_CONFIG_33;
    const std::vector<std::string> pieces = SplitText(block.strText, "&&");
    if (pieces.empty()) return QVNET_ERROR_WRONG_ANSWER;
    config.nLead = TextToInt(TrimBlanks(pieces[0]));
    const std::vector<std::string> groups = SplitText(pieces.size() > 1 ? TrimBlanks(pieces[1]) : "", "::");
    if (groups.empty()) return QVNET_ERROR_GET_CONFIG_33;
    ReadText(groups[0], config, kText<GroupA>);
    if (groups.size() > 1) ReadText(groups[1], config, kText<GroupB>);
    config.dwEnableA = config.nValueA[4] != 0;
    return kSuccess;
}

uint32_t SetConfig33(const CConfigCall& call, const QVNET_CFG_33& config) {
    std::string strGroupA;
    std::string strGroupB;
    const bool bWritten = WriteText(strGroupA, config, kText<GroupA>) && WriteText(strGroupB, config, kText<GroupB>) &&
                          call.SetupBlock(kBlock33, "1&&" + strGroupA + "::" + strGroupB) == kSuccess;
    return bWritten ? kSuccess : QVNET_ERROR_SET_CONFIG_33;
}
