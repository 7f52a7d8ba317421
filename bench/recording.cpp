// How fast a stream of pictures and AAC sound is recorded into an MP4 file, against writing the same bytes to a plain
// file. Fails when it takes more than twice as long.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <string>

#include "measure.h"
#include "media/formats/mp4_recorder.h"
#include "simulator/media_frames.h"

namespace {

using media_test::Bytes;

constexpr size_t kStreamSize = 256 * 1024 * 1024;
constexpr size_t kPiece = 64 * 1024;  // as it comes from the network
constexpr int kRounds = 7;

Bytes MakePicture(uint8_t nType, size_t nSize) {
    Bytes picture(nSize);
    for (uint8_t& byte : picture)
        byte = static_cast<uint8_t>(std::rand() % 255 + 1);
    const Bytes begin{0, 0, 0, 1, nType};
    std::copy(begin.begin(), begin.end(), picture.begin());
    return picture;
}

// 25 pictures a second at 4 Mbit/s, one key picture in 50, and sound.
Bytes MakeStream() {
    const Bytes key = MakePicture(0x65, 120'000);
    const Bytes other = MakePicture(0x41, 18'000);
    const Bytes sound = media_test::Adts(8, 1, Bytes(256, 0x55));
    Bytes stream;
    uint32_t nSequence = 0;
    for (uint32_t n = 0; stream.size() < kStreamSize; ++n) {
        media_test::Append(stream, n % 50 == 0 ? media_test::KeyPicture(++nSequence, key)
                                               : media_test::OtherPicture(++nSequence, other));
        if (n % 2 == 0) media_test::Append(stream, media_test::Sound(++nSequence, 26, 4, sound));
    }
    return stream;
}

double WritePlain(const Bytes& stream, const std::string& strPath) {
    const auto start = Clock::now();
    std::FILE* const pFile = std::fopen(strPath.c_str(), "wb");
    if (!pFile) std::exit(EXIT_FAILURE);
    for (size_t nAt = 0; nAt < stream.size(); nAt += kPiece) {
        std::fwrite(stream.data() + nAt, 1, std::min(kPiece, stream.size() - nAt), pFile);
    }
    std::fclose(pFile);
    return Seconds(start);
}

double Record(const Bytes& stream, const std::string& strPath) {
    const auto start = Clock::now();
    CMp4Recorder recorder;
    if (recorder.Open(strPath.c_str()) == 0) std::exit(EXIT_FAILURE);
    for (size_t nAt = 0; nAt < stream.size(); nAt += kPiece) {
        recorder.WriteFrame(stream.data() + nAt, std::min(kPiece, stream.size() - nAt));
    }
    if (recorder.Close() == 0) std::exit(EXIT_FAILURE);
    return Seconds(start);
}

}  // namespace

int main() {
    const Bytes stream = MakeStream();
    const std::string strFolder = std::filesystem::temp_directory_path() / "qvnet-bench";
    std::filesystem::create_directories(strFolder);
    double plain = 1e9;
    double record = 1e9;
    // By turns and with the shortest time of each, so that other work on the machine hits both alike.
    for (int i = 0; i < kRounds; ++i) {
        plain = std::min(plain, WritePlain(stream, strFolder + "/plain"));
        std::filesystem::remove(strFolder + "/plain");
        record = std::min(record, Record(stream, strFolder + "/record.mp4"));
        std::filesystem::remove(strFolder + "/record.mp4");
    }
    std::filesystem::remove_all(strFolder);
    const double size = static_cast<double>(stream.size()) / 1e6;
    std::printf("recorded at %.0f MB/s, written to a plain file at %.0f MB/s, ratio %.2f (0.50 wanted)\n",
                size / record, size / plain, plain / record);
    return plain / record >= 0.5 ? EXIT_SUCCESS : EXIT_FAILURE;
}
