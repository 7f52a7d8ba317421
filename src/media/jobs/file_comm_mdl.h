// The module behind the handle of a file transfer. It has one job at a time (file_job.h), and gives it its timed steps
// and what the device sends.
#pragma once

#include <atomic>
#include <cstdint>
#include <mutex>

#include "framework/event_driver.h"
#include "media/sessions/sdk_media_mdl.h"

class CFileJob;

class CFileCommMdl final : public CSDKMediaMdl, public CEventDriver {
  public:
    CFileCommMdl(int32_t nHandle, int32_t nLoginId);
    ~CFileCommMdl() override;

    bool Start() override { return CEventDriver::Start() == 0; }
    // Ends the job without a word to the device.
    void Stop() override;
    void DealPdu(const CoreFrame::CPduRef& pdu) override;
    // Serves the requests that download the files of an alarm.
    CoreFrame::CPduRef DealApiRequest(const CoreFrame::CPduRef& request, bool bWait) override;

    // In place of one that has ended. False when the module has stopped.
    bool SetJob(AX_OS::CRefPtr<CFileJob> job);
    AX_OS::CRefPtr<CFileJob> GetJob() const;  // empty when there is none
    // The application's stop: the job tells the device and ends, and no report is being made any more.
    void StopJob(bool bFreeHandle);

  private:
    friend class CFileJob;
    static constexpr int32_t kStream = 0;
    static constexpr uint32_t kStepEvent = 1;

    int32_t OnEvent(uint32_t nId, EEventKind eKind) override;
    void OnStreamOverflow(int32_t nKey) override;

    // A stop that keeps the handle leaves the gate open for the next job, which may have been made by then. It silences
    // the jobs up to its own by their numbers.
    std::atomic<uint64_t> m_nJobs{0};
    std::atomic<uint64_t> m_nLastStopped{0};  // changes under the lock
    std::atomic<bool> m_bGap{false};          // in the stream, and the job doesn't know yet

    mutable std::mutex m_jobMutex;  // guards all that follows
    AX_OS::CRefPtr<CFileJob> m_job;
    bool m_bStopped = false;
};
