#include "f6/event_messages.h"

#include <algorithm>
#include <cstring>
#include <string>
#include <utility>

#include "f6/code_tables.h"
#include "f6/event_parser.h"
#include "f6/f6_fields.h"

static_assert(sizeof(F6_ALARM_SUBSCRIBE) == 1296);
static_assert(sizeof(ALARM_FILE_DOWNLOAD) == 292);
static_assert(sizeof(ALARM_TYPE_CAPS) == 1052672);

namespace {

constexpr std::string_view kEveryType = "All";
constexpr int32_t kEveryChannel = -1;

// --- Subscriptions

void WriteTypes(CJsonRef params, const F6_ALARM_SUBSCRIBE& subscription) {
    if (subscription.bByTypes == 0) {
        params["codes"].Append() = kEveryType;
        return;
    }
    for (const int32_t nType : subscription.nAlarmTypes) {
        if (AlarmCodeToName(nType) == kEveryType) return;
        params["codes"].Append() = AlarmCodeToName(nType);
    }
}

void WriteSnapKinds(CJsonRef params, std::span<const int32_t> kinds, const std::string& strPrefix) {
    for (const int32_t nKind : kinds) {
        if (const char* const szKind = SnapKindCodeToName(nKind)) params["needSnap"].Append() = strPrefix + szKind;
    }
}

void WriteSubscription(CJsonRef request, const F6_ALARM_SUBSCRIBE& subscription) {
    const CJsonRef params = request["params"];
    params["channel"] = subscription.bByChannel != 0 ? subscription.nChannel : kEveryChannel;
    WriteTypes(params, subscription);
    params["needVideo"] = subscription.bNeedVideo != 0;
    if (subscription.bNeedVideo != 0 && subscription.nStreamType > 0)
        params["streamType"] = subscription.nStreamType - 1;
    WriteSnapKinds(params, subscription.nSnapKinds, "");
    WriteSnapKinds(params, subscription.nLinkSnapKinds, "link.");
}

JSON_TABLE(Subscription, F6_ALARM_SUBSCRIBE) = {CODE(nullptr, WriteSubscription)};
JSON_TABLE(SubscriptionId, int32_t) = {WHOLE("params.SID")};

// --- Stored events

void WriteTypeList(CJsonRef place, const int32_t& nType) {
    place.Append() = AlarmCodeToName(nType);
}

void WriteAsFraction(CJsonRef place, const int64_t& nSeconds) {
    place = static_cast<double>(nSeconds);
}

JSON_TABLE(Query, CF6AlarmQuery) = {
    FIELD_AS("params.channel", nChannel),
    FIELD_AS("params.codes", nAlarmType).By<nullptr, WriteTypeList>(),
    FIELD_AS("params.limit", nLimit),
    FIELD_AS("params.BeginTimeUTC", nBeginTime).By<nullptr, WriteAsFraction>(),
    FIELD_AS("params.EndTimeUTC", nEndTime).By<nullptr, WriteAsFraction>(),
    Constant("params.DataType", 1),
};

// The path of an event's record begins with its media tag.
void WriteTagAndPath(CJsonRef params, const ALARM_FILE_DOWNLOAD& file, const char* szPathKey) {
    constexpr std::string_view kSeparator = "--";
    const std::string_view strPath = FieldText(file.szPath);
    const size_t nEnd = strPath.find(kSeparator);
    const bool bTagged = nEnd != std::string_view::npos;
    params["MediaTag"] = bTagged ? strPath.substr(0, nEnd) : FieldText(file.szMediaTag);
    params[szPathKey] = bTagged ? strPath.substr(nEnd + kSeparator.size()) : strPath;
}

void WriteVideoPath(CJsonRef request, const ALARM_FILE_DOWNLOAD& file) {
    WriteTagAndPath(request["params"], file, "videoPath");
}

void WritePicturePath(CJsonRef request, const ALARM_FILE_DOWNLOAD& file) {
    WriteTagAndPath(request["params"], file, "Path");
}

JSON_TABLE(VideoFile, ALARM_FILE_DOWNLOAD) = {CODE(nullptr, WriteVideoPath)};

JSON_TABLE(PictureFile, ALARM_FILE_DOWNLOAD) = {
    CODE(nullptr, WritePicturePath),
    FIELD_AS("params.index", szIndex),
    FIELD_AS("params.snapSno", nSnapSno),
};

// --- What the channels can report

using TypeList = int32_t[std::extent_v<decltype(ALARM_TYPE_CAPS::nAlarmTypes), 1>];

void ReadTypes(CJsonView names, TypeList& types) {
    size_t nCount = 0;
    for (size_t i = 0; i < names.GetSize() && nCount < std::size(types); ++i) {
        if (const int32_t nType = AlarmNameToCode(names[i].Or(""))) types[nCount++] = nType;
    }
}

// Later entries overwrite earlier ones. Read from the last one backwards, each channel is written once, however often a
// device names it.
void ReadCaps(CJsonView entries, ALARM_TYPE_CAPS& caps) {
    constexpr int32_t kChannels = std::extent_v<decltype(caps.nAlarmTypes)>;
    bool bWritten[kChannels] = {};
    for (size_t nEntry = entries.GetSize(); nEntry-- > 0;) {
        TypeList types = {};
        ReadTypes(entries[nEntry]["eventCodes"], types);
        const auto give = [&](int32_t nChannel) {
            if (!std::exchange(bWritten[nChannel], true)) std::ranges::copy(types, caps.nAlarmTypes[nChannel]);
        };
        const CJsonView channels = entries[nEntry]["channel"];
        int32_t nChannel = 0;
        for (size_t i = 0; GetJsonInt(channels[i], nChannel) && nChannel >= kEveryChannel && nChannel < kChannels;
             ++i) {
            if (nChannel != kEveryChannel) {
                give(nChannel);
                continue;
            }
            for (nChannel = 0; nChannel < kChannels; ++nChannel)
                give(nChannel);
            return;
        }
    }
}

JSON_TABLE(Channel, int32_t) = {WHOLE("params.channel")};

JSON_TABLE(Caps, ALARM_TYPE_CAPS) = {
    NeedsArray("params.supportEvent"),
    WHOLE("params.supportEvent").By<ReadCaps, nullptr>(),
};

}  // namespace

