#include <gtest/gtest.h>

#include <cstring>
#include <string>

#include "f6/capabilities.h"
#include "f6/device_information.h"

namespace {

std::string RequestOf(const CF6JsonParser& message, int32_t nChannel) {
    std::string strText;
    if (!message.BuildJson(strText, "m", nChannel)) return "refused";
    strText.pop_back();
    return strText;
}

TEST(F6Capabilities, Requests) {
    EXPECT_EQ(RequestOf(CF6JsonCommon(), 3), R"({"channel":3,"method":"m"})");
    EXPECT_EQ(RequestOf(CF6JsonCommon(), -1), R"({"method":"m"})");
    EXPECT_EQ(RequestOf(CF6GlobalCaps(), 3), R"({"method":"m"})");
    CF6JsonSpeakTTS speech;
    EXPECT_EQ(RequestOf(speech, 3), "refused");
    speech.m_pInput = "Gr\u00fc\u00dfe";
    EXPECT_EQ(RequestOf(speech, 3), "{\"method\":\"m\",\"params\":{\"content\":\"Gr\u00fc\u00dfe\"}}");
    size_t nLength = 9;
    EXPECT_TRUE(CF6JsonCommon().ParseJson("", {}, nLength));
    EXPECT_EQ(nLength, 0u);
}

TEST(F6Capabilities, GroupsOfMethods) {
    F6_GLOBAL_CAPS caps;
    ASSERT_TRUE(
        CF6GlobalCaps().ParseJson(R"({"params":{"caps":["netApp","devcomm",5,"fileStream","other","netApp"]}})", caps));
    EXPECT_EQ(caps.nSupport, 1);
    for (int i = 0; i < 256; ++i)
        EXPECT_EQ(caps.byGroup[i], i == kF6FileStream || i == kF6NetApp) << i;
    EXPECT_TRUE(CF6GlobalCaps().ParseJson(R"({"params":{"caps":[]}})", caps));
    EXPECT_EQ(caps.byGroup[kF6NetApp], 0);
    for (const char* szText : {R"({"params":{"caps":{}}})", R"({"params":[]})", "no JSON"}) {
        EXPECT_FALSE(CF6GlobalCaps().ParseJson(szText, caps)) << szText;
        EXPECT_EQ(caps.nSupport, 1) << szText;
    }
    uint8_t memory[sizeof(F6_GLOBAL_CAPS) + 1] = {};
    size_t nLength = 9;
    EXPECT_FALSE(CF6GlobalCaps().ParseJson(R"({"params":{"caps":[]}})", memory, nLength));
    EXPECT_EQ(nLength, 0u);
    EXPECT_EQ(memory[0], 0);
}

TEST(F6DeviceInformation, Requests) {
    EXPECT_EQ(RequestOf(CF6JsonMagicboxGet(), 3), R"({"method":"m"})");
    EXPECT_EQ(RequestOf(CF6JsonMagicboxGetSoftVersion(), 3), R"({"method":"m","params":null})");
    EXPECT_EQ(RequestOf(CF6JsonProductDefinition(), 3), R"({"method":"m","params":{"name":null}})");

    CF6OptionCmp comparison;
    EXPECT_EQ(RequestOf(comparison, 164), R"({"method":"m"})");
    SYS_OPTION_CMP_INFO info = {1, "abc"};
    comparison.m_pInput = &info;
    EXPECT_EQ(RequestOf(comparison, 164), R"({"method":"m","params":{"data":"abc","type":"Hwid"}})");
    info.nType = 2;
    EXPECT_EQ(RequestOf(comparison, 164), R"({"method":"m","params":{"data":"abc"}})");
}

TEST(F6DeviceInformation, TextOfADevice) {
    const std::string strLong(60, 'v');
    const std::pair<std::string, std::string> cases[] = {
        {R"({"version":"1","type":"IPC","info":"x"})", "IPC"},
        {R"({"type":5,"info":"x"})", "x"},
        {R"({"info":5})", ""},
        {R"({"version":")" + strLong + "\"}", strLong.substr(0, 47)},
    };
    for (const auto& [strParams, strText] : cases) {
        CDeviceText text;
        EXPECT_TRUE(CF6JsonMagicboxGet().ParseJson("{\"params\":" + strParams + "}", text));
        EXPECT_EQ(text.szText, strText);
    }
    CDeviceText text;
    EXPECT_FALSE(CF6JsonMagicboxGet().ParseJson(R"({"params":[]})", text));
}

TEST(F6DeviceInformation, Versions) {
    CSoftwareVersion version;
    EXPECT_TRUE(CF6JsonMagicboxGetSoftVersion().ParseJson(
        R"({"params":{"version":{"Version":"1.2","BuildDate":"2020-01-02"}}})", version));
    EXPECT_STREQ(version.szVersion, "1.2");
    EXPECT_STREQ(version.szWebVersion, "");
    EXPECT_STREQ(version.szBuildDate, "2020-01-02");
    EXPECT_TRUE(CF6JsonMagicboxGetSoftVersion().ParseJson(R"({"params":{}})", version));

    CProductDefinition product;
    for (const char* szText :
         {R"({"params":{"MajorVersion":3,"TypeVersion":"abcdef","DefaultVideoStandard":"NTSC","Device":"X"}})",
          R"({"params":{"Revision":9,"definition":
              {"MajorVersion":3,"TypeVersion":"abcdef","DefaultVideoStandard":"NTSC","Device":"X"}}})"}) {
        ASSERT_TRUE(CF6JsonProductDefinition().ParseJson(szText, product)) << szText;
        EXPECT_EQ(product.nMajorVersion, 3);
        EXPECT_EQ(product.nRevision, 0);
        EXPECT_STREQ(product.szTypeVersion, "abc");
        EXPECT_EQ(product.nVideoStandard, 2);
        EXPECT_STREQ(product.szDevice, "X");
    }
    ASSERT_TRUE(CF6JsonProductDefinition().ParseJson(R"({"params":{"DefaultVideoStandard":"SECAM"}})", product));
    EXPECT_EQ(product.nVideoStandard, 0);
}

}  // namespace
