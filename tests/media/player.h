// An independent player, where the machine has one, and what it sees and hears in a file.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "simulator/media_frames.h"

namespace media_test {

inline bool HasPlayer() {
    return std::system("command -v ffmpeg ffprobe >/dev/null") == 0;
}

// What a command prints, its errors included.
inline std::string Output(const std::string& strCommand) {
    std::FILE* const pPipe = popen((strCommand + " 2>&1").c_str(), "r");
    if (!pPipe) throw std::runtime_error("can't run " + strCommand);
    std::string strOutput;
    char szBuffer[4096];
    while (const size_t n = std::fread(szBuffer, 1, sizeof(szBuffer), pPipe))
        strOutput.append(szBuffer, n);
    pclose(pPipe);
    return strOutput;
}

// The pictures of a stream, each of which begins with a delimiter.
inline std::vector<Bytes> SplitPictures(const Bytes& stream, const Bytes& delimiter) {
    std::vector<Bytes> pictures;
    for (auto begin = stream.begin(); begin != stream.end();) {
        const auto next = std::search(begin + 1, stream.end(), delimiter.begin(), delimiter.end());
        pictures.emplace_back(begin, next);
        begin = next;
    }
    return pictures;
}

// The frames of an AAC stream, which say how long they are.
inline std::vector<Bytes> SplitAdts(const Bytes& stream) {
    std::vector<Bytes> frames;
    for (size_t nAt = 0; nAt + 7 < stream.size(); nAt += frames.back().size()) {
        const size_t nSize = (stream[nAt + 3] & 3U) << 11 | stream[nAt + 4] << 3 | stream[nAt + 5] >> 5;
        const auto begin = stream.begin() + static_cast<ptrdiff_t>(nAt);
        frames.emplace_back(begin, begin + static_cast<ptrdiff_t>(std::min(nSize, stream.size() - nAt)));
    }
    return frames;
}

// In seconds, by the file's own clock.
inline std::vector<double> PictureTimes(const std::string& strFile) {
    std::istringstream lines(
        Output("ffprobe -v quiet -select_streams v -show_entries packet=pts_time -of csv=p=0 " + strFile));
    std::vector<double> times;
    for (std::string strLine; std::getline(lines, strLine);)
        times.push_back(std::stod(strLine));
    return times;
}

// When each loud sound begins, in seconds.
inline std::vector<double> BeepTimes(const std::string& strFile) {
    constexpr size_t kRate = 8000;
    constexpr int kLoud = 4000;
    constexpr size_t kPause = kRate / 20;
    const std::string strSamples =
        Output("ffmpeg -nostdin -v quiet -i " + strFile + " -map 0:a -f s16le -ac 1 -ar 8000 -");
    std::vector<double> times;
    size_t nLast = 0;
    for (size_t i = 0; 2 * i + 1 < strSamples.size(); ++i) {
        const auto nSample = static_cast<int16_t>(static_cast<uint8_t>(strSamples[2 * i]) |
                                                  static_cast<uint8_t>(strSamples[2 * i + 1]) << 8);
        if (std::abs(nSample) < kLoud) continue;
        if (times.empty() || i - nLast > kPause) times.push_back(static_cast<double>(i) / kRate);
        nLast = i;
    }
    // The samples of a track that begins late come without the silence before them.
    const double begin = std::atof(
        Output("ffprobe -v quiet -select_streams a -show_entries frame=pts_time -read_intervals %+#1 -of csv=p=0 " +
               strFile)
            .c_str());
    for (double& time : times)
        time += begin;
    return times;
}

}  // namespace media_test
