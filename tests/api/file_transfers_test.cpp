#include <cmath>
#include <future>
#include <numbers>

#include "api/transfer_test.h"
#include "framework/sdk_data_center.h"
#include "media/codecs/g711.h"
#include "message/inner_messages.h"
#include "protocol/qvav/frame_pack.h"
#include "qvnet/download.h"
#include "runtime/data_center_ex.h"
#include "simulator/file_offers.h"
#include "simulator/live_cameras.h"
#include "simulator/upload_desk.h"

namespace {

using testing::ElementsAre;
using testing::Pair;

// Sets the last error to one that no transfer gives.
constexpr uint32_t kUntouched = 0x12345678;
void MarkLastError() {
    CSDKDataCenterEx::SetLastError(kUntouched);
}

class FileTransfersTest : public TransferTest {
  protected:
    int32_t StartUpgrade(const std::string& strFirmware, CTransferReports& reports) {
        return QVNET_StartUpgrade_V30(m_lLoginID, 5, 6, MakeFile("firmware", strFirmware).c_str(),
                                      CTransferReports::OnUpgrade, &reports);
    }
    int32_t Import(const std::string& strPath, CTransferReports& reports) {
        return QVNET_ImportConfigFile(m_lLoginID, 7, strPath.c_str(), kOnTransfer, &reports, 0);
    }
    int32_t Export(const std::string& strPath, CTransferReports& reports) {
        return QVNET_ExportConfigFile(m_lLoginID, 7, strPath.c_str(), kOnTransfer, &reports);
    }
    int32_t Upload(const std::string& strWave, CTransferReports& reports) {
        return QVNET_UploadAudio(m_lLoginID, 3, 2, MakeFile("sound.wav", strWave).c_str(), 0, kOnTransfer, &reports);
    }
    void AnswerExport(const CFrames& frames) {
        m_device.On({0xF3, 2}, [=](const CDeviceRequest&) { return frames; });
    }
    static void DropLinksOf(CSimulatedDevice& device, CDeviceLink::EKind eKind) {
        for (const CDeviceLink& link : device.GetLinks()) {
            if (link.eKind == eKind) device.DropLink(link.nId);
        }
    }
    static void DropSubLink(CSimulatedDevice& device) {
        device.WaitForLinks(CDeviceLink::kSub, 1);
        DropLinksOf(device, CDeviceLink::kSub);
    }

