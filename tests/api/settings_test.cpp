// Settings of a device, as structures and as text, in both JSON protocols.
#include "api/api_test.h"
#include "api/f6/f6_config_name.h"
#include "api/settings/common_f5_api_server.h"
#include "f5/network_access.h"

namespace {

// With a device that is logged in to.
class SettingsTest : public ApiTest {
  protected:
    CSimulatedDevice m_device;
    const int32_t m_lLoginID = LogIn(m_device);
};

// --- F5

TEST_F(SettingsTest, ReadAndWriteAStructure) {
    REGSERVER_CONFIG written{};
    written.dwEnable = 1;
    SafeStrCopy(written.ServerInfo[0].ServerIp, std::string("192.0.2.1"));
    written.ServerInfo[0].ServerPort = 9500;
    EXPECT_EQ(SetF5<CJsonRevLinkConfig>(m_lLoginID, &written), 1);
    REGSERVER_CONFIG read;
    EXPECT_EQ(GetF5<CJsonRevLinkConfig>(m_lLoginID, &read), 1);
    EXPECT_STREQ(read.ServerInfo[0].ServerIp, "192.0.2.1");
    EXPECT_EQ(read.ServerInfo[0].ServerPort, 9500U);
    const CJson request = *m_device.GetRequests("REGSERVER_CFG").back().m_pJson;
    EXPECT_EQ(request.ToText(), "{\"Request\":{\"Name\":\"REGSERVER_CFG\",\"OperateType\":\"GetConfig\"}}\n");

    EXPECT_EQ(GetF5<CJsonRevLinkConfig>(m_lLoginID, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007U);
    EXPECT_EQ(SetF5<CJsonRevLinkConfig>(m_lLoginID, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007U);
    EXPECT_EQ(GetF5<CJsonRevLinkConfig>(0, &read), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004U);
    EXPECT_EQ(read.dwEnable, 0U);
    EXPECT_EQ(SetF5<CJsonRevLinkConfig>(0, &written), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0xFFFFFFFFU);

    DEVICE_ENABLE_INFO features;
    EXPECT_EQ(QVNET_Dev_Enable(m_lLoginID, &features), 1);
    EXPECT_STREQ(features.szEn[0], "JSONF6");
}

TEST_F(SettingsTest, PassF5TextOn) {
    const std::string strRequest = R"({"Request":{"OperateType":"GetConfig","Name":"VALUE"}})";
    const auto ask = [&](char* szReply, uint32_t nSize, int32_t* pnResult) {
        return QVNET_GetNewDevConfig(m_lLoginID, strRequest.c_str(), szReply, nSize, pnResult, 0) != 0
                   ? 0
                   : QVNET_GetLastError();
    };
    std::string strReply(100, 'x');
    int32_t nResult = -1;
    const std::string strAnswer = R"({"Request":{},"value":1})";
    m_device.On("VALUE", F5Reply(strAnswer));
    const auto nSize = static_cast<uint32_t>(strAnswer.size());
    EXPECT_EQ(ask(strReply.data(), nSize, &nResult), 0x80000016U);  // no room for the zero byte
    EXPECT_EQ(strReply.substr(0, nSize + 1), std::string(nSize, '\0') + 'x');
    EXPECT_EQ(ask(strReply.data(), nSize + 1, &nResult), 0U);
    EXPECT_EQ(strReply.substr(0, nSize + 2), strAnswer + '\0' + 'x');
    EXPECT_EQ(nResult, 0);
    EXPECT_EQ(ask(strReply.data(), 100, nullptr), 0x80000007U);
    EXPECT_EQ(ask(nullptr, 100, &nResult), 0x80000007U);

    int32_t nSecond = 0;
    const auto set = [&](uint32_t nLength) {
        return QVNET_SetNewDevConfig(m_lLoginID, strRequest.c_str(), nLength, &nResult, &nSecond, 0) != 0
                   ? 0
                   : QVNET_GetLastError();
    };
    const auto nLength = static_cast<uint32_t>(strRequest.size());
    m_device.On("VALUE", F5Reply(strAnswer, 5, 7));
    EXPECT_EQ(set(nLength), 0x80000193U);
    EXPECT_EQ(nResult, 5);
    EXPECT_EQ(nSecond, 7);
    m_device.On("VALUE", F5Reply(strAnswer, 3));
    EXPECT_EQ(set(nLength), 0x8000004FU);
    const size_t nAsked = m_device.CountRequests(0xF5);
    EXPECT_EQ(set(0), 0x80000007U);
    EXPECT_EQ(m_device.CountRequests(0xF5), nAsked);
}

// --- F6

TEST(F6ConfigName, NamesTheTable) {
    struct Case {
        int32_t nType;
        int32_t nRule;
        int32_t nChannel;
        const char* szName;
    };
    for (const Case& table : {
             Case{0, 5, -1, "VideoAnalyseGlobal"},
             Case{1, 5, 31, "VideoAnalyseModule.[31]"},
             Case{2, 30, 0, "VideoAnalyseRuleV2.[0].CrossLineDetection"},
             Case{2, 63, 32, "VideoAnalyseRuleV2.FlowStat"},
             Case{2, 64, 3, "VideoAnalyseRuleV2.[3]"},
             Case{4, 0, 0, "Encode.[0]"},
             Case{5, 0, 0, ""},
             Case{-1, 0, 0, ""},
         })
        EXPECT_EQ(GetF6ConfigName(table.nType, table.nRule, table.nChannel), table.szName);
}

TEST_F(ApiTest, F6TablesOfLargeDevicesAreNamed) {
    CSimulatedDevice device({.nChannels = 64});
    const std::string strTable = R"({"params":{"table":{"Enable":true}}})";
    char szReply[1000];
    uint32_t nLength = 0;
    const int32_t lLoginID = LogIn(device);
    for (const auto& [nChannel, szName] : {std::pair(63, "Alarm.[63]"), std::pair(64, "Alarm")}) {
        ASSERT_EQ(QVNET_SetF6DevConfig(lLoginID, QVNET_F6_ALARM, 0, nChannel, strTable.data(),
                                       static_cast<uint32_t>(strTable.size()), 0),
                  1);
        EXPECT_EQ(device.GetF6Config(szName).ToText(), "{\"Enable\":true}\n");
        ASSERT_EQ(QVNET_GetF6DevConfig(lLoginID, QVNET_F6_ALARM, 0, nChannel, szReply, 1000, &nLength, 0), 1);
        EXPECT_EQ(device.GetRequests("configManager.getConfig").back().GetJson()["params"]["name"].Or(""), szName);
    }
}

TEST_F(SettingsTest, PassF6TablesOn) {
    // As it came from a get, with its id.
    const std::string strTable = R"({"id":1,"params":{"table":{"Enable":true}},"other":1})";
    const auto set = [&](int32_t lLoginID, int32_t nType, const std::string& strText) {
        const auto nLength = static_cast<uint32_t>(strText.size());
        return QVNET_SetF6DevConfig(lLoginID, nType, 0, 1, strText.data(), nLength, 0) ? 0 : QVNET_GetLastError();
    };
    EXPECT_EQ(set(m_lLoginID, QVNET_F6_ALARM, strTable), 0U);
    EXPECT_EQ(m_device.GetF6Config("Alarm.[1]").ToText(), "{\"Enable\":true}\n");
    const CDeviceRequest call = m_device.WaitFor("configManager.setConfig");
    EXPECT_EQ(call.GetJson()["other"].Or(0), 1);
    EXPECT_GT(call.GetJson()["id"].Or(0), 1);
    EXPECT_EQ(call.GetJson()["id"].Or(0U), call.Get32(8));
    EXPECT_EQ(set(m_lLoginID, QVNET_F6_ALARM, "[1]"), 0x8000019EU);
    EXPECT_EQ(set(m_lLoginID, QVNET_F6_ALARM, ""), 0x80000007U);
    EXPECT_EQ(set(m_lLoginID, 5, strTable), 0x80000007U);
    EXPECT_EQ(set(0, QVNET_F6_ALARM, strTable), 0x80000004U);

    std::string strReply(1000, 'x');
    uint32_t nLength = 0;
    const auto get = [&](uint32_t nSize) {
        return QVNET_GetF6DevConfig(m_lLoginID, QVNET_F6_ALARM, 0, 1, strReply.data(), nSize, &nLength, 0);
    };
    ASSERT_EQ(get(1000), 1);
    const uint32_t nAll = nLength;
    CJson reply;
    EXPECT_TRUE(reply.Parse(strReply.c_str()));
    EXPECT_TRUE(reply.View()["params"]["table"]["Enable"].Or(false));
    EXPECT_EQ(strReply[nAll], '\0');
    EXPECT_EQ(get(nAll), 1);  // no room for the zero byte
    EXPECT_EQ(nLength, 0U);
    EXPECT_EQ(get(nAll + 1), 1);
    EXPECT_EQ(nLength, nAll);

    m_device.Disturb("configManager.getConfig", {.refusal = -1}, 1);
    EXPECT_EQ(get(1000), 0);
    EXPECT_EQ(strReply.front(), '\0');  // not what the last call has left

    const SYS_OPTION_CMP_INFO option{.nType = 1, .szData = "board"};
    m_device.SetF6("magicBox.sysOptionCmp", "{}");
    EXPECT_EQ(QVNET_F6_QueryOptionCmp(m_lLoginID, &option), 1);
    m_device.Disturb("magicBox.sysOptionCmp", {.refusal = -5});
    EXPECT_EQ(QVNET_F6_QueryOptionCmp(m_lLoginID, &option), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0xFFFFFFFFU);
}

TEST_F(SettingsTest, TellWhatADeviceCanDo) {
    F6_GLOBAL_CAPS caps;
    EXPECT_EQ(QVNET_F6_GetGlobalCaps(m_lLoginID, &caps, 0), 1);
    EXPECT_EQ(caps.nSupport, 1);
    EXPECT_EQ(caps.byGroup[0], 1);
    EXPECT_EQ(QVNET_F6_GetGlobalCaps(m_lLoginID, nullptr, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000007U);

    const CSimulatedDevice old({.features = {{"NewFs", 1}}});
    EXPECT_EQ(QVNET_F6_GetGlobalCaps(LogIn(old), &caps, 0), 1);
    EXPECT_EQ(caps.nSupport, 0);
    EXPECT_EQ(QVNET_F6_GetGlobalCaps(0, &caps, 0), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0x80000004U);
}

}  // namespace
