// Video analytics of faces: where and how they are detected, and how the picture shows them.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_faces.h"

class CJosnFaceArea : public CF5Setting<QVNET_IVA_FACE_AREA> {
  public:
    CJosnFaceArea();
};

class CJosnFaceDetect : public CF5Setting<QVNET_IVA_FACE_DETECT> {
  public:
    CJosnFaceDetect();
};

// Both are one setting, with one rectangle or with several.
class CJosnFaceOverlay : public CF5Setting<QVNET_IVA_FACE_OVERLAY> {
  public:
    CJosnFaceOverlay();
};

class CJosnFaceOverlayEx : public CF5Setting<QVNET_IVA_FACE_OVERLAY_EX> {
  public:
    CJosnFaceOverlayEx();
};
