// What the tests of file transfers share: files as texts, and the reports of a transfer.
#pragma once

#include <functional>
#include <utility>

#include "api/api_test.h"
#include "simulator/test_files.h"

// Bytes in which a block that is out of its place shows.
inline std::string MakeFileBytes(size_t nSize, uint32_t nSeed = 1) {
    std::string strBytes(nSize, '\0');
    for (char& c : strBytes) {
        nSeed = nSeed * 1664525 + 1013904223;
        c = static_cast<char>(nSeed >> 24);
    }
    return strBytes;
}

inline std::string ReadFileBytes(const std::string& strPath) {
    const auto bytes = media_test::ReadFile(strPath);
    return {bytes.begin(), bytes.end()};
}

// The user word of the callbacks.
class CTransferReports {
  public:
    using Report = std::pair<int32_t, int32_t>;  // total and position
    using List = std::vector<Report>;

    // Runs inside each callback, before the report counts. To be set before the transfer starts.
    std::function<void(int32_t lHandle, Report report)> m_inside;

    template <class Number>
    static void OnProgress(int32_t lHandle, Number nTotal, Number nPosition, void* pUser) {
        auto& self = *static_cast<CTransferReports*>(pUser);
        const Report report(nTotal, nPosition);
        if (self.m_inside) self.m_inside(lHandle, report);
        std::lock_guard lock(self.m_mutex);
        self.m_reports.push_back(report);
    }
    static void OnUpgrade(int32_t, int32_t lHandle, int32_t nTotal, int32_t nPosition, void* pUser) {
        OnProgress(lHandle, nTotal, nPosition, pUser);
    }

    List Get() const {
        std::lock_guard lock(m_mutex);
        return m_reports;
    }
    bool AwaitAny() const {
        return Await([this] { return !Get().empty(); });
    }
    // All of them, once this one is the last.
    List AwaitLast(int32_t nTotal, int32_t nPosition) const {
        const bool bCame = Await([&] {
            std::lock_guard lock(m_mutex);
            return !m_reports.empty() && m_reports.back() == Report(nTotal, nPosition);
        });
        EXPECT_TRUE(bCame) << nTotal << ", " << nPosition << " isn't the last of " << testing::PrintToString(Get());
        return Get();
    }

    // One for each block of a file, and then those of the end.
    static List OfBlocks(int32_t nSize, int32_t nBlock, const List& end) {
        List reports;
        for (int32_t nDone = 0; nDone < nSize; nDone += nBlock)
            reports.emplace_back(nSize, std::min(nSize, nDone + nBlock));
        reports.insert(reports.end(), end.begin(), end.end());
        return reports;
    }

  private:
    mutable std::mutex m_mutex;
    List m_reports;
};

inline constexpr auto kOnTransfer = CTransferReports::OnProgress<int32_t>;

class TransferTest : public ApiTest {
  protected:
    using Reports = CTransferReports::List;

    std::string MakeFile(const char* szName, const std::string& strBytes) const {
        media_test::WriteFile(m_folder / szName, media_test::Text(strBytes));
        return m_folder / szName;
    }
    // Whatever the library has sent before has then arrived, and what the device has sent before has been received.
    static void Settle(CSimulatedDevice& device, int32_t lLoginID) {
        SetValue(device, 0, "here");
        EXPECT_EQ(AskValue(lLoginID, 0), "here");
    }

    const media_test::TestFolder m_folder;
};

#define EXPECT_FAILS_WITH(call, nError)          \
    do {                                         \
        EXPECT_EQ(call, 0);                      \
        EXPECT_EQ(QVNET_GetLastError(), nError); \
    } while (false)
