// How fast frames are cut out of a stream, against copying the same bytes into a reused buffer of 2 MiB.
// Fails when it takes more than twice as long.
#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <vector>

#include "measure.h"
#include "protocol/qvav/frame_splitter.h"
#include "simulator/media_frames.h"

namespace {

using media_test::Bytes;

constexpr size_t kStreamSize = 64 * 1024 * 1024;
constexpr size_t kBufferSize = 2 * 1024 * 1024;
constexpr size_t kPiece = 64 * 1024;  // as it comes from the network
constexpr int kRounds = 15;

// The shortest time of several rounds, in seconds.
template <class Work>
double Best(Work work) {
    // Starts above any real time, so the first round replaces it. The minimum is kept because
    // other load on the machine only makes a round longer.
    double best = 1e9;
    for (int i = 0; i < kRounds; ++i) {
        const auto start = Clock::now();
        work();
        best = std::min(best, Seconds(start));
    }
    return best;
}

// Whole frames are appended until 64 MiB are reached, so the stream ends on a frame boundary and
// may be slightly larger. All frames share one payload and differ in their number.
Bytes MakeStream(size_t nPayload) {
    Bytes payload(nPayload);
    for (uint8_t& byte : payload)
        byte = static_cast<uint8_t>(std::rand());
    Bytes stream;
    for (uint32_t n = 1; stream.size() < kStreamSize; ++n) {
        media_test::Append(stream, media_test::KeyPicture(n, payload));
    }
    return stream;
}

double CopyTime(const Bytes& stream) {
    std::vector<uint8_t> buffer(kBufferSize);
    return Best([&] {
        size_t nUsed = 0;
        for (size_t nAt = 0; nAt < stream.size(); nAt += kPiece) {
            const size_t nSize = std::min(kPiece, stream.size() - nAt);
            // 32 pieces of 64 KiB fill the 2 MiB exactly, and the 33rd starts again at the front.
            if (nUsed + nSize > kBufferSize) nUsed = 0;
            std::memcpy(buffer.data() + nUsed, stream.data() + nAt, nSize);
            nUsed += nSize;
            // Makes the compiler assume that the buffer is read here. Otherwise it could drop the
            // copies, as nothing uses their result.
            asm volatile("" : : "r"(buffer.data()) : "memory");
        }
    });
}

// One splitter serves all rounds, which works because the stream ends with a whole frame. nFrames
// is reset each time and leaves with the count of the last round.
double CutTime(const Bytes& stream, size_t& nFrames) {
    FrameSplitterPtr pSplitter;
    FrameSplitter_Create(pSplitter);
    return Best([&] {
        nFrames = 0;
        FrameInfo frame;
        for (size_t nAt = 0; nAt < stream.size(); nAt += kPiece) {
            FrameSplitter_InputData(pSplitter.get(), stream.data() + nAt, std::min(kPiece, stream.size() - nAt));
            // Frames are drained after each piece, since one piece can complete several small
            // frames or none of a large one.
            while (FrameSplitter_GetFrame(pSplitter.get(), &frame) == FrameSplitter_Ok)
                ++nFrames;
        }
    });
}

}  // namespace

int main() {
    bool bFast = true;
    for (const size_t nPayload : {size_t{8192}, size_t{65536}, size_t{500'000}}) {
        const Bytes stream = MakeStream(nPayload);
        const double copy = CopyTime(stream);
        size_t nFrames = 0;
        const double cut = CutTime(stream, nFrames);
        // Each frame is 44 bytes longer than its payload. For 8192 that makes 8236 bytes and 8149
        // frames, and any other count fails the benchmark.
        if (nFrames != stream.size() / (nPayload + 44)) return EXIT_FAILURE;
        const double size = static_cast<double>(stream.size()) / 1e9;
        std::printf("frames of %6zu bytes: cut at %5.1f GB/s, copied at %5.1f GB/s, ratio %.2f (0.50 wanted)\n",
                    nPayload, size / cut, size / copy, copy / cut);
        // Only the comparison is skipped after a miss, so the remaining sizes are still measured
        // and printed.
        bFast = bFast && copy / cut >= 0.5;
    }
    return bFast ? EXIT_SUCCESS : EXIT_FAILURE;
}
