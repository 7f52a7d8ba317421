#include "f6/decoder_outputs.h"

#include "f6/f6_fields.h"
#include "f6/table_helpers.h"

static_assert(sizeof(NVD_VIDEO_OUT_INFO) == 1608 && offsetof(NVD_VIDEO_OUT_INFO, stBackground) == 288 &&
              offsetof(NVD_VIDEO_OUT_INFO, stSupportedMode) == 648);
static_assert(sizeof(NVD_VIDEO_OUT_LIST) == 205956);
static_assert(sizeof(NVD_COMPOSITE_SCREEN) == 17016 && sizeof(NVD_MONITOR_WALL) == 544772);

namespace {

// --- Outputs

constexpr CJsonWord kScans[] = {{"PROGRESSIVE", 0}, {"INTERLACE", 1}};

JSON_TABLE(DisplayMode, NVD_DISPLAY_MODE) = {
    FIELD_AS("Width", nWidth),
    FIELD_AS("Height", nHeight),
    FIELD_AS("BPP", nBPP),
    FIELD_AS("RefreshRate", nRefreshRate),
    FIELD_AS("Scan", nScan).Words(kScans),
};

JSON_TABLE(Background, NVD_BACKGROUND) = {
    FIELD_AS("BmpName", szBmpName),
    FIELD_AS("color", byColor).By<GetJsonColor, SetJsonColor>(),
};

JSON_TABLE(VideoOut, NVD_VIDEO_OUT_INFO) = {
    FIELD_AS("VideoOutID", szVideoOutID),
    FIELD_AS("Name", szName),
    FIELD_AS("Margin", nMargin).By<GetJsonRect, SetJsonRect>(),
    FIELD_AS("Color.Brightness", nBrightness),
    FIELD_AS("Color.Contrast", nContrast),
    FIELD_AS("Color.Saturation", nSaturation),
    FIELD_AS("Color.Hue", nHue),
    FIELD_AS("Background", stBackground).Of<Background>(),
    FIELD_AS("Mode", stMode).Of<DisplayMode>(),
};

JSON_TABLE(VideoOuts, NVD_VIDEO_OUT_LIST) = {
    NeedsArray("table"),
    LIST_AS("table", stOutput, nCount).Of<VideoOut>().KeepsPlaces(),
};

void ReadStatus(CJsonView value, int32_t& nStatus) {
    if (value.IsBool()) nStatus = value.Or(false) ? QVNET_VIDEO_OUT_CONNECTED : QVNET_VIDEO_OUT_NOT_CONNECTED;
}

JSON_TABLE(State, NVD_VIDEO_OUT_INFO) = {
    FIELD_AS("VideoOutID", szVideoOutID),
    FIELD_AS("status", nStatus).By<ReadStatus, nullptr>(),
};

JSON_TABLE(States, NVD_VIDEO_OUT_LIST) = {
    NeedsArray("params.VideoOuts"),
    LIST_AS("params.VideoOuts", stOutput, nCount).Of<State>().KeepsPlaces(),
};

JSON_TABLE(Modes, CF6JsonNVDOutModes::Output) = {
    NeedsArray("params.modeTable"),
    WHOLE("params.modeTable").Of<DisplayMode>(),
};

// --- The wall

JSON_TABLE(ScreenOutput, NVD_SCREEN_OUTPUT) = {
    FIELD_AS("VideoOutID", szVideoOutID),
    FIELD_AS("Rect", nRect).By<GetJsonRect, SetJsonRect>(),
};

JSON_TABLE(Screen, NVD_COMPOSITE_SCREEN) = {
    FIELD_AS("CompositeID", szCompositeID),
    FIELD_AS("Name", szName),
    FIELD_AS("Rect", nRect).By<GetJsonRect, SetJsonRect>(),
    FIELD_AS("Background", stBackground).Of<Background>(),
    LIST_AS("VideoOutput", stOutput, nOutputNum).Of<ScreenOutput>().KeepsPlaces(),
};

JSON_TABLE(Wall, NVD_MONITOR_WALL) = {
    FIELD_AS("Name", szName),
    LIST_AS("CompositeScreens", stScreen, nScreenNum).Of<Screen>().KeepsPlaces(),
};

JSON_TABLE(Matrix, NVD_MONITOR_WALL) = {
    WHOLE("table").Of<Wall>().OrFirst().ReadOnly(),
    WHOLE("table").By<nullptr, SetJsonListOfOne<Wall>>(),
};

}  // namespace

CF6JsonNVDOutCfg::CF6JsonNVDOutCfg() : CF6Setting({"DecoderVideoOut", kTable<VideoOuts>}) {}

CF6JsonNVDOutState::CF6JsonNVDOutState() : CF6Message({.reply = kTable<States>}) {}

CF6JsonNVDOutModes::CF6JsonNVDOutModes(std::string_view strVideoOutID) : CF6Message({.reply = kTable<Modes>}) {
    Member("VideoOutID") = strVideoOutID;
}

CF6JsonNVDOutShowName::CF6JsonNVDOutShowName(const char* szVideoOutID, bool bShow) : CF6Message(CTables()) {
    const CJsonRef id = Member("VideoOutID");
    if (szVideoOutID) id = szVideoOutID;
    Member("params.Show") = bShow;
}

CF6JsonNVDMatrixCfg::CF6JsonNVDMatrixCfg() : CF6Setting({"DecoderMonitorWall", kTable<Matrix>}) {}

bool CF6JsonNVDMatrixCfg::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    return CF6Setting::ParseJson(strReply, out, nOutLength) || CJson().Parse(strReply);
}
