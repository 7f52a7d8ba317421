// The alarm settings of a simulated device.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>
#include <string>
#include <utility>

#include "simulator/simulated_device.h"

// Fills the device with the blocks and sheets of all types of alarms for its inputs and channels, every byte different
// from its neighbours. It must outlast the logins.
//
// - A state of 2 in a write of the inputs' switches leaves that input as it is.
// - A short write of the old block of inputs keeps the records behind it.
class CDeviceAlarms {
  public:
    enum EForm { kWide, kNarrow, kOld };
    using Blocks = std::map<std::pair<int, uint32_t>, std::string>;  // by type and parameter

    CDeviceAlarms(CSimulatedDevice& device, EForm eForm);

    // What the device has now in all the places that were filled.
    Blocks GetBlocks() const;
    // One byte for each input, then 2 up to the twentieth. Every second input is on at first.
    std::string GetSwitches() const;

    // The parameter of a sheet.
    static uint32_t SheetOf(uint32_t nKind, uint32_t nSheet) { return nKind << 16 | (nSheet + 1); }

  private:
    void FillBlocks(bool bWide);
    void Fill(int nType, size_t nSize, uint32_t nParameter = 0);
    void FillSheets(uint32_t nKind, uint32_t nSheets);
    CFrames AnswerSwitches(const CDeviceRequest& request);

    CSimulatedDevice& m_device;
    Blocks m_filled;
    mutable std::mutex m_mutex;  // for the switches
    std::string m_strSwitches;
};
