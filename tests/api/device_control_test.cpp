#include <cstring>

#include "api/f6_test.h"
#include "runtime/settings.h"
#include "simulator/device_disks.h"

namespace {

using namespace std::string_literals;

constexpr uint32_t kDone = 1;  // see FailureOf

std::string Words(std::initializer_list<uint32_t> words) {
    return {reinterpret_cast<const char*>(words.begin()), words.size() * sizeof(uint32_t)};
}

std::string Scrambled(std::string strText) {
    for (char& c : strText)
        c ^= 0x5A;
    return strText;
}

// The command, then the header bytes that aren't 0 as offset=value.
std::string Describe(const CDeviceRequest& request) {
    char szCommand[4];
    std::snprintf(szCommand, sizeof(szCommand), "%02X", request.GetCommand());
    std::string strText = szCommand;
    for (size_t i = 8; i < CDeviceFrame::kHeaderSize; ++i)
        if (request.Get8(i) != 0) strText += " " + std::to_string(i) + "=" + std::to_string(request.Get8(i));
    return strText;
}

class DeviceControl : public F6DeviceTest {
  protected:
    DeviceControl() {
        CDeviceDisks::List(m_device, {0x01, 0x123, 0xFFFFFFFF});
        CDeviceDisks::AllowPartitions(m_device, 4);
    }

