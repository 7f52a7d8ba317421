// Live views: what the device is asked, and the ways on which a stream comes.
#include <netinet/tcp.h>

#include <future>
#include <optional>

#include "api/live_test.h"
#include "api/own_network.h"
#include "framework/sdk_data_center.h"

namespace {

using media_test::Bytes;
using testing::ElementsAre;

class LiveStreams : public ApiTest {};

std::vector<std::string> GetVideoCalls(const CSimulatedDevice& device) {
    std::vector<std::string> calls;
    for (const CDeviceRequest& call : device.GetRequests(0xF6)) {
        if (!call.m_strName.starts_with("devVideoInput.")) continue;
        EXPECT_TRUE(call.GetJson()["channel"].IsAbsent());
        calls.push_back(call.m_strName.substr(14) + " " + std::to_string(call.GetJson()["sessionId"].Or(0)));
    }
    return calls;
}

TEST_F(LiveStreams, PlayTypesOnTheWire) {
    const struct {
        uint8_t nChannels;
        int32_t nPlayType, nChannel;
        int nSwitched, nStream, nPictures, nGroup;  // no channel is switched on for a combined view
    } kCases[] = {
        {3, 0, 2, 2, 0, 0, 0},      {3, 1, 77, -1, 0, 4, 0},     {3, 2, 0, 0, 0, 0, 0},     {3, 3, 1, 1, 1, 0, 0},
        {3, 4, 1, 1, 2, 0, 0},      {3, 5, 1, 1, 3, 0, 0},       {3, 6, 3, -1, 0, 1, 3},    {3, 13, -5, -1, 0, 0, 0},
        {40, 1, 0, -1, 0, 40, 0},   {40, 0, 35, 35, 0, 0, 0},    {40, 7, 9, -1, 0, 4, 2},   {40, 8, 17, -1, 0, 8, 2},
        {40, 9, 27, -1, 0, 9, 3},   {40, 10, 40, -1, 0, 16, 2},  {40, 11, 13, -1, 0, 6, 2}, {40, 12, 13, -1, 0, 12, 1},
        {40, 14, 33, -1, 0, 32, 1}, {40, 10005, 9, -1, 0, 4, 2}, {10, 1, 0, -1, 0, 16, 0},  {70, 0, 63, 63, 0, 0, 0},
        {70, 1, 0, -1, 0, 70, 0},
    };
    std::optional<CLiveDevice> live;
    int32_t lLoginID = 0;
    for (const auto& row : kCases) {
        SCOPED_TRACE(std::to_string(row.nPlayType) + " of " + std::to_string(row.nChannels));
        if (!live || live->device.GetSettings().nChannels != row.nChannels) {
            QVNET_Logout(lLoginID);
            lLoginID = live.emplace(false, CDeviceSettings{.nChannels = row.nChannels}).LogIn();
        }
        live->device.ForgetRequests();
        CViewer(lLoginID, row.nChannel, row.nPlayType).GetHandle();
        std::string strSwitches(16, '\0');
        const CDeviceRequest start = live->device.WaitFor(0x11), stop = live->device.WaitFor(0x11, 2);
        EXPECT_EQ(stop.GetHeader(8, 24), std::string(24, '\0'));
        if (row.nSwitched >= 0)
            strSwitches[static_cast<size_t>(row.nSwitched % 16)] = char(1 << 2 * (row.nSwitched / 16));
        EXPECT_EQ(start.GetHeader(8, 24), strSwitches + char(row.nPictures) + char(row.nGroup) + std::string(6, '\0'));
        EXPECT_EQ(start.GetBody(), std::string(std::min<size_t>(row.nChannels, 64), char(row.nStream)));
        EXPECT_EQ(live->device.WaitFor(0x80).Get8(9), row.nStream);
    }
    for (const auto& [nPlayType, nChannel] : {std::pair(0, 70), {3, -1}, {6, 71}, {15, 0}, {9999, 0}, {-1, 0}}) {
        EXPECT_EQ(QVNET_RealPlayEx(lLoginID, nChannel, nullptr, nPlayType), 0);
        EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    }
    EXPECT_EQ(QVNET_RealPlay(lLoginID, 64, nullptr), 0) << "the device can't be told";
    QVNET_Logout(lLoginID);
    EXPECT_EQ(QVNET_RealPlay(lLoginID, 0, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(LiveStreams, EachStreamReachesItsViews) {
    const struct {
        bool bF6;
        int32_t nLoginType;
        uint8_t nVersion;
        size_t nLinks;
    } kWays[] = {{false, QVNET_LOGIN_ADDRESS, 6, 2},
                 {true, QVNET_LOGIN_ADDRESS, 6, 2},
                 {false, QVNET_LOGIN_ADDRESS, 4, 0},
                 {false, QVNET_LOGIN_ADDRESS_OLD, 6, 0},
                 {true, QVNET_LOGIN_ADDRESS_OLD, 6, 0}};
    for (const auto& way : kWays) {
        SCOPED_TRACE(&way - kWays);
        CLiveDevice live(way.bF6, {.nVersion = way.nVersion, .bClaimWait = true});
        const int32_t lLoginID = live.LogIn(way.nLoginType);
        {
            CViewer main(lLoginID, 1), sub(lLoginID, 1, QVNET_PLAY_SUB_2), other(lLoginID, 3);
            CViewer combined(lLoginID, 4, QVNET_PLAY_MULTI_4);  // of the group 1
            const CAsked start = way.bF6 ? CAsked("devVideoInput.setup") : CAsked(0x11);
            {
                CViewer same(lLoginID, 1);
                live.cameras.Send({1, 0}, MakeLiveBytes(1));
                EXPECT_TRUE(same.Gets(MakeLiveBytes(1)));
                EXPECT_TRUE(main.Gets(MakeLiveBytes(1)));
            }
            live.Sync(lLoginID);
            EXPECT_EQ(live.device.CountRequests(start), 4U);
            EXPECT_EQ(live.device.CountLinks(CDeviceLink::kMedia), way.nLinks);
            live.cameras.Send({1, 2}, MakeLiveBytes(2), 7000);
            live.cameras.Send({3, 0}, MakeLiveBytes(3, 100), 1);
            live.cameras.Send({4, 0}, MakeLiveBytes(4));
            live.cameras.Send({1, 0}, MakeLiveBytes(5, 200000), 70000);
            EXPECT_TRUE(sub.Gets(MakeLiveBytes(2)));
            EXPECT_TRUE(other.Gets(MakeLiveBytes(3, 100)));
            EXPECT_TRUE(combined.Gets(MakeLiveBytes(4)));
            EXPECT_TRUE(main.Gets(MakeLiveBytes(5, 200000)));
        }
        EXPECT_TRUE(live.cameras.AwaitStreams(way.bF6 ? 0 : 1));  // the stop of a combined view can't be told
        EXPECT_TRUE(live.cameras.AwaitSessions(0));
        QVNET_Logout(lLoginID);
    }
}

// A device that was busy during the login may say later how much F6 it speaks. What runs can't end in another form.
TEST_F(LiveStreams, KeepTheFormThatTheLoginHasFound) {
    CLiveDevice live;
    const int32_t lLoginID = live.LogIn();
    std::optional<CViewer> first(std::in_place, lLoginID, 1);
    live.device.SetF6("Global.getCaps", R"({"caps":["devVideoInput"]})");
    F6_GLOBAL_CAPS caps{};
    EXPECT_EQ(QVNET_F6_GetGlobalCaps(lLoginID, &caps, 30000), 1);
    EXPECT_EQ(caps.byGroup[QVNET_F6_GROUP_LIVE_VIDEO], 1);
    {
        const CViewer second(lLoginID, 1);
        first.reset();
        EXPECT_TRUE(live.cameras.AwaitStreams(1));
    }
    EXPECT_TRUE(live.cameras.AwaitStreams(0));
    EXPECT_THAT(GetVideoCalls(live.device), testing::IsEmpty());
}

TEST_F(LiveStreams, AFrameBelongsToItsLinkAndCountsOnce) {
    CLiveDevice live;
    const int32_t lLoginID = live.LogIn();
    CViewer first(lLoginID, 2), second(lLoginID, 2), combined(lLoginID, 0, QVNET_PLAY_MULTI);
    live.device.WaitForLinks(CDeviceLink::kMedia, 1);
    EXPECT_EQ(QVNET_GetStatiscFlux(lLoginID, 0), 0U);
    EXPECT_EQ(QVNET_GetStatiscFlux(0, second.GetHandle()), 0U);

    live.device.PushMedia(2, {CDeviceFrame(0xBC, "no stream").Set8(24, 3), CDeviceFrame(0xBC, "unseen").Set8(24, 5),
                              CDeviceFrame(0xBC), CDeviceFrame(0xBC, "mine").Set8(8, 99)});
    live.device.Push(CDeviceFrame(0xBC, "all").Set8(8, 99).Set8(24, 6));
    EXPECT_TRUE(second.Gets(media_test::Text("mine")));
    EXPECT_TRUE(combined.Gets(media_test::Text("all")));
    EXPECT_EQ(QVNET_GetStatiscFlux(lLoginID, 0), 7U + 2 * 32);
    EXPECT_EQ(QVNET_GetStatiscFlux(0, second.GetHandle()), 4U + 32);
    EXPECT_EQ(QVNET_GetStatiscFlux(0, second.GetHandle()), 0U);
    EXPECT_EQ(QVNET_GetStatiscFlux(0, 77), 0xFFFFFFFF);
    EXPECT_EQ(QVNET_GetStatiscFlux(77, 0), 0xFFFFFFFF);
}

TEST_F(LiveStreams, OverLinksThatTheDeviceOpens) {
    for (const bool bQuick : {true, false}) {
        CLiveDevice live(false, {.bQuick = bQuick});
        const uint16_t nPort = FindFreePort();
        const int32_t lServerID = QVNET_ListenServer("127.0.0.1", nPort, 0, CEvents::OnService, &m_events);
        live.device.Register(nPort);
        ASSERT_TRUE(m_events.AwaitEvent("server " + std::to_string(lServerID) + " 1 127.0.0.1 SIM0000001"));
        const int32_t lLoginID = QVNET_LoginEx("", 0, "admin", "simulated", 8, "SIM0000001", nullptr, nullptr);

        SetWaitTime(400);
        EXPECT_EQ(QVNET_RealPlay(lLoginID, 0, nullptr), 0) << "without its link";
        SetWaitTime(20000);
        const CDeviceRequest stop = live.device.WaitFor(0x11, 2);
        EXPECT_EQ(stop.GetHeader(8, 24) + stop.GetBody(), std::string(24 + 4, '\0')) << "nothing streams on";
        live.cameras.DialFor(nPort);
        {
            CViewer viewer(lLoginID, 2);
            live.cameras.Send({2, 0}, MakeLiveBytes(1));
            EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
            if (!bQuick) {
                const int nLink = live.device.RegisterSub(nPort, 2, 2);
                live.device.WaitForLinks(CDeviceLink::kMedia, 1);  // the old one has been closed
                live.device.PushTo(nLink, CDeviceFrame(0xBC, "new link"));
                EXPECT_TRUE(viewer.Gets(media_test::Text("new link")));
            }
        }
        QVNET_StopListenServer(lServerID);
    }
}

TEST_F(LiveStreams, AnOldDeviceThatHasRegisteredStreamsOnItsMainLink) {
    CLiveDevice live(false, {.nVersion = 4});
    const uint16_t nPort = FindFreePort();
    const int32_t lServerID = QVNET_ListenServer("127.0.0.1", nPort, 0, CEvents::OnService, &m_events);
    live.device.Register(nPort);
    ASSERT_TRUE(m_events.AwaitEvent("server " + std::to_string(lServerID) + " 1 127.0.0.1 SIM0000001"));
    const int32_t lLoginID = QVNET_LoginEx("", 0, "admin", "simulated", 8, "SIM0000001", nullptr, nullptr);
    {
        CViewer viewer(lLoginID, 2);
        live.cameras.Send({2, 0}, MakeLiveBytes(1));
        EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
    }
    QVNET_StopListenServer(lServerID);
}

TEST_F(LiveStreams, ChannelsWhoseLinksTakeTooLongGetThemWithTheirViews) {
    CLiveDevice live(false, {.nChannels = 64, .bQuick = false, .bClaimWait = true});
    live.device.Disturb(0xF1, {.nCopies = 0});  // each claim is waited for, a tenth of a second
    const CLoginResult login = ::LogIn(MakeLogin(live.device), 4000);
    ASSERT_GT(login.lLoginID, 0) << login.error.szText;
    EXPECT_LT(live.device.CountLinks(CDeviceLink::kMedia), 64U);
    CViewer first(login.lLoginID, 0), last(login.lLoginID, 63);
    live.cameras.Send({0, 0}, MakeLiveBytes(1));
    live.cameras.Send({63, 0}, MakeLiveBytes(2));
    EXPECT_TRUE(first.Gets(MakeLiveBytes(1)));
    EXPECT_TRUE(last.Gets(MakeLiveBytes(2)));
}

// The last ones wait for more than a second, though nothing hangs.
TEST_F(LiveStreams, ManyViewsAtOnceOpenTheirLinksOneAfterTheOther) {
    constexpr uint8_t kViews = 20;
    std::atomic<size_t> nClaimed{0}, nMostOpen{0};
    CLiveDevice live(false, {.nChannels = kViews, .bClaimWait = true});
    const int32_t lLoginID = live.LogIn();
    live.device.On(0xF1, [&](const CDeviceRequest&) {
        nMostOpen = std::max<size_t>(nMostOpen, live.device.CountLinks(CDeviceLink::kNew) - nClaimed++);
        return CFrames();  // so each claim is waited for, a tenth of a second
    });
    SetWaitTime(20000);
    std::vector<std::jthread> views;
    for (int i = 0; i < kViews; ++i)
        views.emplace_back([=] { EXPECT_GT(QVNET_RealPlay(lLoginID, i, nullptr), 0); });
    views.clear();
    EXPECT_LT(nMostOpen, 5U);
}

TEST_F(LiveStreams, ADeviceWithoutRoomForALinkKeepsTheLoginAndTheOthers) {
    CLiveDevice live(false, {.nChannels = 4, .bQuick = false});
    const auto isLastClaim = [](const CDeviceRequest& request) {
        return request.GetCommand() == 0xF1 && request.GetHeader(12, 2) == "\x01\x04";
    };
    live.device.Disturb(isLastClaim, {.dropAfter = 0});
    const int32_t lLoginID = live.LogIn();
    CViewer viewer(lLoginID, 0);
    live.cameras.Send({0, 0}, MakeLiveBytes(1));
    EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
    EXPECT_FALSE(m_events.Has(Event("lost", lLoginID)));
}

// It may stream over the links that the login has opened for its channels.
TEST_F(LiveStreams, AnOldDeviceThatClosesALinkInUseIsAskedAgain) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    CLiveDevice live(false, {.nVersion = 4, .bQuick = false});
    const int32_t lLoginID = live.LogIn();
    CViewer viewer(lLoginID, 2);
    live.cameras.Send({2, 0}, MakeLiveBytes(1));
    EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
    for (const CDeviceLink& link : live.device.GetLinks()) {
        if (link.eKind == CDeviceLink::kMedia && link.nChannel == 2) live.device.DropLink(link.nId);
    }
    EXPECT_TRUE(m_events.AwaitEvent(Event("back", lLoginID)));
    live.cameras.Send({2, 0}, MakeLiveBytes(2));
    EXPECT_TRUE(viewer.Gets(MakeLiveBytes(2)));
}

TEST_F(LiveStreams, GoOnUntilTheReconnectionWhenAnotherLinkIsLost) {
    Intervals().nOfflineHoldMs = 60000;
    CLiveDevice live;
    const int32_t lLoginID = live.LogIn();
    CViewer viewer(lLoginID, 2);
    for (const CDeviceLink& link : live.device.GetLinks()) {
        if (link.eKind == CDeviceLink::kSub) live.device.DropLink(link.nId);
    }
    EXPECT_TRUE(Await([&] {  // the loss has been noticed
        const int32_t lHandle = QVNET_RealPlay(lLoginID, 1, nullptr);
        QVNET_StopRealPlay(lHandle);
        return lHandle == 0;
    }));
    live.cameras.Send({2, 0}, MakeLiveBytes(1));
    EXPECT_TRUE(viewer.Gets(MakeLiveBytes(1)));
}

// The library's ends of its connections to or from a port of this machine.
std::vector<int> FindSockets(uint16_t nPort, bool bAccepted) {
    std::vector<int> sockets;
    for (const auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
        const int nSocket = std::stoi(entry.path().filename());
        sockaddr_in address{};
        socklen_t nSize = sizeof(address);
        const auto getAddress = bAccepted ? getsockname : getpeername;
        sockaddr_in peer{};
        socklen_t nPeerSize = sizeof(peer);
        if (getpeername(nSocket, reinterpret_cast<sockaddr*>(&peer), &nPeerSize) != 0) continue;
        if (getAddress(nSocket, reinterpret_cast<sockaddr*>(&address), &nSize) != 0) continue;
        if (address.sin_family == AF_INET && ntohs(address.sin_port) == nPort) sockets.push_back(nSocket);
    }
    return sockets;
}

TEST_F(LiveStreams, ALinkThatNobodyWatchesMayClose) {
    for (const bool bF6 : {false, true}) {
        CLiveDevice live(bF6);
        const int32_t lLoginID = live.LogIn();
        for (uint32_t i = 0; i < 10; ++i) {
            {
                CViewer viewer(lLoginID, 1);
                live.cameras.Send({1, 0}, MakeLiveBytes(i));
                EXPECT_TRUE(viewer.Gets(MakeLiveBytes(i)));
            }
            for (const CDeviceLink& link : live.device.GetLinks()) {
                if (link.eKind == CDeviceLink::kMedia) live.device.DropLink(link.nId);
            }
            // The next view mustn't come before the library has noticed.
            EXPECT_TRUE(Await([&] { return FindSockets(live.device.GetPort(), false).size() == 2; }));
        }
        EXPECT_FALSE(m_events.Has(Event("lost", lLoginID)));
    }
}

// Some firewalls forget a connection that has been silent for 45 seconds.
TEST_F(LiveStreams, EveryLinkKeepsItselfAlive) {
    CLiveDevice live;
    const int32_t lLoginID = live.LogIn();
    const CViewer viewer(lLoginID, 0);
    const uint16_t nPort = FindFreePort();
    const int32_t lServerID = QVNET_ListenServer("127.0.0.1", nPort, 0, CEvents::OnService, &m_events);
    live.device.Register(nPort);
    ASSERT_TRUE(m_events.AwaitEvent("server " + std::to_string(lServerID) + " 1 127.0.0.1 SIM0000001"));
    std::vector<int> sockets = FindSockets(live.device.GetPort(), false);
    EXPECT_EQ(sockets.size(), 3U);
    const std::vector<int> accepted = FindSockets(nPort, true);
    EXPECT_EQ(accepted.size(), 1U);
    sockets.insert(sockets.end(), accepted.begin(), accepted.end());
    for (const int nSocket : sockets) {
        const auto getOption = [nSocket](int nLevel, int nOption) {
            int nValue = 0;
            socklen_t nSize = sizeof(nValue);
            getsockopt(nSocket, nLevel, nOption, &nValue, &nSize);
            return nValue;
        };
        EXPECT_EQ(getOption(SOL_SOCKET, SO_KEEPALIVE), 1);
        EXPECT_LE(getOption(IPPROTO_TCP, TCP_KEEPIDLE), 20);
        // As long as the main link's heartbeats may go unanswered.
        EXPECT_GE(getOption(IPPROTO_TCP, TCP_KEEPINTVL) * getOption(IPPROTO_TCP, TCP_KEEPCNT), 60);
        EXPECT_GE(getOption(IPPROTO_TCP, TCP_KEEPCNT), 10) << "a line that loses packets soon loses three in a row";
    }
    QVNET_StopListenServer(lServerID);
}

// The listening server holds it, too.
TEST_F(LiveStreams, ALinkThatTheDeviceHasOpenedEndsSoonAfterTheLogin) {
    if (!IsInOwnNetwork()) return;
    Intervals().nRemovalHoldMs = 100;
    CLiveDevice live;
    const uint16_t nPort = FindFreePort();
    const int32_t lServerID = QVNET_ListenServer("127.0.0.1", nPort, 0, CEvents::OnService, &m_events);
    live.device.Register(nPort);
    ASSERT_TRUE(m_events.AwaitEvent("server " + std::to_string(lServerID) + " 1 127.0.0.1 SIM0000001"));
    const int32_t lLoginID = QVNET_LoginEx("", 0, "admin", "simulated", 8, "SIM0000001", nullptr, nullptr);
    const int32_t lPort = QVNET_CreateTransComChannel(lLoginID, 0, 4, 8, 1, 3, nullptr, nullptr);
    SwitchLoopback(false);
    EXPECT_EQ(QVNET_SendTransComData(lPort, "order", 5), 1);
    EXPECT_EQ(QVNET_Logout(lLoginID), 1);
    const auto start = std::chrono::steady_clock::now();
    EXPECT_TRUE(Await([&] { return FindSockets(nPort, true).empty(); }));
    EXPECT_LT(std::chrono::steady_clock::now() - start, 8s) << "the system gives up by itself after ten";
    SwitchLoopback(true);
    QVNET_StopListenServer(lServerID);
}

// A minute without data passes at once, for the links that are opened meanwhile.
struct CShortMinute {
    CShortMinute() { Set(50, 1000); }
    ~CShortMinute() { Set(60000, 20000); }
    static void Set(uint32_t nSilence, uint32_t nHeartbeat) {
        Intervals().nSilenceMs = nSilence;
        Intervals().nHeartbeatMs = nHeartbeat;  // and with it the looks at the links
    }
};

void WatchDatagrams(CLiveDevice& live, int32_t nLoginType) {
    live.cameras.OfferDatagrams("239.77.2.1", "239.77.2.2", 23000);
    const int32_t lLoginID = live.LogIn(nLoginType);
    const CShortMinute minute;
    CViewer main(lLoginID, 1);
    {
        CViewer sub(lLoginID, 1, QVNET_PLAY_SUB_1), third(lLoginID, 1, QVNET_PLAY_SUB_3), other(lLoginID, 2);
        live.cameras.Send({1, 1}, MakeLiveBytes(1));
        live.cameras.Send({1, 3}, MakeLiveBytes(2));
        live.cameras.Send({2, 0}, MakeLiveBytes(3));
        live.cameras.Send({1, 0}, MakeLiveBytes(4));
        EXPECT_TRUE(sub.Gets(MakeLiveBytes(1)));
        EXPECT_TRUE(third.Gets(MakeLiveBytes(2)));
        EXPECT_TRUE(other.Gets(MakeLiveBytes(3)));
        EXPECT_TRUE(main.Gets(MakeLiveBytes(4)));
    }
    EXPECT_TRUE(live.cameras.AwaitStreams(1));
    std::this_thread::sleep_for(1500ms);  // the camera is gone for a while
    live.cameras.Send({1, 0}, MakeLiveBytes(5));
    EXPECT_TRUE(main.Gets(MakeLiveBytes(5)));
}

TEST_F(LiveStreams, ByUdp) {
    CLiveDevice live;
    live.device.SetConfig(2, std::string(164, '\0'));
    EXPECT_EQ(QVNET_RealPlay(live.LogIn(QVNET_LOGIN_UDP), 0, nullptr), 0) << "the device has told no port";
    WatchDatagrams(live, QVNET_LOGIN_UDP);
    const std::string strBlock = live.device.WaitFor(0x11).GetBody();
    EXPECT_EQ(strBlock, std::string("\x7F\0\0\1", 4) + strBlock.substr(4, 2) + "\1\1" + std::string(32, '\0'));
    EXPECT_EQ(live.device.WaitFor(0x11, 2).GetBody().substr(0, 6), strBlock.substr(0, 6)) << "one link for a channel";
}

TEST_F(LiveStreams, ByMulticast) {
    if (!IsInOwnNetwork()) return;
    // The default route leads to another network than that of the device.
    const int nResult = std::system(
        "ip link add other type veth peer name further && ip link set further up && "
        "ip address add 192.0.2.1/24 dev other && ip link set other up && ip route add default via 192.0.2.2");
    if (nResult != 0) std::puts("There is no second network on this machine.");
    CLiveDevice live;
    WatchDatagrams(live, QVNET_LOGIN_MULTICAST);
}

TEST_F(LiveStreams, ManyThreadsDontSwitchEachOtherOff) {
    for (const bool bF6 : {false, true}) {
        CLiveDevice live(bF6, {.nChannels = 5});
        const int32_t lLoginID = live.LogIn();
        SetWaitTime(20000);
        CViewer lasting(lLoginID, 4);
        {
            std::vector<std::jthread> threads;
            for (int i = 0; i < 8; ++i) {
                threads.emplace_back([&, nChannel = i % 4] {
                    for (int n = 0; n < 15; ++n)
                        CViewer(lLoginID, nChannel).GetHandle();
                });
            }
        }
        live.Sync(lLoginID);
        for (const CDeviceRequest& request : live.device.GetRequests(0x11))
            EXPECT_EQ(request.Get8(8 + 4), 1);
        EXPECT_TRUE(live.cameras.AwaitStreams(1));
        EXPECT_TRUE(live.cameras.AwaitSessions(bF6 ? 1 : 0));
        live.cameras.Send({4, 0}, MakeLiveBytes(1));
        EXPECT_TRUE(lasting.Gets(MakeLiveBytes(1)));
    }
}

TEST_F(LiveStreams, AnF6StreamIsSetUpOnceAndTheCombinedViewAgain) {
    CLiveDevice live(true);
    const int32_t lLoginID = live.LogIn();
    live.device.Disturb("devVideoInput.setup", {.delay = 200ms}, 1);
    {
        auto first = std::async(std::launch::async, QVNET_RealPlayEx, lLoginID, 2, nullptr, QVNET_PLAY_SUB_1);
        CViewer second(lLoginID, 2, QVNET_PLAY_SUB_1);
        EXPECT_EQ(QVNET_StopRealPlayEx(first.get()), 1);
    }
    {
        CViewer grid(lLoginID, 0, QVNET_PLAY_MULTI), screen(lLoginID, 4, QVNET_PLAY_SCREEN + 5);
        live.Sync(lLoginID);
        live.cameras.Send({4, 0}, MakeLiveBytes(1));
        EXPECT_TRUE(grid.Gets(MakeLiveBytes(1)));
    }
    live.Sync(lLoginID);
    EXPECT_THAT(GetVideoCalls(live.device),
                ElementsAre("setup 0", "play 41", "stop 41", "teardown 41", "setup 0", "play 42", "setup 0", "stop 42",
                            "teardown 42", "play 43", "stop 43", "teardown 43"));
    EXPECT_THAT(live.device.WaitFor("devVideoInput.setup").GetBody(),
                testing::HasSubstr(R"("params":{"channel":2,"sceneMode":0,"streamType":1,"transport":"TCP"})"));
    EXPECT_THAT(live.device.WaitFor("devVideoInput.setup", 3).GetBody(),
                testing::HasSubstr(R"({"channel":1,"sceneMode":4,"screen":5,"streamType":0,"transport":"TCP"})"));
    EXPECT_EQ(live.device.CountRequests(0x11) + live.device.CountRequests(0x80), 0U);
}

// The restoring of a session may find a view that has been started since.
TEST_F(LiveStreams, ARepeatedStartLeavesTheCombinedViewAlone) {
    for (const bool bF6 : {false, true}) {
        CLiveDevice live(bF6);
        const int32_t lLoginID = live.LogIn();
        const CViewer grid(lLoginID, 0, QVNET_PLAY_MULTI);
        const auto view = CSDKDataCenter::GetInstance().GetHandleCommMdl(kLiveViewModule, grid.GetHandle());
        EXPECT_EQ(dynamic_cast<ILiveView&>(*view).StartRealStream(), 1);
        live.Sync(lLoginID);
        EXPECT_EQ(live.device.CountRequests(bF6 ? CAsked("devVideoInput.setup") : CAsked(0x11)), 1U);
    }
}

TEST_F(LiveStreams, AnF6SessionThatComesTooLateIsTornDown) {
    CLiveDevice live(true);
    const int32_t lLoginID = live.LogIn();
    live.device.Disturb("devVideoInput.setup", {.bHold = true});
    SetWaitTime(300);
    EXPECT_EQ(QVNET_MultiPlay(lLoginID, nullptr), 0);
    ASSERT_TRUE(live.cameras.AwaitSessions(1));
    live.device.ReleaseAnswers();
    EXPECT_TRUE(live.cameras.AwaitSessions(0));
    EXPECT_THAT(GetVideoCalls(live.device), ElementsAre("setup 0", "stop 41", "teardown 41"));
}

TEST_F(LiveStreams, AnF6StartIsRefusedWhenTheSessionDropsBeforeItsSetup) {
    Intervals().nOfflineHoldMs = 60000;
    CLiveDevice live(true, {.bClaimWait = true});
    const int32_t lLoginID = live.LogIn();
    live.device.On(0xF1, [&device = live.device](const CDeviceRequest&) {
        for (const CDeviceLink& link : device.GetLinks()) {
            if (link.eKind == CDeviceLink::kMain) device.DropLink(link.nId);
        }
        return CFrames();
    });
    EXPECT_EQ(QVNET_RealPlay(lLoginID, 0, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 3U);
}

TEST_F(LiveStreams, ARefusalTellsItsStatus) {
    CLiveDevice live(true);
    const int32_t lLoginID = live.LogIn();
    for (const auto& [szReply, nStatus] : {std::pair(R"({"result":false,"error":"NoResource"})", 80U),
                                           {R"({"result":false})", 3U},
                                           {R"({"result":true})", 3U}}) {
        live.device.On("devVideoInput.setup", F6Reply(szReply));
        EXPECT_EQ(QVNET_RealPlay(lLoginID, 0, nullptr), 0);
        EXPECT_EQ(QVNET_GetLastError(), nStatus) << szReply;
    }
    live.device.On("devVideoInput.setup", [](const CDeviceRequest&) { return CFrames(); });
    SetWaitTime(200);
    QVNET_StopRealPlay(0);
    EXPECT_EQ(QVNET_RealPlay(lLoginID, 0, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 3U);
    SetWaitTime(30000);

    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    live.device.GoOffline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("lost", lLoginID)));
    EXPECT_EQ(QVNET_RealPlay(lLoginID, 0, nullptr), 0);
    EXPECT_EQ(QVNET_GetLastError(), 3U);
}

}  // namespace
