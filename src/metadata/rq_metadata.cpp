#include "metadata/rq_metadata.h"

#include "runtime/diagnostics.h"

namespace RQMetadata {

namespace {

struct TableType {
    const char* szName;
    DynaStruct::MemberList& (*pGetMembers)();
};

constexpr TableType ALL_TABLES[] = {
    {"AnalysisData", AnalysisData::GetTypeMembers},
    {"Box", Box::GetTypeMembers},
    {"BoxExtraData", BoxExtraData::GetTypeMembers},
    {"CardExtraData", CardExtraData::GetTypeMembers},
    {"ExtraData", ExtraData::GetTypeMembers},
    {"FCSMetadata", FCSMetadata::GetTypeMembers},
    {"HDTMetadata", HDTMetadata::GetTypeMembers},
    {"Line", Line::GetTypeMembers},
    {"LineExtraData", LineExtraData::GetTypeMembers},
    {"MetadataPacket", MetadataPacket::GetTypeMembers},
    {"MotionDetectMetadata", MotionDetectMetadata::GetTypeMembers},
    {"NumberStatMetadata", NumberStatMetadata::GetTypeMembers},
    {"Region", Region::GetTypeMembers},
    {"RegionExtraData", RegionExtraData::GetTypeMembers},
    {"RegionExtraDataV2", RegionExtraDataV2::GetTypeMembers},
    {"RegionV2", RegionV2::GetTypeMembers},
    {"ThermalCircle", ThermalCircle::GetTypeMembers},
    {"ThermalCircleExtraData", ThermalCircleExtraData::GetTypeMembers},
    {"ThermalLine", ThermalLine::GetTypeMembers},
    {"ThermalLineExtraData", ThermalLineExtraData::GetTypeMembers},
    {"ThermalPoint", ThermalPoint::GetTypeMembers},
    {"ThermalPointExtraData", ThermalPointExtraData::GetTypeMembers},
    {"ThermalRegion", ThermalRegion::GetTypeMembers},
    {"ThermalRegionExtraData", ThermalRegionExtraData::GetTypeMembers},
    {"WireExtraData", WireExtraData::GetTypeMembers},
    {"WireExtraDataV2", WireExtraDataV2::GetTypeMembers},
};

}  // namespace

}  // namespace RQMetadata

void DynaStruct::RegisterAllTables() {
    [[maybe_unused]] static const bool bRegistered = [] {
        for (const auto& type : RQMetadata::ALL_TABLES) {
            type.pGetMembers();
            DebugLine("RQMetadata::%s::%s register members finish\n", type.szName, type.szName);
        }
        DebugLine("all table register members finish\n");
        return true;
    }();
}