    CSimulatedDevice m_device;
    CUploadDesk m_desk{m_device};
    int32_t m_lLoginID = LogIn(m_device);
};

std::string MakeWave(uint16_t nChannels, uint32_t nRate, uint16_t nBits, const std::string& strData,
                     uint16_t nTag = 1) {
    CByteWriter header;
    header.Text("RIFF....WAVEfmt ");
    header.U32(16);
    header.U16(nTag);
    header.U16(nChannels);
    header.U32(nRate);
    header.U32(nRate * nChannels * nBits / 8);
    header.U16(static_cast<uint16_t>(nChannels * nBits / 8));
    header.U16(nBits);
    header.Text("data....");
    return std::string(header.GetData().begin(), header.GetData().end()) + strData;
}

// --- Firmware

TEST_F(FileTransfersTest, FirmwareArrivesWithItsReports) {
    for (const int32_t nSize : {2, 4095, 4096, 4097, 100000, 25 * 4096, 110000, 300 * 4096 + 1}) {
        SCOPED_TRACE(nSize);
        m_device.ForgetRequests();
        std::string strFirmware = MakeFileBytes(nSize).replace(0, 2, "KO");
        if (nSize > 5000) strFirmware.replace(4096, 2, "RQ");
        CTransferReports reports;
        const int32_t lHandle = StartUpgrade(strFirmware, reports);
        ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
        EXPECT_EQ(reports.AwaitLast(0, -1),
                  CTransferReports::OfBlocks(nSize, 4096, {{nSize, -1}, {-1, 40}, {-1, 100}, {0, -1}}));
        EXPECT_EQ(QVNET_StopUpgrade(lHandle), 1);

        EXPECT_EQ(m_desk.GetFirmware().strFault, "");
        EXPECT_TRUE(m_desk.GetFirmware().strBytes == "QV" + strFirmware.substr(2));
        const auto requests = m_device.GetRequests(0xC7);
        EXPECT_EQ(requests.front().Get32(16), Crc32Calc(strFirmware.data(), strFirmware.size()));
        const auto types = [](const CDeviceRequest& request) { return std::pair(request.Get8(8), request.Get8(20)); };
        EXPECT_THAT(types(requests.front()), Pair(0, 6));
        EXPECT_THAT(types(requests[1]), Pair(5, 0));
        EXPECT_THAT(types(requests.back()), Pair(5, 6));
        EXPECT_FAILS_WITH(QVNET_StopUpgrade(lHandle), QVNET_ERROR_INVALID_HANDLE);
    }
    EXPECT_THAT(m_device.GetFaults(), testing::IsEmpty());
}

TEST_F(FileTransfersTest, FirstBytesTellTheTypeOfFirmware) {
    const std::tuple<std::string, int, std::string> cases[] = {
        {"RQ1", 1, "QV1"}, {"QV1", 1, "QV1"}, {"PK1", 1, "PK1"}, {"U", 2, "U"}, {"\xC0\x80", 3, "\xC0\x80"}};
    for (const auto& [strFile, nType, strSent] : cases) {
        m_device.ForgetRequests();
        const int32_t lHandle = QVNET_StartUpgrade(m_lLoginID, MakeFile("firmware", strFile).c_str(), nullptr, nullptr);
        ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
        EXPECT_EQ(m_device.WaitFor(0xC7, 3).Get8(8), nType);
        EXPECT_EQ(m_desk.GetFirmware().strBytes, strSent);
        Settle(m_device, m_lLoginID);
        QVNET_StopUpgrade(lHandle);
    }
    for (const char* szFile : {"", "K", "ZZ1"}) {
        EXPECT_FAILS_WITH(QVNET_StartUpgrade(m_lLoginID, MakeFile("other", szFile).c_str(), nullptr, nullptr),
                          QVNET_ERROR_PARAMETER);
    }
}

TEST_F(FileTransfersTest, UpgradesThatFail) {
    CTransferReports reports;
    m_device.Disturb(0xC7, {.delay = 100ms}, 1);
    const CUploadDesk rejecting(m_device, {.installing = {}, .strFirmwareVerdict = ""});
    int32_t lHandle = StartUpgrade("QV123", reports);
    ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
    reports.AwaitLast(5, -1);
    EXPECT_FAILS_WITH(QVNET_SendUpgrade(lHandle), QVNET_ERROR_NOT_NOW);
    m_device.Push({CUploadDesk::FirmwareAnswer("what"), CUploadDesk::FirmwareAnswer("error1")});
    EXPECT_EQ(reports.AwaitLast(0, -2), (Reports{{5, 5}, {5, -1}, {0, 0}, {0, -2}}));
    QVNET_StopUpgrade(lHandle);

    CTransferReports shrunk;
    lHandle = StartUpgrade(MakeFileBytes(50000), shrunk);
    std::filesystem::resize_file(m_folder / "firmware", 20000);
    ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
    shrunk.AwaitLast(0, -2);
    EXPECT_TRUE(Await([&] { return rejecting.GetFirmware().strBytes.size() == 20000; }));
    Settle(m_device, m_lLoginID);
    EXPECT_EQ(rejecting.GetFirmware().nEnds, 0U);
    QVNET_StopUpgrade(lHandle);

    const CUploadDesk refusing(m_device, {.strFirmwareWelcome = "busy"});
    EXPECT_FAILS_WITH(StartUpgrade("QV", reports), QVNET_ERROR_NOT_SUPPORTED);
    EXPECT_FAILS_WITH(StartUpgrade("", reports), QVNET_ERROR_FILE);
}

TEST_F(FileTransfersTest, TheNextUpgradeWaitsForTheEndOfTheLast) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const CUploadDesk silent(m_device, {.installing = {50}, .strFirmwareVerdict = ""});
    enum EEnd { kDone, kRejected, kStopped, kStoppedFromInside, kCutShort, kLost, kLogout };
    for (const EEnd eEnd : {kDone, kRejected, kStopped, kStoppedFromInside, kCutShort, kLost, kLogout}) {
        SCOPED_TRACE(eEnd);
        m_device.ForgetRequests();
        const std::string strFirmware = MakeFileBytes(50000);
        CTransferReports first, second;
        if (eEnd == kStoppedFromInside) {
            first.m_inside = [](int32_t l, auto report) {
                if (report.first == -1) QVNET_StopUpgrade(l);
            };
        }
        const int32_t lFirst = StartUpgrade(strFirmware, first);
        if (eEnd == kCutShort) std::filesystem::resize_file(m_folder / "firmware", 20000);
        ASSERT_EQ(QVNET_SendUpgrade(lFirst), 1);
        if (eEnd == kCutShort) {
            first.AwaitLast(0, -2);
        } else {
            first.AwaitLast(-1, 50);
        }
        if (eEnd != kStoppedFromInside && eEnd != kCutShort) {
            EXPECT_FAILS_WITH(StartUpgrade(strFirmware, second), QVNET_ERROR_NOT_NOW);
            EXPECT_EQ(m_device.CountRequests(
                          [](const auto& asked) { return asked.GetCommand() == 0xC7 && asked.Get8(24) == 1; }),
                      1U);
        }
        if (eEnd == kDone || eEnd == kRejected) {
            m_device.Push(CUploadDesk::FirmwareAnswer(eEnd == kDone ? "right" : "error"));
            first.AwaitLast(0, eEnd == kDone ? -1 : -2);
        }
        if (eEnd == kStopped) QVNET_StopUpgrade(lFirst);
        if (eEnd == kLost) {
            m_device.DropLinks();
            ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
        }
        if (eEnd == kLogout) {
            QVNET_Logout(m_lLoginID);
            m_lLoginID = LogIn(m_device);
        }
        const int32_t lSecond = StartUpgrade(strFirmware, second);
        ASSERT_EQ(QVNET_SendUpgrade(lSecond), 1) << QVNET_GetLastError();
        second.AwaitLast(-1, 50);
        EXPECT_EQ(silent.GetFirmware().strFault, "");
        QVNET_StopUpgrade(lSecond);
        QVNET_StopUpgrade(lFirst);
    }
}

