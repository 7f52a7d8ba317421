// A picture that an application hands over, or wants to get, as a pointer and a length: below 260 the pointer is the
// path of a file, from there on it is the picture itself.
//
// An application that passes on pictures from outside can thus be made to name any file. So only regular files are
// opened, and one that has content is sent to a device or overwritten only when it looks like a picture: its name ends
// in .jpg, .jpeg, .png or .bmp, or it begins as one of these does.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <memory>
#include <span>
#include <vector>

inline bool IsPicturePath(size_t nLength) {
    return nLength < 260;
}

// For a picture that is only looked at. Null when the path is too long or leads to no regular file.
using PictureFile = std::unique_ptr<std::FILE, int (*)(std::FILE*)>;
PictureFile OpenPictureFile(const char* szPath);

// For a picture that goes to a device: the bytes themselves, or those of the file, which may be empty and must be less
// than 1 MiB. kSuccess or QVNET_ERROR_FILE, as the next one.
uint32_t ReadPictureArgument(const void* pPicture, size_t nLength, std::vector<uint8_t>& picture);
// For a picture that has come from a device. The folder must be there.
uint32_t WritePictureFile(const char* szPath, std::span<const uint8_t> picture);
