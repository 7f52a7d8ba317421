#include "f6/face_search.h"

#include <algorithm>
#include <memory>
#include <string>

#include "f6/event_parser.h"
#include "f6/f6_fields.h"
#include "f6/face_records.h"
#include "qvnet/f6_event_types.h"

static_assert(offsetof(FACE_SEARCH_CONDITION, nGlasses) == 184);

namespace {

void WriteCodes(CJsonRef object, const FACE_SEARCH_CONDITION& condition) {
    const bool bAll = condition.nEvents == QVNET_FACE_EVENTS_ALL;
    if (bAll || condition.nEvents == QVNET_FACE_EVENTS_KNOWN) object["codes"].Append() = "FaceAlignment";
    if (bAll || condition.nEvents == QVNET_FACE_EVENTS_STRANGERS) object["codes"].Append() = "FaceStranger";
}

void WriteRange(CJsonRef object, const char* szKey, int32_t nLow, int32_t nUp) {
    if (nLow <= 0 && nUp <= 0) return;
    object[szKey] = std::to_string(std::max(nLow, 0)) + "-" + std::to_string(std::max(nUp, 0));
}

void WriteLooks(CJsonRef object, const FACE_SEARCH_CONDITION& condition) {
    WriteRange(object, "age", condition.nAgeLow, condition.nAgeUp);
    WriteRange(object, "detectAge", condition.nDetectAgeLow, condition.nDetectAgeUp);
    if (condition.nGlasses > 0) object["glass"] = condition.nGlasses - 1;
}

JSON_TABLE(Condition, FACE_SEARCH_CONDITION) = {
    CODE(nullptr, WriteCodes),
    FIELD_AS("ChannelNo", nChannel).IfNotNegative(),
    FIELD_AS("beginTime", stBeginTime).By<nullptr, SetJsonDateTime>(),
    FIELD_AS("endTime", stEndTime).By<nullptr, SetJsonDateTime>(),
    FIELD_AS("PersonName", szPersonName).IfSet(),
    FIELD_AS("sex", nSex).IfSet(),
    FIELD_AS("IDCardNo", szIDCardNo).IfSet(),
    FIELD_AS("moustache", nMoustache).Words(kMoustaches),
    FIELD_AS("skinColor", nSkinColor).By<nullptr, SetJsonSkinColor>(),
    FIELD_AS("detectSex", nDetectSex).IfSet(),
    CODE(nullptr, WriteLooks),
};

void WriteConditionType(CJsonRef place, const int32_t& nPictureLength) {
    place = nPictureLength > 0 ? 0 : 1;
}

JSON_TABLE(Find, FACE_SEARCH_CONDITION) = {
    FIELD_AS("params.conditionType", nPictureLength).By<nullptr, WriteConditionType>(),
    WHOLE("params.condition").Of<Condition>(),
};

bool ReadToken(CJsonView reply, int32_t& nToken) {
    return GetJsonNumber(reply["params"]["findToken"], nToken);
}

JSON_TABLE(Token, int32_t) = {CODE(ReadToken, nullptr)};

// An event of another type has no face, and leaves the record empty.
bool ReadEvent(CJsonView event, FACE_MATCH_RECORD& match) {
    const auto pAlarm = std::make_unique<F6_ALARM_INFO>();
    if (!ParseF6Alarm(event, *pAlarm)) return false;
    if (pAlarm->nAlarmType == QVNET_EVENT_FACE_ALIGNMENT || pAlarm->nAlarmType == QVNET_EVENT_FACE_STRANGER) {
        match = pAlarm->detail.face;
    }
    return true;
}

JSON_TABLE(Event, FACE_MATCH_RECORD) = {CODE(ReadEvent, nullptr)};

}  // namespace

CF6JsonFaceSearchBegin::CF6JsonFaceSearchBegin() : CF6Message({kTable<Find>, kTable<Token>}) {}

CF6JsonFaceSearchNext::CF6JsonFaceSearchNext(int32_t nToken, size_t nCount)
    : CF6Message({.reply = kTable<Event>, .szRecords = "params.Datas"}) {
    Member("params.findToken") = nToken;
    Member("params.count") = nCount;
}

CF6JsonFaceSearchEnd::CF6JsonFaceSearchEnd(int32_t nToken) : CF6Message(CTables{}) {
    Member("params.findToken") = nToken;
}
