// The picture of a camera: exposure, colour, noise and the like.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/camera_image.h"

class CJosnHDIPCVideoParam : public CF5Setting<HDIPC_VIDEO_PARAM_CFG> {
  public:
    CJosnHDIPCVideoParam();
};

class CJsonDomeCameraVideoParam : public CF5Setting<DOME_CAMERA_VIDEO_PARAM_CFG> {
  public:
    CJsonDomeCameraVideoParam();
};

class CJsonDefaultColor : public CF5Setting<DEFAULT_COLOR_INFO> {
  public:
    CJsonDefaultColor();
};
