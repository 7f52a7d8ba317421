// The device's side of a playback or download: the stream of one record at a time, in either protocol.
//
// The device is paused while the application wants it, and while the receiver is behind. Which of the two it has last
// been told is kept here, so that each change is told once, and in the order in which they come.
#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <optional>

#include "device/requests/playback_requests.h"
#include "media/sessions/record_list.h"

class CRecordStream {
  public:
    // Sends in the name of the session. Without bWait it returns at once, and calls nobody.
    using Sender = std::function<CoreFrame::CPduRef(const CoreFrame::CPduRef& request, bool bWait)>;
    struct CKind {
        bool bDownload = false;
        bool bByTime = false;
        int32_t nStreamType = 0;
        bool bF6 = false;
    };

    CRecordStream(Sender send, const CKind& kind) : m_send(std::move(send)), m_kind(kind) {}

    // --- These wait for the device. One at a time.

    // In the place of a stream that has ended or been stopped. Returns 0 or the reason of the failure.
    uint32_t Start(const RecordFileInfo& record, const PlaybackOptions* pOptions = nullptr);
    // The same at a place within the record, for a stream that may end before a seek could reach it.
    uint32_t StartAt(RecordFileInfo record, const CSeekTarget& target);
    // Gives a message that was made after the last data of the old place, as far as that can be known.
    CoreFrame::CPduRef Seek(const CSeekTarget& target);
    void Pause(bool bPause);  // the application's, which outlasts seeks and starts
    void Stop();

    // --- Any thread, at any time; never waits.

    // A start that still waits for its turn fails at once, and so does every later one.
    void CancelStarts();
    void SetCongested(bool bCongested);
    // The receiver has dropped what it had. The device stays as it is until the seek or start that follows.
    void ForgetCongestion();

  private:
    // What names the stream to the device.
    struct CName {
        RecordFileInfo record{};
        int32_t nStreamId = 0;
    };

    CoreFrame::CPduRef MakePause(const CName& name, bool bPause) const;
    CoreFrame::CPduRef MakeSeek(const CName& name, const CSeekTarget& target) const;
    RequestGateway GetGateway() const;
    CoreFrame::CPduRef SendStart(const CoreFrame::CPduRef& request);
    std::optional<CName> Withdraw();
    void Publish(const CName& name, bool bPaused);
    void TellDevice();

    const Sender m_send;
    const CKind m_kind;

    // Of the operations that come one at a time.
    std::optional<RecordFileInfo> m_lastRecord;

    std::mutex m_mutex;           // held while a pause is posted
    std::optional<CName> m_name;  // none without a stream, and while an operation waits for the device
    CoreFrame::CPduRef m_start;   // that is being waited for
    bool m_bStartsCancelled = false;
    bool m_bUserPaused = false;
    bool m_bCongested = false;
    bool m_bDevicePaused = false;
};
