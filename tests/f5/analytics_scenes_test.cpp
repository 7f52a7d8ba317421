/*
 * Checks how scene analysis settings bound their nested areas and points, and where the JSON
 * differs from the structure. Counts from a caller or a device can be negative or larger than the
 * arrays, so both directions have to limit them before they loop. Written bodies are parsed again,
 * which lets a test look at one member instead of comparing the whole text.
 */
#include "f5/analytics_scenes.h"

#include "f5/f5_setting.h"

namespace {

CJson Parsed(const std::string& strText) {
    CJson json;
    EXPECT_TRUE(json.Parse(strText)) << strText;
    return json;
}

TEST(BZSBasicSet, AlwaysLeavesOutTheWholePictureFirst) {
    QVNET_IVA_BZS_BASIC_SET config = {};
    config.pPolygonNoProc.areaNum = 12;
    for (auto& area : config.pPolygonNoProc.detectArea)
        area = {{7, 7, 7, 7, 7, 7}, 6, {}, 5};
    // Both ends of the point count are tried: -1 becomes 0 and drops the point list, 21 becomes
    // 20.
    config.pPolygonNoProc.detectArea[8].pointNum = -1;
    config.pPolygonNoProc.detectArea[9].pointNum = 21;
    const CJson body = Parsed(BodyOf<CJosnBZSBasicSet>(config));
    const CJsonView areas = body.View()["pPolygonNoProc"]["detectArea"];
    EXPECT_EQ(body.View()["pPolygonNoProc"]["areaNum"].Or(0), 10);
    ASSERT_EQ(areas.GetSize(), 10u);
    // The writer puts its own area over the caller's first one. Only four points are replaced, so
    // the caller's last two 7s still follow although pointNum says 4.
    EXPECT_EQ(areas[0].ToText(), "{\"point\":[0,23003136,23003423,287,7,7],\"pointNum\":4,\"regionType\":30}\n");
    EXPECT_EQ(areas[1].ToText(), "{\"point\":[7,7,7,7,7,7],\"pointNum\":6,\"regionType\":5}\n");
    EXPECT_EQ(areas[8].ToText(), "{\"pointNum\":0,\"regionType\":5}\n");
    EXPECT_EQ(areas[9]["point"].GetSize(), 20u);
    EXPECT_EQ(areas[9]["pointNum"].Or(0), 20);
}

TEST(SSBHallFunc, KeepsToItsRegionsAndPoints) {
    // Counts are held to 0 to 20 for areas and points alike: 1000000 areas of 32767 points end as
    // 20 of 20, and -5 points as none. The reply holds 25 of each, so the count decides when it is
    // smaller and the array when it is larger.
    struct {
        int32_t nAreas;
        int32_t nPoints;
        int32_t nUsedAreas;
        int32_t nUsedPoints;
    } const cases[] = {{0, 4, 0, 0}, {-1, 4, 0, 0}, {3, 4, 3, 4}, {20, 20, 20, 20}, {1000000, 32767, 20, 20},
                       {1, -5, 1, 0}};
    for (const auto& row : cases) {
        SCOPED_TRACE(row.nAreas);
        const std::string strArea =
            R"({"point":)" + ListOf(25, "4294967295") + R"(,"pointNum":)" + std::to_string(row.nPoints) + "}";
        const auto config = Read<CJosnSSBHallFunc>(R"({"PolygonNoProc":{"areaNum":)" + std::to_string(row.nAreas) +
                                                   R"(,"detectArea":)" + ListOf(25, strArea) + "}}");
        EXPECT_EQ(config.PolygonNoProc.areaNum, row.nUsedAreas);
        for (int32_t i = 0; i < 20; ++i) {
            const QVNET_IVA_DETECT_AREA& area = config.PolygonNoProc.detectArea[i];
            EXPECT_EQ(area.pointNum, i < row.nUsedAreas ? row.nUsedPoints : 0);
            for (int32_t n = 0; n < 20; ++n)
                EXPECT_EQ(area.point[n], n < area.pointNum ? 0xFFFFFFFF : 0);
        }
        const CJson body = Parsed(BodyOf<CJosnSSBHallFunc>(config));
        const CJsonView polygons = body.View()["PolygonNoProc"];
        EXPECT_EQ(polygons["detectArea"].GetSize(), row.nUsedAreas);
        // Without areas the list is left out rather than written empty. The lookup on the next
        // line then goes through an absent member and has to give size 0.
        EXPECT_EQ(polygons["detectArea"].IsAbsent(), row.nUsedAreas == 0);
        EXPECT_EQ(polygons["detectArea"][0]["point"].GetSize(), row.nUsedPoints);
    }
}

TEST(SSBHallFunc, ATransformIsOneNumber) {
    auto config = Read<CJosnSSBHallFunc>(R"({"fTransformParam":2.5,"fTransformParamInv":-1})");
    for (int i = 0; i < 9; ++i) {
        EXPECT_EQ(config.fTransformParam[i], 2.5F);
        EXPECT_EQ(config.fTransformParamInv[i], -1.0F);
    }
    // Reading spreads the one number over all nine elements, but writing takes the last: 0.5 goes
    // out, not the 7.
    config.fTransformParam[0] = 7;
    config.fTransformParam[8] = 0.5;
    EXPECT_EQ(Parsed(BodyOf<CJosnSSBHallFunc>(config)).View()["fTransformParam"].ToText(), "0.5\n");
}

TEST(CameraAbnormal, TheSizeHasANameForEachDirection) {
    // A reply is read from nSize, so the 7 under size must not win over the 60. The same field is
    // written as size.
    const auto config = Read<CJosnSSBCameraAbnormal>(R"({"nSize":60,"size":7,"nBrightTh":3})");
    EXPECT_EQ(config.nSize, 60);
    const CJson body = Parsed(BodyOf<CJosnSSBCameraAbnormal>(config));
    EXPECT_EQ(body.View()["size"].Or(0), 60);
    EXPECT_TRUE(body.View()["nSize"].IsAbsent());
    EXPECT_EQ(body.View()["nBrightTh"].Or(0), 3);
}

}  // namespace
