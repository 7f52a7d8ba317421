// The records that devices with video analytics attach to their snapshots. MetadataPacket is the root.
//
// A point is one 4-byte element of an array: x in its low 16 bits, y in its high ones.
#pragma once

#include "metadata/table.h"

namespace RQMetadata {

using DynaStruct::AnyTable;
using DynaStruct::Array;
using DynaStruct::Bytes;
using DynaStruct::Int32;
using DynaStruct::String;
using DynaStruct::TableArray;
using DynaStruct::TableT;

struct MetadataPacket : TableT<MetadataPacket> {
    TableArray analysisArray{this, 1, "analysisArray"};  // of ExtraData
    TableArray extraArray{this, 2, "extraArray"};        // the same, where the first holds something else
    Int32 extraArrayType{this, 3, "extraArrayType"};
};

// What ExtraData::data holds; other types are known to devices only.
enum ExtraDataType : int32_t {
    EXTRA_BOXES = 2,    // BoxExtraData
    EXTRA_REGIONS = 3,  // RegionExtraData
    EXTRA_WIRE = 4,     // WireExtraData
    EXTRA_LINES = 6,    // LineExtraData
};

struct ExtraData : TableT<ExtraData> {
    Int32 type{this, 1, "type"};  // an ExtraDataType
    AnyTable data{this, 4, "data"};
    Int32 color{this, 5, "color"};  // in its three low bytes
};

struct AnalysisData : TableT<AnalysisData> {
    Int32 type{this, 1, "type"};
    AnyTable data{this, 2, "data"};
};

// Boxes, lines, regions and wires.

struct BoxExtraData : TableT<BoxExtraData> {
    TableArray boxArray{this, 1, "boxArray"};  // of Box
};

struct Box : TableT<Box> {
    Int32 assortment{this, 1, "assortment"};  // 1 or 2 chooses the codes that type stands for
    Int32 type{this, 2, "type"};              // event sub-type
    Int32 objectID{this, 3, "objectID"};
    Int32 order{this, 4, "order"};
    Array area{this, 5, "area"};  // points
    String Remarks{this, 6, "Remarks"};
};

struct LineExtraData : TableT<LineExtraData> {
    TableArray lineArray{this, 1, "lineArray"};  // of Line
};

struct Line : TableT<Line> {
    Int32 assortment{this, 1, "assortment"};  // as in Box
    Int32 type{this, 2, "type"};              // event sub-type
    Int32 objectID{this, 3, "objectID"};
    Int32 direction{this, 4, "direction"};
    Array line{this, 5, "line"};  // points
};

struct RegionExtraData : TableT<RegionExtraData> {
    TableArray regionArray{this, 1, "regionArray"};  // of Region
};

struct Region : TableT<Region> {
    Array region{this, 1, "region"};  // points
};

struct RegionExtraDataV2 : TableT<RegionExtraDataV2> {
    TableArray regionArray{this, 1, "regionArray"};
};

struct RegionV2 : TableT<RegionV2> {
    Array region{this, 1, "region"};  // points
    Int32 direction{this, 2, "direction"};
    String ruleType{this, 3, "ruleType"};
    String ruleName{this, 4, "ruleName"};
    String remark{this, 5, "remark"};
    Int32 enable{this, 6, "enable"};
};

struct WireExtraData : TableT<WireExtraData> {
    Array line{this, 1, "line"};  // points
    Int32 direction{this, 2, "direction"};
    String remark{this, 3, "remark"};
};

struct WireExtraDataV2 : TableT<WireExtraDataV2> {
    Array line{this, 1, "line"};  // points
    Int32 direction{this, 2, "direction"};
    String ruleType{this, 3, "ruleType"};
    String ruleName{this, 4, "ruleName"};
    String remark{this, 5, "remark"};
    Int32 enter{this, 6, "enter"};
    Int32 leave{this, 7, "leave"};
    Int32 enable{this, 8, "enable"};
};

// Cards, detections and counts.

struct CardExtraData : TableT<CardExtraData> {
    String cardNo{this, 1, "cardNo"};
    Int32 action{this, 2, "action"};
    Int32 status{this, 3, "status"};
    Int32 amount{this, 4, "amount"};
    Int32 sheet100{this, 5, "sheet100"};
    Int32 sheet50{this, 6, "sheet50"};
    String serialNo{this, 7, "serialNo"};
};

struct FCSMetadata : TableT<FCSMetadata> {
    Array rect{this, 1, "rect"};
    Int32 id{this, 2, "id"};
    Int32 label{this, 3, "label"};
    Int32 isValid{this, 4, "isValid"};
    Int32 confidence{this, 5, "confidence"};
};

struct HDTMetadata : TableT<HDTMetadata> {
    Int32 rectNum{this, 1, "rectNum"};
    Array rectArray{this, 2, "rectArray"};
    Int32 objectForward{this, 3, "objectForward"};
    Int32 objectBackward{this, 4, "objectBackward"};
};

struct MotionDetectMetadata : TableT<MotionDetectMetadata> {
    Bytes motionDetect{this, 1, "motionDetect"};
};

struct NumberStatMetadata : TableT<NumberStatMetadata> {
    String ruleName{this, 1, "ruleName"};
    Int32 enter{this, 2, "enter"};
    Int32 exit{this, 3, "exit"};
};

// Thermal measurements.

struct ThermalPoint : TableT<ThermalPoint> {
    Array point{this, 1, "point"};
    String ruleType{this, 2, "ruleType"};
    String ruleName{this, 3, "ruleName"};
};

struct ThermalPointExtraData : TableT<ThermalPointExtraData> {
    TableArray pointArray{this, 1, "pointArray"};
};

struct ThermalLine : TableT<ThermalLine> {
    Array line{this, 1, "line"};
    String ruleType{this, 2, "ruleType"};
    String ruleName{this, 3, "ruleName"};
    Int32 hotColor{this, 4, "hotColor"};
    Array maxHot{this, 5, "maxHot"};
    Int32 coolColor{this, 6, "coolColor"};
    Array maxCool{this, 7, "maxCool"};
};

struct ThermalLineExtraData : TableT<ThermalLineExtraData> {
    TableArray lineArray{this, 1, "lineArray"};
};

struct ThermalRegion : TableT<ThermalRegion> {
    Array region{this, 1, "region"};
    String ruleType{this, 2, "ruleType"};
    String ruleName{this, 3, "ruleName"};
    Int32 hotColor{this, 4, "hotColor"};
    Array maxHot{this, 5, "maxHot"};
    Int32 coolColor{this, 6, "coolColor"};
    Array maxCool{this, 7, "maxCool"};
};

struct ThermalRegionExtraData : TableT<ThermalRegionExtraData> {
    TableArray regionArray{this, 1, "regionArray"};
};

struct ThermalCircle : TableT<ThermalCircle> {
    Array centre{this, 1, "centre"};
    Int32 radius{this, 2, "radius"};
    String ruleType{this, 3, "ruleType"};
    String ruleName{this, 4, "ruleName"};
    Int32 hotColor{this, 5, "hotColor"};
    Array maxHot{this, 6, "maxHot"};
    Int32 coolColor{this, 7, "coolColor"};
    Array maxCool{this, 8, "maxCool"};
};

struct ThermalCircleExtraData : TableT<ThermalCircleExtraData> {
    TableArray circleArray{this, 1, "circleArray"};
};

}  // namespace RQMetadata

namespace DynaStruct {

// Makes the member lists of all the tables above ahead of their first use, and tells so on the diagnostic lines. Later
// calls do nothing.
void RegisterAllTables();

}  // namespace DynaStruct
