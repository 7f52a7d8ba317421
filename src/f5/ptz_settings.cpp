#include "f5/ptz_settings.h"

#include <algorithm>
#include <iterator>
#include <span>

static_assert(sizeof(PTZ_CONTROL_CFG) == 24);
static_assert(sizeof(PTZ_CONFIG_INFO) == 1404);
static_assert(sizeof(PTZ_SIMULATION_CFG) == 776);

namespace {

JSON_TABLE(PtzControl, PTZ_CONTROL_CFG) = {
    FIELD(nSize).Signed(),
    FIELD(nControlWay),
};

JSON_TABLE(TimeOfDay, PTZ_CONFIG_TIME) = {
    FIELD(dwHour),
    FIELD(dwMinute),
    FIELD(dwSecond),
};

// The presets of a tour that are in use.
template <class Config>
auto GetTour(Config& config, size_t nTour) {
    auto& presets = config.nTourPreset[nTour];
    return std::span(presets, std::clamp<int32_t>(config.nCurTourPresetNum[nTour], 0, std::size(presets)));
}

void ReadTours(CJsonView reply, PTZ_CONFIG_INFO& config) {
    for (size_t nTour = 0; nTour < std::size(config.nTourPreset); ++nTour) {
        const std::span presets = GetTour(config, nTour);
        for (size_t i = 0; i < presets.size(); ++i)
            reply["nTourPreset"][nTour][i].Get(presets[i]);
    }
}

// An empty tour is null when another follows, and else left out.
void WriteTours(CJsonRef body, const PTZ_CONFIG_INFO& config) {
    for (size_t nTour = 0; nTour < std::size(config.nTourPreset); ++nTour)
        for (const int32_t nPreset : GetTour(config, nTour))
            body["nTourPreset"].At(nTour).Append() = nPreset;
}

JSON_TABLE(PtzConfig, PTZ_CONFIG_INFO) = {
    FIELD(nSize),
    FIELD(nCurPresetNum),
    LIST(nPreset, nCurPresetNum),
    FIELD(nCurTourPresetNum),
    CODE(ReadTours, WriteTours),
    FIELD(nTourTime),
    FIELD(nGuardIndex),
    FIELD(nGuardType),
    FIELD(nGuardTypeIndex),
    FIELD(nGuardTime),
    FIELD(nInfraredMode),
    FIELD(nInfraredSensitivit),
    FIELD(nInfraredFunc),
    FIELD(nLinescan),
    FIELD(nInfraredEnable),
    FIELD(beginTime).Of<TimeOfDay>(),
    FIELD(endTime).Of<TimeOfDay>(),
};

JSON_TABLE(SimulationEntry, PTZ_SIMULATION_ENTRY) = {
    FIELD(bSimulationCtrl),
    FIELD(nSimulationSpeed),
};

JSON_TABLE(Simulation, PTZ_SIMULATION_CFG) = {
    FIELD(nSize),
    FIELD(nValidNum),
    LIST(simulationCtrl, nValidNum).Of<SimulationEntry>(),
};

}  // namespace

CJosnPtzControl::CJosnPtzControl() : CF5Setting("PTZ_CONTROL", kTable<PtzControl>) {}
CJsonPtzCofig::CJsonPtzCofig() : CF5Setting("PTZ_CONFIG", kTable<PtzConfig>) {}
CJsonPtzSimulationCtrl::CJsonPtzSimulationCtrl() : CF5Setting("PTZ_SIMULATION", kTable<Simulation>, kShown) {}
