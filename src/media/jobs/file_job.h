// What the handle of a file transfer does. Each kind of job is a class in a pair of files in this folder, and the
// exported functions start it in one line (api/file_transfer.h):
//
//     return StartTransfer<CUpgradeJob>(lLoginID, FileParam{szPath, MakeProgress(cbProgress, pUser)}, nType, nSubType);
//
// A job that sends, or asks for its data, works in steps: Start calls BeginSteps, and each Step returns the pause
// before the next one. A job whose data comes unasked gets it in OnMessage. Both may wait for the device, and both may
// run while the application stops the job on another thread, or from inside a report.
#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <span>
#include <string>
#include <string_view>

#include "media/jobs/file_comm_mdl.h"
#include "message/inner_messages.h"
#include "qvnet/file_transfers.h"
#include "runtime/error_codes.h"

// What every job is given. Each kind takes its own parameters behind it.
struct FileParam {
    using Progress = std::function<void(int32_t nHandle, int32_t nTotal, int32_t nPosition)>;

    std::string strFilePath;  // the local file or folder
    Progress cbProgress;      // may be empty
};

// For the callbacks of the usual form: handle, total, position, user word.
template <class Number>
FileParam::Progress MakeProgress(void (*pCallback)(int32_t, Number, Number, void*), void* pUser) {
    if (!pCallback) return {};
    return [=](int32_t nHandle, int32_t nTotal, int32_t nPosition) {
        pCallback(nHandle, static_cast<Number>(nTotal), static_cast<Number>(nPosition), pUser);
    };
}

class CFileJob : public AX_OS::IReferable {
  public:
    // On the application's thread. When it fails the handle is freed, and the last error is as the job has left it.
    virtual bool Start() = 0;

    bool IsRunning() const { return m_bRunning; }
    int32_t GetHandle() const { return m_module->GetModuleId(); }

  protected:
    static constexpr int32_t kStepPauseMs = 50;
    // For requests that the connection answers, as soon as it has put them in line or couldn't.
    static constexpr int32_t kSendWaitMs = 10000;

    CFileJob(CFileCommMdl& module, FileParam param);

    // --- What a job may do

    // On a worker, one at a time. Returns the milliseconds until the next step, or 0 for none.
    virtual int32_t Step() { return 0; }
    // What the device has sent, in order, on the stream's thread.
    virtual void OnMessage(const CoreFrame::CPduRef&) {}
    // The job was too slow for the device, and some of that is lost. On the same thread.
    virtual void OnGap() {}
    // The application stops the job: the time to tell the device. Reports still get through. OnClose follows.
    virtual void OnStop() {}
    // The job is over, also by a logout or a lost device: what it has written must be on disk now. May come twice.
    virtual void OnClose() {}

    // --- What it has for that

    int32_t GetLoginId() const { return m_module->GetLoginId(); }
    CFileCommMdl& GetModule() const { return *m_module; }
    bool IsClosed() const { return m_nNumber <= m_module->m_nLastStopped || m_module->GetGate().IsShut(); }
    static bool Fail(uint32_t nError);  // sets the last error; false

    // The next step runs after so long; with 0 at once, also in place of a pause that is going on.
    void BeginSteps(uint32_t nDelayMs = 0);
    // In between, what the device sends waits.
    void HoldMessages() { m_module->HoldStream(CFileCommMdl::kStream); }
    void ReleaseMessages() { m_module->ReleaseStream(CFileCommMdl::kStream); }

    void Post(const CoreFrame::CPduRef& request) { m_module->SendToDevice(request, false); }
    // Waits for the answer, but not beyond the end of the handle. Empty without one.
    CoreFrame::CPduRef GetAnswer(const CoreFrame::CPduRef& request) { return m_module->SendToDevice(request, true); }
    // The same, and empty also when the answer's result isn't 0.
    CoreFrame::CPduRef Ask(const CoreFrame::CPduRef& request);
    // The same for an F6 call (MakeF6Call), whose result may be any number that isn't negative.
    AX_OS::CRefPtr<CInterPdu> CallMethod(const AX_OS::CRefPtr<CInterPdu>& call, int32_t nWaitMs);

    // These call the application, unless it has stopped the job. Never under a lock.
    template <class Callback>
    void CallApplication(const Callback& callback) {
        const CCallbackGate::CPass pass(m_module->GetGate());
        if (pass && !IsClosed()) callback();
    }
    void ReportProgress(int64_t nTotal, int64_t nPosition);
    // The same among the events of the login, where the application may do what it likes.
    void ReportAsEvent(int64_t nTotal, int64_t nPosition);
    size_t CountWaitingEvents() const { return m_nWaitingEvents; }

    const FileParam m_param;
    std::atomic<bool> m_bRunning{false};

  private:
    friend class CFileCommMdl;
    void Close();

    const AX_OS::CRefPtr<CFileCommMdl> m_module;
    const uint64_t m_nNumber;  // among the jobs of its module
    std::atomic<size_t> m_nWaitingEvents{0};
};
