// Saves the configuration file of a device, which sends it in blocks once it has been asked.
#pragma once

#include <cstdint>

#include "media/jobs/file_job.h"
#include "protocol/config_messages.h"
#include "runtime/sdk_file.h"

// It runs until the application stops it, or the device refuses to go on.
class CConfigExportJob final : public CFileJob {
  public:
    CConfigExportJob(CFileCommMdl& module, FileParam param, int32_t nType);

    bool Start() override;

  private:
    void OnMessage(const CoreFrame::CPduRef& pdu) override;
    void OnGap() override;
    void OnStop() override;
    void OnClose() override { m_file.Close(); }

    void OnConfigExportData(const CImExDevConfigAck& answer);
    void TakeBlock(std::span<const uint8_t> bytes);
    void Finish();

    const uint8_t m_nType;
    CSDKFile m_file;  // closed at the end, after which nothing is taken any more

    // Of the stream's thread.
    uint32_t m_nTotal = 0;
    int64_t m_nDone = 0;
    bool m_bComplete = true;  // so far
};