TEST_F(FileTransfersTest, ADeviceTakesOnlyTheFirmwareThatItHasAgreedToLast) {
    const std::string strFirst = MakeFileBytes(50000, 1), strSecond = MakeFileBytes(70000, 2);
    CTransferReports first, second, refused;
    const int32_t lFirst = StartUpgrade(strFirst, first);
    const int32_t lSecond = QVNET_StartUpgradeEx(m_lLoginID, 1, MakeFile("second", strSecond).c_str(),
                                                 CTransferReports::OnUpgrade, &second);
    {
        const CUploadDesk busy(m_device, {.strFirmwareWelcome = "busy"});
        EXPECT_FAILS_WITH(
            QVNET_StartUpgradeEx(m_lLoginID, 1, MakeFile("third", "QV").c_str(), CTransferReports::OnUpgrade, &refused),
            QVNET_ERROR_NOT_SUPPORTED);
    }
    const CUploadDesk desk(m_device);
    ASSERT_EQ(QVNET_SendUpgrade(lFirst), 1);
    EXPECT_EQ(first.AwaitLast(0, -2), (Reports{{0, -2}}));
    ASSERT_EQ(QVNET_SendUpgrade(lSecond), 1);
    second.AwaitLast(0, -1);
    EXPECT_TRUE(desk.GetFirmware().strBytes == strSecond);
    EXPECT_THAT(refused.Get(), ElementsAre());
    QVNET_StopUpgrade(lFirst);
    QVNET_StopUpgrade(lSecond);
}

TEST_F(FileTransfersTest, FirmwareWaitsForADeviceThatStalls) {
    constexpr int32_t kSize = 100000;
    const int32_t lPort = QVNET_CreateTransComChannel(m_lLoginID, 0, 4, 8, 1, 3, nullptr, nullptr);
    CTransferReports reports;
    const int32_t lHandle = StartUpgrade(MakeFileBytes(kSize), reports);
    std::promise<void> goOn;
    m_device.On({0x20, 2}, [going = goOn.get_future().share()](const CDeviceRequest&) {
        going.wait();
        return CFrames();
    });
    const std::string strSerial(256 << 10, 'x');
    while (QVNET_SendTransComData(lPort, strSerial.data(), static_cast<int32_t>(strSerial.size())) == 1) {
        // until the queue is full
    }
    ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
    std::this_thread::sleep_for(200ms);  // several steps
    goOn.set_value();
    EXPECT_EQ(reports.AwaitLast(0, -1),
              CTransferReports::OfBlocks(kSize, 4096, {{kSize, -1}, {-1, 40}, {-1, 100}, {0, -1}}));
    EXPECT_EQ(m_desk.GetFirmware().strFault, "");
    EXPECT_TRUE(m_desk.GetFirmware().strBytes == MakeFileBytes(kSize));
    QVNET_StopUpgrade(lHandle);
}

TEST_F(FileTransfersTest, LostLinkIsTheEndOfWhatIsSentOverIt) {
    Intervals().nOfflineHoldMs = 60000;  // the login stays, and with it the handles
    const std::string strFile = MakeFileBytes(1 << 20);
    CTransferReports upgrade, import;
    const int32_t lUpgrade = StartUpgrade(strFile, upgrade), lImport = Import(MakeFile("in", strFile), import);
    ASSERT_EQ(QVNET_SendUpgrade(lUpgrade), 1);
    ASSERT_TRUE(upgrade.AwaitAny() && import.AwaitAny());
    m_device.DropLinks();
    for (const CTransferReports* const pReports : {&upgrade, &import}) {
        const Reports reports = pReports->AwaitLast(0, -2);
        EXPECT_THAT(reports, testing::Not(testing::Contains(Pair(strFile.size(), -1))));
    }
    QVNET_StopUpgrade(lUpgrade);
    QVNET_StopImportCfgFile(lImport);
}

TEST_F(FileTransfersTest, FirmwareThatIsLostOnItsWayHasFailed) {
    constexpr int32_t kSize = 1 << 20;
    Intervals().nOfflineHoldMs = 60000;
    std::promise<void> sent;
    const auto isBlock = [](const CDeviceRequest& asked) { return asked.GetCommand() == 0xC7 && asked.Get8(24) == 3; };
    m_device.On(isBlock, [this, allSent = sent.get_future().share()](const CDeviceRequest&) {
        allSent.wait();
        m_device.DropLinks();
        return CFrames();
    });
    CTransferReports reports;
    const int32_t lHandle = StartUpgrade(MakeFileBytes(kSize), reports);
    ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
    reports.AwaitLast(kSize, -1);
    sent.set_value();
    EXPECT_EQ(reports.AwaitLast(0, -2), CTransferReports::OfBlocks(kSize, 4096, {{kSize, -1}, {0, -2}}));
    QVNET_StopUpgrade(lHandle);
}

TEST_F(FileTransfersTest, SubLinkMayDropOnlyDuringAnUpgrade) {
    enum EWhen { kDuring, kAfterVerdict, kAfterStop };
    for (const EWhen eWhen : {kDuring, kAfterVerdict, kAfterStop}) {
        SCOPED_TRACE(eWhen);
        CSimulatedDevice device;
        const CUploadDesk desk(device, {.strFirmwareVerdict = eWhen == kAfterVerdict ? "right" : ""});
        m_lLoginID = LogIn(device);
        CTransferReports reports;
        const int32_t lHandle = StartUpgrade("QV123", reports);
        ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
        eWhen == kAfterVerdict ? reports.AwaitLast(0, -1) : reports.AwaitLast(-1, 100);
        if (eWhen == kAfterStop) QVNET_StopUpgrade(lHandle);
        DropSubLink(device);
        if (eWhen == kDuring) {
            std::this_thread::sleep_for(300ms);  // far longer than it takes to report a loss
            device.Push(CUploadDesk::FirmwareAnswer("right"));
            reports.AwaitLast(0, -1);
            EXPECT_FALSE(m_events.Has(Event("lost", m_lLoginID)));
        } else {
            EXPECT_TRUE(m_events.AwaitEvent(Event("lost", m_lLoginID)));
        }
        QVNET_Logout(m_lLoginID);
    }
}

