#include "f6/general_config.h"

#include <algorithm>
#include <iterator>

static_assert(sizeof(GENERAL_CFG) == 4132);
static_assert(sizeof(CHANNEL_TITLE) == 340);
static_assert(sizeof(CHANNEL_TITLE_CFG) == 11136);

namespace {

JSON_TABLE(General, GENERAL_CFG) = {
    NeedsObject("table"),
    FIELD_AS("table.LocalNo", nLocalNo),
    FIELD_AS("table.MachineName", szMachineName),
};

JSON_TABLE(Title, CHANNEL_TITLE) = {
    FIELD_AS("IsSynToFront", nSynToFront).Truth().ReadOnly(),
    FIELD_AS("IsSynToFront", nSynToFront).WriteOnly(),
    FIELD_AS("Name", szName).Essential(),
};

void WriteTitles(CJsonRef params, const CHANNEL_TITLE_CFG& config) {
    const bool bAllChannels = params.View()["channel"].IsAbsent();
    size_t nPlace = 0;
    for (const CHANNEL_TITLE& title : config.stTitle) {
        const bool bEmpty = title.szName[0] == '\0';
        if (!bEmpty) WriteFields(params["table"].At(nPlace), title, kTable<Title>);
        if (!bEmpty || bAllChannels) ++nPlace;
    }
}

// An empty title has its place, too.
void KeepEmptyTitles(CJsonRef params, CJsonView present) {
    for (size_t i = 0; i < std::min(present["table"].GetSize(), std::size(CHANNEL_TITLE_CFG().stTitle)); ++i) {
        const CJsonRef title = params["table"].At(i);
        if (title.View().IsNull()) title.SetObject();
    }
}

JSON_TABLE(Titles, CHANNEL_TITLE_CFG) = {
    FIELD_AS("table", stTitle).Of<Title>().OrSingle().ReadOnly(),
    CODE(nullptr, WriteTitles),
};

}  // namespace

CF6JsonGeneral::CF6JsonGeneral() : CF6Setting({"General", kTable<General>}) {}
CF6JsonChannelTitle::CF6JsonChannelTitle()
    : CF6Setting({.szName = "ChannelTitle",
                  .rows = kTable<Titles>,
                  .szChannelKey = "channel",
                  .pKeepPlaces = KeepEmptyTitles}) {}
