#include "metadata/overlay_objects.h"

#include <array>
#include <utility>

#include "metadata/reader.h"

namespace RQMetadata {

namespace {

using DynaStruct::Cursor;
using DynaStruct::Reader;

constexpr size_t MAX_SHAPE_POINTS = 23;

class CObjectList {
  public:
    explicit CObjectList(size_t nMaxCount) : m_nMaxCount(nMaxCount) {}

    bool IsEmpty() const { return m_objects.empty(); }
    bool IsFull() const { return m_objects.size() >= m_nMaxCount; }
    std::vector<OverlayObject> Take() { return std::move(m_objects); }

    void AddAll(const ExtraData& extra) {
        switch (extra.type.Get()) {
            case EXTRA_BOXES:
                return AddEach<Box>(extra, &BoxExtraData::boxArray);
            case EXTRA_REGIONS:
                return AddEach<Region>(extra, &RegionExtraData::regionArray);
            case EXTRA_LINES:
                return AddEach<Line>(extra, &LineExtraData::lineArray);
            case EXTRA_WIRE:
                if (WireExtraData wire; Reader::DecodeBlock(extra.data, wire)) Add(extra, wire);
                return;
            default:
                return;
        }
    }

  private:
    template <class Element, class Data>
    void AddEach(const ExtraData& extra, TableArray Data::*pArray) {
        Data data;
        if (!Reader::DecodeBlock(extra.data, data)) return;
        Cursor cursor = (data.*pArray).DecodeNested();
        for (Element element; !IsFull() && cursor.NextTable(element);)
            Add(extra, element);
    }

    void Add(const ExtraData& extra, const Box& box) {
        OverlayObject object{.eType = EXTRA_BOXES,
                             .nAssortment = box.assortment.Get(),
                             .nEventType = box.type.Get(),
                             .nObjectID = box.objectID.Get()};
        AddWithPoints(extra, std::move(object), box.area, 3, MAX_SHAPE_POINTS);
    }
    void Add(const ExtraData& extra, const Region& region) {
        AddWithPoints(extra, {.eType = EXTRA_REGIONS}, region.region, 3, MAX_SHAPE_POINTS);
    }
    void Add(const ExtraData& extra, const WireExtraData& wire) {
        AddWithPoints(extra, {.eType = EXTRA_WIRE, .nDirection = wire.direction.Get()}, wire.line, 2, MAX_SHAPE_POINTS);
    }
    void Add(const ExtraData& extra, const Line& line) {
        OverlayObject object{.eType = EXTRA_LINES,
                             .nAssortment = line.assortment.Get(),
                             .nEventType = line.type.Get(),
                             .nObjectID = line.objectID.Get(),
                             .nDirection = line.direction.Get()};
        AddWithPoints(extra, std::move(object), line.line, 2, MAX_OVERLAY_POINTS);
    }

    void AddWithPoints(const ExtraData& extra, OverlayObject object, const Array& points, size_t nMin, size_t nMax) {
        const size_t nCount = points.GetCount();
        if (nCount < nMin || nCount > nMax) return;
        std::array<uint32_t, MAX_OVERLAY_POINTS> elements;
        points.Copy(elements.data(), 0, nCount);
        object.nColor = extra.color.Get();
        object.points.reserve(nCount);
        for (size_t i = 0; i < nCount; ++i) {
            object.points.push_back({static_cast<uint16_t>(elements[i]), static_cast<uint16_t>(elements[i] >> 16)});
        }
        m_objects.push_back(std::move(object));
    }

    size_t m_nMaxCount;
    std::vector<OverlayObject> m_objects;
};

}  // namespace

std::optional<std::vector<OverlayObject>> ReadOverlayObjects(std::span<const uint8_t> metadata, size_t nMaxCount) {
    MetadataPacket packet;
    if (!Reader::Decode(metadata, packet)) return {};
    CObjectList objects(nMaxCount);
    // The second array is read only when the first holds nothing to draw.
    for (const TableArray* pArray : {&packet.analysisArray, &packet.extraArray}) {
        Cursor cursor = pArray->DecodeNested();
        for (ExtraData extra; !objects.IsFull() && cursor.NextTable(extra);)
            objects.AddAll(extra);
        if (!objects.IsEmpty()) break;
    }
    return objects.Take();
}

}  // namespace RQMetadata
