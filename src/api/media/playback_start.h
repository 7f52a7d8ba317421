// The one start of playbacks and downloads: first their records, by file or by time, and then the session.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "media/sessions/playback_mdl.h"

struct CPlaybackStart {
    int32_t lLoginID = 0;
    CPlaybackPlan plan{};
    MediaParam media{};
    const PlaybackOptions* pOptions = nullptr;
    std::optional<std::string_view> path{};  // of a download's file

    // These two set the records, the channel, the stream and the protocol. They return 0 or the reason of the failure.
    uint32_t TakeFile(const RecordFileInfo& record, const PlaybackOptions* pFileOptions);
    uint32_t TakeRange(int32_t nChannel, int32_t nStreamType, const DateTime& start, const DateTime& end);

    // Returns the handle, or 0 and sets the last error.
    int32_t Run();
};
