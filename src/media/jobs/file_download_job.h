// Fetches one file of a device by its name there, in a single F6 call: the picture of a record search.
#pragma once

#include <cstdint>
#include <string>
#include <utility>

#include "media/jobs/file_job.h"

class CFileDownloadJob final : public CFileJob {
  public:
    CFileDownloadJob(CFileCommMdl& module, FileParam param, std::string_view strRemotePath)
        : CFileJob(module, std::move(param)), m_strRemotePath(strRemotePath) {}

    bool Start() override;

  private:
    int32_t Step() override;
    bool Save(std::span<const uint8_t> data) const;

    const std::string m_strRemotePath;
};
