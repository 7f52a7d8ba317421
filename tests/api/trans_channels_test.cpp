#include <atomic>
#include <future>
#include <map>
#include <set>

#include "api/f6_test.h"
#include "simulator/echo_channels.h"

namespace {

using namespace std::string_literals;

class TransChannels : public F6DeviceTest {
  protected:
    TransChannels() {
        CEchoChannels::Teach(m_device);
        Holds("Comm", kPorts);
    }
    ~TransChannels() override {
        QVNET_Logout(m_lLoginID);
        EXPECT_THAT(m_device.GetFaults(), testing::IsEmpty());
    }

    static constexpr char kPorts[] =
        "[{'Port':7,'Attribute':[14400,9,'odd','1'],'ProtocolName':'A name longer than its field','Own':[1]},"
        "{'Address':3,'Attribute':[300,5,'None','1'],'Own':2}]";

    int32_t OpenPort(int32_t nPort) { return QVNET_CreateTransComChannel(m_lLoginID, nPort, 4, 8, 1, 3, OnData, this); }
    int32_t OpenF6Port(int32_t nIndex) {
        const TransComParamV30 port{nIndex, 9, {}, 3, 2, 4, 9};
        return QVNET_CreateTransComChannelV30(m_lLoginID, &port, OnData, this);
    }
    int32_t OpenTunnel() { return QVNET_OpenTunnel(m_lLoginID, 5, OnData, this); }
    uint8_t GetLastTunnel() const { return m_device.GetRequests(0x44).back().Get8(20); }

    using Send = int32_t (*)(int32_t, const void*, int32_t);
    static int32_t Write(Send pSend, int32_t lHandle, const std::string& strData) {
        return pSend(lHandle, strData.data(), static_cast<int32_t>(strData.size()));
    }

    std::string GetReceived(int32_t lHandle) {
        std::lock_guard lock(m_mutex);
        return m_received[lHandle];
    }
    testing::AssertionResult Receives(int32_t lHandle, const std::string& strAll) {
        Await([&] { return GetReceived(lHandle).size() >= strAll.size(); });
        if (GetReceived(lHandle) == strAll) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "got " << GetReceived(lHandle).substr(0, 200);
    }

    static void OnData(int32_t lLoginID, int32_t lHandle, const uint8_t* pData, uint32_t dwSize, void* pUser) {
        auto& test = *static_cast<TransChannels*>(pUser);
        const std::string strData(reinterpret_cast<const char*>(pData), dwSize);
        EXPECT_EQ(lLoginID, test.m_lLoginID);
        EXPECT_GT(dwSize, 0U);
        if (test.m_react) test.m_react(lHandle, strData);
        std::lock_guard lock(test.m_mutex);
        test.m_received[lHandle] += strData;
    }

    std::function<void(int32_t lHandle, const std::string& strData)> m_react;
    std::mutex m_mutex;
    std::map<int32_t, std::string> m_received;
};

TEST_F(TransChannels, ASerialPortIsSetUpSwitchedAndClosed) {
    const int32_t lChannel = OpenPort(1);
    EXPECT_EQ(Write(QVNET_SendTransComData, lChannel, "a\0b"s), 1);
    EXPECT_TRUE(Receives(lChannel, "a\0b"s));
    EXPECT_EQ(QVNET_DestroyTransComChannel(lChannel), 1);
    const std::string kHeaders[] = {"\2\1\4\x08\1\3\1"s, "\1\3\4\x08\1\3\1"s, "\1\2\0\0\0\0\0"s, "\1\3\4\x08\1\3\0"s};
    for (size_t i = 0; i < std::size(kHeaders); ++i)
        EXPECT_EQ(m_device.WaitFor(0x20, i + 1).GetHeader(8, 7), kHeaders[i]) << i;
    EXPECT_EQ(QVNET_DestroyTransComChannel(lChannel), 0);
    EXPECT_EQ(Write(QVNET_SendTransComData, lChannel, "late"), 0);
    EXPECT_EQ(FailureOf(QVNET_CreateTransComChannel(0, 0, 0, 0, 0, 0, nullptr, nullptr)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_CreateTransComChannel(1, 0, 0, 0, 0, 0, nullptr, nullptr)), QVNET_ERROR_FAILED);
}

TEST_F(TransChannels, AnOlderDeviceGetsTheLineInItsOwnNumbers) {
    CSimulatedDevice device({.features = {}});
    const int32_t lLoginID = LogIn(device);
    const auto open = [&](TransComParamV30 port) {
        return FailureOf(QVNET_CreateTransComChannelV30(lLoginID, &port, nullptr, nullptr));
    };
    EXPECT_EQ(open({5, 1, {}, 3, 0, 4, 5}), 1U);
    EXPECT_EQ(device.WaitFor({0x20, 1}).GetHeader(8, 6), "\2\1\4\x08\1\3");
    EXPECT_EQ(open({5, 0, {}, 4, 2, 2, 2}), 1U);
    EXPECT_EQ(device.WaitFor({0x20, 1}, 2).GetHeader(8, 6), "\1\1\1\4\3\2");
    EXPECT_EQ(open({0, 0, {}, 3, 0, 0, 1}), QVNET_ERROR_NOT_SUPPORTED);
    EXPECT_EQ(open({-1, 0, {}, 3, 0, 0, 5}), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_CreateTransComChannelV30(lLoginID, nullptr, nullptr, nullptr)), QVNET_ERROR_PARAMETER);
}

