// Gives a device a configuration file, a block at each step.
#pragma once

#include <cstdint>
#include <utility>

#include "media/jobs/file_job.h"
#include "protocol/config_messages.h"
#include "runtime/sdk_file.h"

class CConfigImportJob final : public CFileJob {
  public:
    CConfigImportJob(CFileCommMdl& module, FileParam param, int32_t nType)
        : CFileJob(module, std::move(param)), m_nType(static_cast<uint8_t>(nType)) {}

    bool Start() override;

  private:
    int32_t Step() override;

    AX_OS::CRefPtr<CImExDevConfig> MakeRequest(CImExDevConfig::EStep eStep) const;
    bool SendBlock(std::span<const uint8_t> data);
    int32_t AskResult();

    const uint8_t m_nType;
    CSDKFile m_file;
};
