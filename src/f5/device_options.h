// Small settings of a device: its serial port, who may reach it, how it detects objects.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/device_options.h"

class CJsonComType : public CF5Setting<COM_TYPE_CFG> {
  public:
    CJsonComType();
};

class CJsonSecurityCenter : public CF5Setting<SECURITY_CENTER_CFG> {
  public:
    CJsonSecurityCenter();
};

class CJsonAlgorithmConfig : public CF5Setting<ALGORITHM_CFG> {
  public:
    CJsonAlgorithmConfig();
};
