// Recordings of real pictures and sound, judged by an independent player where the machine has one.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "media/formats/mp4_recorder.h"
#include "media/mp4_reader.h"
#include "media/player.h"

namespace {

using media_test::Append;
using media_test::Bytes;
using media_test::Output;
using media_test::Picture;

// One case for the player test: how to encode pictures and sound, how to wrap them for the
// recorder, and what ffprobe has to print about the result.
struct Recording {
    const char* szName;
    const char* szVideo;  // encoder, with access unit delimiters
    Picture picture;
    // The bytes that begin each picture in the encoded stream; the stream is cut into pictures at
    // them.
    std::vector<uint8_t> delimiter;
    const char* szSound;  // encoder and its settings
    uint8_t nSoundCodec;
    uint8_t nRateCode;
    uint8_t nChannels;
    size_t nSoundBlock;  // 0 for AAC, whose frames say how long they are
    // Follows from the sound settings: 32000 / 1024 = 31.25 AAC frames, or 8000 / 320 = 25 blocks
    // of telephone sound. A wrong number would shift sound against pictures in the stream.
    double soundBlocksPerSecond;
    const char* szExpectedVideo;
    const char* szExpectedSound;
};

// GoogleTest finds this by its name and the argument's namespace, and prints the case name instead
// of the raw bytes of the struct.
void PrintTo(const Recording& recording, std::ostream* pOut) {
    *pOut << recording.szName;
}

constexpr int kSeconds = 10;

class Mp4PlayersTest : public testing::TestWithParam<Recording> {
  protected:
    void SetUp() override {
        // Skipping here, and not in a helper, also keeps the test body from running.
        if (!media_test::HasPlayer()) GTEST_SKIP() << "no player on this machine";
    }

    // The encoded pictures, each with everything that belongs to it.
    std::vector<Bytes> MakePictures() {
        const Recording& wanted = GetParam();
        const std::string strFile = m_folder / "video";
        // There are no B-pictures (-bf 0), so pictures are stored in the order in which they are
        // shown. The key picture distance of 50 must agree with MakeStream, which marks key
        // pictures by counting.
        const std::string strError = Output(
            "ffmpeg -nostdin -v error -f lavfi -i testsrc2=size=" + std::to_string(wanted.picture.nWidth) + "x" +
            std::to_string(wanted.picture.nHeight) + ":rate=" + std::to_string(wanted.picture.nFrameRate) + " -t " +
            std::to_string(kSeconds) + " -pix_fmt yuv420p -bf 0 -g 50 " + wanted.szVideo + " " + strFile);
        EXPECT_EQ(strError, "");
        return media_test::SplitPictures(media_test::ReadFile(strFile), wanted.delimiter);
    }

    std::vector<Bytes> MakeSound() {
        const Recording& wanted = GetParam();
        const std::string strFile = m_folder / "sound";
        const std::string strError =
            Output("ffmpeg -nostdin -v error -f lavfi -i sine=frequency=440:sample_rate=48000 -t " +
                   std::to_string(kSeconds) + " " + wanted.szSound + " " + strFile);
        EXPECT_EQ(strError, "");
        const Bytes stream = media_test::ReadFile(strFile);
        if (wanted.nSoundBlock == 0) return media_test::SplitAdts(stream);
        std::vector<Bytes> blocks;
        for (size_t nAt = 0; nAt < stream.size(); nAt += wanted.nSoundBlock) {
            const auto begin = stream.begin() + static_cast<ptrdiff_t>(nAt);
            // The last block may be shorter than the others, so its end is limited to what the
            // stream still has.
            blocks.emplace_back(begin,
                                begin + static_cast<ptrdiff_t>(std::min(wanted.nSoundBlock, stream.size() - nAt)));
        }
        return blocks;
    }

    // Both as one stream, in the order of time.
    Bytes MakeStream() {
        const Recording& wanted = GetParam();
        const std::vector<Bytes> sound = MakeSound();
        Bytes stream;
        uint32_t nSequence = 0;
        size_t nSound = 0;
        size_t nPicture = 0;
        double time = 0;
        for (const Bytes& picture : MakePictures()) {
            // Index 0, 50, 100 and so on, to match -g 50 in MakePictures.
            const bool bKey = nPicture++ % 50 == 0;
            Append(stream, bKey ? media_test::KeyPicture(++nSequence, picture, wanted.picture)
                                : media_test::OtherPicture(++nSequence, picture));
            time += 1.0 / wanted.picture.nFrameRate;
            // Time stands at the end of the picture just added, and block n starts at n /
            // soundBlocksPerSecond. With 25 pictures and 25 blocks a second, one block follows
            // each picture. Sound that would start after the last picture is left out.
            for (; nSound < sound.size() && static_cast<double>(nSound) < time * wanted.soundBlocksPerSecond;
                 ++nSound) {
                Append(stream, media_test::Sound(++nSequence, wanted.nSoundCodec, wanted.nRateCode, sound[nSound],
                                                 wanted.nChannels));
            }
        }
        return stream;
    }

