// The promise of every stop and of a logout, for each kind of operation: no callback begins afterwards, and one that
// runs has been waited for, whoever has ended the operation first.
#include <future>
#include <list>
#include <optional>

#include "api/live_test.h"
#include "api/recordings_test.h"
#include "api/transfer_test.h"
#include "simulator/alarm_source.h"
#include "simulator/echo_channels.h"
#include "simulator/file_offers.h"
#include "simulator/stored_faces.h"
#include "simulator/talk_partner.h"
#include "simulator/test_desktop.h"
#include "simulator/upload_desk.h"

namespace {

using Clock = std::chrono::steady_clock;

// The user word of a callback that doesn't return until it is let go.
struct CBlocker {
    // Becomes any type of callback.
    template <class Result, class... Args>
    static Result Call(Args... args) {
        static_cast<CBlocker*>(std::get<sizeof...(Args) - 1>(std::tuple(args...)))->Block();
        return Result(1);
    }
    void Block() {
        if (++nBegun == 1) {
            if (inside) inside();
            bBlocks = true;
        }
        bFree.wait(false);
        ++nEnded;
    }
    bool AwaitBlocking() const {
        return Await([this] { return bBlocks.load(); });
    }
    void LetGo() {
        bFree = true;
        bFree.notify_all();
    }

    std::function<void()> inside;  // the first call
    std::atomic<bool> bBlocks{false}, bFree{false};
    std::atomic<int> nBegun{0}, nEnded{0};
};

constexpr struct {
    template <class Result, class... Args>
    using Function = Result (*)(Args...);
    template <class Result, class... Args>
    operator Function<Result, Args...>() const {
        return CBlocker::Call<Result, Args...>;
    }
} kBlock;

// A device that can do everything, and a login to it. Each start gives what its stop takes, and sees to it that there
// is more than one callback to come.
class CStage {
  public:
    explicit CStage(std::optional<CTestDisplay>& display) : m_display(display) {
        CEchoChannels::Teach(m_device);
        m_recordings.Add({.nSeconds = 100, .strBytes = MakeRecordedFrames(0, 100)});
        m_faces.SetArchive("full", m_strBytes);
        OfferExport(m_device, m_strBytes);
        OfferFile(m_device, "picture", m_strBytes);
        OfferAlarmFiles(m_device, {{2, 0, m_strBytes}});
    }

