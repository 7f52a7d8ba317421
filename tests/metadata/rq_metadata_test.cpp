#include "metadata/rq_metadata.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "metadata/overlay_objects.h"
#include "metadata/reader.h"
#include "metadata/writer.h"
#include "runtime/diagnostics.h"

namespace RQMetadata {
namespace {

using Data = std::vector<uint8_t>;
using DynaStruct::Reader;
using DynaStruct::Writer;

// Builds the metadata of a snapshot: one element after the other, each with its own data.
class PacketBuilder {
  public:
    PacketBuilder() {
        m_writer.BeginTable(m_packet);
        m_writer.BeginTable(m_packet.analysisArray);
    }

    PacketBuilder& Element(int32_t nType, const DynaStruct::Table& data) {
        ExtraData extra;
        extra.type.Set(nType);
        extra.color.Set(0x112233);
        extra.data.SetBody(data.GetBody());
        m_writer.WriteTable(extra);
        return *this;
    }

    // An element whose data is an array of one kind of table.
    template <class Container, class Element>
    PacketBuilder& Elements(int32_t nType, TableArray Container::*pArray, const std::vector<Element>& elements) {
        Container container;
        Writer writer;
        writer.BeginTable(container);
        writer.BeginTable(container.*pArray);
        for (const Element& element : elements)
            writer.WriteTable(element);
        writer.EndTable();
        writer.EndTable();
        EXPECT_TRUE(Reader::Decode(writer.GetBuffer(), container));
        return this->Element(nType, container);
    }

    Data Finish() {
        m_writer.EndTable();
        m_writer.EndTable();
        return {m_writer.GetBuffer().begin(), m_writer.GetBuffer().end()};
    }

