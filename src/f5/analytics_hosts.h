// Whom a device that analyses what it sees works for: the hosts it registers with, the users who are logged in.
#pragma once

#include "f5/f5_message.h"
#include "qvnet/analytics_hosts.h"

class CJosnResistDev : public CF5Setting<REGISTER_DEV_INFO> {
  public:
    CJosnResistDev();
};

class CJosnOpRegistDevList : public CF5Setting<REGISTER_DEV_LIST_CFG> {
  public:
    CJosnOpRegistDevList();
};

class CJosnUserOnline : public CF5Setting<USER_ONLINE_CFG> {
  public:
    CJosnUserOnline();
};

class CJosnMultiUser : public CF5Setting<QVNET_IVA_MULTI_USER> {
  public:
    CJosnMultiUser();
};
