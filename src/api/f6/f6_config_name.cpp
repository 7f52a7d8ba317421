#include "api/f6/f6_config_name.h"

#include <algorithm>
#include <cstddef>
#include <iterator>

#include "qvnet/f6_text.h"

namespace {

// The kinds of analysis rules, by their numbers.
constexpr const char* kRules[] = {
    "TrafficTollGate",
    "TrafficRunRedLight",
    "TrafficRunYellowLight",
    "TrafficOverLine",
    "TrafficOverYellowLine",
    "TrafficRetrograde",
    "TrafficTurnLeft",
    "TrafficTurnRight",
    "TrafficU-Turn",
    "TrafficCrossLane",
    "TrafficParking",
    "TrafficJam",
    "TrafficIdle",
    "TrafficWaitingArea",
    "TrafficUnderSpeed",
    "TrafficOverSpeed",
    "TrafficWrongRoute",
    "TrafficYellowInRoute",
    "TrafficVehicleInRoute",
    "TrafficControl",
    "TrafficObjectAlarm",
    "TrafficAccident",
    "TrafficStay",
    "TrafficPedestrainPriority",
    "TrafficPedestrain",
    "TrafficThrow",
    "TrafficVehicleInBusRoute",
    "TrafficBacking",
    "TrafficOverStopLine",
    "TrafficParkingOnYellowBox",
    "CrossLineDetection",
    "CrossFenceDetection",
    "CrossRegionDetection",
    "PasteDetection",
    "LeftDetection",
    "Preservation",
    "TakenAwayDetection",
    "StayDetection",
    "ParkingDetection",
    "WanderDetection",
    "MoveDetection",
    "TailDetection",
    "RioterDetection",
    "FightDetection",
    "RetrogradeDetection",
    "FireDetection",
    "SmokeDetection",
    "NumberStat",
    "VideoAbnormalDetection",
    "PrisonerRiseDetection",
    "FaceDetection",
    "FaceRecognition",
    "DensityDetection",
    "QueueDetection",
    "ClimbDetection",
    "LeaveDetection",
    "TrafficParkingSpaceParking",
    "TrafficParkingSpaceNoParking",
    "BlurDetection",
    "UnbalanceDetection",
    "CoverDetection",
    "CameraMovedDetection",
    "VideoLossDetection",
    "FlowStat",
};
static_assert(std::size(kRules) == QVNET_F6_RULE_FLOW_STAT + 1);

constexpr const char* kTables[] = {"VideoAnalyseGlobal", "VideoAnalyseModule", "VideoAnalyseRuleV2", "Alarm", "Encode"};

}  // namespace

std::string GetF6ConfigName(int32_t nType, int32_t nRule, int32_t nChannel, uint32_t nChannels) {
    constexpr uint32_t kAlwaysNamed = 32;
    if (nType < 0 || nType >= static_cast<int32_t>(std::size(kTables))) return {};
    std::string strName = kTables[nType];
    if (static_cast<uint32_t>(nChannel) < std::max(nChannels, kAlwaysNamed))
        strName += ".[" + std::to_string(nChannel) + "]";
    if (nType == QVNET_F6_ANALYSE_RULE && nRule >= 0 && nRule < static_cast<int32_t>(std::size(kRules))) {
        strName += std::string(".") + kRules[nRule];
    }
    return strName;
}
