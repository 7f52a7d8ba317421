// What the tests of alarms and events share.
#pragma once

#include <sstream>
#include <utility>

#include "api_test.h"
#include "runtime/settings.h"
#include "simulator/alarm_source.h"

// What callbacks have told, in their order. Their user word is the object.
class CTold {
  public:
    using Lines = std::vector<std::string>;

    static void Add(void* pUser, std::string strLine) {
        auto& self = *static_cast<CTold*>(pUser);
        std::unique_lock lock(self.m_mutex);
        self.m_lines.push_back(std::move(strLine));
        self.m_changed.notify_all();
        self.m_changed.wait_for(lock, kPatience, [&] { return !self.m_bBlocked; });
    }

    // The next so many, waited for; fewer when they don't come.
    Lines Take(size_t nLines) {
        std::unique_lock lock(m_mutex);
        m_changed.wait_for(lock, kPatience, [&] { return m_lines.size() >= nLines; });
        const auto end = m_lines.begin() + static_cast<ptrdiff_t>(std::min(nLines, m_lines.size()));
        Lines lines(m_lines.begin(), end);
        m_lines.erase(m_lines.begin(), end);
        return lines;
    }
    Lines TakeAll() {
        std::lock_guard lock(m_mutex);
        return std::exchange(m_lines, {});
    }

    // While it is blocked, a callback doesn't return.
    void Block(bool bBlocked) {
        std::lock_guard lock(m_mutex);
        m_bBlocked = bBlocked;
        m_changed.notify_all();
    }

  private:
    std::mutex m_mutex;
    std::condition_variable m_changed;
    Lines m_lines;
    bool m_bBlocked = false;
};

template <class... Parts>
std::string Line(const Parts&... parts) {
    std::ostringstream line;
    const char* szBlank = "";
    ((line << std::exchange(szBlank, " ") << parts), ...);
    return line.str();
}

inline std::string AsText(const void* pData, size_t nLength) {
    return pData ? std::string(static_cast<const char*>(pData), nLength) : "null" + std::to_string(nLength);
}

class AlarmTest : public ApiTest {
  protected:
    using Lines = CTold::Lines;

    ~AlarmTest() override {
        m_told.Block(false);
        QVNET_Logout(m_lLoginID);
        ClearSetting("alarms.limit");
        Intervals().nAlarmPictureWaitMs = 8000;
        Intervals().nStrayPictureMs = 60000;
        Intervals().nF6PictureHoldMs = 1000;
    }

    void LogInAgain() {
        QVNET_Logout(m_lLoginID);
        m_lLoginID = LogIn(m_device);
    }

    // Whether nothing is told but for a mark, which takes the road of the frames that were sent before it.
    testing::AssertionResult IsQuiet() {
        CTold marks;
        QVNET_IVA_SetSubcribeAlarmDebugCallBack(
            [](int32_t, int32_t, IVA_ALARM_DEBUG, void* pUser) { CTold::Add(pUser, "mark"); }, &marks);
        QVNET_IVA_SubcribeAlarmDebug(m_lLoginID, 0, 1);
        m_device.Push(AlarmEvent(161, "x"));
        const bool bMarked = marks.Take(1).size() == 1;
        QVNET_IVA_SubcribeAlarmDebug(m_lLoginID, 0, 0);
        const Lines lines = m_told.TakeAll();
        if (bMarked && lines.empty()) return testing::AssertionSuccess();
        return testing::AssertionFailure() << "mark " << bMarked << ", told " << testing::PrintToString(lines);
    }

    CTold m_told;
    CSimulatedDevice m_device;
    CAlarmSource m_alarms{m_device};
    int32_t m_lLoginID = LogIn(m_device);
};