// A device closes what it doesn't need while it takes firmware, and may not restart afterwards.
class UpgradeWithAView : public FileTransfersTest {
  protected:
    UpgradeWithAView() {
        QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
        EXPECT_GT(QVNET_RealPlay(m_lLoginID, 0, nullptr), 0);
        m_device.WaitForLinks(CDeviceLink::kMedia, 1);
    }
    void DropMediaLink() { DropLinksOf(m_device, CDeviceLink::kMedia); }

    const CLiveCameras m_cameras{m_device};
    const std::string m_strFirmware = MakeFileBytes(1 << 20);
};

TEST_F(UpgradeWithAView, GetsItsLinkAgainAfterwards) {
    CTransferReports reports;
    const int32_t lHandle = StartUpgrade(m_strFirmware, reports);
    DropMediaLink();
    ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
    reports.AwaitLast(0, -1);
    EXPECT_TRUE(m_desk.GetFirmware().strBytes == m_strFirmware);
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    m_device.WaitForLinks(CDeviceLink::kMedia, 1);
    EXPECT_EQ(m_events.CountOf(Event("lost", m_lLoginID)), 1);
}

TEST_F(UpgradeWithAView, IsntCutOffWhenItIsTheSecondTry) {
    Intervals().nOfflineHoldMs = 60000;  // the order to reconnect comes from here
    const auto connection =
        CSDKDataCenter::GetInstance().FindCommMdl(CSDKDataCenter::GetInstance().GetDeviceCommTag(m_lLoginID));
    DropMediaLink();
    std::this_thread::sleep_for(100ms);
    CTransferReports reports;
    const int32_t lHandle = StartUpgrade(m_strFirmware, reports);
    ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
    ASSERT_TRUE(reports.AwaitAny());
    connection->DealPdu(new CInterDeviceReConnect);
    reports.AwaitLast(0, -1);
    EXPECT_TRUE(m_desk.GetFirmware().strBytes == m_strFirmware);
    m_device.ForgetRequests();
    connection->DealPdu(new CInterDeviceReConnect);
    m_device.WaitFor(0xD2);
}

TEST_F(UpgradeWithAView, MayBeStoppedWhileTheLastBlocksAreOnTheirWay) {
    std::promise<void> stopped;
    std::atomic<int> nBlocks = 0;
    const auto isBlock = [](const CDeviceRequest& asked) { return asked.GetCommand() == 0xC7 && asked.Get8(24) == 3; };
    m_device.On(isBlock, [&, isStopped = stopped.get_future().share()](const CDeviceRequest&) {
        if (++nBlocks == 1) {
            isStopped.wait();
            DropMediaLink();
            std::this_thread::sleep_for(300ms);  // far longer than it takes to connect again
        }
        return CFrames();
    });
    CTransferReports reports;
    const int32_t lHandle = StartUpgrade(m_strFirmware, reports);
    ASSERT_EQ(QVNET_SendUpgrade(lHandle), 1);
    reports.AwaitLast(1 << 20, -1);
    EXPECT_EQ(QVNET_StopUpgrade(lHandle), 1);
    stopped.set_value();
    EXPECT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    EXPECT_EQ(nBlocks, (1 << 20) / 4096);
}

// --- The configuration

TEST_F(FileTransfersTest, ConfigurationGoesBothWays) {
    for (const int32_t nSize : {1, 1023, 1024, 1025, 5000}) {
        SCOPED_TRACE(nSize);
        const std::string strFile = MakeFileBytes(nSize);
        OfferExport(m_device, strFile);
        CTransferReports exported, imported;
        const std::string strPath = m_folder / "saved.cfg";
        exported.m_inside = [&](int32_t, auto report) {
            EXPECT_TRUE(report.second != -1 || ReadFileBytes(strPath) == strFile);
        };
        const int32_t lExport = Export(strPath, exported);
        EXPECT_EQ(exported.AwaitLast(nSize, -1), CTransferReports::OfBlocks(nSize, 1024, {{nSize, -1}}));
        EXPECT_FAILS_WITH(Export(strPath, exported), QVNET_ERROR_NOT_NOW);
        EXPECT_EQ(QVNET_StopExportCfgFile(lExport), 1);

        const int32_t lImport = Import(strPath, imported);
        EXPECT_EQ(imported.AwaitLast(0, -1), CTransferReports::OfBlocks(nSize, 1024, {{0, -1}}));
        MarkLastError();
        EXPECT_FAILS_WITH(Import(strPath, imported), kUntouched);
        EXPECT_EQ(QVNET_StopImportCfgFile(lImport), 1);
        EXPECT_EQ(m_desk.GetConfiguration().strFault, "");
        EXPECT_EQ(m_desk.GetConfiguration().strName, "saved.cfg");
        EXPECT_TRUE(m_desk.GetConfiguration().strBytes == strFile);
    }
    EXPECT_EQ(m_device.WaitFor({0xF3, 2}).Get8(9), 7);
    EXPECT_EQ(m_device.WaitFor({0xF3, 3}).Get8(9), 7);
    EXPECT_EQ(m_device.WaitFor({0xF3, 4}, 5).Get8(9), 0);
}

