// Turns some of what a device says unasked into callbacks of the application.
//
// A listener is a pair of files in this folder and a line in endpoint_listeners.cpp. It lives as long as its endpoint,
// has its own state and lock, and is called by many threads at once. It calls the application through
// CApiCommMdl::Tell only.
#pragma once

#include <memory>
#include <vector>

#include "message/protocol_message.h"

class CApiCommMdl;

class CEndpointListener {
  public:
    // The endpoint is still being constructed.
    explicit CEndpointListener(CApiCommMdl& endpoint) : m_endpoint(endpoint) {}
    virtual ~CEndpointListener() = default;

    // Each message is offered to the listeners in turn. True when this one has taken it.
    virtual bool OnMessage(const CoreFrame::CPduRef& message) = 0;
    virtual void OnSessionOver() {}  // what is to wait for pictures waits in vain
    virtual void Stop() {}           // the login ends

  protected:
    CApiCommMdl& m_endpoint;
};

// One of each, in the order in which they are asked.
std::vector<std::unique_ptr<CEndpointListener>> MakeEndpointListeners(CApiCommMdl& endpoint);