    // The parameter has exactly its size; an empty one is none.
    static uint32_t Control(int32_t lLoginID, int32_t nType, const std::string& strParam = "", uint32_t nWait = kWait) {
        std::vector<char> param(strParam.begin(), strParam.end());
        return FailureOf(QVNET_ControlDevice(lLoginID, nType, param.empty() ? nullptr : param.data(), nWait));
    }
    uint32_t Control(int32_t nType, const std::string& strParam = "", uint32_t nWait = kWait) const {
        return Control(m_lLoginID, nType, strParam, nWait);
    }
    void ExpectFrame(int32_t nType, const std::string& strParam, const std::string& strHeader,
                     const std::string& strBody = "") {
        SCOPED_TRACE(nType);
        m_device.ForgetRequests();
        EXPECT_EQ(Control(nType, strParam), kDone);
        const CDeviceRequest request = m_device.WaitFor(std::stoi(strHeader.substr(0, 2), nullptr, 16));
        EXPECT_EQ(Describe(request), strHeader);
        EXPECT_EQ(request.GetBody(), strBody);
    }
    // The connection is lost, and the library waits to restore it.
    void LoseDevice() {
        Intervals().nReconnectMs = 60000;
        QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
        m_device.GoOffline();
        ASSERT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
    }
};

// A device that formats a disk answers when it is done.
TEST_F(DeviceControl, SilenceIsASuccessOnlyForWhatWasSent) {
    m_device.Disturb(0x60, {.nCopies = 0});
    for (const uint32_t nDisk : {0, 1})
        EXPECT_EQ(Control(2, Words({12, nDisk, 1})), kDone);
    EXPECT_EQ(m_device.CountRequests(0x60), 2U);

    // Behind a command that waits for its answer the next one isn't sent.
    m_device.StopDisturbing();
    EXPECT_EQ(Control(0), kDone);
    m_device.Stall();
    EXPECT_EQ(Control(112, Words({9}), 50), kDone);
    EXPECT_EQ(Control(112, Words({9}), 50), QVNET_ERROR_NO_ANSWER);
    EXPECT_EQ(m_device.CountRequests(0x60), 4U);
    m_device.ReleaseAnswers();
}

TEST_F(DeviceControl, EachTypeSendsItsFrame) {
    ExpectFrame(0, "", "60 8=1");
    ExpectFrame(1, "", "60 8=2");
    ExpectFrame(2, Words({12, 1, 5}), "60 8=3 12=3 16=5", "291&&");
    ExpectFrame(3, "", "99 16=144");
    ExpectFrame(42, "", "99 16=144 18=39");
    ExpectFrame(102, Words({12, 3, 4}), "60 8=6 12=4 16=3");
    ExpectFrame(103, Words({12, 3, 4}), "60 8=7 12=3 16=4");
    ExpectFrame(104, Words({0x201}) + "\7", "C5 8=1 9=2 12=7 13=1 14=1");
    ExpectFrame(105, Words({1}) + "\7", "C5 8=1 12=7 13=1");
    ExpectFrame(106, "ab\nd\0"s, "61 8=2", Scrambled("ab\nd\0\0"s));
    ExpectFrame(107, "ab\ncd\0"s, "61 8=2 12=1", Scrambled("ab\0\0\0\0\0"s));
    ExpectFrame(108, "", "61 8=2 12=2");
    ExpectFrame(109, std::string(1024, 'x') + '\0', "61 8=2 12=3", Scrambled(std::string(1024, 'x') + "\0\0"s));
    ExpectFrame(110, Words({0x105}), "60 8=10", Words({0x105}));
    ExpectFrame(111, "0123456789abcdef", "60 8=8", "0123456789abcde");
    ExpectFrame(112, Words({9}), "60 8=9 16=9");
    ExpectFrame(202, "\2\1\x1E\xC8", "60 8=3 12=3 16=6", "PartSize:30\r\nPartSize:200\r\n\r\n");
    ExpectFrame(204, Words({1}) + "\7", "C5 8=1 12=7 13=1 14=2");
    ExpectFrame(205, Words({1}) + "\7", "C5 8=1 12=7 13=1 14=3");
    ExpectFrame(206, Words({1}) + "\7", "C5 8=1 12=7 13=1 14=4");
    ExpectFrame(207, Words({0x100}), "60 8=11 16=1");
    ExpectFrame(210, "", "60 8=12");
    ExpectFrame(210, Words({0}), "60 8=12");

    RecordFileInfo record{0x13, "", 500, {2021, 3, 4, 5, 6, 7}, {2065, 1, 1, 0, 0, 0}, 9, 77, 3, 11, 12, 0};
    const auto bytes = [&] { return std::string(reinterpret_cast<const char*>(&record), sizeof(record)); };
    const std::string strRest =
        Words({21U << 26 | 3 << 22 | 4 << 17 | 5 << 12 | 6 << 6 | 7, 1 << 26 | 1 << 22 | 1 << 17, 500, 77, 0x0B0C09});
    ExpectFrame(201, bytes(), "C5 14=2", Words({0xE3}) + strRest);
    record.byRecordType = QVNET_RECORD_CARD;
    ExpectFrame(201, bytes(), "C5 14=2", Words({0x03}) + strRest);

    CDeviceDisks::List(m_device, {0x123}, 288);
    CDeviceDisks::AllowPartitions(m_device, 0);
    ExpectFrame(2, Words({12, 0, 1}), "60 8=3 12=35 16=1", "291&&");
    SetSetting("info.key", "1");
    ExpectFrame(106, "b\0"s, "61 8=2", "c\1\1");
    ClearSetting("info.key");

    for (const auto& [nType, nOperation] : {std::pair(101, 0), {200, 101}}) {
        EXPECT_EQ(Control(nType, Words({12, 3, 7})), kDone);
        EXPECT_EQ(m_device.WaitFor({0x1B, nOperation}).GetHeader(12, 20), "\2\2\2\1" + std::string(16, '\2'));
    }
    char szText[] = "ab\ncd\n";
    EXPECT_EQ(QVNET_ControlDevice(m_lLoginID, QVNET_CONTROL_INFO_1, szText, 0), 1);
    EXPECT_EQ(std::string(szText, 6), "ab\0cd\0"s);
    EXPECT_EQ(QVNET_RebootDev(m_lLoginID) + QVNET_ShutDownDev(m_lLoginID), 2);
    EXPECT_EQ(m_device.CountRequests({0x60, 1}) * m_device.CountRequests({0x60, 2}), 1U);
}

TEST_F(DeviceControl, RefusesWhatItCannotSend) {
    const struct {
        int32_t nType;
        std::string strParam;
        uint32_t nResult;
    } kCases[] = {
        {100, "", kDone},
        {-1, "", QVNET_ERROR_FAILED},
        {43, "", QVNET_ERROR_FAILED},
        {2, Words({12, 2, 0}), QVNET_ERROR_NO_PARTITION},
        {2, Words({12, 3, 0}), QVNET_ERROR_NO_PARTITION},
        {2, Words({12, ~0U, 0}), QVNET_ERROR_NO_PARTITION},
        {101, Words({12, 20, 1}), QVNET_ERROR_PARAMETER},
        {200, Words({12, ~0U, 1}), QVNET_ERROR_PARAMETER},
        {106, "123456789", QVNET_ERROR_PARAMETER},
        {107, std::string(1025, 'x'), QVNET_ERROR_PARAMETER},
        {202, "\5\1", QVNET_ERROR_PARAMETER},
        {202, "\1\3\1", QVNET_ERROR_NO_PARTITION},
        {203, "x", QVNET_ERROR_FAILED},
        {208, std::string(32, 'x') + Words({1}), QVNET_ERROR_FAILED},
        {208, std::string(32, 'x') + Words({0}), QVNET_ERROR_PARAMETER},
        {208, std::string(32, '\0') + Words({1}), QVNET_ERROR_PARAMETER},
        {209, "x\0"s, QVNET_ERROR_FAILED},
        {209, "\0"s, QVNET_ERROR_PARAMETER},
        {220, Words({4}), QVNET_ERROR_PARAMETER},
        {220, Words({~0U}), QVNET_ERROR_PARAMETER},
    };
    for (const auto& row : kCases)
        EXPECT_EQ(Control(row.nType, row.strParam), row.nResult) << row.nType;
    for (const int32_t nType :
         {2, 101, 102, 103, 104, 105, 106, 107, 109, 110, 111, 112, 200, 201, 202, 203, 204, 207, 208, 209, 220})
        EXPECT_EQ(Control(nType), QVNET_ERROR_PARAMETER) << nType;
    EXPECT_EQ(Control(-1, 0, ""), QVNET_ERROR_PARAMETER);  // as it was
    for (const int32_t nType : {0, 110, 210, 220})
        EXPECT_EQ(Control(0, nType, ""), QVNET_ERROR_INVALID_HANDLE) << nType;

    CDeviceDisks::AllowPartitions(m_device, 255);
    for (const size_t nCount : {73, 255}) {
        const std::string strLayout = std::string{static_cast<char>(nCount), 0} + std::string(nCount, '\xFF');
        EXPECT_EQ(Control(202, strLayout), QVNET_ERROR_PARAMETER);
    }
    CDeviceDisks::AllowPartitions(m_device, 0);
    EXPECT_EQ(Control(202, "\1\1\1"), QVNET_ERROR_NO_DISK);
    m_device.Disturb({0xA4, 33}, {.refusal = 1});
    EXPECT_EQ(Control(202, "\1\1\1"), QVNET_ERROR_FAILED);
    EXPECT_EQ(m_device.CountRequests(0x60), 0U);
}

// An F6 device shows its partitions as its disks.
TEST_F(DeviceControl, TakesNoPartitionForADisk) {
    Answers("storage.getDeviceNames", "['sda','sdb']");
    m_device.On("storage.getDevice", F6Reply(R"({"result":7})"));
    const auto showPartitions = [&](size_t nOfEach) {
        Answers("devStorage.getDeviceInfo", "{'device':{'Partitions':" + ListOf(nOfEach, "{}") + "}}");
    };
    const auto isSecond = [](const CDeviceRequest& request) {
        return request.m_strName == "storage.getDevice" && request.GetJson()["params"]["name"].Or("") == "sdb";
    };
    CDeviceDisks::List(m_device, {0x01, 0x02});
    m_device.Disturb("storage.getDevice", {.refusal = -1});  // and so it has shown none
    ExpectFrame(2, Words({12, 1, 1}), "60 8=3 12=2 16=1", "2&&");
    m_device.StopDisturbing();
    showPartitions(2);
    EXPECT_EQ(Control(2, Words({12, 1, 1})), QVNET_ERROR_NO_PARTITION);
    EXPECT_EQ(Control(202, "\1\1\1"), QVNET_ERROR_NO_PARTITION);
    EXPECT_EQ(m_device.CountRequests(0x60), 1U);
    showPartitions(1);
    ExpectFrame(2, Words({12, 1, 1}), "60 8=3 12=2 16=1", "2&&");
    // It has shown those of the first disk, and failed.
    showPartitions(2);
    m_device.Disturb(isSecond, {.refusal = -1});
    EXPECT_EQ(Control(2, Words({12, 1, 1})), QVNET_ERROR_NO_PARTITION);
}

// Both lists leave out the one that is being formatted.
TEST_F(DeviceControl, FormatsNoPartitionInPlaceOfAnother) {
    Answers("storage.getDeviceNames", "['sda']");
    m_device.On("storage.getDevice", F6Reply(R"({"result":7})"));
    CDeviceDisks::List(m_device, {1, 2, 3});
    Answers("devStorage.getDeviceInfo", "{'device':{'Partitions':[{},{},{}]}}");
    ExpectFrame(2, Words({12, 0, 1}), "60 8=3 12=1 16=1", "1&&");
    CDeviceDisks::List(m_device, {2, 3});
    Answers("devStorage.getDeviceInfo", "{'device':{'Partitions':[{},{}]}}");
    EXPECT_EQ(Control(2, Words({12, 1, 1})), QVNET_ERROR_NO_PARTITION);
}

// A new disk has no partition yet, and one that is being formatted has none for the moment.
TEST_F(DeviceControl, FormatsNoDiskInPlaceOfAnother) {
    std::vector<size_t> partitions;  // of each disk
    Answers("storage.getDeviceNames", "['1','2','3']");
    m_device.On("storage.getDevice", [](const CDeviceRequest& call) {
        return F6Reply(Quoted("{'result':" + call.GetJson()["params"]["name"].Or("") + "}"))(call);
    });
    m_device.On("devStorage.getDeviceInfo", [&](const CDeviceRequest& call) {
        const auto nDisk = static_cast<size_t>(call.GetJson()["params"]["pointer"].Or(0) - 1);
        const std::string strList = ListOf(partitions.at(nDisk), "{}");
        return F6Reply(Quoted("{'result':true,'params':{'device':{'Partitions':" + strList + "}}}"))(call);
    });
    CDeviceDisks::List(m_device, {1, 2, 3});
    partitions = {1, 1, 0};
    ExpectFrame(2, Words({12, 2, 1}), "60 8=3 12=3 16=1", "3&&");
    partitions = {0, 1, 1};
    EXPECT_EQ(Control(2, Words({12, 1, 1})), QVNET_ERROR_NO_PARTITION);

    // Both lists leave out the one that is being formatted. The second call means the same places as the first.
    partitions = {1, 1, 1};
    ExpectFrame(2, Words({12, 0, 1}), "60 8=3 12=1 16=1", "1&&");
    CDeviceDisks::List(m_device, {2, 3});
    partitions = {0, 1, 1};
    EXPECT_EQ(Control(2, Words({12, 1, 1})), QVNET_ERROR_NO_PARTITION);

    // The application has seen three, and further looks fail.
    m_device.On("storage.getDirectory", F6Reply(R"({"result":7})"));
    Answers("workDirectory.getTotalSpace", "{'totalSpace':2}");
    Answers("workDirectory.getFreeSpace", "{'freeSpace':1}");
    partitions = {1, 1, 1};
    QVNET_DISK_STATE state;
    uint32_t nReturned = 0;
    ASSERT_EQ(QVNET_QueryDevState(m_lLoginID, QVNET_DEVSTATE_DISKS, &state, sizeof(state), &nReturned, kWait), 1);
    CDeviceDisks::List(m_device, {2, 3});
    partitions = {0, 1, 1};
    Refuses("storage.getDirectory");
    m_device.SetAnswer(0xA4, 13, "");
    for (const uint32_t dwState : {QVNET_DEVSTATE_DISKS, QVNET_DEVSTATE_DISK_LIST}) {
        EXPECT_EQ(QVNET_QueryDevState(m_lLoginID, dwState, &state, sizeof(state), &nReturned, kWait), 0);
        EXPECT_EQ(Control(2, Words({12, 1, 1})), QVNET_ERROR_NO_PARTITION);
    }
}

TEST_F(DeviceControl, HearsRefusalsAndSilence) {
    const std::string strParam = Words({12, 1, 1, 0});
    for (const auto& [nRefusal, nError] :
         {std::pair(1, QVNET_ERROR_NO_RIGHT), {2, QVNET_ERROR_NOT_NOW}, {3, QVNET_ERROR_FAILED}}) {
        m_device.StopDisturbing();
        m_device.Disturb(0x60, {.refusal = nRefusal});
        for (const int32_t nType : {0, 1, 2, 102, 103, 110, 111, 112, 207})
            EXPECT_EQ(Control(nType, strParam), nError) << nType;
    }
    m_device.StopDisturbing();
    m_device.Disturb(0x60, {.nCopies = 0});
    EXPECT_EQ(Control(2, strParam), kDone);
    constexpr uint32_t kWaitMs = 500;  // the device must first show that it's done with the one before
    EXPECT_EQ(Control(112, strParam, kWaitMs), kDone);
    EXPECT_EQ(Control(207, strParam, kWaitMs), kDone);
    EXPECT_EQ(Control(0, "", 20), QVNET_ERROR_NO_ANSWER);
}

TEST_F(DeviceControl, FailsWhenNothingCanBeSent) {
    LoseDevice();
    for (const int32_t nType : {3, 104, 105, 201, 204, 205, 206})
        EXPECT_EQ(Control(nType, std::string(196, '\0')), QVNET_ERROR_NO_ANSWER) << nType;
    for (const int32_t nType : {106, 107, 108, 109})
        EXPECT_EQ(Control(nType, "a\0"s), QVNET_ERROR_FAILED) << nType;

    // A move that has failed isn't repeated: so there is none to stop, and no frame that could fail.
    EXPECT_EQ(QVNET_PTZControl(m_lLoginID, 0, 1, 5, 0), 0);
    EXPECT_EQ(QVNET_PTZControl(m_lLoginID, 0, 1, 5, 1), 1);
}

// A device may move its cameras on while the connection is down.
TEST_F(DeviceControl, StopsACameraOnceItCan) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const auto move = [this](int32_t nChannel, int32_t bStop) {
        return QVNET_PTZControl(m_lLoginID, nChannel, 1, 5, bStop);
    };
    EXPECT_EQ(move(2, 0), 1);
    m_device.WaitFor(0x12, 2);
    m_device.GoOffline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
    EXPECT_EQ(move(2, 1), 0);
    m_device.ForgetRequests();
    m_device.GoOnline();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    for (const int32_t nChannel : {2, 2, 3})
        EXPECT_EQ(move(nChannel, 1), 1);
    EXPECT_EQ(Control(0), kDone);  // behind them all
    const std::vector<CDeviceRequest> sent = m_device.GetRequests(0x12);
    ASSERT_EQ(sent.size(), 1U);
    EXPECT_EQ(sent[0].GetHeader(8, 2), "\1\2");
}