    int32_t View(CBlocker* pUser) {
        const int32_t lHandle = QVNET_RealPlay(m_lLoginID, 0, nullptr);
        QVNET_SetRealDataCallBack(lHandle, kBlock, pUser);
        m_cameras.Send({0, 0}, MakeLiveBytes(1));
        return lHandle;
    }
    int32_t DecodedView(CBlocker* pUser) {
        const int32_t lHandle = QVNET_RealPlay(m_lLoginID, 1, nullptr);
        QVNET_SetRealDataCallBackEx(lHandle, kBlock, pUser, QVNET_WANT_DECODED_VIDEO);
        m_cameras.Send({1, 0}, media_test::MakeClip().GetStream());
        return lHandle;
    }
    int32_t Talk(CBlocker* pUser) {
        QVNET_SetDeviceMode(m_lLoginID, QVNET_MODE_TALK_RELAY, nullptr);
        m_partner.OfferFormat(2);
        const int32_t lHandle = QVNET_StartTalkEx(m_lLoginID, kBlock, pUser);
        m_partner.Speak(0, "one");
        m_partner.Speak(0, "two");
        return lHandle;
    }
    int32_t Playback(CBlocker* pUser) {
        const PlaybackTimeParam param{0, 0, RecordingTime(0), RecordingTime(100), nullptr, 0, {}};
        return QVNET_PlayBackByTimeV3(m_lLoginID, &param, kBlock, pUser, kBlock, pUser);
    }
    int32_t Download(CBlocker* pUser) {
        const DateTime start = RecordingTime(0), end = RecordingTime(100);
        return QVNET_DownloadByTime(m_lLoginID, 0, 0, &start, &end, (m_folder / "download").c_str(), kBlock, pUser);
    }
    int32_t LocalPlayback(CBlocker* pUser) {
        if (!m_display) m_display.emplace();
        media_test::WriteFile(m_folder / "clip", media_test::MakeClip().GetStream());
        return QVNET_PlayBackLocalFile((m_folder / "clip").c_str(), m_display->MakeWindow(), kBlock, pUser);
    }
    int32_t Upgrade(CBlocker* pUser) {
        const int32_t lHandle = QVNET_StartUpgradeEx(m_lLoginID, 1, m_strFile.c_str(), kBlock, pUser);
        QVNET_SendUpgrade(lHandle);
        return lHandle;
    }
    int32_t Import(CBlocker* pUser) {
        return QVNET_ImportConfigFile(m_lLoginID, 0, m_strFile.c_str(), kBlock, pUser, 0);
    }
    int32_t Export(CBlocker* pUser) {
        return QVNET_ExportConfigFile(m_lLoginID, 0, (m_folder / "export").c_str(), kBlock, pUser);
    }
    int32_t Sound(CBlocker* pUser) {
        constexpr char kHeader[] = "RIFF....WAVEfmt \x10\0\0\0\1\0\1\0\x40\x1F\0\0\x80\x3E\0\0\2\0\x10\0data....";
        const std::string strPath = MakeFile("sound", std::string(kHeader, sizeof(kHeader) - 1) + "samples");
        return QVNET_UploadAudio(m_lLoginID, 0, 0, strPath.c_str(), 0, kBlock, pUser);
    }
    int32_t Picture(CBlocker* pUser) {
        RecordFileInfo record{};
        SafeStrCopy(record.szFilePath, "picture");
        record.nLength = 1;
        record.byRecordType = 5;
        return QVNET_DownloadByRecordFile(m_lLoginID, &record, (m_folder / "picture").c_str(), kBlock, pUser);
    }
    int32_t AlarmFiles(CBlocker* pUser) {
        const uint32_t alarm[7] = {77};
        return QVNET_IVA_DownloadFileEx(m_lLoginID, nullptr, alarm, kBlock, kBlock, pUser, nullptr) ? m_lLoginID : 0;
    }
    int32_t FaceExport(CBlocker* pUser) {
        FACE_EXPORT_PARAM param{};
        SafeStrCopy(param.szGroupID, "full");
        const int32_t lHandle = QVNET_FACE_ExportData(m_lLoginID, &param, kBlock, pUser);
        QVNET_FACE_ExportControl(lHandle, QVNET_FACE_START);
        return lHandle;
    }
    int32_t FaceImport(CBlocker* pUser) {
        FACE_IMPORT_PARAM param{"copy", ""};
        SafeStrCopy(param.szFilePath, m_strFile);
        const int32_t lHandle = QVNET_FACE_ImportData(m_lLoginID, &param, kBlock, pUser);
        QVNET_FACE_ImportControl(lHandle, QVNET_FACE_START);
        return lHandle;
    }
    int32_t Port(CBlocker* pUser) {
        const int32_t lHandle = QVNET_CreateTransComChannel(m_lLoginID, 0, 4, 8, 1, 3, kBlock, pUser);
        m_device.Push(CFrames(2, CEchoChannels::SerialData(0, "data")));
        return lHandle;
    }
    int32_t Tunnel(CBlocker* pUser) {
        const int32_t lHandle = QVNET_OpenTunnel(m_lLoginID, 5, kBlock, pUser);
        m_device.Push(CFrames(2, CEchoChannels::TunnelData(m_device.GetRequests(0x44).back().Get8(20), "data")));
        return lHandle;
    }
    int32_t Alarms(CBlocker* pUser) {
        QVNET_SetDVRMessCallBack(kBlock, pUser);
        QVNET_StartListenEx(m_lLoginID);
        m_alarms.WaitForSubscribers(1);
        m_alarms.Send(1, CFrames(2, AlarmEvent(1, std::string(4, '\1'))));
        return m_lLoginID;
    }

