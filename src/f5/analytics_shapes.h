// The tables of shapes that several families of analytics settings have.
#pragma once

#include "qvnet/analytics_scenes.h"
#include "qvnet/analytics_shapes.h"
#include "runtime/json/json_table.h"

static_assert(sizeof(QVNET_IVA_POINT) == 8);
static_assert(sizeof(QVNET_IVA_RECT) == 16);

JSON_TABLE(IvaPointTable, QVNET_IVA_POINT) = {
    FIELD(x),
    FIELD(y),
};

JSON_TABLE(IvaRectTable, QVNET_IVA_RECT) = {
    FIELD(left),
    FIELD(top),
    FIELD(right),
    FIELD(bottom),
};

// All points travel, whatever the count says.
JSON_TABLE(IvaWholeAreaTable, QVNET_IVA_DETECT_AREA) = {
    FIELD(point),
    FIELD(pointNum),
    FIELD(regionType),
};
