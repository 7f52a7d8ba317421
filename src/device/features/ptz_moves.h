// Moving cameras. A continuous move is repeated until it is stopped: devices end one that they hear no more of.
#pragma once

#include <cstdint>
#include <map>
#include <mutex>

#include "device/features/device_feature.h"
#include "protocol/control_messages.h"

class CPtzMoves final : public CDeviceFeature {
  public:
    explicit CPtzMoves(IDeviceConnection& connection);

    bool Start() override { return m_work->Begin(1); }
    void Stop() override { m_work->End(); }
    bool OnRequest(const Request& request) override;
    void OnSessionDropped() override;

  private:
    using Move = AX_OS::CRefPtr<CDevPTZControl>;

    void OnPTZControlReq(const Move& move);
    bool Begin(const Move& move);  // in place of the channel's earlier one; false when it can't be sent
    bool End(const Move& stop);    // sent only to what has been moved; false when it can't be
    int32_t Repeat(EEventKind eKind);

    const AX_OS::CRefPtr<CDeviceWork> m_work;

    // Held while moves are repeated, which neither waits nor calls anybody back: a repetition that came behind the stop
    // would set its camera moving again, for good.
    std::mutex m_mutex;
    // By channel, from the first move to a stop that has been sent. Empty when it isn't repeated any more.
    std::map<uint8_t, Move> m_moves;
};
