// What waits for a slow callback stays within its limit, measured by the memory that the process really takes.
#include "api/api_test.h"
#include "qvnet/alarm_messages.h"
#include "qvnet/analytics_files.h"
#include "qvnet/trans_channels.h"
#include "runtime/resident_memory.h"
#include "runtime/settings.h"
#include "simulator/alarm_source.h"
#include "simulator/echo_channels.h"
#include "simulator/live_cameras.h"
#include "simulator/talk_partner.h"
#include "simulator/test_files.h"

namespace {

constexpr size_t kMiB = 1 << 20;
constexpr size_t kPiece = 132000;  // just too large for a power of two
constexpr size_t kLimit = 64 * kMiB;
constexpr const char* kSettings[] = {"stream.limit", "alarms.limit"};

// Of any kind.
std::atomic<bool> s_bSlow{true};
std::atomic<size_t> s_nTaken{0};
template <class... Args>
void TakeSlowly(Args...) {
    ++s_nTaken;
    if (s_bSlow) std::this_thread::sleep_for(100ms);
}
template <class... Args>
int32_t AcceptSlowly(Args...) {
    TakeSlowly();
    return 1;
}

// A device that sends one kind of data as fast as it goes, or each piece when the one before has been taken.
class CFlood {
  public:
    CFlood(size_t nBytes, bool bF6, bool bWaits = false)
        : m_device({.features = {{bF6 ? "JSONF6" : "NewFs", 1}}}), m_nBytes(nBytes), m_bWaits(bWaits) {
        CEchoChannels::Teach(m_device);
    }

    CStreamPlan Repeat(const CFrames& frames) {
        return {.nPerSecond = m_bWaits ? 500U : 0U,
                .append = [this, strFrames = frames.Encode()](std::string& strBytes) {
                    if (m_bWaits && IsUntaken()) return true;
                    ++m_nPieces;
                    strBytes += strFrames;
                    return (m_nSent += strFrames.size()) < m_nBytes;
                }};
    }
    void Send(int nLink, const CFrames& frames) {
        m_device.StartStream(nLink, "flood", CDeviceFrame(), Repeat(frames));
    }
    void SendToLogin(const CFrames& frames) {
        for (const CDeviceLink& link : m_device.GetLinks()) {
            if (link.eKind == CDeviceLink::kMain) Send(link.nId, frames);
        }
    }
    bool IsOver() const { return m_nSent >= m_nBytes; }
    size_t CountPieces() const { return m_nPieces; }

    CSimulatedDevice m_device;
    const media_test::TestFolder m_folder;  // for files that are written until the logout

  private:
    // The first ones may come before there is a callback, and are never taken.
    bool IsUntaken() {
        constexpr int kMostTurns = 50;
        if (s_nTaken == m_nTakenBefore && ++m_nTurns < kMostTurns) return true;
        m_nTakenBefore = s_nTaken;
        m_nTurns = 0;
        return false;
    }

