// The threads that drain the stream queues of the communication modules.
#pragma once

#include <cstdint>
#include <deque>
#include <mutex>
#include <utility>

#include "framework/comm_mdl.h"
#include "runtime/threads.h"

class CMultiThreadMessage {
  public:
    static CMultiThreadMessage& GetInstance();

    bool Start(int32_t nThreads);
    void Stop();

    // Has a queue drained by one of the threads.
    void Post(CoreFrame::CCommMdlRef module, int32_t nKey);

  private:
    void DrainNext();

    AX_OS::CThreadPool m_threads;
    std::mutex m_mutex;
    std::deque<std::pair<CoreFrame::CCommMdlRef, int32_t>> m_queue;
    bool m_bRunning = false;
};
