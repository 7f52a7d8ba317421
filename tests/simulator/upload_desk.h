// The simulated device takes files: firmware, a configuration, a sound. It checks how they come and keeps them.
#pragma once

#include <cstdint>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "simulator/simulated_device.h"

struct CUploadPlan {
    std::string strFirmwareWelcome = "start";
    std::vector<uint8_t> installing = {40, 100};  // the progress that follows the end of the firmware
    std::string strFirmwareVerdict = "right";     // empty for none
    uint8_t nImportWelcome = 4;
    uint8_t nImportResult = 6;
};

struct CUploadedFile {
    std::string strBytes;  // of a sound: its A-law samples
    std::string strName;   // of a configuration
    uint32_t nBlocks = 0;
    uint32_t nEnds = 0;
    std::string strFault;  // the last thing that was wrong with how it came
};

class CUploadDesk {
  public:
    explicit CUploadDesk(CSimulatedDevice& device, const CUploadPlan& plan = {});

    // The last one of each.
    CUploadedFile GetFirmware() const { return Get(&State::firmware); }
    CUploadedFile GetConfiguration() const { return Get(&State::configuration); }
    CUploadedFile GetSound() const { return Get(&State::sound); }

    static CDeviceFrame FirmwareAnswer(const std::string& strText) { return CDeviceFrame(0xBA).SetHeader(9, strText); }

  private:
    // Stays with the device, which may outlive the desk.
    struct State {
        CFrames OnFirmware(const CDeviceRequest& request);
        CFrames OnImport(const CDeviceRequest& request);
        CFrames OnSound(const CDeviceRequest& request);

        CUploadPlan plan;
        std::mutex mutex;
        CUploadedFile firmware, configuration, sound;
        uint32_t nFirmwareSize = 0;
    };
    CUploadedFile Get(CUploadedFile State::*pFile) const;

    const std::shared_ptr<State> m_pState = std::make_shared<State>();
};
