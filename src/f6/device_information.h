// What an F6 device is: the "magicBox" methods.
#pragma once

#include "f6/f6_message.h"
#include "qvnet/f6_device.h"

struct CDeviceText {
    char szText[48];
};

// "magicBox.getDeviceType", "magicBox.getHardwareVersion" and "magicBox.getProcessInfo"
class CF6JsonMagicboxGet : public CF6Message<CF6None, CDeviceText> {
  public:
    CF6JsonMagicboxGet();
};

struct CSoftwareVersion {
    char szVersion[48];
    char szWebVersion[48];
    char szBuildDate[48];
};

// "magicBox.getSoftwareVersion"
class CF6JsonMagicboxGetSoftVersion : public CF6Message<CF6None, CSoftwareVersion> {
  public:
    CF6JsonMagicboxGetSoftVersion();
};

struct CProductDefinition {
    int32_t nMajorVersion;
    int32_t nMinorVersion;
    int32_t nOemVersion;
    int32_t nRevision;
    char szTypeVersion[4];
    char szBuildDate[48];
    char szWebVersion[48];
    char szWebBuildDate[48];
    char szVendor[32];
    char szVendorAbbr[32];
    char szDevice[32];
    int32_t nVideoStandard;  // 1 PAL, 2 NTSC, 0 unknown
    char szLanguage[32];
};

// "magicBox.getProductDefinition"
class CF6JsonProductDefinition : public CF6Message<CF6None, CProductDefinition> {
  public:
    CF6JsonProductDefinition();
};

// "magicBox.sysOptionCmp": the result code is the answer.
class CF6OptionCmp : public CF6Message<SYS_OPTION_CMP_INFO, CF6None> {
  public:
    CF6OptionCmp();
};
