#include "media/jobs/face_batch_job.h"

#include <utility>

#include "runtime/log_writer.h"
#include "runtime/text.h"

namespace {

constexpr int32_t kPersonPauseMs = 200;
constexpr int32_t kMaxFailCount = 3;

}  // namespace

CFaceBatchJob::CFaceBatchJob(CFileCommMdl& module, FileParam param, EPersonNaming eNaming, int32_t nThreshold,
                             CLibrary library)
    : CFaceJob(module, std::move(param), kPersonPauseMs),
      m_eNaming(eNaming),
      m_nThreshold(nThreshold),
      m_library(std::move(library)) {}

bool CFaceBatchJob::Prepare() {
    m_persons = ScanPictureFolder(m_param.strFilePath, m_eNaming);
    m_nTotal = std::ssize(m_persons);
    return m_nTotal > 0;
}

int32_t CFaceBatchJob::Step() {
    if (!m_bRunning) return 0;
    const auto person = m_persons.extract(m_persons.begin());
    if (const std::string strPersonID = AddPerson(person.key()); !strPersonID.empty()) {
        m_nFailCount = 0;
        // Pictures that the device refuses don't count against the person, but without any that could be sent nobody
        // can be recognised.
        size_t nSent = 0;
        for (const std::string& strPath : person.mapped())
            nSent += m_library.addImage(strPersonID, strPath);
        if (nSent > 0) ReportProgress(m_nTotal, ++m_nDone);
    } else {
        ++m_nFailCount;
        WriteLog("CFileCommMdl::DealFaceBatchAdd AddPerson FAIL! %d", GetLoginId());
    }
    if (m_nFailCount < kMaxFailCount && !m_persons.empty()) return m_nPauseMs;
    if (m_bRunning.exchange(false) && m_nDone < m_nTotal) ReportProgress(0, 0);
    return 0;
}

std::string CFaceBatchJob::AddPerson(const std::string& strName) {
    FACE_PERSON_INFO person{};
    SafeStrCopy(person.szName, strName);
    person.nThreshold = m_nThreshold;
    return m_library.addPerson(person);
}
