// The drawable objects in the metadata of a snapshot: boxes, regions, wires and lines.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "metadata/rq_metadata.h"

namespace RQMetadata {

// No object has more points than this.
constexpr size_t MAX_OVERLAY_POINTS = 127;

struct OverlayPoint {
    uint16_t nX;
    uint16_t nY;
};

struct OverlayObject {
    ExtraDataType eType;      // EXTRA_BOXES for a box, and so on
    int32_t nColor = 0;       // in its three low bytes
    int32_t nAssortment = 0;  // boxes and lines: chooses the codes that nEventType stands for
    int32_t nEventType = 0;   // boxes and lines
    int32_t nObjectID = 0;    // boxes and lines
    int32_t nDirection = 0;   // wires and lines
    std::vector<OverlayPoint> points = {};
};

// Reads at most nMaxCount objects, in their order, from a packet without its 4-byte header. Objects with too few or too
// many points are left out, and so is what can't be decoded. None when the packet itself can't be decoded.
std::optional<std::vector<OverlayObject>> ReadOverlayObjects(std::span<const uint8_t> metadata, size_t nMaxCount);

}  // namespace RQMetadata
