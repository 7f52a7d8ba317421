#include "f5/video_ports.h"

static_assert(sizeof(QVNET_HDMI_PLAY_TABLE) == 4112);
static_assert(sizeof(QVNET_HDMI_PLAY_TIME) == 49344);
static_assert(sizeof(QVNET_HDMI_FORCE_PLAY) == 132);
static_assert(sizeof(QVNET_HDMI_PLAY_PROGRESS) == 132);
static_assert(sizeof(QVNET_SDI_INFO) == 12);
static_assert(sizeof(QVNET_SDI_STATE) == 392);

namespace {

JSON_TABLE(PlayTable, QVNET_HDMI_PLAY_TABLE) = {
    FIELD(filename).WholeOrEmpty(), FIELD(iStartHour), FIELD(iStartMin), FIELD(iStopHour), FIELD(iStopMin),
};

JSON_TABLE(PlayTime, QVNET_HDMI_PLAY_TIME) = {
    FIELD(hdmi_table).Of<PlayTable>(),
};

JSON_TABLE(ForcePlay, QVNET_HDMI_FORCE_PLAY) = {
    FIELD(filename).WholeOrEmpty(),
    FIELD(delay),
};

JSON_TABLE(Progress, QVNET_HDMI_PLAY_PROGRESS) = {
    FIELD(filename).WholeOrEmpty(),
    FIELD(progress),
};

JSON_TABLE(SdiInput, QVNET_SDI_INFO) = {
    FIELD(nEnable),
    FIELD(nResolution),
    FIELD(nMaxRate),
};

JSON_TABLE(SdiState, QVNET_SDI_STATE) = {
    FIELD(nSize),
    FIELD(nChannelNum),
    LIST(sdiInfo, nChannelNum).Of<SdiInput>(),
};

}  // namespace

CJsonHdmiPlayTime::CJsonHdmiPlayTime() : CF5Setting("HDMI_PLAY_TIME", kTable<PlayTime>) {}
CJsonHdmiPlay::CJsonHdmiPlay() : CF5Setting("HDMI_FORCE_PLAY", kTable<ForcePlay>) {}
CJsonHdmiProgress::CJsonHdmiProgress() : CF5Setting("HDMI_PLAY_PROGRESS", kTable<Progress>) {}
CJsonSdiInfo::CJsonSdiInfo() : CF5Setting("SDI_INFO_STATE", {.reply = kTable<SdiState>}) {}
