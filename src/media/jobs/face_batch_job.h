// Adds the persons of a folder of pictures to a group of the face library, one in each step.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "media/jobs/face_job.h"
#include "media/jobs/picture_folder.h"
#include "qvnet/face_records.h"

class CFaceBatchJob final : public CFaceJob {
  public:
    // The group that is filled.
    struct CLibrary {
        std::function<std::string(const FACE_PERSON_INFO& person)> addPerson;  // the new id; empty after a failure
        // Whether the picture was sent.
        std::function<bool(const std::string& strPersonID, const std::string& strPath)> addImage;
    };

    CFaceBatchJob(CFileCommMdl& module, FileParam param, EPersonNaming eNaming, int32_t nThreshold, CLibrary library);

  private:
    bool Prepare() override;
    int32_t Step() override;

    // The new id, or an empty one.
    std::string AddPerson(const std::string& strName);

    const EPersonNaming m_eNaming;
    const int32_t m_nThreshold;
    const CLibrary m_library;

    // Once the job has begun, only its steps touch these.
    PersonPictures m_persons;  // those that are left
    int64_t m_nTotal = 0;
    int64_t m_nDone = 0;
    int32_t m_nFailCount = 0;  // in a row
};
