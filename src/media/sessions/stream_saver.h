// The files into which a session saves its stream: as it comes, as MP4, or both at once. For any number of threads.
//
// A write may hang, on a disk that is gone or a pipe that nobody reads. The others wait for it as long as for a
// callback of the application, and fail then.
#pragma once

#include <atomic>
#include <condition_variable>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>

#include "runtime/sdk_file.h"

class CMp4Recorder;

class CStreamSaver {
  public:
    CStreamSaver();
    ~CStreamSaver();

    // Whether a file can be made at a path. One that is there stays as it is.
    static bool CanSaveTo(const char* szPath);

    // A raw file takes the place of the one before; an MP4 file is refused while one is being written. False too when
    // the file can't be made, when the one before goes on, and after Shut.
    bool Open(const char* szPath, bool bMp4);
    // False when a file couldn't take the piece; true without files.
    bool Write(std::span<const uint8_t> piece);
    // A piece of the stream won't come, and the files lack it. Never waits.
    void MissPiece() {
        if (m_bSaving) m_bFailed = true;
    }
    // Finishes the files. False when they lack anything that has come since they were opened.
    bool Close();
    // The same at the end of the stream; a later Close still tells of a failure. A stream that has come whole must have
    // left its pictures in an MP4 file, too.
    bool Finish(bool bWholeStream);
    // The same for good.
    void Shut();

  private:
    class CTurn;

    void FinishFiles(bool bWholeStream);

    std::atomic<bool> m_bSaving{false};  // lets a session that saves nothing pass without the lock
    std::atomic<bool> m_bFailed{false};
    std::atomic<bool> m_bShut{false};

    std::mutex m_mutex;  // guards m_bTaken
    std::condition_variable m_returned;
    bool m_bTaken = false;  // one thread at a time has the files, which follow
    CSDKFile m_rawFile;
    std::unique_ptr<CMp4Recorder> m_pRecorder;
};
