#include "qvnet/face_transfers.h"

#include <cstddef>
#include <string>

#include "api/f6/f6_exports.h"
#include "api/faces/face_api_server.h"
#include "api/file_transfer.h"
#include "f6/face_library.h"
#include "f6/face_transfers.h"
#include "media/jobs/face_batch_job.h"
#include "media/jobs/face_export_job.h"
#include "media/jobs/face_import_job.h"
#include "runtime/text.h"

static_assert(sizeof(FACE_EXPORT_PARAM) == 548);
static_assert(offsetof(FACE_BATCH_PARAM, nNamingMode) == 73 * 4 && offsetof(FACE_BATCH_PARAM, nThreshold) == 74 * 4);

namespace {

constexpr uint32_t kWaitMs = CFaceApiServer::kWaitMs;

// 0 for a file that can't be opened, or is larger than a device can be told.
int32_t GetImportSize(const std::string& strPath) {
    CSDKFile file;
    return file.Open(strPath.c_str(), "r+b") && file.GetSize() <= INT32_MAX ? static_cast<int32_t>(file.GetSize()) : 0;
}

CFaceBatchJob::CLibrary MakeLibrary(int32_t lLoginID, const CFaceId& group) {
    constexpr int32_t kAddWaitMs = 5000;
    const auto addPerson = [=](const FACE_PERSON_INFO& person) {
        CFaceId id;
        CFaceApiServer::GetInstance().FACE_AddPerson(lLoginID, group.szText, &person, id.szText, sizeof(id.szText),
                                                     kAddWaitMs);
        return std::string(id.szText);
    };
    const auto addImage = [=](const std::string& strPersonID, const std::string& strPath) {
        const int32_t nResult = CFaceApiServer::GetInstance().FACE_AddFaceImage(
            lLoginID, strPersonID.c_str(), strPath.c_str(), static_cast<int32_t>(strPath.size()), nullptr, kAddWaitMs);
        return nResult != 0 || CSDKDataCenterEx::GetLastError() != QVNET_ERROR_FILE;
    };
    return {addPerson, addImage};
}

// What a control makes of an operation that doesn't exist, and of a device that refuses the end.
enum EStrictness { kStrict, kLenient };

template <class Job>
int32_t Control(int32_t lHandle, int32_t nOperation, EStrictness eStrictness) noexcept {
    return ApiCall([&] {
        if (nOperation == QVNET_FACE_STOP && !FindModuleToStop<CFileCommMdl>(kFileModule, lHandle)) {
            return ToResult(QVNET_ERROR_INVALID_HANDLE);
        }
        const auto job = FindTransfer<Job>(lHandle);
        if (!job) return ToResult(QVNET_ERROR_INVALID_HANDLE);
        if (nOperation == QVNET_FACE_START) return job->Begin() ? 1 : 0;
        if (nOperation != QVNET_FACE_STOP) return eStrictness == kStrict ? ToResult(QVNET_ERROR_PARAMETER) : 0;
        const uint32_t nError = job->Finish();
        StopTransfer(lHandle);
        return ToResult(nError, kClearLastError) || eStrictness == kLenient ? 1 : 0;
    });
}

}  // namespace

int32_t QVNET_FACE_ExportData(int32_t lLoginID, const FACE_EXPORT_PARAM* pParam, FaceExportCallBack cbData,
                              void* pUser) {
    return ApiCall([&] {
        if (!pParam || !HasText(pParam->szGroupID) || !cbData) return ToResult(QVNET_ERROR_PARAMETER);
        const FileParam param{std::string(FieldText(pParam->szFilePath)), {}};
        if (!CheckTransferPath(param)) return 0;
        CFaceTransferInfo info{};
        ReadF6(lLoginID, CF6JsonFaceExport(FieldText(pParam->szGroupID)), "FaceAlignment.export", &info, kWaitMs);
        if (info.nId > 0) return StartTransfer<CFaceExportJob>(lLoginID, param, info, CCallbackPair{cbData, pUser});
        const uint32_t nError = CSDKDataCenterEx::GetLastError();
        const bool bAnswered = nError == kSuccess || nError == QVNET_ERROR_FAILED;
        return ToResult(bAnswered ? QVNET_ERROR_NO_SUCH_GROUP : nError);
    });
}

int32_t QVNET_FACE_ExportControl(int32_t lHandle, int32_t nOperation) {
    return Control<CFaceExportJob>(lHandle, nOperation, kLenient);
}

int32_t QVNET_FACE_ImportData(int32_t lLoginID, const FACE_IMPORT_PARAM* pParam, FaceProgressCallBack cbProgress,
                              void* pUser) {
    return ApiCall([&] {
        if (!pParam || !HasText(pParam->szGroupID) || !HasText(pParam->szFilePath) || !cbProgress) {
            return ToResult(QVNET_ERROR_PARAMETER);
        }
        const FileParam param{std::string(FieldText(pParam->szFilePath)), MakeProgress(cbProgress, pUser)};
        const int32_t nSize = GetImportSize(param.strFilePath);
        if (nSize < 1) return ToResult(QVNET_ERROR_FILE);
        CFaceTransferInfo info{};
        ReadF6(lLoginID, CF6JsonFaceImport(FieldText(pParam->szGroupID), nSize), "FaceAlignment.import", &info,
               kWaitMs);
        return info.nId > 0 ? StartTransfer<CFaceImportJob>(lLoginID, param, CFaceTransferInfo{info.nId, nSize}) : 0;
    });
}

int32_t QVNET_FACE_ImportControl(int32_t lHandle, int32_t nOperation) {
    return Control<CFaceImportJob>(lHandle, nOperation, kStrict);
}

int32_t QVNET_FACE_BatchAdd(int32_t lLoginID, const FACE_BATCH_PARAM* pParam, FaceProgressCallBack cbProgress,
                            void* pUser) {
    return ApiCall([&] {
        if (!pParam || !HasText(pParam->szGroupID) || !HasText(pParam->szFolder) || !cbProgress) {
            return ToResult(QVNET_ERROR_PARAMETER);
        }
        const FileParam param{std::string(FieldText(pParam->szFolder)), MakeProgress(cbProgress, pUser)};
        const auto eNaming =
            pParam->nNamingMode == QVNET_FACE_NAME_BY_FILE ? EPersonNaming::kByFile : EPersonNaming::kByFolder;
        return StartTransfer<CFaceBatchJob>(lLoginID, param, eNaming, pParam->nThreshold,
                                            MakeLibrary(lLoginID, CFaceId(pParam->szGroupID)));
    });
}

int32_t QVNET_FACE_BatchAddControl(int32_t lHandle, int32_t nOperation) {
    return Control<CFaceBatchJob>(lHandle, nOperation, kStrict);
}
