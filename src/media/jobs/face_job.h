// What the jobs of the face library share. Their handle is given out first; the application then begins the job, and
// finishes it, by a function of its own. They tell their end as (total, total), and a failure as (0, 0).
#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>

#include "media/jobs/file_job.h"

class CF6JsonParser;

class CFaceJob : public CFileJob {
  public:
    bool Start() override { return true; }

    // False, with the last error, when the file or folder won't do. A job runs once: after that false as well, for a
    // second run would empty the exported file, or add every person again.
    bool Begin();
    // No further step is taken, and the device is told. kSuccess, or why that has failed.
    uint32_t Finish();

  protected:
    // Below the five seconds after which a lost device ends the job without a report: its failure is told before.
    static constexpr int32_t kBlockWaitMs = 3000;

    CFaceJob(CFileCommMdl& module, FileParam param, int32_t nPauseMs);

    virtual bool Prepare() = 0;  // opens the file, or looks through the folder
    virtual uint32_t TellEnd() { return kSuccess; }
    uint32_t CallEndMethod(CF6JsonParser&& message, std::string_view strMethod) const;

    const int32_t m_nPauseMs;  // before each step

  private:
    std::atomic<bool> m_bBegun{false};
};
