// A file that one thread fills or reads while others ask how far it is.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <string>

#include "runtime/locks.h"

class CSDKFile {
  public:
    static constexpr size_t kMaxPath = 260;  // with the terminator

    CSDKFile() = default;
    ~CSDKFile() { Close(); }
    CSDKFile(const CSDKFile&) = delete;
    CSDKFile& operator=(const CSDKFile&) = delete;

    // Modes as for fopen. "r+b" falls back to "rb" on a file that can't be written. A file still open is closed first
    // and stays, empty or not.
    bool Open(const char* szPath, const char* szMode);
    bool IsOpen() const;
    bool Write(const void* pData, size_t nLength);  // all of it, or false
    bool WriteAll(const void* pData, size_t nLength) { return Write(pData, nLength); }
    size_t Read(void* pBuffer, size_t nSize);  // what is not read is filled with zeros
    int64_t Tell() const;
    int64_t GetSize() const;  // when it was opened
    uint32_t GetReadCount() const { return m_nReadCount; }
    // A file that Open created or emptied (the "w" modes), and that is still empty, is deleted: an aborted download
    // leaves nothing behind. False when the last bytes written could not be stored.
    bool Close();
    // A write that waits for the reader of a pipe opened with "w+" fails.
    void CancelWrite();

  private:
    bool CloseFile();

    mutable AX_OS::CReadWriteMutex m_mutex;
    std::FILE* m_pFile = nullptr;
    std::string m_strPath;
    int64_t m_nSize = 0;
    bool m_bDeleteEmpty = false;
    std::atomic<uint32_t> m_nReadCount{0};
};
