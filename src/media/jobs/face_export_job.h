// Fetches a group of the face library block by block, for the application and, if it has named one, for a file.
#pragma once

#include <cstdint>
#include <span>

#include "f6/face_transfers.h"
#include "media/jobs/face_job.h"
#include "qvnet/face_transfers.h"
#include "runtime/callback_pair.h"
#include "runtime/sdk_file.h"

class CFaceExportJob final : public CFaceJob {
  public:
    CFaceExportJob(CFileCommMdl& module, FileParam param, const CFaceTransferInfo& transfer,
                   CCallbackPair<FaceExportCallBack> cbData);

  private:
    bool Prepare() override;
    int32_t Step() override;
    uint32_t TellEnd() override;
    void OnClose() override { m_file.Close(); }

    bool FetchBlock();
    bool Store(std::span<const uint8_t> block);
    void ReportBlock(std::span<const uint8_t> block, int32_t nTotal, int64_t nPosition);

    const CFaceTransferInfo m_transfer;
    const CCallbackPair<FaceExportCallBack> m_cbData;
    CSDKFile m_file;
    int64_t m_nDone = 0;
};
