// Single decoders and video walls.
#include <cstring>

#include "api/f6_test.h"
#include "simulator/video_wall.h"

namespace {

using testing::ElementsAre;

// Each test calls the client functions through m_lLoginID and checks both ends: the JSON request
// that reached the simulated device, and the struct, return value or error that the caller gets
// back. Where a test needs a certain reply, it prepares an answer, a refusal or a held
// configuration before the call. Out-of-range counts, null pointers and malformed answers are
// mixed in with the ordinary cases.
class Decoders : public F6DeviceTest {
  protected:
    // m_device is inherited, so it is built before this member and destroyed after it, and is
    // there for the whole life of the wall. No test names m_wall directly.
    CVideoWall m_wall{m_device};
};

// --- A single decoder

TEST_F(Decoders, CapabilitiesResolutionAndModes) {
    Answers("split.getCaps", "{'caps':{'Modes':" + ListOf(70, "'Split36'") + "}}");
    DEC_SPLIT_CAPS caps;
    ASSERT_EQ(QVNET_DEC_GetCapbility(m_lLoginID, &caps), 1);
    EXPECT_TRUE(WasSent("split.getCaps", "{}"));
    // The reported count stays at the device's 70 and entry 63 is filled. The node and window
    // lists in the later tests are different: there the count is cut to what the struct or buffer
    // holds.
    EXPECT_THAT((std::array{caps.nValid, caps.nCount, caps.nMode[63]}), ElementsAre(1, 70, QVNET_SPLIT_36));
    // caps has no initializer, so the call itself has to leave the reserved bytes at zero.
    EXPECT_THAT(caps.byReserved, testing::Each(0));

    DEC_SPLIT_RESOLUTION resolution;
    // The key is spelled 'resultion' in the answer that the call reads, so it has to stay that way
    // for the height to be found.
    Answers("split.getResolution", "{'resultion':[1920,1080]}");
    ASSERT_EQ(QVNET_DEC_GetResolution(m_lLoginID, 1, &resolution), 1);
    EXPECT_TRUE(WasSent("split.getResolution", "{'channel':1}"));
    EXPECT_EQ(resolution.nHeight, 1080);
    // Three numbers are not a resolution: the call fails instead of taking the first two.
    Answers("split.getResolution", "{'resultion':[1,2,3]}");
    EXPECT_EQ(QVNET_DEC_GetResolution(m_lLoginID, 1, &resolution), 0);

    DEC_SPLIT_MODE mode = {QVNET_SPLIT_10, 1, {}};
    ASSERT_EQ(QVNET_DEC_SetMode(m_lLoginID, 2, &mode), 1);
    EXPECT_TRUE(
        WasSent("split.setMode", "{'channel':2,'params':{'displayType':'General','group':1,'mode':'Split10'}}"));
    ASSERT_EQ(QVNET_DEC_GetMode(m_lLoginID, 2, &mode), 1);
    EXPECT_TRUE(WasSent("split.getMode", "{'channel':2,'params':null}"));
    EXPECT_EQ(mode.nMode, 7);
    EXPECT_EQ(FailureOf(QVNET_DEC_SetMode(m_lLoginID, 2, nullptr)), QVNET_ERROR_PARAMETER);
    // A negative channel is a parameter error here, while QVNET_DEC_StopPlay accepts -1 as its
    // channel.
    EXPECT_EQ(FailureOf(QVNET_DEC_GetMode(m_lLoginID, -2, &mode)), QVNET_ERROR_PARAMETER);
}

// Sends one window with three kinds of source and reads it back, then sends a full set of windows
// with oversized counts, and finally stops windows singly and all together.
TEST_F(Decoders, SourcesOfOneWindowAndOfMany) {
    // make_unique value-initializes the struct, so fields not set below start at zero. The
    // expected JSON relies on this, for example for channel 0 and stream 'Main' of the RTSP
    // source.
    const auto many = std::make_unique<DEC_MULTI_SPLIT_SOURCE>();
    DEC_SPLIT_SOURCE& window = many->stWindow[0];
    window.nWindow = 5;
    window.nCause = 1;
    window.nCount = 3;
    // The numbers become words in the request: stream 1 is 'Extra1' and protocol 2 is 'onvif'.
    // Channel 4 goes out twice, as VideoChannel and as Channel inside DirectDevice, just as
    // channel 6 of the local source is repeated as VideoIn.
    window.stSource[0] = {QVNET_DEC_SOURCE_DIRECT, 4, 1, 30, {{2, "192.0.2.1", 80, "u", "p"}}, {}};
    window.stSource[1].nMethod = QVNET_DEC_SOURCE_RTSP;
    SafeStrCopy(window.stSource[1].from.szUrl, "rtsp://192.0.2.2/");
    window.stSource[2] = {QVNET_DEC_SOURCE_LOCAL, 6, 2, 0, {}, {}};
    ASSERT_EQ(QVNET_DEC_StartPlay(m_lLoginID, 2, &window), 1);
    EXPECT_TRUE(
        WasSent("split.setSource",
                "{'channel':2,'params':{'window':5,'cause':'alarm','source':{'VideoSourceType':'InputGroup','"
                "VideoSource':{'VideoInputGroupInfo':["
                "{'Enable':true,'MapChannel':0,'VideoChannel':4,'Interval':30,'VideoStream':'Extra1','ConnectingMethod'"
                ":'Direct','DirectDevice':"
                "{'nProtocol':'onvif','DeviceIP':'192.0.2.1','DevicePort':80,'UserName':'u','Passwd':'p','Channel':4}},"
                "{'Enable':true,'MapChannel':0,'VideoChannel':0,'Interval':0,'VideoStream':'Main','ConnectingMethod':'"
                "RTSP','RTSP':{'url':'rtsp://192.0.2.2/'}},"
                "{'Enable':true,'MapChannel':0,'VideoChannel':6,'Interval':0,'VideoStream':'Extra2','ConnectingMethod':"
                "'Local','Local':{'VideoIn':6}}]}}}}"));
    const auto read = std::make_unique<DEC_SPLIT_SOURCE>();
    ASSERT_EQ(QVNET_DEC_GetPlayState(m_lLoginID, 2, 5, read.get()), 1);
    // The comparison covers the whole struct, so the cause, the unused source slots and the
    // reserved bytes must come back unchanged too, not only the three sources.
    EXPECT_EQ(std::memcmp(read.get(), &window, sizeof(window)), 0);

    // Both counts are far too large on purpose. The list is cut to 36 windows, of which index 35
    // is the last, and the sources of that window are cut to 16, as the read below shows.
    many->nCount = many->stWindow[35].nCount = 1000;
    many->stWindow[35].nWindow = 9;
    ASSERT_EQ(QVNET_DEC_StartMultiPlay(m_lLoginID, 3, many.get()), 1);
    const CJson call = Sent("split.setMultiWindowSource");
    EXPECT_EQ(call.View()["params"]["window"].GetSize(), 36U);
    // Window 1 was left without sources, and its group goes out as null instead of an empty list.
    EXPECT_TRUE(HoldsJson(call.View()["params"]["source"][1], "{'VideoSource':{'VideoInputGroupInfo':null}}"));
    ASSERT_EQ(QVNET_DEC_GetPlayState(m_lLoginID, 3, 9, read.get()), 1);
    EXPECT_EQ(read->nCount, 16);
    // One negative window number anywhere in the list makes the whole call fail, even though the
    // other windows are acceptable.
    many->stWindow[7].nWindow = -1;
    EXPECT_EQ(FailureOf(QVNET_DEC_StartMultiPlay(m_lLoginID, 3, many.get())), QVNET_ERROR_PARAMETER);

    ASSERT_EQ(QVNET_DEC_StopPlay(m_lLoginID, 2, 5), 1);
    EXPECT_TRUE(WasSent("split.setSource", "{'channel':2,'params':{'window':5,'cause':'man','source':null}}"));
    // Window -1 means every window of the channel, so the request changes to the multi-window
    // method with null params. With channel -1 the window number is ignored as well, and the
    // request names channel 0.
    ASSERT_EQ(QVNET_DEC_StopPlay(m_lLoginID, 2, -1), 1);
    EXPECT_TRUE(WasSent("split.setMultiWindowSource", "{'channel':2,'params':null}"));
    ASSERT_EQ(QVNET_DEC_StopPlay(m_lLoginID, -1, 5), 1);
    EXPECT_TRUE(WasSent("split.setMultiWindowSource", "{'channel':0,'params':null}"));
}

// --- Nodes

TEST_F(Decoders, NodesAreFoundAddedAndChanged) {
    // The device reports three nodes but the caller has room for two, so nCount must come back as
    // 2, the number of entries written.
    Answers("decoderNode.searchNode", ListOf(3, "{'MAC':'00:00:5e:00:53:01','WEBPort':80,'DeviceType':'D'}"));
    NVD_NODE_SEARCH_INFO found[2];
    int32_t nCount = 0;
    ASSERT_EQ(QVNET_NVD_SearchDev(m_lLoginID, found, 2, &nCount, kWait), 1);
    EXPECT_EQ(nCount, 2);
    EXPECT_EQ(FailureOf(QVNET_NVD_SearchDev(m_lLoginID, found, -1, &nCount, kWait)), QVNET_ERROR_PARAMETER);

    const NVD_NODE_ADDR address = {"192.0.2.9", 37, 80, "u", "p", {}};
    const std::string strLogin = "'DeviceIP':'192.0.2.9','UserName':'u','Passwd':'p'";
    const std::string strPorts = ",'DevicePort':37,'WEBPort':80";
    Answers("decoderNode.addNode", "{'NodeID':'node12'}");
    // Five bytes hold four characters and the terminator, so the answer 'node12' is cut to "node"
    // instead of making the call fail.
    char szID[5];
    ASSERT_EQ(QVNET_NVD_AddNode(m_lLoginID, &address, szID, sizeof(szID), nullptr, kWait), 1);
    EXPECT_TRUE(WasSent("decoderNode.addNode", "{'params':{" + strLogin + strPorts + "}}"));
    EXPECT_STREQ(szID, "node");
    // Each row holds the device's word, the reason expected from adding a node and the reason
    // expected from changing an address. The last three reasons for adding have no counterpart for
    // an address change, so 'nonDecoder' gives 4 in one case and 0 in the other. A word that is
    // not known gives 0 in both.
    for (const auto& [szWord, nAdded, nChanged] : {std::tuple{"busy", 1, 1},
                                                   {"disConn", 2, 2},
                                                   {"errPwd", 3, 3},
                                                   {"nonDecoder", 4, 0},
                                                   {"ipExist", 5, 0},
                                                   {"inOther", 6, 0},
                                                   {"NoResource", 0, 0}}) {
        Refuses("decoderNode.addNode", szWord);
        Refuses("decoderNode.modifyAddr", szWord);
        // Starting at -1 shows that a reason of 0 was really written. The second call reuses the
        // variable, so for 'nonDecoder' it has to replace 4 with 0.
        int32_t nReason = -1;
        EXPECT_EQ(FailureOf(QVNET_NVD_AddNode(m_lLoginID, &address, szID, sizeof(szID), &nReason, kWait)),
                  QVNET_ERROR_FAILED);
        EXPECT_EQ(nReason, nAdded) << szWord;
        EXPECT_EQ(QVNET_NVD_SetDevIp(m_lLoginID, found[1].szMAC, &address, &nReason, kWait), 0);
        EXPECT_EQ(nReason, nChanged) << szWord;
    }
    // An address change is keyed by MAC and sends only the address and login. The ports in the
    // same struct are left out, unlike when a node is added or modified.
    EXPECT_TRUE(WasSent("decoderNode.modifyAddr", "{'params':{'MAC':'00:00:5e:00:53:01'," + strLogin + "}}"));
    EXPECT_EQ(FailureOf(QVNET_NVD_SetDevIp(m_lLoginID, "123456789", &address, nullptr, kWait)), QVNET_ERROR_PARAMETER);

    QVNET_NVD_ModifyNode(m_lLoginID, "2", &address);
    EXPECT_TRUE(WasSent("decoderNode.modifyNode", "{'params':{'NodeID':'2'," + strLogin + strPorts + "}}"));
    QVNET_NVD_DelNode(m_lLoginID, "2");
    EXPECT_TRUE(WasSent("decoderNode.delNode", "{'params':{'NodeID':'2'}}"));

    // strPorts begins with a comma so that it can follow another field. The master read by the GET
    // operation is sent back unchanged by SET, which makes this text both the answer and the
    // expected request.
    const std::string strMaster = "{'DeviceIP':'192.0.2.1'" + strPorts + "}";
    Answers("decoderNode.getMaster", strMaster);
    NVD_NODE_MASTER master;
    ASSERT_EQ(QVNET_NVD_OperateParent(m_lLoginID, QVNET_MASTER_GET, &master), 1);
    EXPECT_TRUE(WasSent("decoderNode.getMaster", "{}"));
    QVNET_NVD_OperateParent(m_lLoginID, QVNET_MASTER_SET, &master);
    EXPECT_TRUE(WasSent("decoderNode.setMaster", "{'params':" + strMaster + "}"));
    // A null master is allowed when setting and goes out as null params. An operation other than
    // the two named ones is a parameter error.
    QVNET_NVD_OperateParent(m_lLoginID, QVNET_MASTER_SET, nullptr);
    EXPECT_TRUE(WasSent("decoderNode.setMaster", "{'params':null}"));
    EXPECT_EQ(FailureOf(QVNET_NVD_OperateParent(m_lLoginID, 2, &master)), QVNET_ERROR_PARAMETER);
}

// The result follows the order of the configured nodes, while the states arrive in reverse order
// and have to be matched by NodeID.
TEST_F(Decoders, NodeStatesAreMergedByTheirIds) {
    Holds("DecoderNode",
          "[{'NodeID':'a'},{'NodeID':'b'},{'NodeID':'c'},{'NodeID':'d'},{'NodeID':'e'},{'NodeID':'f'},{'NodeID':'g'}]");
    Answers("decoderNode.getState",
            "{'Nodes':[{'NodeID':'f','online':0,'error':'busy'},{'NodeID':'e','error':'nonDecoder'},"
            "{'NodeID':'d','online':0,'error':'errPwd'},{'NodeID':'c','error':'disConn'},{'NodeID':'b','online':0},"
            "{'NodeID':'a','online':1,'error':'disConn'},{'NodeID':'a','online':0}]}");
    NVD_NODE_LIST list;
    ASSERT_EQ(QVNET_NVD_GetNodeState(m_lLoginID, &list, kWait), 1);
    std::vector<int32_t> states;
    for (int32_t i = 0; i < list.nCount; ++i)
        states.push_back(list.stNode[i].nState);
    // Node a is listed twice and its first entry decides: online gives 0 despite its error, where
    // the later entry would give 1. Node b is offline without an error and gives 1, as does f with
    // 'busy'. The errors of c, d and e give 2, 3 and 4. Node g has no state and gives 0.
    EXPECT_THAT(states, ElementsAre(0, 1, 2, 3, 4, 1, 0));

    Holds("DecoderNode", ListOf(70, "{'NodeID':'a'}"));
    Refuses("decoderNode.getState");
    EXPECT_EQ(FailureOf(QVNET_NVD_GetNodeState(m_lLoginID, &list, kWait)), QVNET_ERROR_FAILED);
    // The call fails because the states were refused, yet the list is still filled from the
    // configuration, cut from 70 nodes to 64.
    EXPECT_EQ(list.nCount, 64);
    EXPECT_EQ(FailureOf(QVNET_NVD_GetNodeState(m_lLoginID, &list, 0)), QVNET_ERROR_PARAMETER);
}

// --- Outputs and the wall

const std::string kBackground = "'Background':{'BmpName':'b.bmp','color':[1,2,3,255]}";

// Builds one output as the configuration holds it. Only the ID and the hue vary, so a test that
// changes a hue can write the expected table with the same function.
std::string OutputText(const std::string& strID, int nHue = 4) {
    return "{'VideoOutID':'" + strID +
           "','Name':'Left','Margin':[1,2,3,4],'Color':{'Brightness':1,'Contrast':2,'Saturation':3,'Hue':" +
           std::to_string(nHue) +
           "},'Mode':{'Width':1920,'Height':1080,'BPP':32,'RefreshRate':60,'Scan':'INTERLACE'}," + kBackground + "}";
}

TEST_F(Decoders, OutputsAreMergedWithStatesAndModes) {
    Holds("DecoderVideoOut",
          "[" + OutputText("1") + "," + OutputText("2") + "," + OutputText("3") + "," + OutputText("4") + "]");
    Answers("decoderVideoOut.getState",
            "{'VideoOuts':[{'VideoOutID':'1','status':false},{'VideoOutID':'2','status':false},"
            "{'VideoOutID':'3','status':1},{'VideoOutID':'4','status':true},{'VideoOutID':'1','status':true}]}");
    // The supported modes are asked for once per output, so the reply depends on the ID in the
    // request: output 4 gets an answer without a modeTable, the others get 20 modes.
    m_device.On("decoderVideoOut.enumModes", [](const CDeviceRequest& call) {
        const bool bKnown = call.GetJson()["VideoOutID"].Or("") != "4";
        return F6Reply(Quoted(bKnown ? "{'params':{'modeTable':" + ListOf(20, "{'Width':800}") + "}}" : "{}"))(call);
    });
    const auto list = std::make_unique<NVD_VIDEO_OUT_LIST>();
    const auto getStates = [&] {
        EXPECT_EQ(QVNET_NVD_GetVideoOutCfg(m_lLoginID, list.get(), kWait), 1);
        return std::array{list->stOutput[0].nStatus, list->stOutput[1].nStatus, list->stOutput[2].nStatus,
                          list->stOutput[3].nStatus};
    };
    // A status of true gives 1 and false gives 2. Output 1 is listed twice and the later true
    // wins. The status of output 3 is a number instead of a boolean and leaves 0. Output 4 is
    // reported as true but has no mode table, which makes it 2.
    EXPECT_THAT(getStates(), ElementsAre(1, 2, 0, 2));
    EXPECT_TRUE(WasSent("decoderVideoOut.enumModes", "{'VideoOutID':'4'}"));
    EXPECT_EQ(list->stOutput[0].stSupportedMode[15].nWidth, 800);
    EXPECT_THAT(list->stOutput[0].byReserved3, testing::Each(0));
    Refuses("decoderVideoOut.getState");
    // Refused states do not fail the call: the outputs fall back to 0, except output 4, whose
    // missing mode table still gives 2.
    EXPECT_THAT(getStates(), ElementsAre(0, 0, 0, 2));

    // Any non-zero value is sent as a JSON boolean, so 5 becomes true. A null ID is passed on as
    // null and not rejected.
    QVNET_NVD_VideoOutShowName(m_lLoginID, "2", 5);
    EXPECT_TRUE(WasSent("decoderVideoOut.showName", "{'VideoOutID':'2','params':{'Show':true}}"));
    QVNET_NVD_VideoOutShowName(m_lLoginID, nullptr, 0);
    EXPECT_TRUE(WasSent("decoderVideoOut.showName", "{'VideoOutID':null,'params':{'Show':false}}"));
}

// Setting outputs reads the whole table, changes it and writes it all back. If two calls
// overlapped between reading and writing, the later write would restore the old hue of the other
// call's output, so both new hues must survive.
TEST_F(Decoders, TwoThreadsSetTwoOutputs) {
    Holds("DecoderVideoOut", "[" + OutputText("1") + "," + OutputText("2") + "," + OutputText("3") + "]");
    const auto all = std::make_unique<NVD_VIDEO_OUT_LIST>();
    ASSERT_EQ(QVNET_NVD_GetVideoOutCfg(m_lLoginID, all.get(), kWait), 1);
    m_device.Disturb("configManager.getConfig", {.delay = 100ms});  // so that both would read before either writes
    const auto setHue = [&](size_t nOutput, int32_t nHue) {
        const auto list = std::make_unique<NVD_VIDEO_OUT_LIST>();
        // The count is cut to 128, which makes index 127 the last entry used. The blank entries
        // before it match no output and must not add any to the table.
        list->nCount = 1000;
        list->stOutput[127] = all->stOutput[nOutput];
        list->stOutput[127].nHue = nHue;
        EXPECT_EQ(QVNET_NVD_SetVideoOutCfg(m_lLoginID, list.get(), kWait), 1);
    };
    std::thread other(setHue, 0, 50);
    setHue(2, 60);
    // The join has to come before the table is read, and before all goes out of scope, because the
    // thread's lambda refers to it.
    other.join();
    EXPECT_EQ(m_device.GetF6Config("DecoderVideoOut").ToText(),
              Canonical("[" + OutputText("1", 50) + "," + OutputText("2") + "," + OutputText("3", 60) + "]"));
}

TEST_F(Decoders, AnOutputKeepsWhatWasNotChanged) {
    // The entries hold what the struct may not carry exactly: a fractional rate, the extra keys
    // Own and Depth, a two-number Margin and missing sections. The rate is passed as text so that
    // it lands in the JSON as written.
    const auto outputs = [](const char* szName, const char* szRate) {
        return Canonical(
            "[{'VideoOutID':'1','Name':'Left','Mode':{'Width':1920,'RefreshRate':59.94},'Own':1},"
            "{'VideoOutID':'2','Name':'" +
            std::string(szName) + "','Mode':{'Width':1920,'RefreshRate':" + szRate +
            ",'Depth':10},'Color':{'Hue':4},'Margin':[1,2]}]");
    };
    Holds("DecoderVideoOut", outputs("Right", "59.94"));
    const auto list = std::make_unique<NVD_VIDEO_OUT_LIST>();
    ASSERT_EQ(QVNET_NVD_GetVideoOutCfg(m_lLoginID, list.get(), kWait), 1);
    ASSERT_EQ(QVNET_NVD_SetVideoOutCfg(m_lLoginID, list.get(), kWait), 1);
    // Writing back an unchanged list must leave the table identical, including 59.94 and the extra
    // keys.
    EXPECT_EQ(m_device.GetF6Config("DecoderVideoOut").ToText(), outputs("Right", "59.94"));

    // The second output moves to the first place of a one-entry list. It must still update the
    // entry with ID '2', and output 1, now absent from the list, must stay in the table.
    list->stOutput[0] = list->stOutput[1];
    list->nCount = 1;
    SafeStrCopy(list->stOutput[0].szName, "Middle");
    list->stOutput[0].stMode.nRefreshRate = 50;
    ASSERT_EQ(QVNET_NVD_SetVideoOutCfg(m_lLoginID, list.get(), kWait), 1);
    EXPECT_EQ(m_device.GetF6Config("DecoderVideoOut").ToText(), outputs("Middle", "50"));

    Refuses("configManager.getConfig");
    EXPECT_EQ(FailureOf(QVNET_NVD_SetVideoOutCfg(m_lLoginID, list.get(), kWait)), QVNET_ERROR_FAILED);
    m_device.Disturb("configManager.getConfig", {.nCopies = 0});
    EXPECT_EQ(FailureOf(QVNET_NVD_SetVideoOutCfg(m_lLoginID, list.get(), 200)), QVNET_ERROR_NO_ANSWER);
    // Only the two successful calls wrote anything. When the current table can't be read, because
    // of a refusal or no answer within 200 ms, nothing is written, since the values to be kept are
    // unknown.
    EXPECT_EQ(m_device.CountRequests("configManager.setConfig"), 2U);
}

TEST_F(Decoders, AWallGoesOutAsTheOnlyOneOfItsList) {
    const std::string strWall = "{'Name':'Hall','CompositeScreens':" +
                                ListOf(2, "{'CompositeID':'c','Name':'All','Rect':[0,0,8,8]," + kBackground +
                                              ",'VideoOutput':[{'VideoOutID':'1','Rect':[0,0,4,4]}]}") +
                                "}";
    const auto wall = std::make_unique<NVD_MONITOR_WALL>();
    Holds("DecoderMonitorWall", strWall);
    ASSERT_EQ(QVNET_NVD_GetMatrixCfg(m_lLoginID, 3, wall.get(), kWait), 1);
    // Whatever form the device holds, a bare object, a list or null, the wall is written as a list
    // with one entry.
    for (const std::string& strHeld : {strWall, "[" + strWall + "]", std::string("null")}) {
        Holds("DecoderMonitorWall", strHeld);
        ASSERT_EQ(QVNET_NVD_SetMatrixCfg(m_lLoginID, 3, wall.get(), kWait), 1);
        EXPECT_TRUE(
            WasSent("configManager.setConfig", "{'params':{'name':'DecoderMonitorWall','table':[" + strWall + "]}}"));
    }
    Answers("configManager.getConfig");
    ASSERT_EQ(QVNET_NVD_GetMatrixCfg(m_lLoginID, 3, wall.get(), kWait), 1);
    // An empty answer counts as success, and the two screens left in the struct by the earlier
    // read must be gone.
    EXPECT_EQ(wall->nScreenNum, 0);
}

// --- Windows, scenes, plans and tours

const std::string kSources =
    "{'VideoInputGroupInfo':[{'Interval':1200,'VideoStream':'Main','ConnectingMethod':'Direct','DirectDevice':{'"
    "Protocol':'rtsp',"
    "'DeviceIP':'192.0.2.1','DevicePort':554,'UserName':'u','Passwd':'p','Channel':2}},"
    "{'Interval':5,'VideoStream':'Auto','ConnectingMethod':'Local','Local':{'VideoIn':3}}]}";
// One full window and one empty window. The same text serves as the device's answer and as the
// expected request, so each value has to survive the way into the struct and back. The source
// interval of 1200 is kept, whereas 1201 is replaced in the test of window sources.
const std::string kScene =
    "{'Interval':30,'Windows':[{'WindowID':4,'DecoderPolicy':1,'Enable':true,'FreePosition':{'Zorder':2,'Rect':[1,2,3,"
    "4]},'Source':" +
    kSources +
    "},{'WindowID':0,'DecoderPolicy':0,'Enable':false,'FreePosition':{'Zorder':0,'Rect':[0,0,0,0]},'Source':{'"
    "VideoInputGroupInfo':null}}]}";

TEST_F(Decoders, WindowsAndToursNameTheirScreenBesideTheMethod) {
    const int32_t rect[4] = {1, 2, 3, 4};
    int32_t nWindow = -1, nZorder = -1;
    EXPECT_EQ(QVNET_NVD_OpenWindow(m_lLoginID, "c", rect, &nWindow, &nZorder), 0);
    // The call failed, but the -1 was still overwritten with 0.
    EXPECT_EQ(nWindow, 0);
    Answers("decoderSplit.openWindow", "{'window':3,'zorder':7}");
    ASSERT_EQ(QVNET_NVD_OpenWindow(m_lLoginID, "c", rect, &nWindow, &nZorder), 1);
    EXPECT_EQ(std::pair(nWindow, nZorder), std::pair(3, 7));
    EXPECT_TRUE(WasSent("decoderSplit.openWindow", "{'CompositeID':'c','params':{'rect':[1,2,3,4]}}"));
    EXPECT_EQ(FailureOf(QVNET_NVD_OpenWindow(m_lLoginID, "c", rect, &nWindow, nullptr)), QVNET_ERROR_PARAMETER);

    QVNET_NVD_MoveWindow(m_lLoginID, "c", 3, rect);
    EXPECT_TRUE(WasSent("decoderSplit.setRect", "{'CompositeID':'c','params':{'window':3,'rect':[1,2,3,4]}}"));
    EXPECT_EQ(FailureOf(QVNET_NVD_MoveWindow(m_lLoginID, "c", 3, nullptr)), QVNET_ERROR_PARAMETER);
    QVNET_NVD_SetTopWindow(m_lLoginID, "c", 3);
    EXPECT_TRUE(WasSent("decoderSplit.setTopWindow", "{'CompositeID':'c','params':{'window':3}}"));
    // An ID of 60 characters is cut to its first 47 and sent, not refused.
    QVNET_NVD_CloseWindow(m_lLoginID, std::string(60, 'c').c_str(), 3);
    EXPECT_TRUE(
        WasSent("decoderSplit.closeWindow", "{'CompositeID':'" + std::string(47, 'c') + "','params':{'window':3}}"));

    // The index in this table is the command passed to QVNET_NVD_TourControl: 0 disables the tour,
    // 1 enables it, 2 and 3 step through the scenes and carry no params.
    const std::pair<const char*, std::string> tours[] = {{"decoderSplit.enableTour", ",'params':{'enable':false}"},
                                                         {"decoderSplit.enableTour", ",'params':{'enable':true}"},
                                                         {"decoderSplit.nextScene", ""},
                                                         {"decoderSplit.prevScene", ""}};
    for (int32_t i = 0; i < 4; ++i) {
        QVNET_NVD_TourControl(m_lLoginID, "c", i);
        EXPECT_TRUE(WasSent(tours[i].first, "{'CompositeID':'c'" + tours[i].second + "}"));
    }
    EXPECT_EQ(FailureOf(QVNET_NVD_TourControl(m_lLoginID, "c", 4)), QVNET_ERROR_PARAMETER);
    // The device tells whether the tour is enabled and the caller gets the opposite. The number 0
    // counts as false here, and a missing key counts as not paused.
    for (const auto& [szParams, bExpected] : {std::pair{"{'enable':0}", 1}, {"{'enable':true}", 0}, {"{}", 0}}) {
        Answers("decoderSplit.isTourEnabled", szParams);
        int32_t bPaused = -1;
        EXPECT_EQ(QVNET_NVD_IsTourPaused(m_lLoginID, "c", &bPaused), 1);
        EXPECT_EQ(bPaused, bExpected) << szParams;
    }
}

TEST_F(Decoders, WindowSourcesAreCorrectedAndKept) {
    NVD_WINDOW_SOURCE_LIST sources{};
    ASSERT_EQ(QVNET_NVD_SetWindowPlay(m_lLoginID, "c", 3, &sources), 1);
    EXPECT_TRUE(
        WasSent("decoderSplit.setSource",
                "{'CompositeID':'c','params':{'window':3,'cause':'man','source':{'VideoInputGroupInfo':null}}}"));

    sources.nCount = 1000;
    sources.stSource[0] = {QVNET_WALL_SOURCE_ONVIF, "192.0.2.1", 80, "u", "p", 2, 3, 1201, {}};
    sources.stSource[1].nStream = 2;
    sources.stSource[47] = {QVNET_WALL_SOURCE_LOCAL, "", 0, "", "", 3, 1, 4, {}};
    ASSERT_EQ(QVNET_NVD_SetWindowPlay(m_lLoginID, "c", 3, &sources), 1);
    const CJson sent = Sent("decoderSplit.setSource");
    const CJsonView streams = sent.View()["params"]["source"]["VideoInputGroupInfo"];
    // The stream numbers differ from those of single decoders: 0 is 'Auto' here and 3 is 'Main',
    // while 1 and 2 are 'Extra1' and 'Extra2'. Entry 2 was left at zero and so goes out as 'Auto'.
    for (const auto& [nSource, szStream] : {std::pair{0, "Main"}, {1, "Extra2"}, {2, "Auto"}, {47, "Extra1"}})
        EXPECT_EQ(streams[static_cast<size_t>(nSource)]["VideoStream"].Or(""), szStream);
    // The correction is made in the caller's own list: an interval of 1201 becomes 10.
    EXPECT_EQ(sources.stSource[0].nInterval, 10);
    NVD_WINDOW_SOURCE_LIST read;
    ASSERT_EQ(QVNET_NVD_GetWindowPlay(m_lLoginID, "c", 3, &read), 1);
    EXPECT_TRUE(WasSent("decoderSplit.getSource", "{'CompositeID':'c','params':{'window':3}}"));
    // Only 48 of the claimed 1000 sources were sent, so the count is adjusted before the two lists
    // are compared byte by byte.
    sources.nCount = 48;
    EXPECT_EQ(std::memcmp(&read, &sources, sizeof(read)), 0);

    // Null entries still count as sources here, so 50 of them are cut to 48. In a scene, null
    // windows are skipped.
    Answers("decoderSplit.getSource", "{'source':{'VideoInputGroupInfo':" + ListOf(50, "null") + "}}");
    ASSERT_EQ(QVNET_NVD_GetWindowPlay(m_lLoginID, "c", 3, &read), 1);
    EXPECT_EQ(read.nCount, 48);
    Answers("decoderSplit.getSource", "{'source':{'VideoInputGroupInfo':7}}");
    EXPECT_EQ(QVNET_NVD_GetWindowPlay(m_lLoginID, "c", 3, &read), 0);
}

TEST_F(Decoders, SceneKeepsItsValuesAndTellsWhyItIsRefused) {
    const auto scene = std::make_unique<NVD_WALL_SCENE>();
    Answers("decoderSplit.getScene", "{'Scenes':[" + kScene + "]}");
    ASSERT_EQ(QVNET_NVD_GetScene(m_lLoginID, "c", scene.get()), 1);
    EXPECT_TRUE(WasSent("decoderSplit.getScene", "{'CompositeID':'c'}"));
    ASSERT_EQ(QVNET_NVD_SetScene(m_lLoginID, "c", scene.get()), 1);
    EXPECT_TRUE(WasSent("decoderSplit.setScene", "{'CompositeID':'c','params':{'Scenes':[" + kScene + "]}}"));

    Answers("decoderSplit.getScene",
            "{'Scenes':[{'Windows':" + ListOf(130, "null,{'WindowID':'x'},{'WindowID':9}") + "}]}");
    ASSERT_EQ(QVNET_NVD_GetScene(m_lLoginID, "c", scene.get()), 1);
    EXPECT_EQ(scene->nWindowNum, 128);
    // Windows that are null or have a text ID are skipped before the list is cut to 128. Without
    // skipping, index 127 would fall on an entry with ID 'x', since 127 is 3 * 42 + 1.
    EXPECT_EQ(scene->stWindow[127].nWindowID, 9);
    scene->nWindowNum = 1000;
    ASSERT_EQ(QVNET_NVD_SetScene(m_lLoginID, "c", scene.get()), 1);
    // The last answer had no Interval, and after the set the caller's scene holds 600, not the 30
    // from the first read.
    EXPECT_EQ(scene->nInterval, 600);

    // The words must be spelled as the device sends them, 'Invaild' included. A refusal for
    // another reason, such as 'errPwd', becomes the general failure.
    for (const auto& [szWord, nError] : {std::pair{"InvaildDecodedPixels", QVNET_ERROR_WALL_PIXELS},
                                         {"InvaildScaling", QVNET_ERROR_WALL_SCALING},
                                         {"WndNumsOverLimit", QVNET_ERROR_WALL_WINDOWS},
                                         {"errPwd", QVNET_ERROR_FAILED}}) {
        Refuses("decoderSplit.setScene", szWord);
        // A null scene is not a parameter error: the request goes out with Scenes set to null,
        // which is how the device gets to refuse it.
        EXPECT_EQ(FailureOf(QVNET_NVD_SetScene(m_lLoginID, "c", nullptr)), nError) << szWord;
    }
    EXPECT_TRUE(WasSent("decoderSplit.setScene", "{'CompositeID':'c','params':{'Scenes':null}}"));
}

TEST_F(Decoders, PlansKeepTheirValues) {
    // Both times are above 4294967295, so they would be damaged if they passed through a 32-bit
    // field.
    const std::string strTimes = "'PlanType':'weekRelative','ExecuteTime':5000000000,'EndTime':5000000001";
    Answers("decoderSplit.getPlan", "{'Plans':[{'PlanType':1},{" + strTimes +
                                        ",'Scenes':[null,{'Windows':[{'WindowID':1},{},null]}," + kScene +
                                        "]},{'PlanType':'atonce'}]}");
    std::vector<NVD_WALL_PLAN> plans(2);
    int32_t nCount = 0;
    ASSERT_EQ(QVNET_NVD_GetPlan(m_lLoginID, "c", plans.data(), 2, &nCount, kWait), 1);
    // Three plans come in, the first with a number as its type, and one is counted. Of the three
    // scenes in the counted plan, just kScene goes back out below.
    ASSERT_EQ(nCount, 1);
    // Two plans are sent though one was counted. The second goes out as 'atonce' with zero times
    // and without a Scenes key.
    ASSERT_EQ(QVNET_NVD_SetPlan(m_lLoginID, "c", plans.data(), 2, kWait), 1);
    EXPECT_TRUE(WasSent("decoderSplit.setPlan", "{'CompositeID':'c','params':{'Plans':[{" + strTimes + ",'Scenes':[" +
                                                    kScene +
                                                    "]},{'PlanType':'atonce','ExecuteTime':0,'EndTime':0}]}}"));
    // Forgetting the earlier requests lets the count of 0 below prove that the refused calls sent
    // nothing.
    m_device.ForgetRequests();
    plans[1].nPlanType = QVNET_PLAN_ABSOLUTE;
    EXPECT_EQ(FailureOf(QVNET_NVD_SetPlan(m_lLoginID, "c", plans.data(), 2, kWait)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_NVD_SetPlan(m_lLoginID, "c", nullptr, 1, kWait)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_NVD_GetPlan(m_lLoginID, "c", plans.data(), 2, nullptr, kWait)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(m_device.CountRequests("decoderSplit.setPlan"), 0U);
    // A null list is accepted when the count is 0, and the request then has no params at all. With
    // a count of 1 it was refused above.
    ASSERT_EQ(QVNET_NVD_SetPlan(m_lLoginID, "c", nullptr, 0, kWait), 1);
    EXPECT_TRUE(WasSent("decoderSplit.setPlan", "{'CompositeID':'c'}"));
}

}  // namespace
