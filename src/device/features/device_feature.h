// Something that a device connection does beyond sending a request and handing on its answer.
//
// A feature is a pair of files in this folder and a line in device_features.cpp. It lives as long as its connection,
// has its own state and lock, and is called by many threads at once: requests come on the pipes, frames on the threads
// that receive. Other logins share both, so it never waits there; what has to wait runs as work (MakeWork).
#pragma once

#include <memory>
#include <vector>

#include "device/connection/device_connection.h"

class CF6ProtocolAck;

class CDeviceFeature : public CConnectionTypes {
  public:
    // The connection is still being constructed: of its operations only MakeWork may be called yet.
    explicit CDeviceFeature(IDeviceConnection& connection) : m_connection(connection) {}
    virtual ~CDeviceFeature() = default;

    virtual bool Start() { return true; }
    virtual void Stop() {}  // for good; may be called again

    // Each message is offered to the features in turn, and to the tables of device_dispatch.cpp when none takes it.
    virtual bool OnRequest(const Request&) { return false; }
    virtual bool OnInnerMessage(const InnerMessage&) { return false; }
    virtual bool OnFrame(const Answer&, uint32_t /*nSlot*/) { return false; }
    // A whole F6 answer or notification, with its last frame and the call that waited for it, if one did.
    virtual bool OnF6Message(const CF6ProtocolAck&, const InnerMessage&, const CoreFrame::CPduRef& /*call*/) {
        return false;
    }

    virtual void Poll() {}  // twice a second or so
    // The device has forgotten the login: the main link is lost, a reconnection begins, or the connection stops. One
    // loss may be told several times.
    virtual void OnSessionDropped() {}
    // While a feature says so, the device is still there when it closes any link but the main one, which is needed.
    virtual bool ExpectsLinkLoss() { return false; }

  protected:
    // Alarms, their pictures and snapshots all take this one road, so that none overtakes another. It leads through no
    // pipe: the endpoint never waits and counts what it keeps, while a flood in a pipe would take memory that nobody
    // counts, and the places of other logins' messages.
    void HandToEndpoint(const CoreFrame::CPduRef& message) const;

    IDeviceConnection& m_connection;
};

// One of each, in the order in which they are asked.
std::vector<std::unique_ptr<CDeviceFeature>> MakeDeviceFeatures(IDeviceConnection& connection);
