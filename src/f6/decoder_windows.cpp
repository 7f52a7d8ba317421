#include "f6/decoder_windows.h"

#include <algorithm>
#include <iterator>

#include "f6/f6_fields.h"
#include "f6/table_helpers.h"

static_assert(sizeof(NVD_WINDOW_SOURCE) == 308 && sizeof(NVD_WINDOW_SOURCE_LIST) == 14820);
static_assert(sizeof(NVD_SCENE_WINDOW) == 14912 && sizeof(NVD_WALL_SCENE) == 1908808);
static_assert(sizeof(NVD_WALL_PLAN) == 15270552 && offsetof(NVD_WALL_PLAN, nExecuteTime) == 4 &&
              offsetof(NVD_WALL_PLAN, nEndTime) == 12);

namespace {

// --- Intervals

void CorrectInterval(int32_t& nInterval, int32_t nInstead) {
    if (nInterval < 5 || nInterval > 1200) nInterval = nInstead;
}

void CorrectIntervals(std::span<NVD_WINDOW_SOURCE> sources) {
    for (NVD_WINDOW_SOURCE& source : sources)
        CorrectInterval(source.nInterval, 10);
}

void CorrectIntervals(NVD_WALL_SCENE& scene) {
    CorrectInterval(scene.nInterval, 600);
    for (NVD_SCENE_WINDOW& window : InUse(scene.stWindow, scene.nWindowNum))
        CorrectIntervals(InUse(window.stSource, window.nSourceNum));
}

// --- Windows and their sources

JSON_TABLE(Rectangle, CWallRect) = {
    WHOLE("params.rect"),
};

JSON_TABLE(Opened, COpenedWindow) = {
    NeedsObject("params"),
    FIELD_AS("params.window", nWindow),
    FIELD_AS("params.zorder", nZorder),
};

constexpr CJsonWord kStreams[] = {{"Auto", 0}, {"Extra1", 1}, {"Extra2", 2}, {"Main", 3}};
constexpr CJsonWord kProtocols[] = {{"qv", QVNET_WALL_SOURCE_QV},
                                    {"rovud", QVNET_WALL_SOURCE_ROVUD},
                                    {"onvif", QVNET_WALL_SOURCE_ONVIF},
                                    {"rtsp", QVNET_WALL_SOURCE_RTSP}};

JSON_TABLE(Direct, NVD_WINDOW_SOURCE) = {
    FIELD_AS("DirectDevice.Protocol", nKind).Words(kProtocols),
    FIELD_AS("DirectDevice.DeviceIP", szDeviceIP),
    FIELD_AS("DirectDevice.DevicePort", nDevicePort),
    FIELD_AS("DirectDevice.UserName", szUserName),
    FIELD_AS("DirectDevice.Passwd", szPassword),
    FIELD_AS("DirectDevice.Channel", nChannel),
};

JSON_TABLE(Local, NVD_WINDOW_SOURCE) = {
    NeedsObject("Local"),
    PRESET(nKind, QVNET_WALL_SOURCE_LOCAL),
    Constant("ConnectingMethod", "Local"),
    FIELD_AS("Local.VideoIn", nChannel),
};

void ReadConnection(CJsonView value, NVD_WINDOW_SOURCE& source) {
    if (!value["DirectDevice"].IsObject()) {
        ReadFields(value, source, kTable<Local>);
    } else if (value["DirectDevice"]["Protocol"].IsString()) {
        ReadFields(value, source, kTable<Direct>);
    }
}

void WriteConnection(CJsonRef place, const NVD_WINDOW_SOURCE& source) {
    WriteFields(place, source, source.nKind == QVNET_WALL_SOURCE_LOCAL ? kTable<Local> : kTable<Direct>);
    if (source.nKind >= QVNET_WALL_SOURCE_QV && source.nKind <= QVNET_WALL_SOURCE_RTSP)
        place["ConnectingMethod"] = "Direct";
}

JSON_TABLE(Source, NVD_WINDOW_SOURCE) = {
    FIELD_AS("Interval", nInterval),
    FIELD_AS("VideoStream", nStream).Words(kStreams, 0, "Auto"),
    CODE(ReadConnection, WriteConnection),
};

bool HasListOrNone(CJsonView reply, NVD_WINDOW_SOURCE_LIST&) {
    const CJsonView list = reply["params"]["source"]["VideoInputGroupInfo"];
    return list.IsArray() || list.IsAbsent() || list.IsNull();
}

JSON_TABLE(Sources, NVD_WINDOW_SOURCE_LIST) = {
    NeedsObject("params"),
    CODE(HasListOrNone, nullptr),
    Constant("params.cause", "man"),
    Constant("params.source.VideoInputGroupInfo", nullptr),  // stays when there is none
    LIST_AS("params.source.VideoInputGroupInfo", stSource, nCount).Of<Source>().KeepsPlaces(),
};

// --- Scenes

bool ReadWindowID(CJsonView value, NVD_SCENE_WINDOW& window) {
    return value["WindowID"].IsNumber() && value["WindowID"].Get(window.nWindowID) == JsonRead::kOk;
}

JSON_TABLE(Window, NVD_SCENE_WINDOW) = {
    CODE(ReadWindowID, nullptr),
    FIELD_AS("WindowID", nWindowID).WriteOnly(),
    FIELD_AS("DecoderPolicy", nDecoderPolicy),
    FIELD_AS("FreePosition.Zorder", nZorder),
    FIELD_AS("FreePosition.Rect", nRect).By<GetJsonRect, SetJsonRect>(),
    FIELD_AS("Enable", nSourceNum).AtMost(1).Truth().WriteOnly(),
    Constant("Source.VideoInputGroupInfo", nullptr),
    LIST_AS("Source.VideoInputGroupInfo", stSource, nSourceNum).Of<Source>().KeepsPlaces(),
};

// A plan passes over a scene of which the last window that was looked at has no number.
bool EndsWell(CJsonView value, NVD_WALL_SCENE& scene) {
    if (scene.nWindowNum == std::ssize(scene.stWindow)) return true;
    const CJsonView windows = value["Windows"];
    for (size_t i = windows.GetSize(); i-- > 0;) {
        if (!windows[i].IsNull()) return windows[i]["WindowID"].IsNumber();
    }
    return true;
}

JSON_TABLE(Scene, NVD_WALL_SCENE) = {
    FIELD_AS("Interval", nInterval),
    LIST_AS("Windows", stWindow, nWindowNum).Of<Window>().Counts().UntilFull(),
    CODE(EndsWell, nullptr),
};

JSON_TABLE(Scenes, NVD_WALL_SCENE) = {
    WHOLE("params.Scenes").By<GetJsonFirstOfList<Scene>, SetJsonListOfOne<Scene>>(),
};

// --- Plans and tours

constexpr CJsonWord kPlanTypes[] = {{"atonce", QVNET_PLAN_AT_ONCE},
                                    {"absolute", QVNET_PLAN_ABSOLUTE},
                                    {"weekRelative", QVNET_PLAN_WEEKLY},
                                    {"dayRelative", QVNET_PLAN_DAILY}};

JSON_TABLE(Plan, NVD_WALL_PLAN) = {
    FIELD_AS("PlanType", nPlanType).Words(kPlanTypes),
    FIELD_AS("ExecuteTime", nExecuteTime),
    FIELD_AS("EndTime", nEndTime),
    LIST_AS("Scenes", stScene, nSceneNum).Of<Scene>().Counts(),
};

void WritePlans(CJsonRef request, const std::span<const NVD_WALL_PLAN>& plans) {
    for (const NVD_WALL_PLAN& plan : plans)
        WriteFields(request["params"]["Plans"].Append(), plan, kTable<Plan>);
}

JSON_TABLE(Plans, std::span<const NVD_WALL_PLAN>) = {
    CODE(nullptr, WritePlans),
};

void ReadPaused(CJsonView value, int32_t& bPaused) {
    int32_t nEnable = 1;
    GetJsonInt(value, nEnable);
    bPaused = nEnable != 1;
}

JSON_TABLE(Paused, int32_t) = {
    Needs("params"),
    WHOLE("params.enable").By<ReadPaused, nullptr>(),
};

}  // namespace