    void DropLinks() { m_device.DropLinks(); }
    int32_t GetLoginID() const { return m_lLoginID; }

  private:
    std::string MakeFile(const char* szName, const std::string& strBytes) const {
        media_test::WriteFile(m_folder / szName, media_test::Text(strBytes));
        return m_folder / szName;
    }

    std::optional<CTestDisplay>& m_display;
    const media_test::TestFolder m_folder;
    const std::string m_strBytes = MakeFileBytes(120000);
    const std::string m_strFile = MakeFile("file", m_strBytes);
    CSimulatedDevice m_device;
    CLiveCameras m_cameras{m_device};
    CTalkPartner m_partner{m_device};
    CDeviceRecordings m_recordings{m_device, true};
    CUploadDesk m_desk{m_device};
    CStoredFaces m_faces{m_device};
    CAlarmSource m_alarms{m_device};
    const int32_t m_lLoginID = LogIn(m_device);
};

struct COperation {
    const char* szName;
    int32_t (CStage::*pStart)(CBlocker*);
    int32_t (*pStop)(int32_t);
    bool bOfLogin = true;
};
void PrintTo(const COperation& operation, std::ostream* pOut) {
    *pOut << operation.szName;
}

const COperation kOperations[] = {
    {"View", &CStage::View, QVNET_StopRealPlay},
    {"DecodedView", &CStage::DecodedView, QVNET_StopRealPlay},
    {"Talk", &CStage::Talk, QVNET_StopTalkEx},
    {"Playback", &CStage::Playback, QVNET_StopPlayBack},
    {"Download", &CStage::Download, QVNET_StopDownload},
    {"LocalPlayback", &CStage::LocalPlayback, QVNET_StopPlayBack, false},
    {"Upgrade", &CStage::Upgrade, QVNET_StopUpgrade},
    {"Import", &CStage::Import, QVNET_StopImportCfgFile},
    {"Export", &CStage::Export, QVNET_StopExportCfgFile},
    {"Sound", &CStage::Sound, QVNET_StopUploadAudio},
    {"Picture", &CStage::Picture, QVNET_StopDownload},
    {"AlarmFiles", &CStage::AlarmFiles, QVNET_IVA_StopDownload},
    {"FaceExport", &CStage::FaceExport, [](int32_t l) { return QVNET_FACE_ExportControl(l, QVNET_FACE_STOP); }},
    {"FaceImport", &CStage::FaceImport, [](int32_t l) { return QVNET_FACE_ImportControl(l, QVNET_FACE_STOP); }},
    {"Port", &CStage::Port, QVNET_DestroyTransComChannel},
    {"Tunnel", &CStage::Tunnel, QVNET_CloseTunnel},
    {"Alarms", &CStage::Alarms, QVNET_StopListen},
};

// The blockers and the display outlive the library.
struct CProps {
    std::list<CBlocker> m_blockers;
    std::optional<CTestDisplay> m_display;
};

class CallbackEnds : public CProps, public ApiTest, public testing::WithParamInterface<COperation> {
  protected:
    static constexpr auto kShortWait = 1000ms;

    CallbackEnds() {
        SetWait(kPatience);
        Intervals().nLastEventsMs = 20;  // they block
    }
    ~CallbackEnds() override {
        for (CBlocker& blocker : m_blockers)
            blocker.LetGo();
        QVNET_Cleanup();
        m_display.reset();
        SetWait(3s);
        Intervals().nLastEventsMs = 10000;
    }
    static void SetWait(std::chrono::milliseconds wait) {
        Intervals().nCallbackEndWaitMs = static_cast<uint32_t>(wait.count());
    }
    static Clock::duration TimeOf(int32_t (*pEnd)(int32_t), int32_t lHandle) {
        SetWait(kShortWait);
        const auto start = Clock::now();
        pEnd(lHandle);
        return Clock::now() - start;
    }

