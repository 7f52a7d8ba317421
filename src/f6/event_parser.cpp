#include "f6/event_parser.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <string>

#include "f6/code_tables.h"
#include "f6/event_details.h"
#include "f6/event_objects.h"
#include "f6/f6_fields.h"
#include "f6/sensor_values.h"
#include "message/source_address.h"
#include "runtime/date_time.h"
#include "runtime/diagnostics.h"

static_assert(sizeof(F6_DATE_TIME) == 28);
static_assert(sizeof(ALARM_VIDEO_INFO) == 260);
static_assert(sizeof(ALARM_SNAP_INFO) == 268);
static_assert(sizeof(F6_ALARM_INFO) == 45532);
static_assert(offsetof(F6_ALARM_INFO, stTime) == 372);

namespace {

// A list whose elements keep their places, whatever they are.
template <class Entry, size_t N, class Read>
void ReadEntries(CJsonView list, Entry (&entries)[N], int32_t& nCount, Read read) {
    if (!list.IsArray()) return;
    nCount = static_cast<int32_t>(std::min(list.GetSize(), N));
    for (int32_t i = 0; i < nCount; ++i)
        read(list[i], entries[i]);
}

void ReadSourceChannel(CJsonView address, int32_t& nChannel) {
    int32_t nUnit = 0;
    int32_t nKind = 0;
    ParseF6SourceAddress(address.Or(""), nUnit, nChannel, nKind);
}

// --- Snapshots and recordings

constexpr CJsonWord kSnapKinds[] = {
    {"small", QVNET_SNAP_SMALL}, {"big", QVNET_SNAP_BIG}, {"original", QVNET_SNAP_ORIGINAL}};

void ReadSnapTime(CJsonView value, int32_t& nTime) {
    if (value.Get(nTime) == JsonRead::kOk && nTime < 0) nTime = static_cast<int32_t>(-int64_t{nTime});
}

void ReadSnapKind(CJsonView snap, int32_t& nKind) {
    std::string strWord = snap["snapFormat"].Or("");
    if (strWord.empty()) strWord = snap["snapType"].Or("");
    nKind = SnapKindNameToCode(strWord);
}

// The media tag and the device's path as one text, which is what a download takes.
void ReadPath(CJsonView path, const F6_ALARM_INFO& alarm, char* szPath) {
    constexpr size_t kPathSize = 128;
    if (path.IsString()) SafeStrCopy(szPath, std::string(alarm.szMediaTag) + "--" + path.Or(""), kPathSize);
}

JSON_TABLE(Snap, ALARM_SNAP_INFO) = {
    FIELD_AS("channel", nChannel).By<ReadSourceChannel, nullptr>(),
    FIELD_AS("snapTime", nSnapTime).By<ReadSnapTime, nullptr>(),
    FIELD_AS("", nKind).By<ReadSnapKind, nullptr>(),
    FIELD_AS("snapSno", nSnapSno),
    FIELD_AS("cutout", bCutout).Truth(),
};
JSON_TABLE(Cutout, ALARM_SNAP_INFO) = {FIELD_AS("relatePos", nRelatePos)};

void ReadFiles(CJsonView data, F6_ALARM_INFO& alarm) {
    ReadEntries(data["SnapSrc"], alarm.snaps, alarm.nSnapCount, [&alarm](CJsonView entry, ALARM_SNAP_INFO& snap) {
        ReadFields(entry, snap, kTable<Snap>);
        ReadPath(entry["Path"], alarm, snap.szPath);
        if (snap.bCutout != 0) ReadFields(entry, snap, kTable<Cutout>);
    });
    ReadEntries(data["videoSrc"], alarm.videos, alarm.nVideoCount, [&alarm](CJsonView entry, ALARM_VIDEO_INFO& video) {
        ReadSourceChannel(entry["channel"], video.nChannel);
        ReadPath(entry["videoPath"], alarm, video.szPath);
    });
}

// --- What all events have

void ReadTime(CJsonView data, const char* szKey, F6_DATE_TIME& time) {
    if (!data[szKey].IsNumber()) return;
    int32_t nZone = kLocalZone;
    int32_t nMinutes = 0;
    GetJsonInt(data["TimeZone"], nZone);
    GetJsonInt(data["TimeZoneDelta"], nMinutes);
    if (nZone < 0) nMinutes = static_cast<int32_t>(-int64_t{nMinutes});
    // The two have one layout.
    time = std::bit_cast<F6_DATE_TIME>(
        Time64ToDateTimeTz(data[szKey].Or(int64_t{0}), nZone, nMinutes, data["DST"].Or(false)));
}

void ReadTimes(CJsonView data, F6_ALARM_INFO& alarm) {
    ReadTime(data, "UTC", alarm.stTime);
    ReadTime(data, "InitialUTC", alarm.stInitialTime);
}

void ReadObjectsAndTracks(CJsonView data, F6_ALARM_INFO& alarm) {
    if (data["Object"].IsObject()) {
        alarm.nObjectCount = 1;
        ParseObjectInfo(data["Object"], alarm.objects[0]);
    } else {
        ReadEntries(data["Objects"], alarm.objects, alarm.nObjectCount, ParseObjectInfo);
    }
    ReadEntries(data["Track"], alarm.tracks, alarm.nTrackCount, GetJsonPolygon);
}

void ReadEventID(CJsonView value, int32_t& nEventID) {
    if (nEventID == 0) GetJsonInt(value, nEventID);  // the source's unit comes first
}

JSON_TABLE(Data, F6_ALARM_INFO) = {
    FIELD_AS("EventID", nEventID).By<ReadEventID, nullptr>(),
    FIELD_AS("AlarmFrom", szAlarmFrom),
    FIELD_AS("Name", szName),
    FIELD_AS("GroupID", nGroupID),
    FIELD_AS("CountInGroup", nCountInGroup),
    FIELD_AS("IndexInGroup", nIndexInGroup),
    CODE(ReadTimes, nullptr),
    FIELD_AS("UTCMS", stTime.wMillisecond),
    FIELD_AS("EventVideoLatch", nVideoLatch),
    FIELD_AS("MediaTag", szMediaTag),
    FIELD_AS("SnapCount", nSnapCount),
    CODE(ReadFiles, nullptr),
    CODE(ReadObjectsAndTracks, nullptr),
    FIELD_AS("DetectRegion", detectRegion).By<GetJsonPolygon, nullptr>(),
    CODE(ParseEventDetail, nullptr),
};

void ReadOrigin(CJsonView event, F6_ALARM_INFO& alarm) {
    SafeStrCopy(alarm.szIndex, event["index"].Or("NoIndex"));
    ParseF6SourceAddress(event["from"].Or(""), alarm.nEventID, alarm.nChannel, alarm.nSourceKind);
}

constexpr CJsonWord kActions[] = {
    {"Start", QVNET_ACTION_START}, {"Stop", QVNET_ACTION_STOP}, {"Latch", QVNET_ACTION_LATCH}};

JSON_TABLE(Event, F6_ALARM_INFO) = {
    PRESET(nAction, QVNET_ACTION_PULSE),
    FIELD_AS("Action", nAction).Words(kActions),
    CODE(ReadOrigin, nullptr),
    Needs("code"),
    FIELD_AS("code", nAlarmType).Words(kAlarmTypes),
    WHOLE("Data").Of<Data>(),
};

// --- Notifications

JSON_TABLE(VideoPiece, CF6VideoPiece) = {
    FIELD_AS("realtime", video.bRealTime).Truth(),
    FIELD_AS("src", video.nChannel).By<ReadSourceChannel, nullptr>(),
    FIELD_AS("index", video.szIndex),
    FIELD_AS("size", nSize),
    FIELD_AS("offset", nOffset),
};

JSON_TABLE(Picture, F6_ALARM_PICTURE) = {
    FIELD_AS("realtime", bRealTime),
    FIELD_AS("src", nChannel).By<ReadSourceChannel, nullptr>(),
    FIELD_AS("index", szIndex),
    FIELD_AS("snapTime", nSnapTime).By<ReadSnapTime, nullptr>(),
    FIELD_AS("", nKind).By<ReadSnapKind, nullptr>(),
    FIELD_AS("snapSno", nSnapSno),
};

}  // namespace