  private:
    MetadataPacket m_packet;
    Writer m_writer;
};

const Data s_points(128 * 4, 1);

std::span<const uint8_t> Points(size_t n) {
    return std::span(s_points).first(n * 4);
}

Box BoxOf(size_t nPoints) {
    Box box;
    box.assortment.Set(2);
    box.type.Set(18);
    box.objectID.Set(77);
    box.area.Set(Points(nPoints));
    return box;
}

Region RegionOf(size_t nPoints) {
    Region region;
    region.region.Set(Points(nPoints));
    return region;
}

Line LineOf(size_t nPoints) {
    Line line;
    line.type.Set(3);
    line.direction.Set(1);
    line.line.Set(Points(nPoints));
    return line;
}

// The table as a decode leaves it.
Data WireBody(size_t nPoints) {
    WireExtraData wire;
    wire.direction.Set(2);
    wire.line.Set(Points(nPoints));
    Writer writer;
    writer.WriteTable(wire);
    EXPECT_TRUE(Reader::Decode(writer.GetBuffer(), wire));
    return {wire.GetBody().begin(), wire.GetBody().end()};
}

std::vector<size_t> PointCounts(const Data& metadata, size_t nMaxCount = 100) {
    std::vector<size_t> counts;
    const auto objects = ReadOverlayObjects(metadata, nMaxCount);
    EXPECT_TRUE(objects);
    if (objects) {
        for (const auto& object : *objects)
            counts.push_back(object.points.size());
    }
    return counts;
}

// Bytes as a device sends them, written out by hand.
TEST(OverlayObjects, ReadsTheBytesOfADevice) {
    // clang-format off
    const Data metadata = {
        0x02, 41,                      // packet
        0x0A, 39,                      //   analysisArray
        0x02, 2, 0x09, 5,              //     type 5: unknown
        0x02, 33,                      //     the next element
        0x09, 2,                       //       type: boxes
        0x11, 1, 0x1D, 1, 0,           //       members that it doesn't have
        0x22, 22,                      //       data
        0x0A, 20,                      //         boxArray
        0x02, 18,                      //           box
        0x19, 9,                       //             objectID
        0x84, 5, 12,                   //             area
        0x32, 0, 0x64, 0, 1, 0, 2, 0, 0xFF, 0xFF, 0, 0x80,
        0x00,                          //             a stray byte
        0x29, 6,                       //       color
    };
    // clang-format on
    const auto objects = ReadOverlayObjects(metadata, 10);
    ASSERT_TRUE(objects);
    ASSERT_EQ(objects->size(), 1u);
    const OverlayObject& object = objects->front();
    EXPECT_EQ(object.eType, EXTRA_BOXES);
    EXPECT_EQ(object.nObjectID, 9);
    EXPECT_EQ(object.nColor, 6);
    ASSERT_EQ(object.points.size(), 3u);
    EXPECT_EQ(object.points[0].nX, 50);
    EXPECT_EQ(object.points[0].nY, 100);
    EXPECT_EQ(object.points[2].nX, 0xFFFF);
    EXPECT_EQ(object.points[2].nY, 0x8000);

    Data inSecondArray = metadata;
    inSecondArray[2] = 0x12;
    EXPECT_EQ(PointCounts(inSecondArray), std::vector<size_t>{3});
    EXPECT_FALSE(ReadOverlayObjects(Data{0x0B, 0, 0, 0}, 10));
}

TEST(OverlayObjects, LeavesOutObjectsWithTooFewOrTooManyPoints) {
    PacketBuilder packet;
    packet.Elements(EXTRA_BOXES, &BoxExtraData::boxArray, std::vector{BoxOf(2), BoxOf(3), BoxOf(23), BoxOf(24)});
    packet.Elements(EXTRA_REGIONS, &RegionExtraData::regionArray,
                    std::vector{RegionOf(2), RegionOf(3), RegionOf(23), RegionOf(24)});
    packet.Elements(EXTRA_LINES, &LineExtraData::lineArray,
                    std::vector{LineOf(1), LineOf(2), LineOf(24), LineOf(127), LineOf(128)});
    for (const size_t nPoints : {1, 2, 23, 24}) {
        const Data body = WireBody(nPoints);
        WireExtraData wire;
        wire.SetBody(body);
        packet.Element(EXTRA_WIRE, wire);
    }
    const Data metadata = packet.Finish();
    EXPECT_THAT(PointCounts(metadata), testing::ElementsAre(3, 23, 3, 23, 2, 24, 127, 2, 23));
    EXPECT_THAT(PointCounts(metadata, 3), testing::ElementsAre(3, 23, 3));

    const auto objects = *ReadOverlayObjects(metadata, 100);
    EXPECT_EQ(objects[0].nAssortment, 2);
    EXPECT_EQ(objects[0].nEventType, 18);
    EXPECT_EQ(objects[4].eType, EXTRA_LINES);
    EXPECT_EQ(objects[4].nDirection, 1);
    EXPECT_EQ(objects[7].eType, EXTRA_WIRE);
    EXPECT_EQ(objects[7].nDirection, 2);
    EXPECT_EQ(objects[7].nColor, 0x112233);
}

TEST(RQMetadataTables, AreAllRegisteredOnce) {
    static std::vector<std::string> lines;  // a repeated test adds none
    SetDiagnosticSink([](std::string_view strLine) { lines.emplace_back(strLine); });
    DynaStruct::RegisterAllTables();
    DynaStruct::RegisterAllTables();
    SetDiagnosticSink({});
    ASSERT_EQ(lines.size(), 27u);
    EXPECT_EQ(lines.front(), "RQMetadata::AnalysisData::AnalysisData register members finish\n");
    EXPECT_EQ(lines.back(), "all table register members finish\n");
    EXPECT_TRUE(std::is_sorted(lines.begin(), lines.end() - 1));
}

TEST(RQMetadataTables, RandomDamageNeverLeadsBeyondTheBytes) {
    const Data body = WireBody(5);
    WireExtraData wire;
    wire.SetBody(body);
    PacketBuilder packet;
    packet.Elements(EXTRA_BOXES, &BoxExtraData::boxArray, std::vector{BoxOf(3), BoxOf(4)});
    packet.Element(EXTRA_WIRE, wire);
    packet.Elements(EXTRA_LINES, &LineExtraData::lineArray, std::vector{LineOf(2), LineOf(70)});
    const Data original = packet.Finish();

    std::mt19937 random(20240229);
    size_t nDecoded = 0;
    for (int nRound = 0; nRound < 50000; ++nRound) {
        // Memory of exactly this size, so that the address sanitizer sees the first byte too many.
        const size_t nSize = random() % 4 ? original.size() : random() % (original.size() + 1);
        const std::unique_ptr<uint8_t[]> pData(new uint8_t[nSize]);
        if (nSize > 0) std::memcpy(pData.get(), original.data(), nSize);
        for (size_t n = nSize > 0 ? random() % 6 : 0; n > 0; --n) {
            // Tags and lengths stand close to the beginning.
            pData[random() % (random() % 2 ? nSize : std::min<size_t>(nSize, 40))] = static_cast<uint8_t>(random());
        }
        const std::span<const uint8_t> data(pData.get(), nSize);
        const auto objects = ReadOverlayObjects(data, 5);
        if (!objects) continue;
        ++nDecoded;
        ASSERT_LE(objects->size(), 5u);

        // What could be read can be written, and then reads the same.
        MetadataPacket again;
        ASSERT_TRUE(Reader::Decode(data, again));
        Writer writer;
        writer.WriteTable(again, true);
        const auto second = ReadOverlayObjects(writer.GetBuffer(), 5);
        ASSERT_TRUE(second);
        ASSERT_EQ(second->size(), objects->size());
    }
    EXPECT_GT(nDecoded, 1000u);
}

}  // namespace
}  // namespace RQMetadata
