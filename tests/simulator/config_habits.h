// What devices do with some parts of their configuration beyond keeping them as they were written.
#pragma once

#include <memory>
#include <mutex>
#include <string>

#include "simulator/simulated_device.h"

// - The list of a channel (type 34) is written under the channel's number and read under the next.
// - A text of type 29 replaces only the records with its indexes.
// - The dial-up text keeps the lines that can only be read.
class CConfigHabits {
  public:
    // Nothing of this object is needed afterwards.
    explicit CConfigHabits(CSimulatedDevice& device);
};

// A device that keeps the names of its channels in fields of 32 bytes. Asked for them as a text, it stays silent.
class CFixedChannelNames {
  public:
    CFixedChannelNames(CSimulatedDevice& device, std::string strFields);
    std::string GetFields() const;

  private:
    struct CFields {
        std::mutex mutex;
        std::string strBytes;
    };
    const std::shared_ptr<CFields> m_pFields = std::make_shared<CFields>();  // the device keeps them, too
};