    media_test::TestFolder m_folder;
};

TEST_P(Mp4PlayersTest, PlaysTheRecording) {
    const Bytes stream = MakeStream();
    const std::string strPath = m_folder / "record.mp4";
    CMp4Recorder recorder;
    ASSERT_EQ(recorder.Open(strPath.c_str()), 1);
    // Pieces of 8192 bytes take no notice of where a frame ends, so the recorder has to put frames
    // together across calls.
    for (size_t nAt = 0; nAt < stream.size(); nAt += 8192) {
        ASSERT_EQ(recorder.WriteFrame(stream.data() + nAt, std::min<size_t>(8192, stream.size() - nAt)), 0);
    }
    ASSERT_EQ(recorder.Close(), 1);

    EXPECT_EQ(Output("ffmpeg -nostdin -v warning -i " + strPath + " -f null -"), "") << "decoding the whole file";
    // Seeking uses the index of key pictures. At 30 pictures a second, 5 seconds is picture 150, a
    // key picture; at 25 it is picture 125, so decoding has to begin at picture 100.
    EXPECT_EQ(Output("ffmpeg -nostdin -v warning -ss 5 -i " + strPath + " -t 1 -f null -"), "") << "from the middle";
    const std::string strProbe = "ffprobe -v warning -of csv=p=0 " + strPath;
    // With -count_frames the pictures are really decoded and counted, so 10 seconds must give 300
    // at 30 a second and 250 at 25.
    EXPECT_EQ(Output(strProbe + " -select_streams v -count_frames "
                                "-show_entries stream=codec_name,width,height,avg_frame_rate,nb_read_frames"),
              GetParam().szExpectedVideo);
    EXPECT_EQ(Output(strProbe + " -select_streams a -show_entries stream=codec_name,sample_rate,channels"),
              GetParam().szExpectedSound);
    for (const char* szTrack : {"v", "a"}) {
        const std::string strDuration = Output(strProbe + " -show_entries stream=duration -select_streams " + szTrack);
        // Text that is no number becomes 0 here and fails the comparison.
        EXPECT_NEAR(std::atof(strDuration.c_str()), kSeconds, 0.3) << szTrack;
    }
}

// The first case brings AAC that only needs to be taken out of its frames. The second brings A-law
// and still expects "aac", as the recorder encodes such sound itself.
const Recording kRecordings[] = {
    {"H264WithStereoAac",
     "-c:v libx264 -preset ultrafast -x264-params aud=1:slices=4 -f h264",
     {2, 30, 320, 240},
     {0, 0, 0, 1, 9},
     "-ar 32000 -ac 2 -c:a aac -f adts",
     26,
     7,
     2,
     0,
     31.25,
     "h264,320,240,30/1,300\n",
     "aac,32000,2\n"},
    {"H265WithTelephoneSound",
     "-c:v libx265 -preset ultrafast -x265-params aud=1:log-level=none -f hevc",
     {12, 25, 320, 240},
     {0, 0, 0, 1, 0x46},
     "-ar 8000 -ac 1 -f alaw",
     14,
     2,
     1,
     320,
     25,
     "hevc,320,240,25/1,250\n",
     "aac,8000,1\n"},
};

// The case name becomes part of the test name, so it may hold only letters, digits and underscores
// and must be unique.
INSTANTIATE_TEST_SUITE_P(Recordings, Mp4PlayersTest, testing::ValuesIn(kRecordings),
                         [](const auto& test) { return std::string(test.param.szName); });

// A device whose picture settings are changed, and one that codes its pictures in two ways by turns.
struct Coding {
    const char* szName;
    const char* szFirst;  // the encoder and its settings
    const char* szSecond;
    Picture picture;
    std::vector<uint8_t> delimiter;
    // True switches the coding at each key picture, false just once, after half of the pictures.
    bool bByTurns;
};

void PrintTo(const Coding& coding, std::ostream* pOut) {
    *pOut << coding.szName;
}

class Mp4ParameterSetsTest : public testing::TestWithParam<Coding> {};

constexpr size_t kGroup = 10;  // pictures from one key picture to the next

// Two seconds at 25 pictures a second make 50 pictures, or five groups that each begin with a key
// picture. The caller relies on both numbers.
std::vector<Bytes> EncodePictures(const Coding& coding, const char* szEncoder, const std::string& strFile) {
    EXPECT_EQ(Output("ffmpeg -nostdin -v error -y -f lavfi -i testsrc2=size=160x120:rate=25 -t 2 -pix_fmt yuv420p "
                     "-bf 0 -g " +
                     std::to_string(kGroup) + " " + szEncoder + " " + strFile),
              "");
    return media_test::SplitPictures(media_test::ReadFile(strFile), coding.delimiter);
}

TEST_P(Mp4ParameterSetsTest, DecodesEveryPicture) {
    if (!media_test::HasPlayer()) GTEST_SKIP() << "no player on this machine";
    const Coding& coding = GetParam();
    const media_test::TestFolder folder;
    const std::string strStream = folder / "stream";
    const std::string strPath = folder / "record.mp4";
    const std::vector<Bytes> codings[] = {EncodePictures(coding, coding.szFirst, folder / "first"),
                                          EncodePictures(coding, coding.szSecond, folder / "second")};
    ASSERT_EQ(codings[0].size(), 50U);
    ASSERT_EQ(codings[1].size(), 50U);

    CMp4Recorder recorder;
    ASSERT_EQ(recorder.Open(strPath.c_str()), 1);
    std::ofstream stream(strStream, std::ios::binary);
    for (uint32_t n = 0; n < 100; ++n) {
        const size_t nGroup = n / kGroup;
        // The coding changes only where a group begins, as other pictures build on earlier ones of
        // their own coding. By turns, n = 23 is group 2 and takes picture 13 of the first coding;
        // otherwise n = 73 is group 7 and takes picture 23 of the second. Either way each of the
        // 100 pictures is used once.
        const size_t nCoding = coding.bByTurns ? nGroup % 2 : nGroup / 5;
        const size_t nPicture = (coding.bByTurns ? nGroup / 2 : nGroup % 5) * kGroup + n % kGroup;
        const Bytes& picture = codings[nCoding].at(nPicture);
        // The bare pictures in the same order serve as the reference for what the recording has to
        // decode to.
        stream.write(reinterpret_cast<const char*>(picture.data()), static_cast<std::streamsize>(picture.size()));
        const Bytes frame = n % kGroup == 0 ? media_test::KeyPicture(n + 1, picture, coding.picture)
                                            : media_test::OtherPicture(n + 1, picture);
        ASSERT_EQ(recorder.WriteFrame(frame.data(), frame.size()), 0);
    }
    // Closing writes out what is still buffered, before ffmpeg opens the file by its path.
    stream.close();
    ASSERT_EQ(recorder.Close(), 1);

    const auto checksums = [](const std::string& strFile) {
        // Prints one checksum per decoded picture. Only the sixth field is kept, because the times
        // before it may differ between a bare stream and an MP4 file; passthrough keeps ffmpeg
        // from doubling or dropping pictures.
        return Output("ffmpeg -nostdin -v quiet -i " + strFile +
                      " -fps_mode passthrough -f framehash - | grep -v '#' | "
                      "cut -d, -f6");
    };
    const std::string strExpected = checksums(strStream);
    // Without this count, two runs that both fail and print nothing would compare as equal.
    EXPECT_EQ(std::ranges::count(strExpected, '\n'), 100);
    EXPECT_EQ(checksums(strPath), strExpected);
    // A change of parameter sets must not make the recorder go on in a second file.
    EXPECT_FALSE(std::filesystem::exists(folder / "record_1.mp4"));
}

// In the changed pairs, new parameter sets come under the number of the old ones and replace them.
// In the pair by turns the second coding uses number 3, so both sets stay in use side by side.
const Coding kCodings[] = {
    {"H264Changed",
     "-c:v libx264 -profile:v baseline -qp 40 -x264-params aud=1 -f h264",
     "-c:v libx264 -profile:v high -qp 20 -x264-params aud=1 -f h264",
     {2, 25, 160, 120},
     {0, 0, 0, 1, 9},
     false},
    {"H264ByTurns",
     "-c:v libx264 -profile:v main -x264-params aud=1 -f h264",
     "-c:v libx264 -profile:v high -qp 20 -x264-params aud=1:sps-id=3 -f h264",
     {2, 25, 160, 120},
     {0, 0, 0, 1, 9},
     true},
    {"H265Changed",
     "-c:v libx265 -x265-params aud=1:log-level=none:qp=40:no-sao=1:ctu=16 -f hevc",
     "-c:v libx265 -x265-params aud=1:log-level=none:qp=20:ctu=64 -f hevc",
     {12, 25, 160, 120},
     {0, 0, 0, 1, 0x46},
     false},
};

INSTANTIATE_TEST_SUITE_P(Codings, Mp4ParameterSetsTest, testing::ValuesIn(kCodings),
                         [](const auto& test) { return std::string(test.param.szName); });

}  // namespace