TEST_F(DeviceControl, RestoresOverF6) {
    Answers("configManager.restore");
    EXPECT_EQ(Control(210, Words({1})), kDone);
    EXPECT_TRUE(WasSent("configManager.restore", "{'params':{'names':['/'],'options':['Reset']}}"));

    CSimulatedDevice camera({.nChannels = 1});
    const int32_t lCamera = LogIn(camera);
    camera.On("configManager.restore", F6Reply(R"({"result":false})"));
    EXPECT_EQ(Control(lCamera, 210, ""), QVNET_ERROR_FAILED);
    camera.On("configManager.restoreExcept", F6Reply(R"({"result":true})"));
    EXPECT_EQ(Control(lCamera, 110, Words({0})), kDone);
    EXPECT_TRUE(HoldsJson(camera.WaitFor("configManager.restoreExcept").GetJson(),
                          "{'params':{'names':['VSP_GAYS','DeviceInfo','Network']}}"));
    EXPECT_EQ(camera.CountRequests(0x60), 0U);
}

TEST_F(DeviceControl, RestartsARemoteDevice) {
    constexpr char kRestart[] = "RemoteDeviceManager.restartRemoteDevice";
    Holds("RemoteDeviceGroup", "[{'Devices':[{'ID':'first'},{'ID':'second'}]}]");
    Answers(kRestart);
    EXPECT_EQ(Control(220, Words({1})), kDone);
    EXPECT_TRUE(WasSent("configManager.getConfig", "{'params':{'name':'RemoteDeviceGroup'}}"));
    EXPECT_TRUE(WasSent(kRestart, "{'params':{'deviceID':'second'}}"));
    EXPECT_EQ(Control(220, Words({2})), QVNET_ERROR_FAILED);
    EXPECT_EQ(m_device.CountRequests(kRestart), 1U);
    Refuses(kRestart);
    EXPECT_EQ(Control(220, Words({0})), QVNET_ERROR_FAILED);
}

