// The cameras that an application keeps moving: by channel, the request that moves it.
#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <mutex>

#include "protocol/control_messages.h"

class CPtzMoves {
  public:
    using Request = AX_OS::CRefPtr<CDevPTZControl>;

    // Whether a command moves a camera until it is told to stop. All others are done once.
    static bool IsContinuous(uint8_t nCommand);

    void Set(const Request& request);  // in place of the channel's earlier one
    bool Remove(uint8_t nChannel);     // false when it didn't move
    // Sends the request of each channel again. False when there is none. No channel stops meanwhile: a repetition that
    // came behind the stop would set its camera moving again, for good.
    bool Repeat(const std::function<void(const Request&)>& send) const;
    bool IsEmpty() const;
    void Clear();

  private:
    mutable std::mutex m_mutex;
    std::map<uint8_t, Request> m_requests;
};
