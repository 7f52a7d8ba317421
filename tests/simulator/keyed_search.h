// A search of the simulated device that is opened, read in pages by its key, and closed.
#pragma once

#include <cstddef>
#include <map>
#include <string>
#include <vector>

#include "simulator/f6_methods.h"

class CKeyedSearch {
  public:
    // The methods, and the members of their messages, parted by dots.
    struct CForm {
        const char* szOpen;
        const char* szNext;
        const char* szClose;
        const char* szKeyInReply;
        const char* szKeyInNext;
        const char* szKeyInClose;
        const char* szList;
    };
    static const CForm kFaceEvents;
    static const CForm kMeasuringPoints;
    static const CForm kHistoryValues;
    static const CForm kHistoryAlarms;  // in place of the values: they have the same methods

    CKeyedSearch(CSimulatedDevice& device, const CForm& form);

    // What every search finds, as JSON texts.
    void SetElements(std::vector<std::string> elements);
    size_t CountOpen() const;

  private:
    struct CState {
        std::vector<std::string> elements;
        int nLastKey = 0;
        std::map<int, size_t> positions;  // of the open searches
    };
    CServedState<CState> m_state;
};