TEST_F(FileTransfersTest, ResultsOfAnImport) {
    const std::string strPath = MakeFile("a.cfg", "abc");
    for (const auto& [nState, nPosition] : {std::pair<uint8_t, int32_t>{7, -2}, {8, -3}, {9, -2}}) {
        const CUploadDesk desk(m_device, {.nImportResult = nState});
        CTransferReports reports;
        const int32_t lHandle = Import(strPath, reports);
        reports.AwaitLast(0, nPosition);
        QVNET_StopImportCfgFile(lHandle);
    }
    CTransferReports reports;
    EXPECT_FAILS_WITH(Import(m_folder / "missing", reports), QVNET_ERROR_FILE);
    for (const auto& [nState, nError] : {std::pair<uint8_t, uint32_t>{5, QVNET_ERROR_NOT_SUPPORTED}, {1, kUntouched}}) {
        const CUploadDesk desk(m_device, {.nImportWelcome = nState});
        MarkLastError();
        EXPECT_FAILS_WITH(Import(strPath, reports), nError);
    }
}

TEST_F(FileTransfersTest, ExportKeepsItsBlocksDuringAnImport) {
    const std::string strFile = MakeFileBytes(3000);
    CFrames frames = MakeExport(strFile);
    AnswerExport(frames.front());
    CTransferReports exported, imported;
    const int32_t lExport = Export(m_folder / "out", exported);

    frames.erase(frames.begin());
    frames.push_back(CDeviceFrame(0xF3).Set8(8, 3).Set8(10, 4));
    const auto isStart = [](const CDeviceRequest& asked) { return asked.GetCommand() == 0xF3 && asked.Get8(10) == 1; };
    m_device.On(isStart, [=](const CDeviceRequest&) { return frames; });
    const int32_t lImport = Import(MakeFile("in", "abc"), imported);
    imported.AwaitLast(0, -1);
    exported.AwaitLast(3000, -1);
    EXPECT_TRUE(ReadFileBytes(m_folder / "out") == strFile);
    EXPECT_EQ(QVNET_StopImportCfgFile(lImport) + QVNET_StopExportCfgFile(lExport), 2);
}

TEST_F(FileTransfersTest, ExportTakesNothingOfAStoppedOne) {
    const CFrames frames = MakeExport(MakeFileBytes(3000, 1));
    AnswerExport(frames.front());
    CTransferReports stopped, reports;
    const int32_t lStopped = Export(m_folder / "stopped", stopped);
    m_device.Stall();
    EXPECT_EQ(QVNET_StopExportCfgFile(lStopped), 1);
    const std::string strFile = MakeFileBytes(3000, 2);
    OfferExport(m_device, strFile);
    auto second = std::async(std::launch::async, [&] { return Export(m_folder / "saved", reports); });
    std::this_thread::sleep_for(200ms);
    m_device.Push({frames.begin() + 1, frames.end() - 1});
    m_device.ReleaseAnswers();
    const int32_t lHandle = second.get();
    ASSERT_GT(lHandle, 0);
    reports.AwaitLast(3000, -1);
    EXPECT_TRUE(ReadFileBytes(m_folder / "saved") == strFile);
    QVNET_StopExportCfgFile(lHandle);
}

TEST_F(FileTransfersTest, ExportsThatFail) {
    const CDeviceFrame refusal = CDeviceFrame(0xF3).Set8(8, 2).Set8(12, 1);
    const std::string strPath = MakeFile("old.cfg", "precious");
    CTransferReports reports;
    AnswerExport(refusal);
    EXPECT_FAILS_WITH(Export(strPath, reports), QVNET_ERROR_NOT_SUPPORTED);
    EXPECT_EQ(ReadFileBytes(strPath), "precious");

    // Broken off, behind a block that is shorter than it says. Then the handle serves again, and counts from 0.
    CFrames frames = MakeExport(MakeFileBytes(2000));
    frames[2].SetBody(frames[2].GetBody().substr(0, 500));
    frames.back() = refusal;
    AnswerExport(frames);
    const int32_t lHandle = Export(strPath, reports);
    EXPECT_EQ(reports.AwaitLast(0, 0), (Reports{{2000, 1024}, {0, 0}}));
    OfferExport(m_device, "abc");
    CTransferReports fullDisk, cut;
    EXPECT_EQ(Export("/dev/full", fullDisk), lHandle);
    EXPECT_EQ(fullDisk.AwaitLast(3, -2), (Reports{{3, 3}, {3, -2}}));
    QVNET_StopExportCfgFile(lHandle);

    frames.back() = MakeExport("").back();
    AnswerExport(frames);
    const int32_t lCut = Export(strPath, cut);
    EXPECT_EQ(cut.AwaitLast(2000, -2), (Reports{{2000, 1024}, {2000, -2}}));
    QVNET_StopExportCfgFile(lCut);

    // The device ends it before all has come.
    frames = MakeExport(MakeFileBytes(3000));
    frames.erase(frames.end() - 2);
    AnswerExport(frames);
    CTransferReports early;
    const int32_t lEarly = Export(strPath, early);
    EXPECT_EQ(early.AwaitLast(3000, -2), (Reports{{3000, 1024}, {3000, 2048}, {3000, -2}}));
    QVNET_StopExportCfgFile(lEarly);
}

TEST_F(FileTransfersTest, TheDeviceIsToldOfAnExportThatCannotBegin) {
    OfferExport(m_device, "abc");
    CTransferReports reports;
    MarkLastError();
    EXPECT_FAILS_WITH(Export(m_folder / "no/folder", reports), kUntouched);
    m_device.WaitFor({0xF3, 4});

    SetWaitTime(300);
    m_device.Disturb({0xF3, 2}, {.bHold = true}, 1);
    EXPECT_FAILS_WITH(Export(m_folder / "saved", reports), QVNET_ERROR_NO_ANSWER);
    m_device.ReleaseAnswers();
    EXPECT_EQ(m_device.WaitFor({0xF3, 4}, 2).Get8(9), 0);
    SetWaitTime(30000);
    const std::string strFile = MakeFileBytes(5000);
    OfferExport(m_device, strFile);
    const int32_t lHandle = Export(m_folder / "saved", reports);
    reports.AwaitLast(5000, -1);
    EXPECT_TRUE(ReadFileBytes(m_folder / "saved") == strFile);
    QVNET_StopExportCfgFile(lHandle);
}

