// The loudspeaker and the microphone of a simulated device: it accepts or refuses talks, keeps what it hears, and
// speaks.
#pragma once

#include <cstdint>
#include <string>

#include "simulator/simulated_device.h"

class CTalkPartner {
  public:
    static constexpr uint8_t kAccepted = 1;

    explicit CTalkPartner(CSimulatedDevice& device) : m_device(device) { AnswerWith(kAccepted); }

    void AnswerWith(uint8_t nResult);  // the starts from now on
    void OfferFormat(uint16_t nEncodeType, uint8_t nSubType = 0);

    void Speak(uint8_t nChannel, std::string strSound);
    std::string GetHeard(uint8_t nChannel) const;  // since the device last forgot its requests

  private:
    CSimulatedDevice& m_device;
};
