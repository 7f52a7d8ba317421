// "HeatMap.getPicByTime". The answer describes the picture, which follows it as binary data.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/heat_map.h"

class CF6GetHeatMapPic : public CF6Message<CF6None, HEATMAP_PIC_INFO> {
  public:
    CF6GetHeatMapPic(const DateTime& start, const DateTime& end);
};
