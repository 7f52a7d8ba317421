#include "device/features/device_feature.h"
#include "device/features/ptz_moves.h"

std::vector<std::unique_ptr<CDeviceFeature>> MakeDeviceFeatures(IDeviceConnection& connection) {
    std::vector<std::unique_ptr<CDeviceFeature>> features;
    features.push_back(std::make_unique<CPtzMoves>(connection));
    return features;
}
