/* Small structures that several families of F6 structures share. */
#ifndef QVNET_F6_TYPES_H
#define QVNET_F6_TYPES_H

#include <stdint.h>

typedef struct F6_POINT {
    int32_t x;
    int32_t y;
} F6_POINT;

/* A track, a line or the corners of a region. */
typedef struct F6_POINT_LIST {
    int32_t nCount; /* points in use */
    F6_POINT point[24];
} F6_POINT_LIST;

#endif
