#include "qvnet/file_transfers.h"

#include <string_view>

#include "api/api_server.h"
#include "api/file_transfer.h"
#include "device/endpoint/api_comm_mdl.h"
#include "media/jobs/audio_upload_job.h"
#include "media/jobs/config_export_job.h"
#include "media/jobs/config_import_job.h"
#include "media/jobs/upgrade_job.h"

namespace {

// By the first bytes of a firmware file; 0 for others.
int32_t GetUpgradeType(std::string_view strMark) {
    constexpr std::pair<std::string_view, int32_t> kTypes[] = {
        {"RQ", 1}, {"KO", 1}, {"QV", 1}, {"PK", 1}, {"U", 2}, {"\xC0\x80", 3},
    };
    for (const auto& [strBeginning, nType] : kTypes) {
        if (strMark.starts_with(strBeginning)) return nType;
    }
    return 0;
}

uint32_t CheckArguments(int32_t lLoginID, const char* szFileName) {
    if (lLoginID <= 0) return QVNET_ERROR_INVALID_HANDLE;
    if (!szFileName) return QVNET_ERROR_PARAMETER;
    return CApiCommMdl::Find(lLoginID) ? kSuccess : QVNET_ERROR_INVALID_HANDLE;
}

int32_t Stop(int32_t lHandle) {
    return Report([=] { return StopTransfer(lHandle); });
}

}  // namespace

// --- Firmware

int32_t QVNET_StartUpgrade_V30(int32_t lLoginID, int32_t nType, int32_t nSubType, const char* szFileName,
                               UpgradeCallBack cbUpgrade, void* pUser) {
    return ApiCall([&] {
        if (const uint32_t nError = CheckArguments(lLoginID, szFileName)) return ToResult(nError);
        const auto isRunning = [](const CFileJob& job) { return IsJobOfKind<CUpgradeJob>(job) && job.IsRunning(); };
        if (FindSoleTransfer(lLoginID, isRunning)) return ToResult(QVNET_ERROR_NOT_NOW);
        const auto report = [=](int32_t nHandle, int32_t nTotal, int32_t nPosition) {
            if (cbUpgrade) cbUpgrade(lLoginID, nHandle, nTotal, nPosition, pUser);
        };
        return StartTransfer<CUpgradeJob>(lLoginID, {szFileName, report}, nType, nSubType);
    });
}

int32_t QVNET_StartUpgradeEx(int32_t lLoginID, int32_t nType, const char* szFileName, UpgradeCallBack cbUpgrade,
                             void* pUser) {
    return QVNET_StartUpgrade_V30(lLoginID, nType, 0, szFileName, cbUpgrade, pUser);
}

int32_t QVNET_StartUpgrade(int32_t lLoginID, const char* szFileName, UpgradeCallBack cbUpgrade, void* pUser) {
    return ApiCall([&] {
        if (!szFileName) return ToResult(QVNET_ERROR_PARAMETER);
        CSDKFile file;
        if (!file.Open(szFileName, "rb")) return ToResult(QVNET_ERROR_FILE);
        char mark[2];
        const int32_t nType = GetUpgradeType({mark, file.Read(mark, sizeof(mark))});
        file.Close();
        if (nType == 0) return ToResult(QVNET_ERROR_PARAMETER);
        return QVNET_StartUpgradeEx(lLoginID, nType, szFileName, cbUpgrade, pUser);
    });
}

int32_t QVNET_SendUpgrade(int32_t lUpgradeID) {
    return Report([=] {
        const auto job = FindTransfer<CUpgradeJob>(lUpgradeID);
        return job ? job->Send() : QVNET_ERROR_INVALID_HANDLE;
    });
}

int32_t QVNET_StopUpgrade(int32_t lUpgradeID) {
    return Stop(lUpgradeID);
}

// --- The configuration

int32_t QVNET_ImportConfigFile(int32_t lLoginID, int32_t nType, const char* szFileName,
                               TransferProgressCallBack cbProgress, void* pUser, uint32_t) {
    return ApiCall([&] {
        if (lLoginID <= 0) return ToResult(QVNET_ERROR_PARAMETER);
        if (const uint32_t nError = CheckArguments(lLoginID, szFileName)) return ToResult(nError);
        const auto never = [](const CFileJob&) { return false; };
        return StartSoleTransfer<CConfigImportJob>(lLoginID, never, {szFileName, MakeProgress(cbProgress, pUser)},
                                                   nType);
    });
}

int32_t QVNET_StopImportCfgFile(int32_t lImportID) {
    return Stop(lImportID);
}

int32_t QVNET_ExportConfigFile(int32_t lLoginID, int32_t nType, const char* szFileName,
                               TransferProgressCallBack cbProgress, void* pUser) {
    return ApiCall([&] {
        if (const uint32_t nError = CheckArguments(lLoginID, szFileName)) return ToResult(nError);
        const auto hasEnded = [](const CFileJob& earlier) {
            return ToResult(earlier.IsRunning() ? QVNET_ERROR_NOT_NOW : kSuccess) != 0;
        };
        return StartSoleTransfer<CConfigExportJob>(lLoginID, hasEnded, {szFileName, MakeProgress(cbProgress, pUser)},
                                                   nType);
    });
}

int32_t QVNET_StopExportCfgFile(int32_t lExportID) {
    return Stop(lExportID);
}

// --- Sounds

int32_t QVNET_UploadAudio(int32_t lLoginID, int32_t nRuleType, int32_t nChannel, const char* szFileName, uint32_t,
                          TransferProgressCallBack cbProgress, void* pUser) {
    return ApiCall([&] {
        if (const uint32_t nError = CheckArguments(lLoginID, szFileName)) return ToResult(nError);
        if (nChannel >= CAudioUploadJob::kChannels) return ToResult(QVNET_ERROR_PARAMETER);
        return StartTransfer<CAudioUploadJob>(lLoginID, {szFileName, MakeProgress(cbProgress, pUser)}, nRuleType,
                                              nChannel);
    });
}

int32_t QVNET_StopUploadAudio(int32_t lUploadID) {
    return Stop(lUploadID);
}
