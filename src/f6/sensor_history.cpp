#include "f6/sensor_history.h"

#include <bit>

#include "f6/event_parser.h"
#include "f6/sensor_values.h"
#include "runtime/date_time.h"

static_assert(sizeof(SENSOR_DATA_CONDITION) == 1220);

namespace {

void WriteTime(CJsonRef place, const F6_DATE_TIME& time) {
    place = FormatDateTimeRecord(std::bit_cast<CDateTimeTz>(time));  // the two have one layout
}

JSON_TABLE(Keys, SENSOR_DATA_CONDITION) = {LIST_AS("Keys", szTexts, nTextCount).IfSet().WriteOnly()};
JSON_TABLE(PointIds, SENSOR_DATA_CONDITION) = {LIST_AS("PointID", szTexts, nTextCount).IfSet().WriteOnly()};

void WriteTexts(CJsonRef object, const SENSOR_DATA_CONDITION& condition) {
    WriteFields(object, condition, condition.bByKeys != 0 ? kTable<Keys> : kTable<PointIds>);
}

JSON_TABLE(Find, SENSOR_DATA_CONDITION) = {
    FIELD_AS("params.condition.SensorID", nSensorID),
    FIELD_AS("params.condition.StartTime", stStartTime).By<nullptr, WriteTime>(),
    FIELD_AS("params.condition.EndTime", stEndTime).By<nullptr, WriteTime>(),
    WHOLE("params.condition").By<nullptr, WriteTexts>(),
};

JSON_TABLE(Transaction, int32_t) = {WHOLE("result")};

void ReadValue(CJsonView point, SENSOR_POINT_VALUE& value) {
    ParseSensorPointValue(point, value, GetSensorValueType(point["valuetype"]));
}

// What can't be read keeps its place.
JSON_TABLE(Value, SENSOR_POINT_VALUE) = {WHOLE("").By<ReadValue, nullptr>()};
JSON_TABLE(Alarm, F6_ALARM_INFO) = {WHOLE("").By<ParseF6Alarm, nullptr>()};

}  // namespace

CF6JsonSensorDataFind::CF6JsonSensorDataFind(ESensorData eKind) : CF6Message({kTable<Find>, kTable<Transaction>}) {
    Member("params.condition.Type") = eKind;
}

template <>
CF6JsonSensorDataFindNext<SENSOR_POINT_VALUE>::CF6JsonSensorDataFindNext()
    : CF6Message({.reply = kTable<Value>, .szRecords = "params.data"}) {}

template <>
CF6JsonSensorDataFindNext<F6_ALARM_INFO>::CF6JsonSensorDataFindNext()
    : CF6Message({.reply = kTable<Alarm>, .szRecords = "params.event"}) {}

CF6JsonSensorDataFindClose::CF6JsonSensorDataFindClose(int32_t nTransaction) : CF6Message(CTables{}) {
    Member("transaction") = nTransaction;  // beside the method
}
