// Starting and stopping the jobs of media/jobs/ under a handle, for the exported functions of all servers.
//
// A job is constructed from its module, a FileParam and whatever follows that here. All of these set the last error.
#pragma once

#include <cstdint>
#include <functional>
#include <utility>

#include "api/handle_guard.h"
#include "media/jobs/file_job.h"

using FileJobRef = AX_OS::CRefPtr<CFileJob>;
using FileJobMaker = std::function<FileJobRef(CFileCommMdl& module)>;

// Gives a job a new handle, without starting it. Empty when the login has ended.
FileJobRef OpenTransfer(int32_t lLoginID, const FileJobMaker& make);
// Starts it and returns the handle; or frees that and returns 0.
int32_t RunTransfer(const FileJobRef& job);
// Stops the job and frees its handle. kSuccess, or QVNET_ERROR_INVALID_HANDLE, which is not set as the last error.
uint32_t StopTransfer(int32_t lHandle);

// False for a path that is too long: cut short it would name another file.
bool CheckTransferPath(const FileParam& param);

template <class Job, class... Args>
int32_t StartTransfer(int32_t lLoginID, const FileParam& param, const Args&... args) {
    if (!CheckTransferPath(param)) return 0;
    return RunTransfer(
        OpenTransfer(lLoginID, [&](CFileCommMdl& module) { return AX_OS::MakeRef<Job>(module, param, args...); }));
}

// The job of a handle. Empty when the handle is unknown, or its job of another kind.
template <class Job>
AX_OS::CRefPtr<Job> FindTransfer(int32_t lHandle) {
    const auto module = FindHandleModule<CFileCommMdl>(kFileModule, lHandle);
    return module ? module->GetJob().template Cast<Job>() : nullptr;
}

// --- Kinds of which a login has one at a time

using FileJobTest = std::function<bool(const CFileJob& job)>;

template <class Job>
bool IsJobOfKind(const CFileJob& job) {
    return dynamic_cast<const Job*>(&job) != nullptr;
}
// The module that has the login's job of a kind; empty when there is none.
AX_OS::CRefPtr<CFileCommMdl> FindSoleTransfer(int32_t lLoginID, const FileJobTest& isOfKind);
// Stops that job, if there is one, and keeps its handle for the next.
void StopSoleTransfer(int32_t lLoginID, const FileJobTest& isOfKind);
FileJobRef OpenSoleTransfer(int32_t lLoginID, const FileJobTest& isOfKind, const FileJobTest& mayReplace,
                            const FileJobMaker& make);

// When the login has such a job already, the new one takes its handle over, if mayReplace says so. That sets the last
// error when it doesn't.
template <class Job, class... Args>
int32_t StartSoleTransfer(int32_t lLoginID, const FileJobTest& mayReplace, const FileParam& param,
                          const Args&... args) {
    if (!CheckTransferPath(param)) return 0;
    return RunTransfer(OpenSoleTransfer(lLoginID, IsJobOfKind<Job>, mayReplace, [&](CFileCommMdl& module) {
        return AX_OS::MakeRef<Job>(module, param, args...);
    }));
}