TEST_F(DeviceControl, RefreshesLinesAndSpeech) {
    const auto refresh = [&](int32_t nChannel, int32_t nKind, const void* pData, int32_t nSize) {
        return FailureOf(QVNET_RefreshInfo(m_lLoginID, nChannel, nKind, 0, pData, nSize, kWait));
    };
    QVNET_CFG_35 lines{};
    lines.stItem[1] = {1, 2, {3}, 4, 5, 6, {}, {}};
    std::memset(lines.stItem[1].szName, 'x', sizeof(lines.stItem[1].szName));
    ASSERT_EQ(refresh(3, QVNET_REFRESH_LINES, &lines, 820), kDone);
    const CDeviceRequest request = m_device.WaitFor(0x31);
    EXPECT_EQ(Describe(request), "31 8=3 16=1");
    const std::string strLine = Words({1, 2, 3, 0, 0, 0, 0x0604, 5}) + std::string(63, 'x');
    EXPECT_EQ(request.GetBody(), std::string(960, '\0').replace(192 + 96, strLine.size(), strLine));

    EXPECT_EQ(refresh(3, QVNET_REFRESH_LINES, &lines, 819), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(refresh(3, QVNET_REFRESH_LINES, nullptr, 820), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(refresh(4, QVNET_REFRESH_LINES, &lines, 820), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(refresh(-1, QVNET_REFRESH_LINES, &lines, 820), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(refresh(0, 3, &lines, 820), QVNET_ERROR_BUSY);
    m_device.Disturb(0x31, {.refusal = 1});
    EXPECT_EQ(refresh(0, QVNET_REFRESH_LINES, &lines, 820), QVNET_ERROR_FAILED);

    Refuses("speak.start");
    Answers("speak.ttsSpeech");
    EXPECT_EQ(refresh(0, QVNET_REFRESH_SPEECH, "Tür zu", 0), kDone);
    EXPECT_TRUE(WasSent("speak.start", "{}"));
    EXPECT_TRUE(WasSent("speak.ttsSpeech", "{'params':{'content':'Tür zu'}}"));
    EXPECT_EQ(refresh(0, QVNET_REFRESH_SPEECH, nullptr, 0), QVNET_ERROR_PARAMETER);
}

TEST_F(DeviceControl, OperatesTheFrontEnd) {
    const auto onResult = [](int32_t lLoginID, const QVNET_FRONT_END_RESULT* pResult, void* pUser) {
        const std::string strResult(std::begin(pResult->byData), std::end(pResult->byData));
        static_cast<CEvents*>(pUser)->Add(std::to_string(lLoginID) + strResult);
    };
    QVNET_SetFrontEndOperateCallback(onResult, &m_events);
    EXPECT_EQ(QVNET_SetFrontEndOperate(m_lLoginID, 5, 7, 0), 1);
    EXPECT_EQ(Describe(m_device.WaitFor(0x91)), "91 8=1 9=7");
    m_device.Push(CDeviceFrame(0x91, "0123456789abcdef"));
    EXPECT_TRUE(m_events.AwaitEvent(std::to_string(m_lLoginID) + "0123456789abcdef"));
    m_device.Disturb(0x91, {.refusal = 1});
    EXPECT_EQ(FailureOf(QVNET_SetFrontEndOperate(m_lLoginID, 0, 7, 0)), QVNET_ERROR_FAILED);
    EXPECT_EQ(Describe(m_device.WaitFor(0x91, 2)), "91 8=2 9=7");
    // What comes of it may be known before the answer.
    m_device.StopDisturbing();
    m_device.On(0x91, [](const CDeviceRequest&) {
        return CFrames{CDeviceFrame(0x91, "fedcba9876543210"), CDeviceFrame(0x91).Set32(16, 1)};
    });
    EXPECT_EQ(FailureOf(QVNET_SetFrontEndOperate(m_lLoginID, 0, 7, 0)), QVNET_ERROR_FAILED);
    EXPECT_TRUE(m_events.AwaitEvent(std::to_string(m_lLoginID) + "fedcba9876543210"));

    const QVNET_FRONT_END_OPERATE operation{1, 2, 3, 4};
    EXPECT_EQ(QVNET_FrontEndOperate(m_lLoginID, &operation), 1);
    EXPECT_TRUE(HoldsJson(m_device.WaitFor("FRONT_END_OPERATE").GetJson(), "{'nOperateType':1,'nOperateParam3':4}"));
    EXPECT_EQ(QVNET_FrontEndOperate(m_lLoginID, nullptr), 0);
}

TEST_F(DeviceControl, SteersALinkedCamera) {
    const struct {
        const char* szParams;
        int32_t nResult;
        int32_t nChannel;
    } kCases[] = {{"{'bindInfo':[{'bindChannel':3}]}", 1, 3},
                  {"{'bindInfo':[{}]}", 1, -1},
                  {"{'bindInfo':[]}", 0, -1},
                  {"null", 0, -1}};
    for (const auto& row : kCases) {
        Answers("ptz.linkGetBindInfo", row.szParams);
        PTZ_LINK_BIND_INFO binding{7};
        EXPECT_EQ(QVNET_LinkPTZControl(m_lLoginID, 2, QVNET_PTZ_LINK_GET_BINDING, &binding), row.nResult);
        EXPECT_EQ(binding.nBindChannel, row.nChannel) << row.szParams;
    }
    EXPECT_TRUE(WasSent("ptz.linkGetBindInfo", "{'channel':2,'params':null}"));

    Answers("ptz.linkMove");
    PTZ_LINK_MOVE_INFO move{0, 2048, 4096, 8192};
    EXPECT_EQ(QVNET_LinkPTZControl(m_lLoginID, 1, QVNET_PTZ_LINK_MOVE, &move), 1);
    EXPECT_TRUE(HoldsJson(Sent("ptz.linkMove").View(), "{'channel':1,'params':{'sx':0,'sy':0.25,'ex':0.5,'ey':1}}"));
    EXPECT_EQ(FailureOf(QVNET_LinkPTZControl(m_lLoginID, 1, 3, &move)), 0U);
    EXPECT_EQ(FailureOf(QVNET_LinkPTZControl(m_lLoginID, 1, 2, nullptr)), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(FailureOf(QVNET_LinkPTZControl(1, 1, 2, &move)), QVNET_ERROR_INVALID_HANDLE);
}

}  // namespace
