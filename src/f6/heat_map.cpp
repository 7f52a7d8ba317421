#include "f6/heat_map.h"

#include "f6/f6_fields.h"

static_assert(sizeof(HEATMAP_PIC_INFO) == 56);

namespace {

JSON_TABLE(Picture, HEATMAP_PIC_INFO) = {
    NeedsTrue("result"),
    FIELD_AS("params.width", nWidth),
    FIELD_AS("params.height", nHeight),
    FIELD_AS("params.dataInfo.StartTime", stStartTime).By<GetJsonDateTime, nullptr>(),
    FIELD_AS("params.dataInfo.EndTime", stEndTime).By<GetJsonDateTime, nullptr>(),
};

}  // namespace

CF6GetHeatMapPic::CF6GetHeatMapPic(const DateTime& start, const DateTime& end)
    : CF6Message({.reply = kTable<Picture>}) {
    SetJsonDateTime(Member("params.info.StartTime"), start);
    SetJsonDateTime(Member("params.info.EndTime"), end);
}
