#include "media/formats/picture_argument.h"

#include <fcntl.h>
#include <strings.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <string_view>

#include "runtime/error_codes.h"
#include "runtime/sdk_file.h"
#include "runtime/text_bytes.h"

namespace {

// Opening a device or a pipe is not without effect, so the path is looked at first; and the file once more when it is
// open, for the path may lead elsewhere by then.
PictureFile OpenRegularFile(const char* szPath, int nFlags, const char* szMode) {
    PictureFile pFile(nullptr, std::fclose);
    if (strnlen(szPath, CSDKFile::kMaxPath) == CSDKFile::kMaxPath) return pFile;
    struct stat state {};
    if (stat(szPath, &state) == 0 && !S_ISREG(state.st_mode)) return pFile;
    const int nFile = open(szPath, nFlags | O_NONBLOCK | O_NOCTTY | O_CLOEXEC, 0666);
    if (nFile < 0) return pFile;
    if (fstat(nFile, &state) == 0 && S_ISREG(state.st_mode)) pFile.reset(fdopen(nFile, szMode));
    if (!pFile) close(nFile);
    return pFile;
}

bool MayBePicture(const char* szPath, std::span<const uint8_t> content) {
    static constexpr const char* kEndings[] = {".jpg", ".jpeg", ".png", ".bmp"};
    static constexpr std::string_view kBeginnings[] = {"\xFF\xD8", "\x89PNG", "BM"};
    const char* const szEnding = std::strrchr(szPath, '.');
    const std::string_view strContent = BytesAsText(content);
    return content.empty() ||
           std::ranges::any_of(kEndings, [&](const char* sz) { return szEnding && strcasecmp(szEnding, sz) == 0; }) ||
           std::ranges::any_of(kBeginnings, [&](std::string_view str) { return strContent.starts_with(str); });
}

}  // namespace

PictureFile OpenPictureFile(const char* szPath) {
    return OpenRegularFile(szPath, O_RDONLY, "rb");
}

uint32_t ReadPictureArgument(const void* pPicture, size_t nLength, std::vector<uint8_t>& picture) {
    constexpr size_t kTooLong = 1 << 20;
    if (!IsPicturePath(nLength)) {
        const auto* const pBytes = static_cast<const uint8_t*>(pPicture);
        picture.assign(pBytes, pBytes + nLength);
        return kSuccess;
    }
    const auto* const szPath = static_cast<const char*>(pPicture);
    const PictureFile pFile = OpenPictureFile(szPath);
    if (!pFile) return QVNET_ERROR_FILE;
    std::vector<uint8_t> content(kTooLong);
    content.resize(std::fread(content.data(), 1, content.size(), pFile.get()));
    if (std::ferror(pFile.get()) || content.size() == kTooLong || !MayBePicture(szPath, content)) {
        return QVNET_ERROR_FILE;
    }
    picture = std::move(content);
    return kSuccess;
}

uint32_t WritePictureFile(const char* szPath, std::span<const uint8_t> picture) {
    PictureFile pFile = OpenRegularFile(szPath, O_RDWR | O_CREAT, "r+b");
    if (!pFile) return QVNET_ERROR_FILE;
    std::array<uint8_t, 8> beginning;
    const size_t nRead = std::fread(beginning.data(), 1, beginning.size(), pFile.get());
    if (std::ferror(pFile.get()) || !MayBePicture(szPath, {beginning.data(), nRead})) return QVNET_ERROR_FILE;

    std::rewind(pFile.get());
    if (ftruncate(fileno(pFile.get()), 0) != 0) return QVNET_ERROR_FILE;
    const bool bWritten = picture.empty() || std::fwrite(picture.data(), picture.size(), 1, pFile.get()) == 1;
    return std::fclose(pFile.release()) == 0 && bWritten ? kSuccess : QVNET_ERROR_FILE;
}