TEST_F(FileTransfersTest, ImportStartsAgainAfterAReconnection) {
    QVNET_SetAutoReconnect(CEvents::OnReconnect, &m_events);
    const std::string strPath = MakeFile("a.cfg", "abc");
    CTransferReports first, second;
    const int32_t lFirst = Import(strPath, first);
    first.AwaitLast(0, -1);
    m_device.DropLinks();
    ASSERT_TRUE(m_events.AwaitEvent(Event("back", m_lLoginID)));
    EXPECT_FAILS_WITH(QVNET_StopImportCfgFile(lFirst), QVNET_ERROR_INVALID_HANDLE);
    const int32_t lSecond = Import(strPath, second);
    second.AwaitLast(0, -1);
    QVNET_StopImportCfgFile(lSecond);
}

// --- Sounds

TEST_F(FileTransfersTest, SoundInTheTargetFormatArrivesInBothProtocols) {
    CSimulatedDevice old({.features = {}});
    const CUploadDesk oldDesk(old);
    for (const auto& [lLoginID, pDesk] : {std::pair{m_lLoginID, &std::as_const(m_desk)}, {LogIn(old), &oldDesk}}) {
        m_lLoginID = lLoginID;
        for (const int32_t nData : {4, 1282, 3000, 131073, 140000}) {
            SCOPED_TRACE(nData);
            const std::string strData = MakeFileBytes(nData);
            CTransferReports reports;
            const int32_t lHandle = Upload(MakeWave(1, 8000, 16, strData), reports);
            const int32_t nSize = 44 + nData;
            Reports expected{{nSize, nSize - 1}, {nSize, nSize}};
            if (nData > 131073) expected.insert(expected.begin(), {nSize, 131072 + 44});
            EXPECT_EQ(reports.AwaitLast(nSize, nSize), expected);
            EXPECT_EQ(QVNET_StopUploadAudio(lHandle), 1);

            std::string strSound;
            for (size_t i = 1; i + 1 < strData.size(); i += 2) {
                const char sample[] = {strData[i + 1], strData[i]};
                uint8_t nCode = 0;
                uint32_t nLength = 0;
                g711_pcm16_to_alaw(sample, &nCode, 2, &nLength);
                strSound += static_cast<char>(nCode);
            }
            EXPECT_TRUE(pDesk->GetSound().strBytes == strSound);
            EXPECT_EQ(pDesk->GetSound().strFault, "");
            EXPECT_EQ(pDesk->GetSound().nEnds, 1U);
        }
    }
    const CDeviceRequest block = old.WaitFor(0xF2);
    EXPECT_EQ(block.GetHeader(8, 7), std::string("\1\0\0\0\3\2\1", 7));
    const CDeviceRequest call = m_device.WaitFor("FileManager.uploadFile");
    EXPECT_EQ(call.GetJson()["params"]["fileLength"].Or(0), 1);
    EXPECT_EQ(call.GetJson()["params"]["fileInfo"]["channels"][size_t{0}].Or(0), 2);
}

TEST_F(FileTransfersTest, ToneSurvivesConversion) {
    constexpr double kTurn = 2 * std::numbers::pi * 500;
    const std::tuple<uint16_t, uint32_t, uint16_t> formats[] = {{2, 16000, 16}, {1, 8000, 8}, {1, 8000, 24}};
    for (const auto& [nChannels, nRate, nBits] : formats) {
        SCOPED_TRACE(nBits);
        std::string strData;  // more than one step reads, which for 24 bits ends within a sample
        for (uint32_t i = 0; strData.size() < 150000; ++i) {
            auto nSample = static_cast<uint32_t>(static_cast<int32_t>(std::sin(kTurn * i / nRate) * (1 << 30)));
            if (nBits == 8) nSample ^= 0x80000000;
            for (int c = 0; c < nChannels; ++c)
                strData.append(reinterpret_cast<const char*>(&nSample) + 4 - nBits / 8, nBits / 8);
        }
        CTransferReports reports;
        const int32_t lHandle = Upload(MakeWave(nChannels, nRate, nBits, strData), reports);
        reports.AwaitLast(150044, 150044);
        QVNET_StopUploadAudio(lHandle);

        const std::string strSound = m_desk.GetSound().strBytes;
        ASSERT_EQ(strSound.size(), 150000 / (nChannels * nBits / 8) * 8000 / nRate);
        double fError = 0;
        for (size_t i = 0; i < strSound.size(); ++i)
            fError += std::abs(g711_alaw_to_pcm16(strSound[i]) - std::sin(kTurn * i / 8000) * 16384);
        EXPECT_LT(fError / strSound.size(), 300);
    }
}

