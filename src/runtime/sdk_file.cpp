#include "runtime/sdk_file.h"

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <system_error>

using AX_OS::CReadWriteMutexLock;

namespace {

std::FILE* OpenFile(const char* szPath, const char* szMode) {
    std::error_code error;
    if (std::filesystem::is_directory(szPath, error)) return nullptr;  // fopen reads folders, too
    std::FILE* pFile = std::fopen(szPath, szMode);
    if (!pFile && szMode[0] == 'r' && std::strchr(szMode, '+')) pFile = std::fopen(szPath, "rb");
    return pFile;
}

}  // namespace

bool CSDKFile::Open(const char* szPath, const char* szMode) {
    if (!szPath || !szMode || strnlen(szPath, kMaxPath) == kMaxPath) return false;
    CReadWriteMutexLock lock(m_mutex);
    CloseFile();
    m_pFile = OpenFile(szPath, szMode);
    if (!m_pFile) return false;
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
    const auto* pNext = static_cast<const char*>(pData);
    while (nLength > 0) {
        const size_t nWritten = std::fwrite(pNext, 1, nLength, m_pFile);
        if (nWritten == 0) return false;
        pNext += nWritten;
        nLength -= nWritten;
    }
    return true;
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

bool CSDKFile::CloseFile() {
    const bool bStored = !m_pFile || std::fclose(m_pFile) == 0;
    m_pFile = nullptr;
    return bStored;
}
