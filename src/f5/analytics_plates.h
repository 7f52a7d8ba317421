// Video analytics of licence plates.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_plates.h"

// The count of areas travels beside them and doesn't limit them.
class CJosnLicensePlateRegion : public CF5Setting<QVNET_IVA_PLATE_REGION> {
  public:
    CJosnLicensePlateRegion();
};

// Covers the overlay on the picture; the limits for recognition are in CJosnLicensePlateConfig.
class CJosnOsdLicensePlateConfig : public CF5Setting<QVNET_IVA_PLATE_OSD> {
  public:
    CJosnOsdLicensePlateConfig();
};

class CJosnLicensePlateConfig : public CF5Setting<QVNET_IVA_PLATE_CONFIG> {
  public:
    CJosnLicensePlateConfig();
};

class CJosnLicensePlateAlarm : public CF5Setting<QVNET_IVA_PLATE_ALARM> {
  public:
    CJosnLicensePlateAlarm();
};
