#include "f6/event_handler.h"

#include <strings.h>

#include <algorithm>
#include <iterator>
#include <string>

#include "f6/f6_fields.h"
#include "runtime/json/json_table.h"

static_assert(sizeof(EVENT_HANDLER_CFG) == 6632);

namespace {

constexpr const char* kPtzLinkTypes[] = {"None", "Preset", "Tour", "Pattern"};  // by their codes

int32_t PtzLinkTypeNameToCode(const std::string& strName) {
    const auto it = std::ranges::find_if(kPtzLinkTypes,
                                         [&](const char* szType) { return strcasecmp(szType, strName.c_str()) == 0; });
    return it == std::end(kPtzLinkTypes) ? 0 : static_cast<int32_t>(it - std::begin(kPtzLinkTypes));
}

const char* PtzLinkTypeCodeToName(int32_t nCode) {
    return nCode >= 0 && nCode < std::ssize(kPtzLinkTypes) ? kPtzLinkTypes[nCode] : "";
}

// [action, number, 0, 0, target]
bool ReadPtzLink(CJsonView value, EVENT_HANDLER_PTZ_LINK& link) {
    if (value.GetSize() < 5) return false;
    link.nAction = PtzLinkTypeNameToCode(value[0].Or(""));
    GetJsonInt(value[1], link.nNumber);
    GetJsonInt(value[4], link.nTarget);
    return true;
}

void WritePtzLink(CJsonRef place, const EVENT_HANDLER_PTZ_LINK& link) {
    place.At(0) = PtzLinkTypeCodeToName(link.nAction);
    place.At(1) = link.nNumber;
    place.At(2) = 0;
    place.At(3) = 0;
    place.At(4) = link.nTarget;
}

// A device that has mail, but doesn't say what it attaches, attaches pictures.
void ReadMailAttachment(CJsonView mail, int32_t& nAttachment) {
    nAttachment = mail["AttachmentType"].Or("") == "video" ? 0 : 1;
}

void WriteMailAttachment(CJsonRef mail, const int32_t& nAttachment) {
    mail["AttachmentType"] = nAttachment != 0 ? "picture" : "video";
}

JSON_TABLE(Title, EVENT_HANDLER_TITLE) = {
    FIELD_AS("Text", szText),
};

JSON_TABLE(EventHandler, EVENT_HANDLER_CFG) = {
    FIELD_AS("Dejitter", nDejitter),
    FIELD_AS("AlarmHoldTime", nAlarmHoldTime),
    FIELD_AS("TimeSection", stSchedule.stSect).By<GetJsonTimeSection, SetJsonTimeSection>(),
    FIELD_AS("TipEnable", nTipEnable).Flag(),
    FIELD_AS("MessageEnable", nMessageEnable).Flag(),
    FIELD_AS("BeepEnable", nBeepEnable).Flag(),
    FIELD_AS("LogEnable", nLogEnable).Flag(),
    FIELD_AS("MMSEnable", nMMSEnable).Flag(),

    FIELD_AS("RecordEnable", nRecordEnable).Flag(),
    LIST_AS("RecordChannels", nRecordChannels, nRecordChannelNum).Counts(),
    FIELD_AS("RecordLatch", nRecordLatch),

    FIELD_AS("VideoTitleEnable", nVideoTitleEnable).Flag(),
    Constant("VideoTitle", nullptr),  // stays when there is none
    LIST_AS("VideoTitle", stVideoTitle, nVideoTitleNum).Of<Title>().KeepsPlaces(),

    FIELD_AS("AlarmOutEnable", nAlarmOutEnable).Flag(),
    LIST_AS("AlarmOutChannels", nAlarmOutChannels, nAlarmOutChannelNum).Counts(),
    FIELD_AS("AlarmOutLatch", nAlarmOutLatch),

    FIELD_AS("ExAlarmOutEnable", nExAlarmOutEnable).Flag(),
    LIST_AS("ExAlarmOutChannels", nExAlarmOutChannels, nExAlarmOutChannelNum).Counts(),

    FIELD_AS("PtzLinkEnable", nPtzLinkEnable).Flag(),
    FIELD_AS("PtzLinkDelay", nPtzLinkDelay),
    LIST_AS("PtzLink", stPtzLink, nPtzLinkNum).By<ReadPtzLink, WritePtzLink>().Counts(),

    FIELD_AS("SnapshotEnable", nSnapshotEnable).Flag(),
    LIST_AS("SnapshotChannels", nSnapshotChannels, nSnapshotChannelNum).Counts(),
    FIELD_AS("SnapshotPeriod", nSnapshotPeriod),
    FIELD_AS("SnapshotTimes", nSnapshotTimes),
    FIELD_AS("SnapshotTitleEnable", nSnapshotTitleEnable).Flag(),
    LIST_AS("SnapshotTitle", stSnapshotTitle, nSnapshotTitleNum).Of<Title>().KeepsPlaces(),

    FIELD_AS("MatrixEnable", nMatrixEnable).Flag(),
    LIST_AS("MatrixChannels", nMatrixChannels, nMatrixChannelNum).Counts(),

    FIELD_AS("MailEnable", nMailEnable).Flag(),
    FIELD_AS("MailDetail", nMailAttachment).By<ReadMailAttachment, WriteMailAttachment>(),
    FIELD_AS("MailDetail.MaxSize", nMailMaxSize),
    FIELD_AS("MailDetail.MaxTimeLength", nMailMaxTimeLength),

    FIELD_AS("VoiceEnable", nVoiceEnable).Flag(),
    LIST_AS("Voice.Channels", nVoiceChannels, nVoiceChannelNum).Counts(),
    FIELD_AS("Voice.AudioFileName", szAudioFileName),
};

}  // namespace

bool ParseEventHandler(CJsonView value, EVENT_HANDLER_CFG& handler) {
    return ReadFields(value, handler, kTable<EventHandler>);
}

void BuildEventHandler(CJsonRef place, const EVENT_HANDLER_CFG& handler) {
    WriteFields(place, handler, kTable<EventHandler>);
}

void AddUnreadLinks(CJsonRef place, CJsonView present) {
    const CJsonView entries = present["PtzLink"];
    const size_t nEntries = std::min(entries.GetSize(), std::size(EVENT_HANDLER_CFG().stPtzLink));
    CJson links;
    links.Root() = place.View()["PtzLink"];
    CJson all;
    size_t nLink = 0;
    for (size_t i = 0; i < nEntries; ++i) {
        EVENT_HANDLER_PTZ_LINK unused;
        if (!ReadPtzLink(entries[i], unused)) {
            all.Root().Append() = entries[i];
        } else if (nLink < links.View().GetSize()) {
            all.Root().Append() = links.View()[nLink++];
        }
    }
    for (; nLink < links.View().GetSize(); ++nLink)
        all.Root().Append() = links.View()[nLink];
    if (all.View().IsArray()) place["PtzLink"] = all.View();
}