TEST_F(FileTransfersTest, EveryUploadOfASoundHasItsEndBlock) {
    const auto upload = [&](const std::string& strWave, const Reports& expected) {
        const CUploadDesk desk(m_device);
        CTransferReports reports;
        const int32_t lHandle = Upload(strWave, reports);
        reports.AwaitAny();
        EXPECT_EQ(QVNET_StopUploadAudio(lHandle), 1);
        EXPECT_EQ(reports.Get(), expected);
        EXPECT_EQ(desk.GetSound().nEnds, 1U);
    };
    upload(MakeWave(1, 8000, 8, "x"), {{45, 45}});
    upload("short", {{5, 5}});
    upload(MakeWave(1, 8000, 4, "compressed", 17), {{-1, -1}});
    m_device.Disturb("FileManager.uploadFile", {.nCopies = 0}, 1);
    upload(MakeWave(1, 8000, 16, "unheard"), {{-1, -1}});
}

TEST_F(FileTransfersTest, OnlyARefusedEndBlockSpoilsTheSound) {
    const CAsked end([](const CDeviceRequest& asked) { return asked.GetJson()["params"]["Status"].Or("") == "End"; });
    for (const auto& [disturbance, nEnd] : {std::pair(CDisturbance{.refusal = 1}, -1), {{.nCopies = 0}, 49}}) {
        m_device.StopDisturbing();
        m_device.Disturb(end, disturbance);
        CTransferReports reports;
        const int32_t lHandle = Upload(MakeWave(1, 8000, 16, "sound"), reports);
        EXPECT_EQ(reports.AwaitLast(nEnd, nEnd), (Reports{{49, 48}, {nEnd, nEnd}}));
        QVNET_StopUploadAudio(lHandle);
    }
}

// --- All of them

