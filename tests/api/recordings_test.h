// What the tests of searches, playbacks and downloads share. Each runs with a device of either protocol.
#pragma once

#include <atomic>
#include <bit>
#include <functional>

#include "api/api_test.h"
#include "qvnet/download.h"
#include "qvnet/record_search.h"
#include "simulator/device_recordings.h"
#include "simulator/test_files.h"

inline DateTime RecordingTime(uint32_t nSeconds) {
    return std::bit_cast<DateTime>(GetRecordingTime(nSeconds));
}
inline std::string TimeText(const DateTime& time) {
    return FormatDateTime(std::bit_cast<CDateTime>(time));
}

// The application's side of a playback or download. It is the user word of all callbacks.
class CRecordingReceiver {
  public:
    struct CSeen {
        std::string strRaw;
        std::map<uint32_t, size_t> calls;  // with data, by its type
        std::vector<uint32_t> positions;   // but for the ends
        std::vector<int32_t> indexes;      // of the records of a download by time, each once
        uint32_t nTotal = 0;
        int nDataEnds = 0;
        int nEnds = 0;
    };

    // To be set before the start. They run without the lock; the first says whether the data is taken.
    std::function<bool(int32_t lHandle, uint32_t nType, const uint8_t* pBuffer, uint32_t nLength)> m_onData;
    std::function<void(int32_t lHandle, uint32_t nPosition)> m_onPosition;

    CSeen Get() const {
        std::lock_guard lock(m_mutex);
        return m_seen;
    }
    size_t CountBytes() const {
        std::lock_guard lock(m_mutex);
        return m_seen.strRaw.size();
    }
    bool AwaitEnd(int nTimes = 1) const {
        return Await([&] {
            std::lock_guard lock(m_mutex);
            return m_seen.nEnds >= nTimes;
        });
    }

    static int32_t OnData(int32_t lHandle, uint32_t nType, const uint8_t* pBuffer, uint32_t nLength, void* pUser) {
        auto& self = *static_cast<CRecordingReceiver*>(pUser);
        if (pBuffer && self.m_onData && !self.m_onData(lHandle, nType, pBuffer, nLength)) return 0;
        std::lock_guard lock(self.m_mutex);
        if (!pBuffer) return ++self.m_seen.nDataEnds;
        ++self.m_seen.calls[nType];
        if (nType == QVNET_DATA_RAW) self.m_seen.strRaw.append(reinterpret_cast<const char*>(pBuffer), nLength);
        return 1;
    }
    static void OnPosition(int32_t lHandle, uint32_t nTotal, uint32_t nPosition, void* pUser) {
        auto& self = *static_cast<CRecordingReceiver*>(pUser);
        if (self.m_onPosition) self.m_onPosition(lHandle, nPosition);
        std::lock_guard lock(self.m_mutex);
        self.m_seen.nTotal = nTotal;
        if (nPosition == QVNET_POSITION_END) {
            ++self.m_seen.nEnds;
        } else {
            self.m_seen.positions.push_back(nPosition);
        }
    }
    static void OnTimePosition(int32_t lHandle, uint32_t nTotal, uint32_t nPosition, int32_t nIndex,
                               RecordFileInfo record, void* pUser) {
        auto& self = *static_cast<CRecordingReceiver*>(pUser);
        EXPECT_EQ(record.nCluster, static_cast<uint32_t>(nIndex));
        {
            std::lock_guard lock(self.m_mutex);
            if (self.m_seen.indexes.empty() || self.m_seen.indexes.back() != nIndex) {
                self.m_seen.indexes.push_back(nIndex);
            }
        }
        OnPosition(lHandle, nTotal, nPosition, pUser);
    }

  private:
    mutable std::mutex m_mutex;
    CSeen m_seen;
};

// The parameter: whether the device's recordings are F6's.
class RecordingsTest : public ApiTest, public testing::WithParamInterface<bool> {
  protected:
    static constexpr uint32_t kWait = 30000;
    static constexpr uint32_t kDay = 86400;

    // It takes offsets, and plays 16 recordings of a channel at a time.
    RecordingsTest()
        : m_device({.features = {{"JSONF6", 1}, {"RC_DOWN", 1}, {"CHANNEL", 0x10}}}),
          m_recordings(m_device, IsF6()),
          m_lLoginID(LogIn(m_device)) {}
    ~RecordingsTest() override {
        QVNET_Logout(m_lLoginID);
        EXPECT_EQ(m_recordings.CountStrayCalls(), 0U);
        EXPECT_EQ(m_recordings.CountOpenSearches(), 0U);
        EXPECT_THAT(m_device.GetFaults(), testing::IsEmpty());
    }

    static bool IsF6() { return GetParam(); }
    static CAsked Either(CAsked dvrip, CAsked f6) { return IsF6() ? f6 : dvrip; }

    // Recordings of channel 0 that follow each other, a KiB for each second. Gives all their bytes.
    std::string AddRecordings(uint32_t nCount, uint32_t nKiB) {
        std::string strAll;
        for (uint32_t i = 0; i < nCount; ++i) {
            const std::string strBytes = MakeRecordedFrames(static_cast<uint8_t>(i), nKiB);
            m_recordings.Add({.nStart = i * nKiB, .nSeconds = nKiB, .strBytes = strBytes});
            strAll += strBytes;
        }
        return strAll;
    }
    // Empty after a failure.
    std::vector<RecordFileInfo> Find(size_t nRoom = 100, uint32_t nEnd = kDay, uint32_t nWait = kWait) {
        std::vector<RecordFileInfo> records(nRoom);
        const RecordQueryParam query = MakeQuery(nEnd);
        int32_t nCount = 0;
        const auto nSize = static_cast<uint32_t>(nRoom * sizeof(RecordFileInfo));
        m_bFound = QVNET_QueryRecordFileEx(m_lLoginID, &query, records.data(), nSize, &nCount, nWait) == 1;
        records.resize(static_cast<size_t>(nCount));
        return records;
    }
    static RecordQueryParam MakeQuery(uint32_t nEnd = kDay) {
        RecordQueryParam query{};
        query.stStartTime = RecordingTime(0);
        query.stEndTime = RecordingTime(nEnd);
        return query;
    }
    bool AwaitNoStream() {
        return Await([&] { return m_recordings.CountStreams() == 0; });
    }

    CSimulatedDevice m_device;
    CDeviceRecordings m_recordings;
    CRecordingReceiver m_receiver;
    int32_t m_lLoginID;
    bool m_bFound = false;
};

inline std::string NameProtocol(const testing::TestParamInfo<bool>& info) {
    return info.param ? "F6" : "Dvrip";
}

// Says no more than that: the texts are long and unreadable.
inline testing::AssertionResult AreSameBytes(std::string_view strGot, std::string_view strWanted) {
    if (strGot == strWanted) return testing::AssertionSuccess();
    return testing::AssertionFailure() << strGot.size() << " bytes are not the " << strWanted.size() << " wanted";
}
inline std::string ReadSaved(const std::string& strPath) {
    const media_test::Bytes bytes = media_test::ReadFile(strPath);
    return {bytes.begin(), bytes.end()};
}
