#include "media/jobs/picture_folder.h"

#include <strings.h>
#include <sys/stat.h>

#include <filesystem>
#include <set>
#include <system_error>
#include <utility>

#include "media/formats/picture_argument.h"

namespace {

constexpr size_t kMaxPictures = 3;

// Sorted, so that it isn't left to chance which three pictures a person gets.
std::set<std::string> ListFolder(const std::string& strFolder) {
    std::set<std::string> names;
    std::error_code error;
    for (std::filesystem::directory_iterator it(strFolder, error), end; !error && it != end; it.increment(error))
        names.insert(it->path().filename());
    return names;
}

class CFolderScan {
  public:
    explicit CFolderScan(EPersonNaming eNaming) : m_eNaming(eNaming) {}

    void Visit(const std::string& strPath, const std::string& strName, const std::string& strFolderName) {
        struct stat state {};
        if (stat(strPath.c_str(), &state) != 0) return;
        if (S_ISREG(state.st_mode) && !m_entered.empty()) AddFile(strPath, strName, strFolderName);
        if (!S_ISDIR(state.st_mode)) return;
        const auto [entered, bNew] = m_entered.emplace(state.st_dev, state.st_ino);
        if (!bNew) return;
        for (const std::string& strEntry : ListFolder(strPath))
            Visit(strPath + "/" + strEntry, strEntry, strName);
        m_entered.erase(entered);
    }

    PersonPictures m_persons;

  private:
    void AddFile(const std::string& strPath, const std::string& strName, const std::string& strFolderName) {
        const size_t nDot = strName.rfind('.');
        if (nDot == std::string::npos) return;
        if (strcasecmp(&strName[nDot], ".jpg") != 0 && strcasecmp(&strName[nDot], ".jpeg") != 0) return;
        auto& pictures = m_persons[m_eNaming == EPersonNaming::kByFile ? strName.substr(0, nDot) : strFolderName];
        if (pictures.size() < kMaxPictures && IsPicturePath(strPath.size())) pictures.push_back(strPath);
    }

    const EPersonNaming m_eNaming;
    std::set<std::pair<dev_t, ino_t>> m_entered;  // the folders that the scan is inside: links can lead back to them
};

size_t FindLastSeparator(const std::string& strPath) {
    const size_t nBackslash = strPath.rfind('\\');
    return nBackslash != std::string::npos ? nBackslash : strPath.rfind('/');
}

}  // namespace

PersonPictures ScanPictureFolder(std::string strFolder, EPersonNaming eNaming) {
    while (strFolder.ends_with('/') || strFolder.ends_with('\\'))
        strFolder.pop_back();
    const size_t nSeparator = FindLastSeparator(strFolder);
    if (nSeparator == std::string::npos) return {};
    CFolderScan scan(eNaming);
    scan.Visit(strFolder, strFolder.substr(nSeparator + 1), {});
    return std::move(scan.m_persons);
}