CF6JsonNVDOpenWnd::CF6JsonNVDOpenWnd(const char* szCompositeID)
    : CF6ScreenMessage(szCompositeID, {.request = kTable<Rectangle>, .reply = kTable<Opened>}) {}

CF6JsonNVDMoveWnd::CF6JsonNVDMoveWnd(const char* szCompositeID, int32_t nWindow)
    : CF6ScreenMessage(szCompositeID, {.request = kTable<Rectangle>}) {
    Member("params.window") = nWindow;
}

CF6JsonNVDCloseWnd::CF6JsonNVDCloseWnd(const char* szCompositeID, int32_t nWindow)
    : CF6ScreenMessage(szCompositeID, {}) {
    Member("params.window") = nWindow;
}

CF6JsonNVDWndSrc::CF6JsonNVDWndSrc(const char* szCompositeID, int32_t nWindow)
    : CF6ScreenMessage(
          szCompositeID,
          {.request = kTable<Sources>, .reply = kTable<Sources>, .szSetMethod = "decoderSplit.setSource"}) {
    Member("params.window") = nWindow;
}

void CF6JsonNVDWndSrc::SetSources(NVD_WINDOW_SOURCE_LIST& sources) {
    CorrectIntervals(InUse(sources.stSource, sources.nCount));
    m_pInput = &sources;
}

