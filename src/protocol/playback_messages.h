// Playing and downloading what a device has recorded. A login may run several at once: each has a slot, which all its
// messages carry.
#pragma once

#include "protocol/dvrip_pdu.h"

// What the start of a playback and the start of a download have in common: all.
//
// The extension may hold 128 bytes of options for a single file.
template <class Self, uint8_t nCommand, class Reply>
class CStartRecord : public CDvripRequest<Self, nCommand, Reply> {
  public:
    uint8_t m_nChannel = 0;  // counts from 1
    CDateTime m_start;
    uint8_t m_nFileByte = 0;  // this, the next word and byte as the device's list of recordings gave them
    uint32_t m_nFileWord = 0;
    uint8_t m_nPlayMode = 0;
    uint8_t m_nFileByte2 = 0;
    uint8_t m_nSlot = 0;
    uint8_t m_nByTime = 0;    // 1 when there is an end time
    uint32_t m_nEndTime = 0;  // as PackDateTime gives it

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.DateTime(9, m_start);
        header.U8(16, m_nFileByte);
        header.U32(17, m_nFileWord);
        header.U8(21, m_nPlayMode);
        header.U8(22, m_nFileByte2);
        header.U8(26, m_nSlot);
        header.U8(27, m_nByTime);
        header.U32(28, m_nEndTime);
    }
};

class CDevPlayback final : public CStartRecord<CDevPlayback, 0xC2, class CDevPlaybackAck> {};
class CDevPlaybackAck final : public CDvripReply<CDevPlaybackAck, 0xC2> {};

class CDevRecordVideo final : public CStartRecord<CDevRecordVideo, 0xCB, class CDevRecordVideoAck> {};
class CDevRecordVideoAck final : public CDvripReply<CDevRecordVideoAck, 0xCB> {};

// The recorded data, in the extension.
class CPlaybackData final : public CDvripRequest<CPlaybackData, 0xBB> {
  public:
    CPlaybackData() {
        SetDirect(true);
        SetStream(true);
    }

    uint8_t m_nChannel = 0;
    uint8_t m_nByte1 = 0;
    uint8_t m_nSlot = 0;
    uint32_t m_nStatus = 0;

    // The end of the current file, whatever the extension holds.
    bool IsEnd() const { return m_nStatus == 18 || m_nStatus == 21 || GetExtBuffer().empty(); }

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(1, m_nByte1);
        header.U8(8, m_nChannel);
        header.U32(15, m_nStatus);
        header.U8(26, m_nSlot);
    }
};

class CDevStopPlayback final : public CDvripRequest<CDevStopPlayback, 0xC9, class CDevStopPlaybackAck> {
  public:
    uint8_t m_nChannel = 0;  // counts from 1
    uint8_t m_nSlot = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.U8(26, m_nSlot);
    }
};
class CDevStopPlaybackAck final : public CDvripReply<CDevStopPlaybackAck, 0xC9> {};

class CDevPausePlayback final : public CDvripRequest<CDevPausePlayback, 0xCC, class CDevPausePlaybackAck> {
  public:
    uint8_t m_nResume = 0;   // 1 resume, 0 pause
    uint8_t m_nChannel = 0;  // counts from 1
    uint8_t m_nSlot = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(1, m_nResume);
        header.U8(8, m_nChannel);
        header.U8(26, m_nSlot);
    }
};
class CDevPausePlaybackAck final : public CDvripReply<CDevPausePlaybackAck, 0xCC> {};

// Goes to another place of the file, by time or by position; the other one is -1.
class CRecordTimeControl final : public CDvripRequest<CRecordTimeControl, 0xCA, class CRecordTimeControlAck> {
  public:
    uint8_t m_nChannel = 0;  // counts from 1
    int32_t m_nSeconds = 0;
    int32_t m_nPosition = 0;  // in the unit of the files' lengths
    uint8_t m_nSlot = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U8(8, m_nChannel);
        header.I32(9, m_nSeconds);
        header.I32(16, m_nPosition);
        header.U8(26, m_nSlot);
    }
};
class CRecordTimeControlAck final : public CDvripReply<CRecordTimeControlAck, 0xCA> {};

// The files that a device keeps with an analytics alarm.
class CIDVRDownload final : public CDvripRequest<CIDVRDownload, 0xD3, class CIDVRDownloadAck> {
  public:
    uint32_t m_nWord1 = 0;  // these two name the alarm
    uint32_t m_nWord2 = 0;
    uint8_t m_nFileKind = 0;
    uint8_t m_nStop = 0;  // 0 start, 1 stop

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nWord1);
        header.U32(12, m_nWord2);
        header.U8(16, m_nFileKind);
        header.U8(17, m_nStop);
    }
};

// File data, in the extension.
class CIDVRDownloadAck final : public CDvripReply<CIDVRDownloadAck, 0xD3> {
  public:
    CIDVRDownloadAck() { SetDirect(true); }

    uint32_t m_nTotal = 0;  // bytes of all files
    uint8_t m_nByte12 = 0;
    uint32_t m_nWord13 = 0;
    uint8_t m_nByte17 = 0;
    uint8_t m_nFileKind = 0;  // 2 video, 1 picture, 0 second picture
    uint8_t m_nChannel = 0;   // counts from 1
    uint8_t m_nState = 0;     // 0 data, 1 end of the file, 2 end of the download
    uint8_t m_nByte31 = 0;

  private:
    void Fields(CHeaderTable& header) override {
        header.U32(8, m_nTotal);
        header.U8(12, m_nByte12);
        header.U32(13, m_nWord13);
        header.U8(17, m_nByte17);
        header.U8(18, m_nFileKind);
        header.U8(19, m_nChannel);
        header.U8(21, m_nState);
        header.U8(31, m_nByte31);
    }
};
