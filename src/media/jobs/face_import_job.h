// Sends a file that an export has written, block by block. The device takes it over only when the job is finished.
#pragma once

#include <cstdint>

#include "f6/face_transfers.h"
#include "media/jobs/face_job.h"
#include "runtime/sdk_file.h"

class CFaceImportJob final : public CFaceJob {
  public:
    // The total is the size that the device has been told.
    CFaceImportJob(CFileCommMdl& module, FileParam param, const CFaceTransferInfo& transfer);

  private:
    bool Prepare() override { return m_file.Open(m_param.strFilePath.c_str(), "r+b"); }
    int32_t Step() override;
    uint32_t TellEnd() override;
    void OnClose() override { m_file.Close(); }

    bool SendBlock();

    const CFaceTransferInfo m_transfer;
    CSDKFile m_file;
    int32_t m_nDone = 0;
};
