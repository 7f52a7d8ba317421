#include "f5/mobile.h"

static_assert(sizeof(PHONE_PUSH_CFG) == 216);
static_assert(sizeof(PUSH_CONFIG_CFG) == 88);
static_assert(sizeof(MOBILE_3G_CFG) == 216);

namespace {

JSON_TABLE(PhonePush, PHONE_PUSH_CFG) = {
    FIELD(nSize),     FIELD(nEnable),     FIELD(szServerIP), FIELD(szUriLogin), FIELD(szUriGetToken),
    FIELD(szUriSend), FIELD(nServerPort), FIELD(nPushPort),  FIELD(szDevName),
};

JSON_TABLE(Push, PUSH_CONFIG_CFG) = {
    FIELD(nEnable), FIELD(nPicEnable), FIELD(interval), FIELD(level), FIELD(typeEnable),
};

JSON_TABLE(Mobile3G, MOBILE_3G_CFG) = {
    FIELD(nSize),     FIELD(bEnable), FIELD(nType), FIELD(szAccessPoint),    FIELD(szDialNumbers),
    FIELD(szAccount), FIELD(szPsw),   FIELD(szIP),  FIELD(nSignalIntensity), FIELD(nOnlineState),
    FIELD(nSimCard),
};

}  // namespace

CJsonPhonePushCofig::CJsonPhonePushCofig() : CF5Setting("PUSH_CFG", kTable<PhonePush>, kShown) {}
CJsonPushConfig::CJsonPushConfig() : CF5Setting("PUSH_CONFIG", kTable<Push>) {}
CJson3GCofig::CJson3GCofig() : CF5Setting("3G_CONFIG", kTable<Mobile3G>, kShown) {}
