// Methods of the simulated device that work on a state of their own.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <string>
#include <utility>

#include "simulator/simulated_device.h"

struct CServedCall {
    const CDeviceRequest& request;
    const CJsonView params;
    const CJsonRef reply;  // its result is true so far
    std::string strTail;   // of the reply
};

// The state lives as long as the device may still answer, and is only touched under its lock.
template <class State>
class CServedState {
  public:
    // The method returns false to refuse the call.
    void Serve(CSimulatedDevice& device, CAsked asked, std::function<bool(State&, CServedCall&)> method) const {
        device.On(std::move(asked), [self = *this, method](const CDeviceRequest& request) {
            CJson reply;
            reply["id"] = request.Get32(8);
            reply["session"] = request.m_nSession;
            reply["result"] = true;
            CServedCall call{request, request.GetJson()["params"], reply.Root(), {}};
            if (!self.With([&](State& state) { return method(state, call); })) reply["result"] = false;
            return F6Message(reply.ToText(), call.strTail, {.nId = request.Get32(8), .nSession = request.m_nSession});
        });
    }

    template <class Function>
    auto With(Function function) const {
        std::lock_guard lock(m_pShared->mutex);
        return function(m_pShared->state);
    }

  private:
    struct CShared {
        std::mutex mutex;
        State state;
    };
    std::shared_ptr<CShared> m_pShared = std::make_shared<CShared>();
};
