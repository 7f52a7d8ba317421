#include "api/file_transfer.h"

#include <mutex>

#include "api/api_server.h"
#include "device/endpoint/sdk_device_info.h"
#include "runtime/sdk_file.h"

using AX_OS::CRefPtr;

namespace {

FileJobRef GiveJob(CFileCommMdl& module, const FileJobMaker& make) {
    const FileJobRef job = make(module);
    if (module.SetJob(job)) return job;
    ToResult(QVNET_ERROR_INVALID_HANDLE);
    return nullptr;
}

}  // namespace

FileJobRef OpenTransfer(int32_t lLoginID, const FileJobMaker& make) {
    CHandleGuard<CFileCommMdl> module(kFileModule, lLoginID);
    if (!module) {
        ToResult(QVNET_ERROR_INVALID_HANDLE);
        return nullptr;
    }
    const FileJobRef job = GiveJob(*module, make);
    if (job) module.Keep();
    return job;
}

int32_t RunTransfer(const FileJobRef& job) {
    if (!job) return 0;
    if (ApiCall([&] { return job->Start(); })) return job->GetHandle();
    CSDKDataCenter::GetInstance().FreeHandle(kFileModule, job->GetHandle());
    return 0;
}

uint32_t StopTransfer(int32_t lHandle) {
    const auto module = FindModuleToStop<CFileCommMdl>(kFileModule, lHandle);
    if (!module) return QVNET_ERROR_INVALID_HANDLE;
    module->StopJob(true);
    return kSuccess;
}

bool CheckTransferPath(const FileParam& param) {
    return ToResult(param.strFilePath.size() < CSDKFile::kMaxPath ? kSuccess : QVNET_ERROR_FILE) != 0;
}

// The login's handles are asked: a record of it elsewhere would outlast a reconnection, which frees those of before.
CRefPtr<CFileCommMdl> FindSoleTransfer(int32_t lLoginID, const FileJobTest& isOfKind) {
    const auto device = CSDKDeviceInfo::Find(lLoginID);
    if (!device) return nullptr;
    for (const int32_t nHandle : device->GetCommModules(kFileModule)) {
        const auto module = FindHandleModule<CFileCommMdl>(kFileModule, nHandle);
        const FileJobRef job = module ? module->GetJob() : nullptr;
        if (job && isOfKind(*job)) return module;
    }
    return nullptr;
}

void StopSoleTransfer(int32_t lLoginID, const FileJobTest& isOfKind) {
    if (const auto module = FindSoleTransfer(lLoginID, isOfKind)) return module->StopJob(false);
    // A thread of the library may have freed the handle during a report. Nothing tells any more which one it was.
    CSDKDataCenter::GetInstance().AwaitLoginEnd(lLoginID);
    for (const auto& pGate : CCallbackGate::OfLogin(lLoginID)) {
        if (pGate->IsShut() && CSDKDataCenter::GetHandleType(pGate->GetHandle()) == kFileModule) pGate->AwaitEmpty();
    }
}

FileJobRef OpenSoleTransfer(int32_t lLoginID, const FileJobTest& isOfKind, const FileJobTest& mayReplace,
                            const FileJobMaker& make) {
    // Of two that start at the same time, the second finds the first. No device is waited for meanwhile.
    static constinit std::mutex s_mutex;
    std::lock_guard lock(s_mutex);
    const auto module = FindSoleTransfer(lLoginID, isOfKind);
    const FileJobRef earlier = module ? module->GetJob() : nullptr;
    if (!earlier) return OpenTransfer(lLoginID, make);
    return mayReplace(*earlier) ? GiveJob(*module, make) : nullptr;
}
