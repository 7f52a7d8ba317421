#include "f6/decoder_split.h"

#include <algorithm>

#include "f6/table_helpers.h"

static_assert(sizeof(DEC_SPLIT_CAPS) == 1288);
static_assert(sizeof(DEC_SPLIT_RESOLUTION) == 24);
static_assert(sizeof(DEC_SPLIT_MODE) == 132);
static_assert(sizeof(DEC_SOURCE_ENTRY) == 2192 && sizeof(DEC_SPLIT_SOURCE) == 35208);
static_assert(sizeof(DEC_MULTI_SPLIT_SOURCE) == 1267620);

namespace {

// --- Outputs

constexpr CJsonWord kSplitModes[] = {{"Split1", 1},   {"Split4", 2},   {"Split6", 3},  {"Split7", 4},  {"Split8", 5},
                                     {"Split9", 6},   {"Split10", 7},  {"Split12", 8}, {"Split13", 9}, {"Split16", 10},
                                     {"Split20", 11}, {"Split25", 12}, {"Split36", 13}};

void ReadLength(CJsonView list, int32_t& nLength) {
    nLength = static_cast<int32_t>(list.GetSize());
}

JSON_TABLE(Caps, DEC_SPLIT_CAPS) = {
    Needs("params.caps.Modes"),
    PRESET(nValid, 1),
    FIELD_AS("params.caps.Modes", nCount).By<ReadLength, nullptr>(),
    FIELD_AS("params.caps.Modes", nMode).Words(kSplitModes),
};

bool ReadResolution(CJsonView reply, DEC_SPLIT_RESOLUTION& resolution) {
    const CJsonView size = reply["params"]["resultion"];
    if (size.GetSize() != 2) return false;
    size[0].Get(resolution.nWidth);
    size[1].Get(resolution.nHeight);
    return true;
}

JSON_TABLE(Resolution, DEC_SPLIT_RESOLUTION) = {
    CODE(ReadResolution, nullptr),
};

JSON_TABLE(Mode, DEC_SPLIT_MODE) = {
    Needs("params"),
    Constant("params.displayType", "General"),
    FIELD_AS("params.mode", nMode).Words(kSplitModes),
    FIELD_AS("params.group", nGroup),
};

// --- Sources

constexpr CJsonWord kStreams[] = {{"Main", 0}, {"Extra1", 1}, {"Extra2", 2}};
constexpr CJsonWord kMethods[] = {
    {"Direct", QVNET_DEC_SOURCE_DIRECT}, {"RTSP", QVNET_DEC_SOURCE_RTSP}, {"Local", QVNET_DEC_SOURCE_LOCAL}};
constexpr CJsonWord kProtocols[] = {{"qv", 0}, {"rovud", 1}, {"onvif", 2}};
constexpr CJsonWord kCauses[] = {{"man", 0}, {"alarm", 1}};

JSON_TABLE(Direct, DEC_SOURCE_ENTRY) = {
    FIELD_AS("DirectDevice.nProtocol", from.stDevice.nProtocol).Words(kProtocols),
    FIELD_AS("DirectDevice.DeviceIP", from.stDevice.szDeviceIP),
    FIELD_AS("DirectDevice.DevicePort", from.stDevice.nDevicePort),
    FIELD_AS("DirectDevice.UserName", from.stDevice.szUserName),
    FIELD_AS("DirectDevice.Passwd", from.stDevice.szPassword),
    FIELD_AS("DirectDevice.Channel", nChannel),
};

JSON_TABLE(Rtsp, DEC_SOURCE_ENTRY) = {
    FIELD_AS("RTSP.url", from.szUrl),
};

JSON_TABLE(Local, DEC_SOURCE_ENTRY) = {
    FIELD_AS("Local.VideoIn", nChannel),
};

constexpr CJsonTable<DEC_SOURCE_ENTRY> kConnections[] = {kTable<Direct>, kTable<Rtsp>, kTable<Local>};  // by method

void ReadConnection(CJsonView source, DEC_SOURCE_ENTRY& entry) {
    // The method is 0 as well when none that is known was named.
    const bool bDirect =
        source["ConnectingMethod"].Or("") == "Direct" && source["DirectDevice"]["nProtocol"].IsString();
    if (entry.nMethod != QVNET_DEC_SOURCE_DIRECT || bDirect) ReadFields(source, entry, kConnections[entry.nMethod]);
}

void WriteConnection(CJsonRef source, const DEC_SOURCE_ENTRY& entry) {
    if (entry.nMethod >= 0 && entry.nMethod < std::ssize(kConnections))
        WriteFields(source, entry, kConnections[entry.nMethod]);
}

JSON_TABLE(Entry, DEC_SOURCE_ENTRY) = {
    Constant("Enable", true),
    Constant("MapChannel", 0),
    FIELD_AS("VideoChannel", nChannel),
    FIELD_AS("VideoStream", nStream).Words(kStreams),
    FIELD_AS("Interval", nInterval),
    FIELD_AS("ConnectingMethod", nMethod).Words(kMethods),
    CODE(ReadConnection, WriteConnection),
};

JSON_TABLE(Group, DEC_SPLIT_SOURCE) = {
    Constant("VideoSourceType", "InputGroup"),
    Constant("VideoSource.VideoInputGroupInfo", nullptr),  // stays when there is none
    LIST_AS("VideoSource.VideoInputGroupInfo", stSource, nCount).Of<Entry>().KeepsPlaces(),
};

// Null stops the window.
void WriteGroupOrNull(CJsonRef place, const DEC_SPLIT_SOURCE& window) {
    if (window.nCount > 0) WriteFields(place, window, kTable<Group>);
}

JSON_TABLE(Window, DEC_SPLIT_SOURCE) = {
    FIELD_AS("params.window", nWindow).WriteOnly(),
    FIELD_AS("params.cause", nCause).Words(kCauses),
    WHOLE("params.source").Of<Group>().ReadOnly(),
    WHOLE("params.source").By<nullptr, WriteGroupOrNull>(),
};

// Three lists side by side; null without windows.
void WriteWindows(CJsonRef params, const DEC_MULTI_SPLIT_SOURCE& sources) {
    const auto windows = InUse(sources.stWindow, sources.nCount);
    for (size_t i = 0; i < windows.size(); ++i) {
        params["window"].At(i) = windows[i].nWindow;
        const auto cause = std::ranges::find(kCauses, windows[i].nCause, &CJsonWord::nCode);
        if (cause != std::end(kCauses)) params["cause"].At(i) = cause->szWord;
        WriteFields(params["source"].At(i), windows[i], kTable<Group>);
    }
}

JSON_TABLE(Windows, DEC_MULTI_SPLIT_SOURCE) = {
    WHOLE("params").By<nullptr, WriteWindows>(),
};

}  // namespace