CF6EventAttach::CF6EventAttach(bool bSubConnection) : CF6Message({kTable<Subscription>, kTable<SubscriptionId>}) {
    Member("params.subcon") = bSubConnection;
}

CF6EventDetach::CF6EventDetach() : CF6Message({.request = kTable<SubscriptionId>}) {
    Member("params.codes").Append() = kEveryType;
}

CF6QueryAlarm::CF6QueryAlarm() : CF6Message({.request = kTable<Query>}) {}

bool CF6QueryAlarm::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    m_nLastTime = 0;
    std::ranges::fill(out, uint8_t{0});
    CJson reply;
    if (!out.data() || !reply.Parse(strReply)) return false;
    const CJsonView events = reply.View()["params"]["Datas"];
    for (size_t i = 0; i < events.GetSize() && out.size() - nOutLength >= sizeof(F6_ALARM_INFO); ++i) {
        auto& alarm = *reinterpret_cast<F6_ALARM_INFO*>(out.data() + nOutLength);
        if (ParseF6Alarm(events[i], alarm)) {
            nOutLength += sizeof(alarm);
            m_nLastTime = events[i]["Data"]["UTC"].Or(int64_t{0});
        } else {
            std::memset(&alarm, 0, sizeof(alarm));
        }
    }
    return true;
}

CF6DownAlarmVideo::CF6DownAlarmVideo() : CF6Message({.request = kTable<VideoFile>, .bSendsChannel = true}) {}
CF6DownAlarmPic::CF6DownAlarmPic() : CF6Message({.request = kTable<PictureFile>, .bSendsChannel = true}) {}
CF6GetAlarmCaps::CF6GetAlarmCaps() : CF6Message({kTable<Channel>, kTable<Caps>}) {}
