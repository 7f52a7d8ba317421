#include "media/jobs/alarm_files.h"

#include <algorithm>
#include <filesystem>
#include <iterator>
#include <system_error>

#include "runtime/text.h"

CAlarmFiles::CAlarmFiles(std::string strFolder) : m_strFolder(std::move(strFolder)) {
    std::ranges::replace(m_strFolder, '\\', '/');  // as the folder is made
}

void CAlarmFiles::Prepare() {
    std::lock_guard lock(m_mutex);
    if (std::exchange(m_bPrepared, true) || m_strFolder.empty()) return;
    if (!CreateDirectories(m_strFolder.c_str())) m_bComplete = false;
}

void CAlarmFiles::Append(int32_t nKind, int32_t nChannel, std::span<const uint8_t> data) {
    static constexpr const char* kEndings[] = {"_p.jpg", ".jpg", ".dav"};
    std::lock_guard lock(m_mutex);
    if (m_strFolder.empty() || data.empty() || nKind >= std::ssize(kEndings)) return;
    const auto [it, bNew] = m_files.try_emplace({nKind, nChannel});
    CSDKFile& file = it->second;
    if (bNew) {
        const std::string strStem = m_strFolder + '/' + std::to_string(nChannel + 1);
        const std::string strPath = strStem + kEndings[nKind];
        const int32_t nEarlier = m_counts[it->first]++;
        if (nEarlier > 0) {
            std::error_code error;
            std::filesystem::rename(strPath, strStem + '_' + std::to_string(nEarlier) + kEndings[nKind], error);
            if (error) m_bComplete = false;
        }
        file.Open(strPath.c_str(), "wb");
    }
    if (!file.Write(data.data(), data.size())) m_bComplete = false;
}

void CAlarmFiles::EndFile(int32_t nKind, int32_t nChannel) {
    std::lock_guard lock(m_mutex);
    auto node = m_files.extract({nKind, nChannel});
    if (node && !node.mapped().Close()) m_bComplete = false;
}

bool CAlarmFiles::Close() {
    std::lock_guard lock(m_mutex);
    for (auto& [key, file] : m_files) {
        if (!file.Close()) m_bComplete = false;
    }
    m_files.clear();
    m_strFolder.clear();
    return m_bComplete;
}
