// Snapshots, once they are whole. They go to the login's own callback, else to that of all logins.
#pragma once

#include "device/endpoint/endpoint_listener.h"

class CRealMedia;

class CSnapshotListener final : public CEndpointListener {
  public:
    using CEndpointListener::CEndpointListener;
    bool OnMessage(const CoreFrame::CPduRef& message) override;

  private:
    static void OnSnapPicture(int32_t nLoginID, const CRealMedia& picture);
};
