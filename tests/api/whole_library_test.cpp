// Everything at once, on links that keep dropping, until it is all taken away in mid-flight.
#include <atomic>
#include <cstdlib>
#include <list>

#include "api/api_test.h"
#include "simulator/demo_device.h"
#include "simulator/test_files.h"

namespace {

// An application's work with one device. Whatever a lost connection ends, it begins again.
class CUser {
  public:
    // The callbacks and threads get this object's address, so it must stay where it is. The
    // threads start last, when the login and its settings are ready for them.
    CUser(const CSimulatedDevice& device, int32_t nChannel, std::string strFiles)
        : m_lLoginID(LogIn(device)), m_nChannel(nChannel), m_strFiles(std::move(strFiles)) {
        const int32_t lView = QVNET_RealPlay(m_lLoginID, nChannel, nullptr);
        EXPECT_EQ(QVNET_SetRealDataCallBackEx(lView, OnData, this, QVNET_WANT_VIDEO_FRAMES | QVNET_WANT_DECODED_VIDEO),
                  1);
        EXPECT_EQ(QVNET_SaveRealData(lView, (m_strFiles + "-live.mp4").c_str()), 1);
        QVNET_SetDVRMessCallBackEx(m_lLoginID, OnAlarm, this, 1);
        EXPECT_EQ(QVNET_StartListenEx(m_lLoginID), 1);
        QVNET_SetDownloadFileMode(m_lLoginID, QVNET_DOWNLOAD_MP4);
        // There is one loudspeaker, and a talk that takes it ends the one that had it.
        if (nChannel > 0) QVNET_SetDeviceMode(m_lLoginID, QVNET_MODE_TALK_RELAY, nullptr);
        // Each kind of work repeats on its own thread, so they overlap. A step that fails just
        // returns and is tried again after 10 ms, which is how work resumes after a drop. A stop
        // is noticed only between two steps.
        for (const auto pStep : {&CUser::ChangeSetting, &CUser::Talk, &CUser::Download}) {
            m_threads.emplace_back([this, pStep](const std::stop_token& stop) {
                for (; !stop.stop_requested(); std::this_thread::sleep_for(10ms))
                    (this->*pStep)();
            });
        }
    }

    int32_t GetLoginID() const { return m_lLoginID; }
    // Whether each kind of work succeeds from now on. The pictures are more than lie between two key pictures.
    testing::AssertionResult GetsOn() {
        // Starts from zero, so that what was counted before a drop can't pass for work after it.
        for (auto& nCount : m_counts)
            nCount = 0;
        const auto hasAll = [](const auto& nCount) { return nCount > 0; };
        if (Await([&] { return m_counts[kFrames] > 30 && std::ranges::all_of(m_counts, hasAll); }))
            return testing::AssertionSuccess();
        return testing::AssertionFailure()
               << testing::PrintToString(std::vector<int>(m_counts.begin(), m_counts.end()));
    }
    // To be called once a logout or cleanup has returned; from then on Count reports each callback
    // as a failure. The threads may go on calling the library, since ChangeSetting and Talk add to
    // m_counts without Count.
    void ExpectNoMoreCallbacks() { m_bEnded = true; }

  private:
    enum EWork { kFrames, kPictures, kAlarms, kSettings, kTalks, kPositions, kKinds };

    static void Count(void* pUser, EWork eWork) {
        auto& user = *static_cast<CUser*>(pUser);
        EXPECT_FALSE(user.m_bEnded) << eWork;
        ++user.m_counts[eWork];
    }
    static void OnData(int32_t, uint32_t nType, const uint8_t*, uint32_t, void*, void* pUser) {
        // Only two kinds were asked for in the constructor, so what isn't a frame is a decoded
        // picture.
        Count(pUser, nType == QVNET_DATA_VIDEO_FRAME ? kFrames : kPictures);
    }
    static void OnAlarm(int32_t, int32_t, const void*, uint32_t, const char*, int32_t, void* pUser) {
        Count(pUser, kAlarms);
    }

