#include "f6/device_information.h"

namespace {

// The method decides which of the three a device sends. The last one that is a text counts.
JSON_TABLE(DeviceText, CDeviceText) = {
    NeedsObject("params"),
    FIELD_AS("params.info", szText),
    FIELD_AS("params.version", szText),
    FIELD_AS("params.type", szText),
};

JSON_TABLE(SoftwareVersionRequest, CF6None) = {
    Constant("params", nullptr),
};

JSON_TABLE(SoftwareVersion, CSoftwareVersion) = {
    NeedsObject("params"),
    FIELD_AS("params.version.Version", szVersion),
    FIELD_AS("params.version.WebVersion", szWebVersion),
    FIELD_AS("params.version.BuildDate", szBuildDate),
};

JSON_TABLE(ProductDefinitionRequest, CF6None) = {
    Constant("params.name", nullptr),
};

constexpr CJsonWord kVideoStandards[] = {{"PAL", 1}, {"NTSC", 2}};

JSON_TABLE(ProductFields, CProductDefinition) = {
    FIELD_AS("MajorVersion", nMajorVersion),
    FIELD_AS("MinorVersion", nMinorVersion),
    FIELD_AS("OEMVersion", nOemVersion),
    FIELD_AS("Revision", nRevision),
    FIELD_AS("TypeVersion", szTypeVersion),
    FIELD_AS("BuildDate", szBuildDate),
    FIELD_AS("WebVersion", szWebVersion),
    FIELD_AS("WebBuildDate", szWebBuildDate),
    FIELD_AS("Vendor", szVendor),
    FIELD_AS("VendorAbbr", szVendorAbbr),
    FIELD_AS("Device", szDevice),
    FIELD_AS("DefaultVideoStandard", nVideoStandard).Words(kVideoStandards),
    FIELD_AS("DefaultLanguage", szLanguage),
};

// Some devices put the fields into an object of their own.
void ReadProduct(CJsonView reply, CProductDefinition& product) {
    const CJsonView params = reply["params"];
    const CJsonView definition = params["definition"];
    ReadFields(definition.IsObject() ? definition : params, product, kTable<ProductFields>);
}

JSON_TABLE(ProductDefinition, CProductDefinition) = {
    NeedsObject("params"),
    CODE(ReadProduct, nullptr),
};

constexpr CJsonWord kOptions[] = {{"Bompid", 0}, {"Hwid", 1}};

JSON_TABLE(OptionCmp, SYS_OPTION_CMP_INFO) = {
    FIELD_AS("params.type", nType).Words(kOptions),
    FIELD_AS("params.data", szData),
};

}  // namespace

CF6JsonMagicboxGet::CF6JsonMagicboxGet() : CF6Message({.reply = kTable<DeviceText>}) {}
CF6JsonMagicboxGetSoftVersion::CF6JsonMagicboxGetSoftVersion()
    : CF6Message({.request = kTable<SoftwareVersionRequest>, .reply = kTable<SoftwareVersion>}) {}
CF6JsonProductDefinition::CF6JsonProductDefinition()
    : CF6Message({.request = kTable<ProductDefinitionRequest>, .reply = kTable<ProductDefinition>}) {}
CF6OptionCmp::CF6OptionCmp() : CF6Message({.request = kTable<OptionCmp>, .bInputOptional = true}) {}
