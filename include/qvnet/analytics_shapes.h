/* Points and rectangles in the settings of video analytics. */
#ifndef QVNET_ANALYTICS_SHAPES_H
#define QVNET_ANALYTICS_SHAPES_H

#include <stdint.h>

typedef struct QVNET_IVA_POINT {
    int32_t x;
    int32_t y;
} QVNET_IVA_POINT;

typedef struct QVNET_IVA_RECT {
    int32_t left;
    int32_t top;
    int32_t right;
    int32_t bottom;
} QVNET_IVA_RECT;

#endif
