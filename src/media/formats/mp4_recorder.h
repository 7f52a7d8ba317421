// Records the media stream of a device into an MP4 file.
//
// A file begins with a key picture. Whatever is lost in the stream, recording resumes at the next one. When the device
// changes its picture or its sound in the middle, the file is finished and the recording goes on in a new one beside
// it: after "gate.mp4" come "gate_1.mp4", "gate_2.mp4" and so on, past files that exist already. The same happens when
// a file can't be written: once a full disk has room again, the next key picture begins a new one.
//
// Sound takes the time of the pictures between which it comes. It waits in memory until that is known, for two seconds
// or three.
//
// Its owner lets one thread at a time call it.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "media/formats/mp4_muxer.h"
#include "protocol/qvav/frame_splitter.h"

class CMp4Recorder {
  public:
    CMp4Recorder() = default;
    ~CMp4Recorder() { Close(); }
    CMp4Recorder(const CMp4Recorder&) = delete;
    CMp4Recorder& operator=(const CMp4Recorder&) = delete;

    int32_t Open(const char* szPath);  // 1, or 0 when the file can't be made
    // The next bytes of the stream, in pieces of any size. Returns 0, or -1 when the recording can't be written.
    int32_t WriteFrame(const uint8_t* pData, size_t nLength);
    // Finishes the file. Returns 1, or 0 when something of the recording couldn't be written. A file without pictures
    // is such a failure once a key picture has come, and at the end of a whole stream once any has.
    int32_t Close(bool bWholeStream = false);

  private:
    // What a file can't change in the middle.
    enum Param : size_t { VideoCodec, FrameRate, Width, Height, AudioCodec, AudioRate, AudioChannels, ParamCount };

    int32_t WriteVideo(const FrameInfo& frame);
    int32_t WriteAudio(const FrameInfo& frame);
    bool IsParamChanged(uint32_t nValue, Param param);
    bool IsPictureChanged(const FrameInfo& frame);
    void WriteWaitingSound();
    void StartNextFile();
    void RemoveLastFile();
    void FinishFile();

    mp4muxer_ptr m_pMuxer;
    FrameSplitterPtr m_pSplitter;
    uint32_t m_nLastVideo = 0;  // sequence number of the last picture taken
    uint32_t m_nLastFrame = 0;  // and of the last frame of any kind
    bool m_bUnbroken = true;    // no number is missing among all the frames since that picture
    bool m_bStarted = false;    // by a key picture
    bool m_bNewSound = false;   // the sound has changed and waits for the next file
    bool m_bFailed = false;
    // What has come and what has been written since the opening.
    bool m_bSeenPicture = false;
    bool m_bHasPicture = false;
    std::array<uint32_t, ParamCount> m_params{};

    // Of the current file:
    bool m_bSeenKey = false;
    std::optional<CPictureTimes> m_times;
    struct SoundBlock {
        size_t nLength;
        uint32_t nPicture;  // the one before it
        bool bAhead;        // of that one's second
    };
    std::vector<SoundBlock> m_soundBlocks;
    std::vector<uint8_t> m_sound;  // what they hold
    uint32_t m_nPictureTime = 0;   // of the last picture, packed

    std::string m_strPath;       // of the first file
    uint32_t m_nLastNumber = 0;  // in the name of the latest one
};