CF6JsonNVDScene::CF6JsonNVDScene(const char* szCompositeID)
    : CF6ScreenMessage(szCompositeID, {.request = kTable<Scenes>, .reply = kTable<Scenes>, .bInputOptional = true}) {}

void CF6JsonNVDScene::SetScene(NVD_WALL_SCENE* pScene) {
    Member("params.Scenes").SetNull();
    if (!pScene || pScene->nWindowNum <= 0) return;
    CorrectIntervals(*pScene);
    m_pInput = pScene;
}

CF6JsonNVDPlan::CF6JsonNVDPlan(const char* szCompositeID)
    : CF6ScreenMessage(szCompositeID, {.request = kTable<Plans>, .szSetMethod = "decoderSplit.setPlan"}) {}

void CF6JsonNVDPlan::SetPlans(std::span<NVD_WALL_PLAN> plans) {
    for (NVD_WALL_PLAN& plan : plans) {
        if (plan.nPlanType > QVNET_PLAN_AT_ONCE && plan.nExecuteTime >= plan.nEndTime) return;
        for (NVD_WALL_SCENE& scene : InUse(plan.stScene, plan.nSceneNum))
            CorrectIntervals(scene);
    }
    m_plans = plans;
    m_pInput = &m_plans;
}

// Doesn't clear the output once more: it may have gigabytes.
bool CF6JsonNVDPlan::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    const std::span plans(reinterpret_cast<NVD_WALL_PLAN*>(out.data()), out.size() / sizeof(NVD_WALL_PLAN));
    CJson reply;
    if (plans.empty() || !reply.Parse(strReply)) return false;
    const CJsonView list = reply.View()["params"]["Plans"];
    size_t nRead = 0;
    for (size_t i = 0; i < std::min(list.GetSize(), plans.size()); ++i) {
        if (list[i]["PlanType"].IsString()) ReadFields(list[i], plans[nRead++], kTable<Plan>);
    }
    nOutLength = nRead * sizeof(NVD_WALL_PLAN);
    return true;
}

CF6JsonNVDTourControl::CF6JsonNVDTourControl(const char* szCompositeID, int32_t nOperation)
    : CF6ScreenMessage(szCompositeID, {}) {
    const bool bStart = nOperation == QVNET_WALL_TOUR_START;
    if (bStart || nOperation == QVNET_WALL_TOUR_STOP) Member("params.enable") = bStart;
}

CF6JsonNVDTourState::CF6JsonNVDTourState(const char* szCompositeID)
    : CF6ScreenMessage(szCompositeID, {.reply = kTable<Paused>}) {}
