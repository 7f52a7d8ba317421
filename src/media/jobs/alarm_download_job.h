// Fetches the recordings and pictures that a device keeps of an analytics alarm, into a folder, for a callback, or
// both.
//
// Devices with the new file system send them all after one request. The others name them, and play them back one by
// one.
#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>
#include <mutex>
#include <optional>
#include <span>
#include <vector>

#include "device/requests/answer_buffer.h"
#include "media/jobs/alarm_files.h"
#include "media/jobs/file_job.h"
#include "protocol/playback_messages.h"
#include "qvnet/analytics_files.h"
#include "qvnet/record_file.h"
#include "runtime/callback_pair.h"

struct CAlarmDownloadParam {
    uint32_t nAlarmId = 0;
    std::array<uint32_t, 2> keys{};  // by which a device with the new file system knows the alarm
    AlarmDownloadOptions options{};
    CCallbackPair<AlarmFileDataCallBack> cbAlarmFileData;
};

// It runs until its end has come, or the application stops it.
class CAlarmDownloadJob final : public CFileJob {
  public:
    CAlarmDownloadJob(CFileCommMdl& module, FileParam param, const CAlarmDownloadParam& download);

    bool Start() override;

  private:
    struct Piece {
        int32_t nState;
        int32_t nKind;
        int32_t nChannel;  // from 0
        std::span<const uint8_t> data;
    };

    void OnMessage(const CoreFrame::CPduRef& pdu) override;
    void OnGap() override;
    void OnStop() override;
    void OnClose() override;

    uint32_t IDVRDownloadRequest(uint8_t nKind, bool bStart);
    void OnIDVRDownloadData(const CIDVRDownloadAck& frame);

    uint32_t StartPlayback();
    uint32_t TakeRecords(std::vector<RecordFileInfo> records);
    void FreeSlots();
    uint32_t QueryAlarm(bool bFetched, CAnswerBuffer entries) const;
    uint32_t RequestRecord(const RecordFileInfo& record);
    void StopRecord(const RecordFileInfo& record);
    std::optional<RecordFileInfo> GetRecord(size_t nAhead = 0) const;
    void OnRecordDownloadData(const CPlaybackData& frame);

    bool IsWanted(int32_t nKind) const;
    void OnIVADownloadData(const Piece& piece);
    void Deliver(const Piece& piece);
    void HandOver(const Piece& piece);
    void Finish(bool bComplete);
    void StopDevice();

    const CAlarmDownloadParam m_download;
    CAlarmFiles m_files;
    std::atomic<bool> m_bStopped{false};  // by the application

    mutable std::mutex m_recordMutex;       // guards these three
    std::vector<RecordFileInfo> m_records;  // to be played back
    size_t m_nRecord = 0;
    bool m_bHasSlots = false;  // one for each of their channels

    // Of the stream's thread.
    uint32_t m_nTotal = 0;  // known only with the new file system
    int64_t m_nDone = 0;
    int32_t m_nLastKind = QVNET_ALARM_FILE_RECORDING;
    int32_t m_nLastChannel = 0;
};
