// The files into which a session saves its stream: as it comes, as MP4, or both at once. For any number of threads.
#pragma once

#include <atomic>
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
    // Finishes the files. False when anything couldn't be written since they were opened.
    bool Close();
    // The same at the end of the stream; a later Close still tells of a failure. A stream that has come whole must have
    // left its pictures in an MP4 file, too.
    bool Finish(bool bWholeStream);
    // The same for good.
    void Shut();

  private:
    std::atomic<bool> m_bSaving{false};  // lets a session that saves nothing pass without the lock
    std::mutex m_mutex;                  // guards all that follows
    CSDKFile m_rawFile;
    std::unique_ptr<CMp4Recorder> m_pRecorder;
    bool m_bFailed = false;
    bool m_bShut = false;
};
