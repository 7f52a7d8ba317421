// The library's log, as long as this exists.
#pragma once

#include <array>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>

#include "runtime/data_center_ex.h"
#include "runtime/diagnostics.h"
#include "simulator/await.h"

// Collects diagnostic lines while a test runs, so that it can ask for them. The destructor undoes
// both steps of the constructor.
class CLibraryLog {
  public:
    CLibraryLog() {
        Switch(1);
        // The sink holds the text itself and not this object, so a late line still finds its mutex
        // and string.
        SetDiagnosticSink([pText = m_pText](std::string_view strLine) {
            std::lock_guard lock(pText->mutex);
            pText->strAll += strLine;
        });
    }
    ~CLibraryLog() {
        Switch(0);
        SetDiagnosticSink(nullptr);
    }

    int CountOf(const std::string& strText) const {
        std::lock_guard lock(m_pText->mutex);
        int nCount = 0;
        // Goes on behind each match, so matches don't overlap: "aa" is found twice in "aaaa".
        for (size_t n = 0; (n = m_pText->strAll.find(strText, n)) != std::string::npos; n += strText.size())
            ++nCount;
        return nCount;
    }
    bool Has(const std::string& strText) const { return CountOf(strText) > 0; }
    bool AwaitLine(const std::string& strText, int nTimes = 1) const {
        // Asks repeatedly, as lines may come from another thread; more than nTimes is fine too.
        return Await([&] { return CountOf(strText) >= nTimes; });
    }

  private:
    // A thread of the library may still write to it when the test is over.
    struct CText {
        std::mutex mutex;
        std::string strAll;
    };

    static void Switch(uint32_t nDebugger) {
        const std::array<uint32_t, CSDKDataCenterEx::kSwitches> switches{0, nDebugger};
        CSDKDataCenterEx::GetInstance().SetSwitches(switches);
    }

    const std::shared_ptr<CText> m_pText = std::make_shared<CText>();
};