CF6DecCaps::CF6DecCaps() : CF6Message({.reply = kTable<Caps>, .bSendsChannel = true}) {}

CF6DecResolution::CF6DecResolution() : CF6Message({.reply = kTable<Resolution>, .bSendsChannel = true}) {}

CF6DecSplitMode::CF6DecSplitMode()
    : CF6Message(
          {.request = kTable<Mode>, .reply = kTable<Mode>, .bSendsChannel = true, .szSetMethod = "split.setMode"}) {
    Member("params").SetNull();
}

bool CF6DecSplitMode::BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const {
    return nChannel >= -1 && CF6Message::BuildJson(strText, strMethod, nChannel);
}

CF6DecSource::CF6DecSource(int32_t nWindow)
    : CF6Message({.request = kTable<Window>,
                  .reply = kTable<Window>,
                  .bSendsChannel = true,
                  .szSetMethod = "split.setSource"}),
      m_nWindow(nWindow) {
    Member("params.window") = nWindow;
}

bool CF6DecSource::BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const {
    const int32_t nWindow = m_pInput ? m_pInput->nWindow : m_nWindow;
    return nChannel >= 0 && nWindow >= 0 && CF6Message::BuildJson(strText, strMethod, nChannel);
}

CF6DecMultiSource::CF6DecMultiSource() : CF6Message({.request = kTable<Windows>, .bSendsChannel = true}) {}

bool CF6DecMultiSource::BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const {
    if (nChannel < 0 || !m_pInput) return false;
    const auto isWindow = [](const DEC_SPLIT_SOURCE& window) { return window.nWindow >= 0; };
    return std::ranges::all_of(InUse(m_pInput->stWindow, m_pInput->nCount), isWindow) &&
           CF6Message::BuildJson(strText, strMethod, nChannel);
}
