#include "runtime/sdk_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <filesystem>
#include <system_error>

using AX_OS::CReadWriteMutexLock;

namespace {

std::FILE* OpenFile(const char* szPath, const char* szMode) {
    std::error_code error;
    if (std::filesystem::is_directory(szPath, error)) return nullptr;  // fopen reads folders, too
    std::FILE* pFile = std::fopen(szPath, (std::string(szMode) + 'e').c_str());
    if (!pFile && szMode[0] == 'r' && std::strchr(szMode, '+')) pFile = std::fopen(szPath, "rbe");
    return pFile;
}

bool IsPipe(std::FILE* pFile) {
    struct stat state {};
    return fstat(fileno(pFile), &state) == 0 && S_ISFIFO(state.st_mode);
}

}  // namespace

bool CSDKFile::Open(const char* szPath, const char* szMode) {
    if (!szPath || !szMode || strnlen(szPath, kMaxPath) == kMaxPath) return false;
    CReadWriteMutexLock lock(m_mutex);
    CloseFile();
    m_pFile = OpenFile(szPath, szMode);
    if (!m_pFile) return false;
    if (IsPipe(m_pFile)) std::setvbuf(m_pFile, nullptr, _IONBF, 0);  // closing it waits for nobody
    fseeko(m_pFile, 0, SEEK_END);
    m_nSize = std::max<int64_t>(ftello(m_pFile), 0);  // a pipe has none
    fseeko(m_pFile, 0, SEEK_SET);
    m_strPath = szPath;
    m_bDeleteEmpty = szMode[0] == 'w';
    return true;
}

bool CSDKFile::IsOpen() const {
    CReadWriteMutexLock lock(m_mutex, false);
    return m_pFile != nullptr;
}

bool CSDKFile::Write(const void* pData, size_t nLength) {
    if (!pData || nLength == 0) return true;
    CReadWriteMutexLock lock(m_mutex, false);
    if (!m_pFile) return false;
    // A short count is a failure and no progress: what the stream held in its buffer is lost.
    return std::fwrite(pData, 1, nLength, m_pFile) == nLength;
}

size_t CSDKFile::Read(void* pBuffer, size_t nSize) {
    if (!pBuffer) return 0;
    CReadWriteMutexLock lock(m_mutex, false);
    size_t nRead = 0;
    if (m_pFile) {
        ++m_nReadCount;
        nRead = std::fread(pBuffer, 1, nSize, m_pFile);
    }
    std::memset(static_cast<char*>(pBuffer) + nRead, 0, nSize - nRead);
    return nRead;
}

int64_t CSDKFile::Tell() const {
    CReadWriteMutexLock lock(m_mutex, false);
    return m_pFile ? ftello(m_pFile) : 0;
}

int64_t CSDKFile::GetSize() const {
    CReadWriteMutexLock lock(m_mutex, false);
    return m_nSize;
}

bool CSDKFile::Close() {
    CReadWriteMutexLock lock(m_mutex);
    if (!m_pFile) return true;
    const bool bStored = CloseFile();
    std::error_code error;
    if (m_bDeleteEmpty && std::filesystem::file_size(m_strPath, error) == 0) {
        std::filesystem::remove(m_strPath, error);
    }
    m_strPath.clear();
    return bStored;
}

void CSDKFile::CancelWrite() {
    CReadWriteMutexLock lock(m_mutex, false);
    if (!m_pFile || !IsPipe(m_pFile)) return;
    const int nFile = fileno(m_pFile);
    fcntl(nFile, F_SETFL, fcntl(nFile, F_GETFL) | O_NONBLOCK);
    std::array<char, 4096> buffer;
    while (read(nFile, buffer.data(), buffer.size()) > 0) {
        // The write goes on, and finds that it must not wait any more.
    }
}

bool CSDKFile::CloseFile() {
    const bool bStored = !m_pFile || std::fclose(m_pFile) == 0;
    m_pFile = nullptr;
    return bStored;
}
