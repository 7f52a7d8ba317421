#include "f6/file_stream.h"

#include "f6/f6_fields.h"

namespace {

JSON_TABLE(Condition, FILE_STREAM_CONDITION) = {
    FIELD_AS("params.condition.Channel", nChannel),
    FIELD_AS("params.condition.VideoStream", nStreamType).Words(kVideoStreamWords),
    FIELD_AS("params.condition.PlayByTime.StartTime", stStartTime).By<nullptr, SetJsonDateTime>(),
    FIELD_AS("params.condition.PlayByTime.EndTime", stEndTime).By<nullptr, SetJsonDateTime>(),
};
JSON_TABLE(NewStream, int32_t) = {
    Needs("result"),
    WHOLE("result"),
};
JSON_TABLE(Stream, int32_t) = {
    WHOLE("transaction"),
};
JSON_TABLE(Seek, FILE_STREAM_SEEK) = {
    FIELD_AS("transaction", nStreamId),
    FIELD_AS("params.time", stTime).By<nullptr, SetJsonDateTime>(),
};

}  // namespace

CF6JsonFileStreamCreate::CF6JsonFileStreamCreate()
    : CF6Message({.request = kTable<Condition>, .reply = kTable<NewStream>}) {}
CF6JsonFileStreamCall::CF6JsonFileStreamCall() : CF6Message({.request = kTable<Stream>}) {}
CF6JsonFileStreamSeek::CF6JsonFileStreamSeek() : CF6Message({.request = kTable<Seek>}) {}
