// The stream of a recording. The device makes it for a channel and a time, and gives it an id that the other calls
// name.
#pragma once

#include <cstdint>

#include "f6/f6_message.h"
#include "qvnet/date_time.h"

// What a device calls the streams 0 to 2, in its searches for recordings as well.
inline constexpr CJsonWord kVideoStreamWords[] = {{"Main", 0}, {"Extra1", 1}, {"Extra2", 2}};

struct FILE_STREAM_CONDITION {
    int32_t nChannel;
    int32_t nStreamType;
    DateTime stStartTime;
    DateTime stEndTime;
};

// "fileStream.factory.create": gives the id.
class CF6JsonFileStreamCreate : public CF6Message<FILE_STREAM_CONDITION, int32_t> {
  public:
    CF6JsonFileStreamCreate();
};

// A call that names nothing but the stream.
class CF6JsonFileStreamCall : public CF6Message<int32_t, CF6None> {
  public:
    CF6JsonFileStreamCall();
};
using CF6JsonFileStreamPlay = CF6JsonFileStreamCall;     // "fileStream.play": starts it, and ends a pause
using CF6JsonFileStreamPause = CF6JsonFileStreamCall;    // "fileStream.pause"
using CF6JsonFileStreamDestroy = CF6JsonFileStreamCall;  // "fileStream.factory.destroy"

struct FILE_STREAM_SEEK {
    int32_t nStreamId;
    DateTime stTime;
};

// "fileStream.seekByTime"
class CF6JsonFileStreamSeek : public CF6Message<FILE_STREAM_SEEK, CF6None> {
  public:
    CF6JsonFileStreamSeek();
};
