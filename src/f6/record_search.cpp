#include "f6/record_search.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <utility>

#include "f6/f6_fields.h"
#include "f6/file_stream.h"

static_assert(sizeof(RecordQueryParam) == 164);
static_assert(sizeof(RECORD_MONTH_CONDITION) == 528);
static_assert(sizeof(RECORD_MONTH_DAYS) == 288);

namespace {

// --- Opening

void WriteKind(CJsonRef request, const RecordQueryParam& query) {
    enum : uint32_t { kAlarmInput = 1, kMotion = 2, kAnyEvent = 3, kCard = 4, kPictures = 20, kByHand = 21 };
    const CJsonRef condition = request["params"]["condition"];
    const uint32_t nKind = query.nRecordType;
    condition["Types"].Append() = nKind == kPictures ? "jpg" : "dav";
    condition["Flags"].SetNull();
    if (nKind >= kAlarmInput && nKind <= kAnyEvent) condition["Flags"].Append() = "Event";
    if (nKind == kByHand) condition["Flags"].Append() = "Manual";
    if (nKind == kAlarmInput) condition["Events"].Append() = "AlarmLocal";
    if (nKind == kMotion) condition["Events"].Append() = "VideoMotion";
    if (nKind == kCard) condition["CardNo"].Append() = FieldText(query.szCardNo);
    if (nKind == kPictures) {
        condition["Dirs"].Append() = "/mnt/dvr";
        condition["Redundant"] = "Exclusion";
    }
}

bool ReadId(CJsonView value, int32_t& nId) {
    if (!value.IsInteger() || !std::in_range<int32_t>(value.Or(int64_t{0}))) return false;
    value.Get(nId);
    return true;
}

bool ReadFinder(CJsonView reply, int32_t& nId) {
    const CJsonView result = reply["result"];
    if (!result.IsBool()) return ReadId(result, nId);
    nId = 1;
    ReadId(reply["params"]["this"], nId);
    return result.Or(false);
}

JSON_TABLE(Condition, RecordQueryParam) = {
    FIELD_AS("params.condition.Channel", nChannel).Signed(),
    FIELD_AS("params.condition.VideoStream", nStreamType).Words(kVideoStreamWords),
    FIELD_AS("params.condition.StartTime", stStartTime).By<nullptr, SetJsonDateTime>(),
    FIELD_AS("params.condition.EndTime", stEndTime).By<nullptr, SetJsonDateTime>(),
    Constant("params.condition.Order", "Ascent"),
    CODE(nullptr, WriteKind),
};
JSON_TABLE(NewFinder, int32_t) = {
    CODE(ReadFinder, nullptr),
};

// --- Pages

JSON_TABLE(Next, RECORD_FIND_NEXT) = {
    FIELD_AS("transaction", nFinderId),
    FIELD_AS("params.this", nFinderId),
    FIELD_AS("params.count", nCount),
};
JSON_TABLE(Finder, int32_t) = {
    WHOLE("transaction"),
    WHOLE("params.this"),
};

// False when a member that every record has is missing, or is something else.
bool ParseRecordFileInfo(CJsonView object, RecordFileInfo& record) {
    constexpr uint8_t kEvent = 1;
    const auto read = [&](const char* szKey, auto& nField) { return object[szKey].Get(nField) == JsonRead::kOk; };
    int64_t nBytes = 0;
    if (!read("Channel", record.nChannel) || !read("Length", nBytes) || !read("Disk", record.nDisk) ||
        !read("Cluster", record.nCluster) || !GetJsonDateTime(object["StartTime"], record.stStartTime) ||
        !GetJsonDateTime(object["EndTime"], record.stEndTime)) {
        return false;
    }
    record.nLength = static_cast<uint32_t>(std::clamp<int64_t>(nBytes / 1024, 0, UINT32_MAX));
    GetJsonString(object["FilePath"], record.szFilePath);
    const CJsonView flags = object["Flags"];
    for (size_t i = 0; i < flags.GetSize(); ++i) {
        if (flags[i].Or("") == "Event") record.byRecordType = kEvent;
    }
    if (object["Type"].Or("") == "jpg") record.byRecordType = QVNET_RECORD_PICTURE;
    return true;
}

// --- The days of a month

void WriteFileKind(CJsonRef request, const RECORD_MONTH_CONDITION& condition) {
    static constexpr std::pair<const char*, const char*> kKinds[] = {
        {"", ""}, {"dav", "/mnt/dvr0"}, {"jpg", "/mnt/dvr1"}, {"mp4", "/mnt/dvr0"}};
    const auto nKind = static_cast<size_t>(condition.nFileKind);
    const auto [szType, szDirectory] = kKinds[nKind < std::size(kKinds) ? nKind : 0];
    request["params"]["condition"]["Types"].Append() = szType;
    request["workdirectoryname"] = szDirectory;
}

// Bit 1 is the first day. With the last one set the number may come with a sign or without.
bool ReadDays(CJsonView reply, RECORD_MONTH_DAYS& days) {
    const CJsonView bitmap = reply["params"]["bitmap"];
    const double fValue = bitmap.Or(0.0);  // as an integer a huge one would wrap into the range
    if (!bitmap.IsNumber() || fValue < INT32_MIN || fValue > UINT32_MAX) return false;
    const auto nDays = static_cast<int64_t>(fValue);
    for (size_t i = 0; i < std::size(days.byDay); ++i)
        days.byDay[i] = nDays >> (i + 1) & 1;
    return true;
}

JSON_TABLE(Month, RECORD_MONTH_CONDITION) = {
    FIELD_AS("params.condition.Channel", nChannel),
    FIELD_AS("params.condition.Year", nYear),
    FIELD_AS("params.condition.Month", nMonth),
    Constant("params.condition.Events", "*"),
    CODE(nullptr, WriteFileKind),
};
JSON_TABLE(Days, RECORD_MONTH_DAYS) = {
    NeedsTrue("result"),
    CODE(ReadDays, nullptr),
};

}  // namespace

CF6JsonFindFile::CF6JsonFindFile() : CF6Message({.request = kTable<Condition>, .reply = kTable<NewFinder>}) {}
CF6JsonFindNext::CF6JsonFindNext() : CF6Message({.request = kTable<Next>}) {}
CF6JsonFindClose::CF6JsonFindClose() : CF6Message({.request = kTable<Finder>}) {}
CF6JsonFindRecodeExistByMonth::CF6JsonFindRecodeExistByMonth()
    : CF6Message({.request = kTable<Month>, .reply = kTable<Days>}) {}

bool CF6JsonFindNext::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    m_nReceived = 0;
    CJson reply;
    reply.Parse(strReply);
    const CJsonView params = reply.View()["params"];
    if (!params.IsObject()) return false;
    const CJsonView list = params["infos"].IsArray() ? params["infos"] : params["items"];
    const auto nListed = static_cast<int64_t>(list.GetSize());
    m_nReceived = static_cast<size_t>(std::clamp<int64_t>(params["found"].Or(nListed), 0, nListed));
    for (size_t i = 0; i < m_nReceived && out.size() - nOutLength >= sizeof(RecordFileInfo); ++i) {
        RecordFileInfo record{};
        if (!ParseRecordFileInfo(list[i], record)) continue;
        std::memcpy(out.data() + nOutLength, &record, sizeof(record));
        nOutLength += sizeof(record);
    }
    return true;
}
