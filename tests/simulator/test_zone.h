// The machine's time zone for one test. Make it before any thread reads the time.
#pragma once

#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

class CTestZone {
  public:
    explicit CTestZone(const char* szZone) {
        if (const char* const szBefore = std::getenv("TZ")) m_strBefore = szBefore;
        setenv("TZ", szZone, 1);
        tzset();
    }
    ~CTestZone() {
        if (m_strBefore) {
            setenv("TZ", m_strBefore->c_str(), 1);
        } else {
            unsetenv("TZ");
        }
        tzset();
    }
    CTestZone(const CTestZone&) = delete;
    CTestZone& operator=(const CTestZone&) = delete;

  private:
    std::optional<std::string> m_strBefore;
};