    const size_t m_nBytes;
    const bool m_bWaits;
    size_t m_nTakenBefore = 0;
    int m_nTurns = 0;
    std::atomic<size_t> m_nPieces{0};
    std::atomic<size_t> m_nSent{0};
};

const std::string kData(kPiece, 'x');

void WatchLive(CFlood& flood, int32_t lLoginID) {
    flood.m_device.SetLiveStream(flood.Repeat(CDeviceFrame(0xBC, kData)));
    QVNET_SetRealDataCallBack(QVNET_RealPlay(lLoginID, 0, nullptr), TakeSlowly, nullptr);
}

// From a device that can't be paused.
void Download(CFlood& flood, int32_t lLoginID) {
    flood.m_device.On(0xCB, [&flood](const CDeviceRequest& request) {
        flood.Send(request.m_nLink, CDeviceFrame(0xBB, kData).Set8(8, request.Get8(8)).Set8(26, request.Get8(26)));
        return CFrames();
    });
    RecordFileInfo record{};
    record.nLength = 1 << 20;
    QVNET_DownloadByRecordFileV3(lLoginID, &record, nullptr, nullptr, nullptr, AcceptSlowly, nullptr, nullptr);
}

void Talk(CFlood& flood, int32_t lLoginID) {
    const CTalkPartner partner(flood.m_device);
    QVNET_SetDeviceMode(lLoginID, QVNET_MODE_TALK_RELAY, nullptr);
    QVNET_StartTalkV3(lLoginID, 0, TakeSlowly, nullptr);
    flood.SendToLogin(CDeviceFrame(0x1D, kData));
}

void FetchAlarm(CFlood& flood, int32_t lLoginID) {
    flood.m_device.On(0xD3, [&flood](const CDeviceRequest& request) {
        const CDeviceFrame piece = CDeviceFrame(0xD3, kData).Set32(8, 1 << 30).Set8(18, 2).Set8(19, 1);
        if (request.Get8(17) == 0) flood.Send(request.m_nLink, piece);
        return CFrames();
    });
    const uint32_t alarm[] = {77, 0, 0, 0, 0, 1, 2};
    const AlarmDownloadOptions options{};
    const std::string strFolder = flood.m_folder / "alarm";
    QVNET_IVA_DownloadFileEx(lLoginID, strFolder.c_str(), alarm, TakeSlowly, nullptr, nullptr, &options);
}

void OpenTunnel(CFlood& flood, int32_t lLoginID) {
    QVNET_OpenTunnel(lLoginID, 5, TakeSlowly, nullptr);
    flood.SendToLogin(CEchoChannels::TunnelData(flood.m_device.WaitFor(0x44).Get8(20), kData));
}

// Each byte comes with a long text.
void OpenF6Port(CFlood& flood, int32_t lLoginID) {
    flood.m_device.SetF6Config("Comm", R"([{"Port":1}])");
    const TransComParamV30 port{0, 9, {}, 3, 2, 4, 9};
    QVNET_CreateTransComChannelV30(lLoginID, &port, TakeSlowly, nullptr);
    std::string strList = "0";
    while (strList.size() < 15000)
        strList += ",1";
    flood.SendToLogin(F6Message(R"({"method":"devComm.write","params":{"channel":0,"x":[)" + strList + "]}}", "x"));
}

void ListenToAlarms(CFlood& flood, int32_t lLoginID) {
    const CAlarmSource alarms(flood.m_device);
    QVNET_IVA_ListenAlarmATMIDVR(lLoginID, TakeSlowly, nullptr);
    alarms.WaitForSubscribers(160);
    flood.SendToLogin(AlarmEvent(160, AnalyticsRecord({.nPictures = 1}) + kData));
}

void HearMessages(CFlood& flood, int32_t lLoginID) {
    const CAlarmSource alarms(flood.m_device);
    QVNET_SetDVRMessCallBackEx(lLoginID, TakeSlowly, nullptr, 1);
    QVNET_StartListenEx(lLoginID);
    flood.SendToLogin(AlarmEvent(160, AnalyticsRecord({.nPictures = 1}) + kData));
}

void GetSnapshots(CFlood& flood, int32_t lLoginID) {
    QVNET_IVA_SetSnapRevCallBack(TakeSlowly, nullptr, lLoginID, 1);
    flood.SendToLogin(CLiveCameras::MakeSnapshot(2, 9, kData, 32768));
}

struct CRoad {
    const char* szName;
    void (*pStart)(CFlood& flood, int32_t lLoginID);
    size_t nLimit = kLimit;
    bool bF6 = false;
};
void PrintTo(const CRoad& road, std::ostream* pOut) {
    *pOut << road.szName;
}

class MemoryLimits : public ApiTest, public testing::WithParamInterface<CRoad> {
  protected:
    MemoryLimits() {
        for (const char* szSetting : kSettings)
            SetSetting(szSetting, std::to_string(kLimit));
    }
    ~MemoryLimits() override {
        for (const char* szSetting : kSettings)
            ClearSetting(szSetting);
    }
};
INSTANTIATE_TEST_SUITE_P(, MemoryLimits,
                         testing::Values(CRoad{"Live", WatchLive}, CRoad{"Download", Download}, CRoad{"Talk", Talk},
                                         CRoad{"Alarm", FetchAlarm}, CRoad{"Tunnel", OpenTunnel, 32 * kMiB},
                                         CRoad{"F6Port", OpenF6Port, 32 * kMiB, true}, CRoad{"Snapshots", GetSnapshots},
                                         CRoad{"Pictures", ListenToAlarms}, CRoad{"Messages", HearMessages}),
                         [](const auto& test) { return test.param.szName; });

TEST_P(MemoryLimits, HoldForWhatWaitsAndNothingStays) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "a sanitizer takes memory of its own";
#endif
    const CRoad& road = GetParam();
    CFlood flood(road.bF6 ? road.nLimit : 2 * road.nLimit, road.bF6);
    const int32_t lLoginID = LogIn(flood.m_device);
    const size_t nBefore = GetResidentBytes();
    const auto getGrowth = [=] { return std::max(GetResidentBytes(), nBefore) - nBefore; };
    size_t nMost = 0;
    s_bSlow = true;
    road.pStart(flood, lLoginID);
    EXPECT_TRUE(Await([&] {
        nMost = std::max(nMost, getGrowth());
        return flood.IsOver();
    }));
    EXPECT_LT(nMost, road.nLimit * 3 / 2);

    s_bSlow = false;
    QVNET_Logout(lLoginID);
    EXPECT_TRUE(Await([&] { return getGrowth() < 24 * kMiB; })) << getGrowth() / kMiB << " MiB are left";
}

// Four times the limit comes, but no faster than it is taken.
TEST_P(MemoryLimits, CountNothingThatHasBeenTaken) {
    constexpr size_t kSmall = 2 * kMiB;
    for (const char* szSetting : kSettings)
        SetSetting(szSetting, std::to_string(kSmall));
    const CRoad& road = GetParam();
    CFlood flood(4 * kSmall, road.bF6, true);
    const int32_t lLoginID = LogIn(flood.m_device);
    s_bSlow = false;
    s_nTaken = 0;
    road.pStart(flood, lLoginID);
    EXPECT_TRUE(Await([&] { return flood.IsOver() && s_nTaken + 10 >= flood.CountPieces(); }))
        << s_nTaken << " of " << flood.CountPieces();
    QVNET_Logout(lLoginID);
}

}  // namespace