bool ParseF6Alarm(CJsonView event, F6_ALARM_INFO& alarm) {
    if (!event.IsAbsent() && !event.IsNull()) return ReadFields(event, alarm, kTable<Event>);
    DebugLine("[qvnetsdk]Invalid F6Alarm 1.\n");
    return false;
}

int32_t SnapKindNameToCode(std::string_view strName) {
    constexpr std::string_view kLinked = "link.";
    if (strName.starts_with(kLinked)) strName.remove_prefix(kLinked.size());
    const auto* const pKind = std::ranges::find(kSnapKinds, strName, &CJsonWord::szWord);
    return pKind == std::end(kSnapKinds) ? 0 : pKind->nCode;
}

const char* SnapKindCodeToName(int32_t nCode) {
    const auto* const pKind = std::ranges::find(kSnapKinds, nCode, &CJsonWord::nCode);
    return pKind == std::end(kSnapKinds) ? nullptr : pKind->szWord;
}

void ParseF6AlarmVideo(CJsonView root, CF6VideoPiece& piece) {
    ReadFields(root, piece, kTable<VideoPiece>);
}

void ParseF6AlarmPicture(CJsonView root, F6_ALARM_PICTURE& picture) {
    ReadFields(root, picture, kTable<Picture>);
}

void ParseSensorReport(CJsonView root, CSensorReport& report) {
    constexpr size_t kKeySize = 32;
    constexpr size_t kMaxValues = 32768;  // two bytes of text would make a record of hundreds
    const CJsonView params = root["params"];
    GetJsonInt(params["SensorID"], report.source.nSensorID);
    SafeStrCopy(report.source.szCustomKey, params["CustomKey"].Or(""), kKeySize);
    const CJsonView values = params["Values"];
    report.values.resize(std::min(values.GetSize(), kMaxValues));
    for (size_t i = 0; i < report.values.size(); ++i)
        ParseSensorPointValue(values[i], report.values[i], QVNET_VALUE_UNKNOWN);
}