TEST_F(TransChannels, ReadsTheParametersOfAPort) {
    std::vector<char> params(QVNET_TRANS_COM_PARAMS_SIZE);
    const auto query = [&](void* pParams) { return FailureOf(QVNET_QueryTransComParams(m_lLoginID, 1, pParams, 0)); };
    m_device.SetAnswer(0x20, 5, std::string(52, 'p'));
    EXPECT_EQ(query(params.data()), 1U);
    EXPECT_THAT(params, testing::Each('p'));
    EXPECT_EQ(m_device.WaitFor({0x20, 5}).Get8(8), 3);
    EXPECT_EQ(query(nullptr), QVNET_ERROR_PARAMETER);
    m_device.SetAnswer(0x20, 5, "few");
    EXPECT_EQ(query(params.data()), 1U);
    EXPECT_EQ(std::string(params.begin(), params.end()), "few" + std::string(49, '\0'));
    m_device.SetAnswer(0x20, 5, std::string(53, 'q'));
    EXPECT_EQ(query(params.data()), QVNET_ERROR_BUFFER_TOO_SMALL);
    m_device.Disturb(0x20, {.refusal = 1});
    EXPECT_EQ(query(params.data()), QVNET_ERROR_FAILED);
}

TEST_F(TransChannels, AnF6PortChangesOnlyItsOwnEntry) {
    const int32_t lChannel = OpenF6Port(1);
    ASSERT_GT(lChannel, 0);
    EXPECT_TRUE(
        WasSent("configManager.setConfig",
                "{'params':{'name':'Comm','table':["
                "{'Port':7,'Attribute':[14400,9,'odd','1'],'ProtocolName':'A name longer than its field',"
                "'Own':[1]},"
                "{'Port':1,'Address':3,'Attribute':[115200,8,'Space','2'],'ProtocolName':'Transcom','Own':2}]}}"));
    EXPECT_TRUE(WasSent("devComm.open", "{'channel':1}"));
    const std::string strLong(70000, 'x');
    EXPECT_EQ(Write(QVNET_SendTransComData, lChannel, strLong), 1);
    EXPECT_TRUE(WasSent("devComm.write", "{'channel':1,'params':{'length':70000}}"));
    EXPECT_TRUE(Receives(lChannel, strLong));
    Refuses("devComm.write");
    EXPECT_EQ(Write(QVNET_SendTransComData, lChannel, "no"), 0);
    EXPECT_EQ(QVNET_SendTransComData(lChannel, nullptr, 5), 0);
    Refuses("devComm.close");
    EXPECT_EQ(QVNET_DestroyTransComChannel(lChannel), 1);
    EXPECT_TRUE(WasSent("devComm.close", "{'channel':1}"));

    EXPECT_EQ(FailureOf(OpenF6Port(2)), QVNET_ERROR_PARAMETER);
    Refuses("devComm.open");
    EXPECT_EQ(OpenF6Port(0), 0);
    Refuses("configManager.setConfig");
    EXPECT_EQ(FailureOf(OpenF6Port(0)), QVNET_ERROR_FAILED);
    Refuses("configManager.getConfig");
    EXPECT_EQ(FailureOf(OpenF6Port(0)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(m_device.CountRequests("devComm.open"), 2U);
}

TEST_F(TransChannels, ARefusedOpenLeavesAnF6PortToItsOwner) {
    const int32_t lChannel = OpenF6Port(1);
    Refuses("devComm.open");
    EXPECT_EQ(OpenF6Port(1), 0);
    m_device.Push(CEchoChannels::F6Data(1, "mine"));
    EXPECT_TRUE(Receives(lChannel, "mine"));

    m_device.On("devComm.open", F6Reply(R"({"result":true})"));
    const int32_t lNext = OpenF6Port(1);
    m_device.Push(CEchoChannels::F6Data(1, "next"));
    EXPECT_TRUE(Receives(lNext, "next"));
}

TEST_F(TransChannels, APortStaysOpenForWhoeverHasOpenedItLast) {
    const auto closesPort = [](const CDeviceRequest& request) {
        return request.m_strName == "devComm.close" ||
               (request.GetCommand() == 0x20 && request.Get8(9) == 3 && request.Get8(14) == 0);
    };
    for (const bool bF6 : {false, true}) {
        const auto open = [&] { return bF6 ? OpenF6Port(1) : OpenPort(1); };
        const int32_t lOlder = open(), lNewer = open();
        EXPECT_EQ(QVNET_DestroyTransComChannel(lOlder), 1);
        EXPECT_EQ(Write(QVNET_SendTransComData, lNewer, "mine"), 1);
        EXPECT_TRUE(Receives(lNewer, "mine"));
        EXPECT_EQ(m_device.CountRequests(closesPort), 0U);
        EXPECT_EQ(QVNET_DestroyTransComChannel(lNewer), 1);
        m_device.WaitFor(closesPort);
        m_device.ForgetRequests();
    }
}

TEST_F(TransChannels, APortGetsNoBytesOfAnother) {
    const int32_t lPort = OpenPort(1);
    m_device.Push({CEchoChannels::SerialData(0, "first"), CEchoChannels::SerialData(2, "third"),
                   CEchoChannels::SerialData(1, "own")});
    EXPECT_TRUE(Receives(lPort, "own"));
}

TEST_F(TransChannels, EachOfManyGetsItsOwnBytesInOrder) {
    const std::pair<int32_t, Send> kChannels[] = {
        {OpenPort(0), QVNET_SendTransComData},   {OpenPort(1), QVNET_SendTransComData},
        {OpenF6Port(0), QVNET_SendTransComData}, {OpenF6Port(1), QVNET_SendTransComData},
        {OpenTunnel(), QVNET_TunnelSend},        {OpenTunnel(), QVNET_TunnelSend}};
    std::vector<std::jthread> writers;
    for (const auto& channel : kChannels) {
        writers.emplace_back([this, channel] {
            std::string strAll;
            for (int i = 0; i < 100; ++i) {
                const std::string strData = std::to_string(channel.first) + "/" + std::to_string(i) + " ";
                ASSERT_EQ(Write(channel.second, channel.first, strData), 1);
                strAll += strData;
            }
            EXPECT_TRUE(Receives(channel.first, strAll));
        });
    }
}

TEST_F(TransChannels, ATunnelIsFoundByItsLogin) {
    const int32_t lPort = OpenPort(0);
    EXPECT_EQ(Write(QVNET_TunnelSend, m_lLoginID, "none"), 0);
    const int32_t lFirst = OpenTunnel();
    const int32_t lSecond = OpenTunnel();
    EXPECT_EQ(Write(QVNET_TunnelSend, m_lLoginID, "one"), 1);
    EXPECT_TRUE(Receives(lFirst, "one"));
    EXPECT_EQ(QVNET_CloseTunnel(lFirst), 1);
    EXPECT_EQ(Write(QVNET_TunnelSend, m_lLoginID, "two"), 1);
    EXPECT_TRUE(Receives(lSecond, "two"));
    EXPECT_EQ(GetReceived(lPort), "");

    std::set<uint32_t> serials;
    std::string strSent;  // the operation, the type, and which tunnel
    const auto requests = m_device.GetRequests(0x44);
    for (const CDeviceRequest& request : requests) {
        serials.insert(request.Get32(9));
        const auto nTunnel = static_cast<uint8_t>(request.Get8(20) - requests[0].Get8(20));
        strSent += std::to_string(request.Get8(8) * 100 + request.Get8(16) * 10 + nTunnel) + " ";
    }
    EXPECT_EQ(strSent, "150 151 250 350 251 ");
    EXPECT_EQ(serials.size(), 5U);

    EXPECT_EQ(QVNET_CloseTunnel(lFirst), 0);
    EXPECT_EQ(FailureOf(QVNET_TunnelSend(lSecond, nullptr, 1)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_TunnelSend(lSecond, "x", 0)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_OpenTunnel(0, 0, nullptr, nullptr)), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(TransChannels, ATunnelHearsRefusalsAndSilence) {
    const int32_t lTunnel = OpenTunnel();
    m_device.On(0x44, [](const CDeviceRequest& request) {
        return CEchoChannels::TunnelData(request.Get8(20), "both").Set32(9, request.Get32(9));
    });
    EXPECT_EQ(FailureOf(Write(QVNET_TunnelSend, lTunnel, "x")), QVNET_ERROR_FAILED);
    EXPECT_TRUE(Receives(lTunnel, "both"));  // although it has ended the request
    m_device.On(0x44, [](const CDeviceRequest& request) { return CDeviceFrame(request).Set8(8, 1); });
    EXPECT_EQ(OpenTunnel(), 0);

    NetworkParam network{};
    network.nWaitTime = 50;
    QVNET_SetNetworkParam(&network);
    m_device.Disturb(0x44, {.nCopies = 0});
    EXPECT_EQ(FailureOf(Write(QVNET_TunnelSend, lTunnel, "x")), QVNET_ERROR_NO_ANSWER);
    EXPECT_EQ(QVNET_CloseTunnel(lTunnel), 1);
    EXPECT_EQ(Write(QVNET_TunnelSend, m_lLoginID, "x"), 0);  // the refused one hasn't stayed
    m_device.WaitFor(0x44, 5);
    EXPECT_EQ(m_device.CountRequests(0x44), 5U);
}

TEST_F(TransChannels, NoTwoTunnelsShareANumber) {
    std::map<uint8_t, int32_t> tunnels;
    for (int i = 0; i < 256; ++i) {
        const int32_t lTunnel = OpenTunnel();
        tunnels[GetLastTunnel()] = lTunnel;
        m_device.ForgetRequests();
    }
    ASSERT_EQ(tunnels.size(), 256U);
    EXPECT_EQ(OpenTunnel(), 0);
    EXPECT_EQ(QVNET_CloseTunnel(tunnels[200]), 1);
    const int32_t lNew = OpenTunnel();
    EXPECT_EQ(GetLastTunnel(), 200);
    m_device.Push({CEchoChannels::TunnelData(200, "new"), CEchoChannels::TunnelData(201, "old")});
    EXPECT_TRUE(Receives(lNew, "new"));
    EXPECT_TRUE(Receives(tunnels[201], "old"));
}

TEST_F(TransChannels, AnswersAndClosesFromInsideTheCallback) {
    std::atomic<int32_t> lTunnel{0};
    m_react = [&](int32_t lHandle, const std::string& strData) {
        const bool bTunnel = lHandle == lTunnel;
        if (strData == "ping") {
            EXPECT_EQ(Write(bTunnel ? QVNET_TunnelSend : QVNET_SendTransComData, lHandle, "pong"), 1);
        } else {
            EXPECT_EQ((bTunnel ? QVNET_CloseTunnel : QVNET_DestroyTransComChannel)(lHandle), 1);
        }
    };
    lTunnel = OpenTunnel();
    const int32_t lPort = OpenPort(0), lF6Port = OpenF6Port(1);
    m_device.Push({CEchoChannels::TunnelData(GetLastTunnel(), "ping"), CEchoChannels::SerialData(0, "ping")});
    m_device.Push(CEchoChannels::F6Data(1, "ping"));
    for (const int32_t lHandle : {lTunnel.load(), lPort, lF6Port})
        EXPECT_TRUE(Receives(lHandle, "pingpong"));
}

TEST_F(TransChannels, ACloseWaitsForTheCallbackAndDropsTheRest) {
    std::promise<void> leave;
    m_react = [&, left = leave.get_future().share()](int32_t, const std::string& strData) {
        m_events.Add(strData);
        left.wait();
    };
    const int32_t lPort = OpenPort(0), lOther = OpenPort(1);
    m_device.Push({CEchoChannels::SerialData(0, "first"), CEchoChannels::SerialData(0, "second"),
                   CEchoChannels::SerialData(1, "other")});
    EXPECT_TRUE(m_events.AwaitEvent("first"));
    auto closed = std::async(std::launch::async, QVNET_DestroyTransComChannel, lPort);
    EXPECT_TRUE(Await([&] { return QVNET_SendTransComData(lPort, nullptr, 0) == 0; }));
    EXPECT_EQ(closed.wait_for(100ms), std::future_status::timeout);
    leave.set_value();
    EXPECT_EQ(closed.get(), 1);
    EXPECT_TRUE(Receives(lOther, "other"));
    EXPECT_EQ(GetReceived(lPort), "first");
}

TEST_F(TransChannels, ACloseWaitsAlsoWhenTheLibraryHasFreedTheHandle) {
    std::promise<void> leave;
    m_react = [&, left = leave.get_future().share()](int32_t lHandle, const std::string&) {
        QVNET_CloseTunnel(lHandle);
        m_events.Add("closed");
        left.wait();
    };
    const int32_t lTunnel = OpenTunnel();
    m_device.Push(CEchoChannels::TunnelData(GetLastTunnel(), "last"));
    EXPECT_TRUE(m_events.AwaitEvent("closed"));
    auto closed = std::async(std::launch::async, QVNET_CloseTunnel, lTunnel);
    EXPECT_EQ(closed.wait_for(100ms), std::future_status::timeout);
    leave.set_value();
    EXPECT_EQ(closed.get(), 0);
    EXPECT_EQ(GetReceived(lTunnel), "last");
}

TEST_F(TransChannels, WhatWaitsForASlowCallbackIsLimited) {
    constexpr size_t kFrame = 256 << 10, kKept = 1 + 128;  // the one in the callback, and 32 MiB
    NetworkParam network{};
    network.nWaitTime = 60000;  // an answer comes behind all of that
    QVNET_SetNetworkParam(&network);
    std::promise<void> leave;
    m_react = [&, left = leave.get_future().share()](int32_t, const std::string&) {
        m_events.Add("called");
        left.wait();
    };
    const int32_t lOther = OpenTunnel(), lTunnel = OpenTunnel();
    const std::string strFrame(kFrame, 'x');
    EXPECT_EQ(Write(QVNET_TunnelSend, lTunnel, strFrame), 1);
    EXPECT_TRUE(m_events.AwaitEvent("called"));
    m_device.Push(CFrames(kKept + 5, CEchoChannels::TunnelData(GetLastTunnel(), strFrame)));
    EXPECT_EQ(Write(QVNET_TunnelSend, lOther, "other"), 1);
    leave.set_value();
    EXPECT_TRUE(Receives(lOther, "other"));
    EXPECT_EQ(GetReceived(lTunnel).size(), kKept * kFrame);
    EXPECT_EQ(Write(QVNET_TunnelSend, lTunnel, "more"), 1);
    EXPECT_TRUE(Await([&] { return GetReceived(lTunnel).ends_with("more"); }));
}

TEST_F(TransChannels, EndWithTheConnectionAndWithTheLogin) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const int32_t lOldPort = OpenPort(0), lOldTunnel = OpenTunnel();
    m_device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    EXPECT_EQ(QVNET_DestroyTransComChannel(lOldPort) + QVNET_CloseTunnel(lOldTunnel), 0);

    const int32_t lPort = OpenPort(0), lTunnel = OpenTunnel();
    std::jthread writer([&] {
        while (Write(QVNET_TunnelSend, lTunnel, "t") && Write(QVNET_SendTransComData, lPort, "s")) {
        }
    });
    EXPECT_TRUE(Await([&] { return GetReceived(lPort).size() > 20; }));
    QVNET_Logout(m_lLoginID);
    const std::string strAll = GetReceived(lPort) + GetReceived(lTunnel);
    writer.join();
    EXPECT_EQ(QVNET_DestroyTransComChannel(lPort) + QVNET_CloseTunnel(lTunnel), 0);
    EXPECT_EQ(GetReceived(lPort) + GetReceived(lTunnel), strAll);
}

}  // namespace
