#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <future>
#include <iterator>

#include "runtime/data_center_ex.h"
#include "runtime/diagnostics.h"
#include "runtime/id_pool.h"
#include "runtime/log_writer.h"
#include "runtime/settings.h"

namespace {

using Callback = int (*)(int nValue, void* pUser);
constexpr CCallbackSlot<Callback> kTestSlot{31};

class Store : public ::testing::Test {
  protected:
    void TearDown() override { CSDKDataCenterEx::DestroyInstance(); }
    CSDKDataCenterEx& m_store = CSDKDataCenterEx::GetInstance();
};

TEST_F(Store, KeepsTheLastErrorOfEachThreadUntilItIsReset) {
    EXPECT_EQ(CSDKDataCenterEx::SetLastError(0x80000004), 0);
    EXPECT_EQ(std::async(std::launch::async, [] { return CSDKDataCenterEx::GetLastError(); }).get(), 0u);
    EXPECT_EQ(CSDKDataCenterEx::GetLastError(), 0x80000004);
    CSDKDataCenterEx::DestroyInstance();
    EXPECT_EQ(CSDKDataCenterEx::GetLastError(), 0u);
}

TEST_F(Store, ReplacesOnlyTheNetworkParametersThatAreSet) {
    CNetworkParam param{0, 0, 0, 0, 2000, 0, 0};
    m_store.SetNetworkParam(param);
    m_store.SetConnectTime(0, 0);
    param = m_store.GetNetworkParam();
    EXPECT_EQ(param.nWaitTime, 5000u);
    EXPECT_EQ(param.nConnectTime, 0u);
    EXPECT_EQ(param.nKeyFrameWaitTime, 2000u);
}

TEST_F(Store, GivesACallbackItsOwnUserWord) {
    EXPECT_FALSE(m_store.GetCallback(kTestSlot));
    int nUser = 5;
    m_store.SetCallback<Callback>(
        kTestSlot, [](int nValue, void* pUser) { return nValue + *static_cast<int*>(pUser); }, &nUser);
    EXPECT_EQ(m_store.GetCallback(kTestSlot)(2), 7);

    m_store.SetSnapCallback<Callback>(
        9, [](int nValue, void*) { return nValue; }, nullptr);
    EXPECT_EQ(m_store.GetSnapCallback<Callback>(9)(3), 3);
    EXPECT_FALSE(m_store.GetSnapCallback<Callback>(8));
    m_store.SetSnapCallback<Callback>(9, nullptr, nullptr);
    EXPECT_FALSE(m_store.GetSnapCallback<Callback>(9));
}

struct Record : IDeviceRecord {
    std::vector<int32_t> GetCommModules(int32_t nCategory) override { return {nCategory * 100 + 2}; }
};

TEST_F(Store, FreesTheHandlesOfALogin) {
    std::vector<int32_t> freed;
    m_store.SetFreeHandle([&](int32_t nHandle) {
        freed.push_back(nHandle);
        m_store.GetDeviceInfo(1);  // must not lock up
    });
    m_store.AddDeviceInfo(1, new Record);
    EXPECT_TRUE(m_store.GetDeviceInfo<Record>(1));
    m_store.ReleaseDeviceModules(1);
    EXPECT_EQ(freed, (std::vector<int32_t>{2, 102, 202, 302, 402, 502, 602}));
    EXPECT_FALSE(m_store.GetDeviceInfo(1));
    m_store.SetFreeHandle(nullptr);
}

class Log : public Store {
  protected:
    void SetUp() override {
        char szFolder[] = "/tmp/qvnet-log-XXXXXX";
        m_home = std::filesystem::current_path();
        m_folder = mkdtemp(szFolder);
        std::filesystem::current_path(m_folder);
        SetDiagnosticSink([this](std::string_view strLine) { m_strShown += strLine; });
    }
    void TearDown() override {
        CloseLogFile();
        SetDiagnosticSink(nullptr);
        std::filesystem::current_path(m_home);
        std::filesystem::remove_all(m_folder);
        Store::TearDown();
    }
    void Switch(uint32_t nDebugger, uint32_t nFile) {
        uint32_t switches[64] = {0, nDebugger, nFile};
        m_store.SetSwitches(switches);
    }
    static std::string File() {
        std::ifstream file("QVNETSDK_LOG.txt");
        return {std::istreambuf_iterator<char>(file), {}};
    }

    std::filesystem::path m_home, m_folder;
    std::string m_strShown;
};

TEST_F(Log, WritesLinesWhereTheyAreSwitchedOn) {
    WriteLog("to nobody");
    EXPECT_FALSE(std::filesystem::exists("QVNETSDK_LOG.txt"));
    Switch(1, 0);
    WriteLog("%s", std::string(600, 'x').c_str());
    // "[netsdk][2026-01-02 03:04:05][Thread 12] xxx"
    EXPECT_EQ(m_strShown.substr(0, 9), "[netsdk][");
    EXPECT_EQ(m_strShown.substr(28, 9), "][Thread ");
    EXPECT_EQ(m_strShown.substr(m_strShown.find("] x")), "] " + std::string(511, 'x') + "\r\n");
    Switch(0, 1);
    WriteLog("one");
    CloseLogFile();
    WriteLog("two");
    EXPECT_TRUE(File().find("one\r\n") < File().find("two\r\n"));
}

TEST_F(Log, EmptiesTheFileAfterEvery20000Lines) {
    Switch(0, 1);
    WriteLog("oldest");
    for (int i = 0; i < 20000; ++i)
        WriteLog("line");
    EXPECT_EQ(File().find("oldest"), std::string::npos);
    WriteLog("latest");
    EXPECT_NE(File().find("latest"), std::string::npos);
}

TEST(Settings, AreReplacedByTheEnvironmentOrTheProgram) {
    EXPECT_EQ(GetSetting("test.key", "built in"), "built in");
    setenv("QVNET_TEST_KEY", "outside", 1);
    EXPECT_EQ(GetSetting("test.key", "built in"), "outside");
    SetSetting("test.key", "12");
    EXPECT_EQ(GetSettingNumber("test.key", 5), 12);
    ClearSetting("test.key");
    EXPECT_EQ(GetSettingNumber("test.key", 5), 5);
    unsetenv("QVNET_TEST_KEY");
}

TEST(IdPool, CountsThroughItsRangeAndSkipsWhatIsUsed) {
    CIdPool down(3, 1);
    EXPECT_EQ(down.Alloc(), 3);
    EXPECT_EQ(down.Alloc(), 2);
    EXPECT_TRUE(down.Free(3));
    EXPECT_FALSE(down.Free(3));
    EXPECT_EQ(down.Alloc(), 1);
    EXPECT_EQ(down.Alloc(), 3);
    EXPECT_EQ(down.Alloc(), 0);
    EXPECT_TRUE(down.Free(2));
    EXPECT_TRUE(down.Reserve(2));
    EXPECT_FALSE(down.Reserve(2));
    EXPECT_FALSE(down.Reserve(4));
}

}  // namespace