    // What a thread of the library has done before the application's own end.
    enum EBefore { kNothing, kStopFromInside, kReconnection, kLostLogin };

    void Check(EBefore eBefore, bool bLogout) {
        SCOPED_TRACE(testing::Message() << "before " << eBefore << (bLogout ? ", logout" : ", stop"));
        const COperation& operation = GetParam();
        QVNET_SetAutoReconnect(eBefore == kReconnection ? CEvents::OnReconnect : nullptr, &m_events);
        CStage stage(m_display);
        CBlocker& blocker = m_blockers.emplace_back();
        std::promise<int32_t> started;
        const std::shared_future handle = started.get_future().share();
        if (eBefore == kStopFromInside) blocker.inside = [&operation, handle] { operation.pStop(handle.get()); };
        started.set_value((stage.*operation.pStart)(&blocker));
        ASSERT_GT(handle.get(), 0) << std::hex << QVNET_GetLastError();
        ASSERT_TRUE(blocker.AwaitBlocking());
        if (eBefore >= kReconnection) {
            stage.DropLinks();
            ASSERT_TRUE(m_events.AwaitEvent(Event(eBefore == kLostLogin ? "lost" : "back", stage.GetLoginID())));
        }

        auto ended = std::async(std::launch::async, [&] {
            bLogout ? QVNET_Logout(stage.GetLoginID()) : operation.pStop(handle.get());
            return blocker.nEnded.load();
        });
        EXPECT_EQ(ended.wait_for(100ms), std::future_status::timeout);
        blocker.LetGo();
        const int nCalls = ended.get();
        std::this_thread::sleep_for(70ms);  // longer than the pause between two steps of a transfer
        EXPECT_EQ(blocker.nBegun, nCalls);
        QVNET_Logout(stage.GetLoginID());
    }
};
INSTANTIATE_TEST_SUITE_P(Each, CallbackEnds, testing::ValuesIn(kOperations), testing::PrintToStringParamName());

TEST_P(CallbackEnds, AStopAndALogoutWaitWhoeverWasFirst) {
    for (const EBefore eBefore : {kNothing, kStopFromInside, kReconnection, kLostLogin}) {
        if (eBefore >= kReconnection && !GetParam().bOfLogin) break;
        ASSERT_NO_FATAL_FAILURE(Check(eBefore, false));
        if (GetParam().bOfLogin) {
            ASSERT_NO_FATAL_FAILURE(Check(eBefore, true));
        }
    }
}

TEST_P(CallbackEnds, AStopGivesUpAfterOneWait) {
    CStage stage(m_display);
    CBlocker& blocker = m_blockers.emplace_back();
    const int32_t lHandle = (stage.*GetParam().pStart)(&blocker);
    ASSERT_TRUE(blocker.AwaitBlocking());
    EXPECT_THAT(TimeOf(GetParam().pStop, lHandle),
                testing::AllOf(testing::Ge(kShortWait), testing::Lt(2 * kShortWait)));
}

TEST_F(CallbackEnds, ALogoutWaitsOnceForAll) {
    CStage stage(m_display);
    for (const auto pStart : {&CStage::DecodedView, &CStage::Upgrade, &CStage::FaceImport, &CStage::FaceExport,
                              &CStage::Picture, &CStage::Export, &CStage::View}) {
        CBlocker& blocker = m_blockers.emplace_back();
        (stage.*pStart)(&blocker);
        ASSERT_TRUE(blocker.AwaitBlocking()) << m_blockers.size();
    }
    EXPECT_THAT(TimeOf(QVNET_Logout, stage.GetLoginID()),
                testing::AllOf(testing::Ge(kShortWait), testing::Lt(3 * kShortWait)));
}

}  // namespace
