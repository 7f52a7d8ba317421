// Files that a test makes and reads.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <span>
#include <stdexcept>
#include <string>

#include "simulator/media_frames.h"

namespace media_test {

inline void WriteFile(const std::filesystem::path& path, std::span<const uint8_t> data) {
    std::ofstream file(path, std::ios::binary);
    file.write(reinterpret_cast<const char*>(data.data()), static_cast<std::streamsize>(data.size()));
}

inline Bytes ReadFile(const std::filesystem::path& path) {
    std::ifstream file(path, std::ios::binary);
    // A file that can't be opened reads as empty, without an exception.
    return {std::istreambuf_iterator<char>(file), {}};
}

// A folder for one test, gone when the test is done.
class TestFolder {
  public:
    TestFolder() {
        std::string strName = (std::filesystem::temp_directory_path() / "qvnet-media-XXXXXX").string();
        // mkdtemp replaces the X's in place, hence the writable string, and makes the folder under
        // a name not yet taken, so tests that run side by side don't meet.
        if (!mkdtemp(strName.data())) throw std::runtime_error("no folder for the test");
        m_path = strName;
    }
    ~TestFolder() { std::filesystem::remove_all(m_path); }
    TestFolder(const TestFolder&) = delete;
    TestFolder& operator=(const TestFolder&) = delete;

    // Gives a string, not a path, so that it is streamed without added quotes, as the ALSA
    // configuration needs.
    std::string operator/(const char* szName) const { return (m_path / szName).string(); }

  private:
    std::filesystem::path m_path;
};

}  // namespace media_test
