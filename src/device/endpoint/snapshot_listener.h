// Snapshots, once they are whole. They go to the login's own callback, else to that of all logins.
#pragma once

#include "device/endpoint/alarm_backlog.h"

class CRealMedia;

class CSnapshotListener final : public CEndpointListener {
  public:
    CSnapshotListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog)
        : CEndpointListener(endpoint), m_backlog(backlog) {}
    bool OnMessage(const CoreFrame::CPduRef& message) override;

  private:
    static void OnSnapPicture(int32_t nLoginID, const CRealMedia& picture);

    CAlarmBacklog& m_backlog;
};