TEST_F(FileTransfersTest, WrongArguments) {
    const std::string strLong = m_folder / std::string(250, 'x').c_str();
    const std::string strFile = MakeFile("file", "QV");
    const std::function<int32_t(int32_t, const char*)> starts[] = {
        [](int32_t l, const char* sz) { return QVNET_StartUpgrade(l, sz, nullptr, nullptr); },
        [](int32_t l, const char* sz) { return QVNET_StartUpgradeEx(l, 1, sz, nullptr, nullptr); },
        [](int32_t l, const char* sz) { return QVNET_ImportConfigFile(l, 1, sz, nullptr, nullptr, 0); },
        [](int32_t l, const char* sz) { return QVNET_ExportConfigFile(l, 1, sz, nullptr, nullptr); },
        [](int32_t l, const char* sz) { return QVNET_UploadAudio(l, 1, -1, sz, 0, nullptr, nullptr); },
    };
    for (const auto& start : starts) {
        EXPECT_FAILS_WITH(start(m_lLoginID, nullptr), QVNET_ERROR_PARAMETER);
        EXPECT_FAILS_WITH(start(m_lLoginID, strLong.c_str()), QVNET_ERROR_FILE);
        EXPECT_FAILS_WITH(start(77, strFile.c_str()), QVNET_ERROR_INVALID_HANDLE);
        EXPECT_FAILS_WITH(start(0, strFile.c_str()),
                          &start == &starts[2] ? QVNET_ERROR_PARAMETER : QVNET_ERROR_INVALID_HANDLE);
    }
    EXPECT_FAILS_WITH(QVNET_UploadAudio(m_lLoginID, 1, 1024, strFile.c_str(), 0, nullptr, nullptr),
                      QVNET_ERROR_PARAMETER);
    EXPECT_FAILS_WITH(QVNET_SendUpgrade(300000002), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(m_device.CountRequests(0xF3) + m_device.CountRequests(0xC7), 0U);
}

TEST_F(FileTransfersTest, NothingIsReportedOnceAJobHasBeenEnded) {
    CFrames endless = MakeExport(MakeFileBytes(200000));
    endless.pop_back();
    AnswerExport(endless);
    const auto upgrade = [&](CTransferReports& reports) {
        const int32_t lHandle = StartUpgrade(MakeFileBytes(1 << 20), reports);
        QVNET_SendUpgrade(lHandle);
        return lHandle;
    };
    const std::pair<std::function<int32_t(CTransferReports&)>, int32_t (*)(int32_t)> jobs[] = {
        {upgrade, QVNET_StopUpgrade},
        {[&](auto& reports) { return Import(MakeFile("in", MakeFileBytes(200000)), reports); },
         QVNET_StopImportCfgFile},
        {[&](auto& reports) { return Export(m_folder / "out", reports); }, QVNET_StopExportCfgFile},
        {[&](auto& reports) { return Upload(MakeWave(1, 8000, 16, MakeFileBytes(1 << 20)), reports); },
         QVNET_StopUploadAudio},
    };
    enum EEnd { kStop, kFromInside, kLogout, kCleanup };
    for (const EEnd eEnd : {kStop, kFromInside, kLogout, kCleanup}) {
        for (const auto& [start, pStop] : jobs) {
            SCOPED_TRACE(testing::Message() << "end " << eEnd << ", job " << (&start - &jobs[0].first));
            const CUploadDesk desk(m_device);
            CTransferReports reports;
            if (eEnd == kFromInside) reports.m_inside = [pStop = pStop](int32_t l, auto) { EXPECT_EQ(pStop(l), 1); };
            const int32_t lHandle = start(reports);
            ASSERT_TRUE(reports.AwaitAny());
            if (eEnd == kStop) pStop(lHandle);
            if (eEnd == kLogout) QVNET_Logout(m_lLoginID);
            if (eEnd == kCleanup) QVNET_Cleanup();
            const size_t nReports = eEnd == kFromInside ? 1 : reports.Get().size();
            std::this_thread::sleep_for(70ms);  // longer than the pause between two steps
            EXPECT_EQ(reports.Get().size(), nReports);
            EXPECT_EQ(desk.GetFirmware().nEnds + desk.GetConfiguration().nEnds, 0U);
            if (pStop == QVNET_StopUploadAudio && eEnd <= kFromInside) {
                EXPECT_EQ(desk.GetSound().nEnds, 1U);
                EXPECT_EQ(desk.GetSound().strFault, "");
            }
            if (eEnd == kCleanup) QVNET_Init(CEvents::OnDisconnect, &m_events);
            if (eEnd >= kLogout) m_lLoginID = LogIn(m_device);
            EXPECT_FAILS_WITH(pStop(lHandle), QVNET_ERROR_INVALID_HANDLE);
        }
    }
}

// The waiting step and the logout run side by side, so it is tried often.
TEST_F(FileTransfersTest, LogoutIsNotReportedAsTheDevicesSilence) {
    m_device.Disturb("FileManager.uploadFile", {.nCopies = 0});
    for (size_t i = 1; i <= 30; ++i) {
        CTransferReports reports;
        m_lLoginID = LogIn(m_device);
        Upload(MakeWave(1, 8000, 16, "unheard"), reports);
        m_device.WaitFor("FileManager.uploadFile", i);
        QVNET_Logout(m_lLoginID);
        EXPECT_THAT(reports.Get(), ElementsAre());
    }
}

TEST_F(FileTransfersTest, StopWaitsForAReportThatStopsTheJobItself) {
    std::atomic<bool> bInside{false};
    CTransferReports reports;
    reports.m_inside = [&](int32_t lHandle, auto) {
        bInside = true;
        // The application's own stop sends the end block when it has waited in vain for this step.
        m_device.WaitFor("FileManager.uploadFile", 2);
        QVNET_StopUploadAudio(lHandle);
        std::this_thread::sleep_for(100ms);
    };
    const int32_t lHandle = Upload(MakeWave(1, 8000, 16, "sound"), reports);
    ASSERT_TRUE(Await([&] { return bInside.load(); }));
    m_device.Disturb("FileManager.uploadFile", {.delay = 100ms});
    EXPECT_EQ(QVNET_StopUploadAudio(lHandle), 1);
    EXPECT_EQ(reports.Get().size(), 1U);
    reports.AwaitAny();
}

// --- A picture of a record search

class PictureDownloadTest : public FileTransfersTest {
  protected:
    int32_t Download(const char* szName, const std::string& strPath, CTransferReports& reports) {
        RecordFileInfo record{};
        SafeStrCopy(record.szFilePath, szName);
        record.nLength = 1;
        record.byRecordType = 5;
        return QVNET_DownloadByRecordFile(m_lLoginID, &record, strPath.c_str(), CTransferReports::OnProgress, &reports);
    }
};

TEST_F(PictureDownloadTest, FetchesTheFileByItsName) {
    const std::string strPicture = MakeFileBytes(70000);
    OfferFile(m_device, "/mnt/1.jpg", strPicture);
    const std::tuple<const char*, std::string, Reports> cases[] = {
        {"/mnt/1.jpg", m_folder / "1.jpg", {{70000, 70000}, {70000, -1}}},
        {"/mnt/2.jpg", m_folder / "2.jpg", {{0, 0}}},
        {"/mnt/1.jpg", m_folder / "no/1.jpg", {{70000, -2}}},
        {"/mnt/1.jpg", "/dev/full", {{70000, -2}}},
    };
    for (const auto& [szName, strPath, expected] : cases) {
        CTransferReports reports;
        const int32_t lHandle = Download(szName, strPath, reports);
        EXPECT_EQ(lHandle / 100000000, 3);
        EXPECT_EQ(reports.AwaitLast(expected.back().first, expected.back().second), expected);
        EXPECT_EQ(QVNET_StopDownload(lHandle), 1);
    }
    EXPECT_TRUE(ReadFileBytes(m_folder / "1.jpg") == strPicture);
    EXPECT_FALSE(std::filesystem::exists(m_folder / "2.jpg"));
}

// It may have been too busy during the login to say that it speaks F6.
TEST_F(PictureDownloadTest, NeedsNoOtherCallBeforeIt) {
    const uint32_t nUsualWait = Intervals().nFeatureWaitMs;
    Intervals().nFeatureWaitMs = 300;
    m_device.Disturb("DEVICE_ENABLE", {.nCopies = 0}, 1);
    m_lLoginID = LogIn(m_device);
    Intervals().nFeatureWaitMs = nUsualWait;
    OfferFile(m_device, "a", "picture");
    CTransferReports reports;
    const int32_t lHandle = Download("a", m_folder / "a.jpg", reports);
    EXPECT_EQ(reports.AwaitLast(7, -1), (Reports{{7, 7}, {7, -1}}));
    EXPECT_EQ(QVNET_StopDownload(lHandle), 1);
}

TEST_F(PictureDownloadTest, StopDoesNotWaitForTheDevice) {
    OfferFile(m_device, "a", "picture");
    m_device.Disturb("FileManager.downloadFile", {.bHold = true});
    CTransferReports reports;
    EXPECT_FAILS_WITH(Download("", m_folder / "a.jpg", reports), QVNET_ERROR_PARAMETER);
    const int32_t lHandle = Download("a", m_folder / "a.jpg", reports);
    m_device.WaitFor("FileManager.downloadFile");
    EXPECT_EQ(QVNET_StopDownload(lHandle), 1);
    m_device.ReleaseAnswers();
    Settle(m_device, m_lLoginID);
    EXPECT_THAT(reports.Get(), ElementsAre());
    EXPECT_FALSE(std::filesystem::exists(m_folder / "a.jpg"));
}

}  // namespace