    void ChangeSetting() {
        QVNET_RECORD_CFG config;
        uint32_t nLength = 0;
        if (!QVNET_GetDevConfig(m_lLoginID, QVNET_CONFIG_RECORD, m_nChannel, &config, sizeof(config), &nLength, 0))
            return;
        // Makes each write differ from what was just read.
        ++config.byRecordA;
        // Adds the result of the call itself, so a write that returns 0 counts nothing.
        m_counts[kSettings] +=
            QVNET_SetDevConfig(m_lLoginID, QVNET_CONFIG_RECORD, m_nChannel, &config, sizeof(config), 0);
    }
    void Talk() {
        const uint8_t sound[320] = {};
        const int32_t lTalk = QVNET_StartTalkV3(
            m_lLoginID, m_nChannel, [](int32_t, uint8_t*, uint32_t, uint8_t, void*) {}, nullptr);
        // Ten sends 20 ms apart make a talk of about 200 ms. The first send that fails ends it
        // early, also when the talk never started.
        for (int i = 0; i < 10 && QVNET_TalkSendData(lTalk, sound, sizeof(sound)) > 0; ++i) {
            ++m_counts[kTalks];
            std::this_thread::sleep_for(20ms);
        }
        QVNET_StopTalkEx(lTalk);
    }
    void Download() {
        const DateTime start{2024, 3, 5, 0, 0, 0};
        const DateTime end{2024, 3, 5, 6, 0, 0};
        const auto onPosition = [](int32_t, uint32_t, uint32_t, int32_t, RecordFileInfo, void* pUser) {
            Count(pUser, kPositions);
        };
        // A new number for each download keeps a later one from overwriting an earlier one, and
        // the check at the end of the test sees them all.
        const std::string strPath = m_strFiles + "-" + std::to_string(++m_nDownloads) + ".mp4";
        const int32_t lDownload =
            QVNET_DownloadByTime(m_lLoginID, m_nChannel, 0, &start, &end, strPath.c_str(), onPosition, this);
        uint32_t nTotal = 0, nPosition = 0;
        // Waits for at most 100 times 20 ms, about two seconds, and then stops the download
        // whether it is complete or not. A lost position ends the wait too.
        for (int i = 0; i < 100 && QVNET_GetDownloadPos(lDownload, &nTotal, &nPosition); ++i)
            std::this_thread::sleep_for(20ms);
        QVNET_StopDownload(lDownload);
    }

    const int32_t m_lLoginID;
    const int32_t m_nChannel;
    const std::string m_strFiles;
    // Atomic because callbacks and working threads add to them while the test's thread resets and
    // reads them.
    std::array<std::atomic<int>, kKinds> m_counts{};
    std::atomic<bool> m_bEnded{false};
    int m_nDownloads = 0;
    // Declared last and so destroyed first: each jthread is asked to stop and joined while the
    // members that its steps use still exist.
    std::vector<std::jthread> m_threads;
};

TEST(WholeLibrary, DoesEverythingAtOnceAndLeavesNothing) {
    const CShortIntervals intervals;
    // Taken before the library starts and compared after the inner block, when users, events and
    // device are gone as well.
    const CProcessState before;
    const media_test::TestFolder folder;
    {
        CDemoDevice demo(0, 200ms);
        CEvents events;
        ASSERT_EQ(QVNET_Init(CEvents::OnDisconnect, &events), 1);
        QVNET_SetAutoReconnect(CEvents::OnReconnect, &events);
        NetworkParam network{};
        network.nWaitTime = 2000;  // for what was asked of a link that then drops
        QVNET_SetNetworkParam(&network);
        // A list never moves its elements, which CUser needs because its address is with the
        // callbacks and threads.
        std::list<CUser> users;
        for (int32_t i = 0; i < 3; ++i)
            users.emplace_back(demo.GetDevice(), i, folder / std::to_string(i).c_str());

        // Round 0 drops nothing and shows that all work gets going. Rounds 1 and 2 drop the links
        // in the two ways of DropLinks, and each login must have come back as often as there were
        // drops.
        for (int nDrops = 0; nDrops <= 2; ++nDrops) {
            if (nDrops > 0) demo.GetDevice().DropLinks(nDrops == 2);
            for (CUser& user : users) {
                EXPECT_TRUE(events.AwaitEvent("back " + std::to_string(user.GetLoginID()) + " 127.0.0.1", nDrops));
                EXPECT_TRUE(user.GetsOn()) << "after " << nDrops << " drops";
            }
        }
        EXPECT_THAT(demo.GetDevice().GetFaults(), testing::IsEmpty());
        // One login ends while its own threads are still using it and the others carry on; the
        // cleanup then takes those away in the same state.
        QVNET_Logout(users.front().GetLoginID());
        users.front().ExpectNoMoreCallbacks();
        QVNET_Cleanup();
        for (CUser& user : users)
            user.ExpectNoMoreCallbacks();
    }
    EXPECT_TRUE(IsAsBefore(before));

    // A download that was ended before its first picture has nothing to show.
    int nWhole = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder / "")) {
        if (file.file_size() == 0) continue;
        // A file that was cut off by a drop, a stop or the cleanup must still open without an
        // error. This needs ffprobe on the path.
        EXPECT_EQ(std::system(("ffprobe -v error " + file.path().string()).c_str()), 0) << file;
        ++nWhole;
    }
    // The three users ask for one live recording each, so downloads have to make up the rest.
    EXPECT_GE(nWhole, 9);
}

}  // namespace
