// Carries the live data of one login to the modules that hand it to the application: in order, one piece at a time, and
// past the pipes.
//
// Mostly the thread that has received a piece delivers it, but only after it has left the connection: however long the
// application takes, the connection is read on and can be closed, and no answer waits. What comes meanwhile waits here,
// up to the setting "stream.limit"; beyond that the newest is dropped.
#pragma once

#include <cstddef>
#include <deque>
#include <memory>
#include <mutex>
#include <vector>

#include "framework/comm_mdl.h"

// Never changed once it is shared.
using CWatchers = std::shared_ptr<const std::vector<CoreFrame::CCommMdlRef>>;

class CLiveQueue final : public std::enable_shared_from_this<CLiveQueue> {
  public:
    CLiveQueue();

    // The message, with so many bytes of data, reaches DealPdu of each watcher.
    void Push(CoreFrame::CPduRef pdu, size_t nBytes, CWatchers watchers);
    // Drops what waits and all that comes.
    void Close();

  private:
    struct Entry {
        CoreFrame::CPduRef pdu;
        size_t nCost = 0;
        CWatchers watchers;
    };

    void StartDraining();
    void Drain();
    bool Pop(Entry& entry);

    const size_t m_nLimit;
    const int64_t m_nKey;  // among the callback threads

    std::mutex m_mutex;  // guards all that follows
    std::deque<Entry> m_entries;
    size_t m_nCost = 0;
    bool m_bDraining = false;
    bool m_bClosed = false;
};
