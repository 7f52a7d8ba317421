#include "f6/analysis_messages.h"

#include <algorithm>

#include "f6/code_tables.h"
#include "f6/f6_fields.h"

static_assert(sizeof(ALGO_VERSION_INFO) == 1200);
static_assert(sizeof(IVA_DEBUG_OPTION) == 272);

namespace {

JSON_TABLE(NoParams, CF6None) = {Constant("params", nullptr)};

JSON_TABLE(Version, ALGO_VERSION_INFO) = {
    FIELD_AS("Major", nMajor), FIELD_AS("Minor", nMinor), FIELD_AS("Revision", nRevision),
    FIELD_AS("Svn", nSvn),     FIELD_AS("Name", szName),  FIELD_AS("Date", szDate),
};

JSON_TABLE(Simulated, ALARM_SIMULATE_INFO) = {
    FIELD_AS("params.channel", nChannel),
    FIELD_AS("params.ruleIndex", nRuleIndex),
    FIELD_AS("params.ruleType", nAlarmType).Words(kAlarmTypes, 0, "All"),
};

constexpr struct COptionRow {
    std::string_view strKey;
    int32_t IVA_DEBUG_OPTION::*pField;
    int32_t nLeast;
    int32_t nMost;
} kOptions[] = {
    {"PrintDebugFlag", &IVA_DEBUG_OPTION::nPrintDebugFlag, 0, 5},
    {"ImageDebugType", &IVA_DEBUG_OPTION::nImageDebugType, 0, 2},
    {"ImageIntervalTime", &IVA_DEBUG_OPTION::nImageIntervalTime, 0, 200},
    {"ImageDebugBufferNums", &IVA_DEBUG_OPTION::nImageDebugBufferNums, 1, 10},
    {"AlgmodeTpye", &IVA_DEBUG_OPTION::nAlgModeType, 0, 1},
};

void ReadOptions(CJsonView list, IVA_DEBUG_OPTION& options) {
    for (size_t i = 0; i < list.GetSize(); ++i) {
        const auto* const pRow = std::ranges::find(kOptions, list[i]["Key"].Or(""), &COptionRow::strKey);
        if (pRow != std::end(kOptions)) GetJsonInt(list[i]["Value"], options.*pRow->pField);
    }
}

void WriteOptions(CJsonRef params, const IVA_DEBUG_OPTION& options) {
    for (const COptionRow& row : kOptions) {
        const int32_t nValue = options.*row.pField;
        if (nValue < row.nLeast || nValue > row.nMost) continue;
        const CJsonRef option = params["options"].Append();
        option["Key"] = row.strKey;
        option["Value"] = nValue;
    }
}

JSON_TABLE(Options, IVA_DEBUG_OPTION) = {
    NeedsArray("params.options"),
    WHOLE("params.options").By<ReadOptions, nullptr>(),
};

}  // namespace

CF6GetAlgoVer::CF6GetAlgoVer() : CF6Message({kTable<NoParams>, kTable<Version>, "params.versions"}) {}

bool CF6GetAlgoVer::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    CJson reply;
    return CF6TableMessage::ParseJson(strReply, out, nOutLength) && reply.Parse(strReply) &&
           reply.View()["params"].IsObject();
}

CF6SimulateAlarm::CF6SimulateAlarm() : CF6Message({.request = kTable<Simulated>}) {}

CF6JsonIvaOpt::CF6JsonIvaOpt() : CF6Message({.reply = kTable<Options>}) {}

bool CF6JsonIvaOpt::BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const {
    const bool bTunes = strMethod == kTune && m_pInput;
    if (strMethod == kGet ? nChannel < 0 : nChannel < -1 || (!bTunes && strMethod != kReset)) return false;
    CJson request;
    request["params"]["channel"] = nChannel;
    if (bTunes) WriteOptions(request["params"], *m_pInput);
    BuildF6Request(request, strText, strMethod, -1);
    return true;
}
