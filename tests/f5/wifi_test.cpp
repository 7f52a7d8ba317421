#include "f5/wifi.h"

#include "f5/f5_setting.h"
#include "runtime/text.h"

namespace {

TEST(WifiCfg, TextsMayFillTheirFields) {
    const std::string strKey(64, 'k');
    for (const char* szMore : {"", "more"}) {
        const auto config = Read<CJosnWifiCfg>(R"({"nSize":272,"ssid":")" + std::string(36, 's') + szMore +
                                               R"(","nJfs":7,"psk":")" + strKey + szMore + R"(","protocol":"WPA"})");
        EXPECT_EQ(FieldText(config.ssid), std::string(36, 's'));
        EXPECT_EQ(config.nJfs, 7);
        EXPECT_EQ(FieldText(config.psk), strKey);
        EXPECT_STREQ(config.protocol, "WPA");
        EXPECT_EQ(BodyOf<CJosnWifiCfg>(config),
                  R"({"encryption":"","ifname":"","nJfs":7,"nKeyType":0,"nSize":272,"nWepTxKeyidx":0,"protocol":"WPA",)"
                  R"("psk":")" +
                      strKey + R"(","ssid":")" + std::string(36, 's') + R"(","wepKey":""})");
    }
}

TEST(WifiNetworks, AreReadUpToTheirNumber) {
    struct {
        int32_t nValidNum;
        size_t nRead;
    } const cases[] = {{25, 20}, {2, 2}, {0, 0}, {-1, 0}};
    const std::string strNetwork = R"({"macAddr":"00:11:22:33:44:55","nChannel":6,"nSignalLevel":-40,"ssid":"Hall"})";
    for (const auto& row : cases) {
        const auto list = Read<CJosnWifiNetWork>(R"({"nSize":1848,"nValidNum":)" + std::to_string(row.nValidNum) +
                                                 R"(,"info":)" + ListOf(25, strNetwork) + "}");
        EXPECT_EQ(list.nValidNum, row.nValidNum);
        for (size_t i = 0; i < 20; ++i)
            EXPECT_STREQ(list.info[i].ssid, i < row.nRead ? "Hall" : "") << row.nValidNum;
        EXPECT_EQ(list.info[0].nSignalLevel, row.nRead > 0 ? -40 : 0);
    }
}

}  // namespace
