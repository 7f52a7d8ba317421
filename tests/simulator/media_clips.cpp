/*
 * Makes clips by painting numbered pictures and a tone, having ffmpeg encode them, and wrapping
 * the results in media frames. MakeClip leads: EncodePictures and EncodeSound go through
 * RunFfmpeg, which passes data in files, and their outputs are then interleaved and stamped. The
 * way back is here too, as DecodeSound undoes the sound and GetPictureNumber reads a number from a
 * decoded picture. Painter and reader share the shade constants, so the arithmetic of both must
 * change together.
 */
#include "simulator/media_clips.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>

#include "runtime/date_time.h"
#include "simulator/test_files.h"

namespace media_test {

namespace {

// Each of red, green and blue holds a digit of the number.
constexpr int kLowestShade = 30;
// Digits 0 to 9 become shades 30 to 210, and a reader can take an error of almost half a step
// either way.
constexpr int kShadeStep = 20;
constexpr int kAac = 26;

struct EncodedPicture {
    Bytes data;
    bool bKey = false;
};

std::string GetVideoOptions(const ClipSettings& settings) {
    // Scene detection is off below and b-adapt=0 fixes the run of B pictures; otherwise the
    // encoder could put key pictures elsewhere than at the interval.
    const std::string strOrder =
        " -pix_fmt yuv420p -g " + std::to_string(settings.nKeyInterval) + " -bf " + std::to_string(settings.nBPictures);
    switch (settings.picture.nCodec) {
        case 1:
            return "-c:v mpeg4 -q:v 2 -sc_threshold 1000000000" + strOrder;
        case 2:
        case 4:
            return "-c:v libx264 -preset ultrafast -qp 10 -x264-params scenecut=0:b-adapt=0" + strOrder;
        case 3:
        case 5:
            // Each MJPEG picture stands alone, so key interval and B pictures don't apply and
            // strOrder is left out.
            return "-c:v mjpeg -q:v 2 -pix_fmt yuvj422p";
        case 12:
            return "-c:v libx265 -preset ultrafast -x265-params log-level=none:qp=10:scenecut=0:b-adapt=0:pools=none" +
                   strOrder;
        default:
            throw std::runtime_error("no such video codec");
    }
}

Bytes PaintPictures(const ClipSettings& settings) {
    const int nWidth = settings.picture.nWidth;
    const int nHeight = settings.picture.nHeight;
    Bytes pixels(static_cast<size_t>(3 * nWidth * nHeight) * static_cast<size_t>(settings.nPictures));
    uint8_t* pAt = pixels.data();
    for (int n = settings.nFirstNumber; n < settings.nFirstNumber + settings.nPictures; ++n) {
        for (int i = 0; i < nWidth * nHeight; ++i) {
            // In a picture of 64 by 48 this is column 32 and row 24 onwards. The top left pixel,
            // which GetPictureNumber reads, keeps the colour.
            const bool bWhite = i % nWidth >= nWidth / 2 && i / nWidth >= nHeight / 2;
            // Red holds the units, green the tens, blue the hundreds: 123 gives 90, 70, 50. From
            // 1000 on blue would leave the range that can be read back.
            for (const int nDigit : {n % 10, n / 10 % 10, n / 100})
                *pAt++ = static_cast<uint8_t>(bWhite ? 255 : kLowestShade + kShadeStep * nDigit);
        }
    }
    return pixels;
}

// Bars of colour that move to the left, and a white square that crosses them. The last picture leads to the first.
Bytes PaintTestCard(const ClipSettings& settings) {
    constexpr int kBars = 8;
    const int nWidth = settings.picture.nWidth;
    const int nHeight = settings.picture.nHeight;
    Bytes pixels;
    for (int n = 0; n < settings.nPictures; ++n) {
        // Stays below the width; one picture more would reach it, which is the same as 0, so the
        // clip repeats without a jump.
        const int nShift = n * nWidth / settings.nPictures;
        Bytes bars, barsWithSquare;  // a row of each
        for (int x = 0; x < nWidth; ++x) {
            const int nBar = (x + nShift) % nWidth * kBars / nWidth;
            const bool bSquare = (x - nShift + nWidth) % nWidth < nHeight / 5;
            // The bar's bits switch red, green and blue: bar 5 has red and blue at 190 and green
            // at 40.
            for (const int nBit : {1, 2, 4}) {
                bars.push_back((nBar & nBit) != 0 ? 190 : 40);
                barsWithSquare.push_back(bSquare ? 255 : bars.back());
            }
        }
        // The square lies in the middle fifth: at height 48 it takes rows 20 to 28, and its width
        // is 48 / 5 = 9 too.
        for (int y = 0; y < nHeight; ++y)
            Append(pixels, y * 5 / nHeight == 2 ? barsWithSquare : bars);
    }
    return pixels;
}

// The pictures come one behind the other, and beside them a list with a line for each: "0, 0, 0, 1, <size>, <sum>",
// with flags behind it where it is no key picture.
std::vector<EncodedPicture> EncodePictures(const ClipSettings& settings) {
    const TestFolder folder;
    const Picture& picture = settings.picture;
    const std::string strOptions = GetVideoOptions(settings) + " -threads 1 -map 0 ";
    const std::string strInput =
        "-f rawvideo -pix_fmt rgb24 -s " + std::to_string(picture.nWidth) + "x" + std::to_string(picture.nHeight);
    const Bytes pixels = settings.bTestCard ? PaintTestCard(settings) : PaintPictures(settings);
    // One run encodes twice, for the list and for the bytes. Both outputs need the same options,
    // and one thread, so that the listed sizes fit the stream.
    const Bytes stream =
        RunFfmpeg(strInput, pixels, strOptions + "-f framecrc " + (folder / "list") + " " + strOptions + "-f rawvideo");

    std::vector<EncodedPicture> pictures;
    std::ifstream list(folder / "list");
    size_t nAt = 0;
    for (std::string strLine; std::getline(list, strLine);) {
        size_t nSize = 0;
        // The list's heading lines begin with # and don't match, so they are passed over.
        if (std::sscanf(strLine.c_str(), "%*d, %*d, %*d, %*d, %zu", &nSize) != 1) continue;
        if (nAt + nSize > stream.size()) throw std::runtime_error("the pictures don't match their list");
        pictures.push_back({Bytes(&stream[nAt], &stream[nAt] + nSize), strLine.find("F=") == std::string::npos});
        pictures.back().data.resize(std::max(nSize, settings.nLeastPicture));  // zeros behind a picture do no harm
        // Moves by the encoded size, since the padding isn't in the stream.
        nAt += nSize;
    }
    return pictures;
}

// How ffmpeg calls a kind of sound, and the bytes of a block of 320 samples.
struct SoundFormat {
    std::string strFormat;
    size_t nBlock = 0;
};

SoundFormat GetSoundFormat(int nCodec) {
    if (nCodec == 7 || nCodec == 12 || nCodec == 13) return {"s8", 320};
    if (nCodec == 16) return {"s16le", 640};
    if (nCodec == 14) return {"alaw", 320};
    if (nCodec == 10) return {"mulaw", 320};
    if (nCodec < 17 || nCodec > 24) throw std::runtime_error("no such sound codec");
    // Codes 17 to 20, and again 21 to 24, mean 2 to 5 bits a sample. Code 23 gives 4 bits, so 320
    // samples take 40 * 4 = 160 bytes.
    const auto nBits = static_cast<size_t>(2 + (nCodec - 17) % 4);
    return {(nCodec < 21 ? "g726" : "g726le") + (" -code_size " + std::to_string(nBits)), 40 * nBits};
}

// Overwrites the time in a finished frame, at byte 16 behind tag, type, zeros, sequence and
// length. The date doesn't carry: the day begins at second 25689, so nSecond must stay below
// 60711.
void Stamp(Bytes& frame, uint32_t nSecond) {
    const CDateTime first = UnpackDateTime(kPackedTime);
    const uint32_t nOfDay = (first.nHour * 60 + first.nMinute) * 60 + first.nSecond + nSecond;
    const uint32_t nPacked =
        PackDateTime({first.nYear, first.nMonth, first.nDay, nOfDay / 3600, nOfDay / 60 % 60, nOfDay % 60});
    std::memcpy(&frame[16], &nPacked, sizeof(nPacked));
}

}  // namespace

// The output file has no extension, so strOptions must name the format with -f. The shell splits
// the options at spaces, which lets callers pass several in one string.
Bytes RunFfmpeg(const std::string& strInputOptions, std::span<const uint8_t> input, const std::string& strOptions) {
    const TestFolder folder;
    WriteFile(folder / "in", input);
    const std::string strCommand = "ffmpeg -nostdin -v error " + strInputOptions + " -i " + (folder / "in") + " " +
                                   strOptions + " " + (folder / "out");
    if (std::system(strCommand.c_str()) != 0) throw std::runtime_error("failed: " + strCommand);
    return ReadFile(folder / "out");
}

Bytes Clip::GetStream() const {
    Bytes stream;
    for (const Bytes& frame : frames)
        Append(stream, frame);
    return stream;
}

Clip MakeClip(const ClipSettings& settings) {
    const std::vector<EncodedPicture> pictures = EncodePictures(settings);
    const size_t nRate = settings.picture.nFrameRate != 0 ? settings.picture.nFrameRate : 25;
    std::vector<Bytes> sound;
    if (settings.nSoundCodec >= 0) {
        // Code 2 gives 8000 Hz; 7 is the exception to the rule of 4000 a step.
        const uint32_t nSampleRate = settings.nRateCode == 7 ? 32000 : 4000U * settings.nRateCode;
        sound = EncodeSound(MakeTone(pictures.size() * nSampleRate / nRate, nSampleRate), settings.nSoundCodec,
                            nSampleRate);
    }
    Clip clip;
    size_t nBlock = 0;
    for (size_t n = 0; n < pictures.size(); ++n) {
        // Sound added after picture n gets the same second as the picture, as both are stamped
        // from n.
        const auto add = [&](Bytes frame) {
            Stamp(frame, settings.nFirstSecond + static_cast<uint32_t>(n / nRate));
            clip.frames.push_back(std::move(frame));
        };
        // Pictures and sound share one sequence, from 1 without gaps. It must be read before the
        // frame is added.
        const auto next = [&] { return static_cast<uint32_t>(clip.frames.size() + 1); };
        // OtherPicture would always write codec 2, so the frame is built here with the clip's own.
        add(pictures[n].bKey ? KeyPicture(next(), pictures[n].data, settings.picture)
                             : Frame{0xFC, next(), {0x81, 0, settings.picture.nCodec, 0}, pictures[n].data}.Make());
        // Spreads the blocks evenly: with 10 blocks and 25 pictures the first follows the third
        // picture, as 10 * 3 / 25 is 1. The last picture brings the count to sound.size(), so none
        // is left over.
        for (; nBlock < sound.size() * (n + 1) / pictures.size(); ++nBlock)
            add(Sound(next(), static_cast<uint8_t>(settings.nSoundCodec), settings.nRateCode, sound[nBlock]));
    }
    return clip;
}

int GetPictureNumber(const Colour& colour) {
    int nNumber = 0;
    for (const int nShade : {colour.nBlue, colour.nGreen, colour.nRed}) {
        // Half a step is added to round to the nearest digit: shades 20 to 39 read as 0, 40 to 59
        // as 1. White gives 235 and so -1.
        const int nAbove = nShade - kLowestShade + kShadeStep / 2;
        if (nAbove < 0 || nAbove >= 10 * kShadeStep) return -1;
        nNumber = 10 * nNumber + nAbove / kShadeStep;
    }
    return nNumber;
}

int GetPictureNumber(std::span<const uint8_t> yuv420, int nWidth, int nHeight) {
    const auto nLuma = static_cast<size_t>(nWidth * nHeight);
    // Chroma planes have half the width and height, rounded up for odd sizes.
    const auto nChroma = static_cast<size_t>((nWidth + 1) / 2 * ((nHeight + 1) / 2));
    if (yuv420.size() != nLuma + 2 * nChroma) return -1;
    // Turns the first pixel from limited range YUV into RGB, where black has luma 16 and grey has
    // chroma 128.
    const double y = 1.164 * (yuv420[0] - 16);
    const double u = yuv420[nLuma] - 128;
    const double v = yuv420[nLuma + nChroma] - 128;
    return GetPictureNumber({static_cast<int>(y + 1.596 * v), static_cast<int>(y - 0.392 * u - 0.813 * v),
                             static_cast<int>(y + 2.017 * u)});
}

std::vector<int16_t> MakeTone(size_t nSamples, uint32_t nSampleRate) {
    std::vector<int16_t> samples(nSamples);
    for (size_t n = 0; n < nSamples; ++n)
        samples[n] =
            static_cast<int16_t>(16384 * std::sin(2 * std::numbers::pi * 440 * static_cast<double>(n) / nSampleRate));
    return samples;
}

std::vector<Bytes> EncodeSound(std::span<const int16_t> samples, int nCodec, uint32_t nSampleRate) {
    const SoundFormat format = nCodec == kAac ? SoundFormat{"adts"} : GetSoundFormat(nCodec);
    const Bytes sound =
        RunFfmpeg("-f s16le -ar " + std::to_string(nSampleRate), AsBytes(samples), "-strict -2 -f " + format.strFormat);
    std::vector<Bytes> blocks;
    for (size_t nAt = 0; nAt < sound.size(); nAt += blocks.back().size()) {
        const uint8_t* const pAt = &sound[nAt];
        // An AAC block tells its own length, header included, in 13 bits over three bytes. The
        // other formats are cut into equal blocks, of which the last may be short.
        const size_t nSize = nCodec == kAac ? (pAt[3] & 3U) << 11 | pAt[4] << 3 | pAt[5] >> 5 : format.nBlock;
        blocks.emplace_back(pAt, pAt + std::min(nSize, sound.size() - nAt));
    }
    return blocks;
}

std::vector<int16_t> DecodeSound(std::span<const uint8_t> sound, int nCodec, uint32_t nSampleRate) {
    std::string strInput = nCodec == 0 ? "amrnb" : "aac";
    // AMR narrowband has a fixed rate and ADTS headers carry theirs; raw formats must be told.
    if (nCodec != 0 && nCodec != kAac) {
        strInput = GetSoundFormat(nCodec).strFormat + " -sample_rate " + std::to_string(nSampleRate);
    }
    return ToSamples(RunFfmpeg("-f " + strInput, sound, "-f s16le"));
}

std::vector<int16_t> ToSamples(std::span<const uint8_t> bytes) {
    // An odd byte at the end is dropped: 5 bytes give 2 samples.
    std::vector<int16_t> samples(bytes.size() / 2);
    std::copy_n(bytes.data(), 2 * samples.size(), reinterpret_cast<uint8_t*>(samples.data()));
    return samples;
}

}  // namespace media_test
