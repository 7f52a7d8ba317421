// Snapshots: the request is only written, and the picture comes some time later, in pieces that an empty one ends.
#pragma once

#include "device/features/device_feature.h"

class CRealMedia;

class CSnapshots final : public CDeviceFeature {
  public:
    using CDeviceFeature::CDeviceFeature;

    bool OnRequest(const Request& request) override;
    bool OnFrame(const Answer& frame, uint32_t nSlot) override;

  private:
    void PostPicture(const CRealMedia& last, const std::vector<CFragmentJoiner::Piece>& pieces);
};
