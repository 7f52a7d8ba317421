#include "media/formats/mp4_recorder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <random>

#include "media/mp4_reader.h"
#include "runtime/date_time.h"

namespace {

using media_test::Adts;
using media_test::Bytes;
using media_test::KeyPicture;
using media_test::Mp4File;
using media_test::OtherPicture;
using media_test::Picture;
using testing::ElementsAre;

// A picture of one slice that carries a number, and the numbers of what a file holds.
Bytes Slice(bool bKey, uint8_t n) {
    return {0, 0, 0, 1, static_cast<uint8_t>(bKey ? 0x65 : 0x41), 9, 9, 9, 9, 9, 9, 9, 9, n};
}

std::vector<int> Numbers(const Mp4File& file, const std::string& strTrack) {
    std::vector<int> numbers;
    for (const Bytes& sample : file.Samples(strTrack))
        numbers.push_back(sample.back());
    return numbers;
}

class Mp4RecorderTest : public testing::Test {
  protected:
    void SetUp() override { ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1); }

    void Key(uint32_t nSequence, const Picture& picture = {}) {
        Write(KeyPicture(nSequence, Slice(true, static_cast<uint8_t>(nSequence)), picture));
    }
    void Other(uint32_t nSequence) { Write(OtherPicture(nSequence, Slice(false, static_cast<uint8_t>(nSequence)))); }
    void Sound(uint32_t nSequence, uint8_t nCodec = 26, uint8_t nRateCode = 2) {
        Write(media_test::Sound(nSequence, nCodec, nRateCode,
                                Adts(8, 1, {9, 9, 9, 9, 9, static_cast<uint8_t>(nSequence)})));
    }
    void Write(const Bytes& frame) { ASSERT_EQ(m_recorder.WriteFrame(frame.data(), frame.size()), 0); }
    Mp4File File(const char* szName = "gate.mp4") { return Mp4File(std::filesystem::path(m_folder / szName)); }

    media_test::TestFolder m_folder;
    std::string m_strPath = m_folder / "gate.mp4";
    CMp4Recorder m_recorder;
};

TEST_F(Mp4RecorderTest, BeginsWithAKeyPictureAndAgainAfterALoss) {
    Other(1);
    Sound(2);
    Key(3);
    Sound(4);
    Other(5);
    Other(7);  // 6 is lost
    Sound(8);
    Other(9);
    Key(10);
    Sound(11);
    Other(12);
    Sound(14);  // 13 is lost, and may have been a picture
    Other(15);
    Sound(16);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(Numbers(File(), "moov/trak"), ElementsAre(3, 5, 10, 12));
    EXPECT_THAT(Numbers(File(), "moov/trak2"), ElementsAre(4, 11, 14));
}

TEST_F(Mp4RecorderTest, TakesPicturesAndSoundThatAreNumberedApart) {
    Key(1);
    for (uint32_t n = 2; n < 6; ++n) {
        Sound(100 + n);
        Other(n);
    }
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(Numbers(File(), "moov/trak"), ElementsAre(1, 2, 3, 4, 5));
    EXPECT_THAT(Numbers(File(), "moov/trak2"), ElementsAre(102, 103, 104, 105));
}

TEST_F(Mp4RecorderTest, GoesOnInANewFileWhenTheStreamChanges) {
    std::ofstream(m_folder / "gate_2.mp4") << "somebody else's";
    Key(1);
    Other(2);
    Key(3, {.nCodec = 4, .nFrameRate = 30, .nWidth = 1920, .nHeight = 1080});
    Key(4, {.nCodec = 4, .nFrameRate = 30, .nWidth = 1920, .nHeight = 1080});
    Key(5);
    Sound(6);
    Sound(7, 14);  // other sound: waits for the next file, and the pictures go on
    Other(8);
    Key(9);
    Sound(10);
    Write(media_test::Sound(11, 26, 2, Adts(8, 2, {9, 9, 9, 9, 9, 11}), 2));  // in two channels
    Key(12);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_THAT(Numbers(File(), "moov/trak"), ElementsAre(1, 2));
    EXPECT_EQ(File("gate_1.mp4").Number("moov/trak/tkhd", 76), 1920U << 16);
    EXPECT_EQ(media_test::ReadFile(m_folder / "gate_2.mp4").size(), 15U);
    EXPECT_THAT(Numbers(File("gate_3.mp4"), "moov/trak"), ElementsAre(5, 8));
    EXPECT_THAT(Numbers(File("gate_3.mp4"), "moov/trak2"), ElementsAre(6));
    EXPECT_THAT(Numbers(File("gate_4.mp4"), "moov/trak"), ElementsAre(9));
    EXPECT_THAT(Numbers(File("gate_4.mp4"), "moov/trak2"), ElementsAre(10));
    EXPECT_THAT(Numbers(File("gate_5.mp4"), "moov/trak"), ElementsAre(12));
}

TEST_F(Mp4RecorderTest, TakesPiecesOfAnySize) {
    Bytes stream;
    for (uint8_t n = 1; n <= 50; ++n) {
        Bytes slice(100'000, 0x55);
        std::ranges::copy(Slice(n == 1, n), slice.begin());
        slice.back() = n;
        media_test::Append(stream, n == 1 ? KeyPicture(n, slice) : OtherPicture(n, slice));
    }
    Write(stream);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_EQ(Numbers(File(), "moov/trak").size(), 50U);
}

// Devices send a block of sound when it is whole, which may be long after it has begun.
TEST_F(Mp4RecorderTest, PutsNoSilenceIntoSoundThatIsOnlyLate) {
    constexpr size_t kSeconds = 40;
    for (const uint8_t nAnnounced : {1, 7, 25}) {
        for (const double rate : {nAnnounced * 0.5, nAnnounced * 1.04}) {
            for (const size_t nBlock : {160, 1280, 8000}) {
                ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
                uint32_t nSequence = 0;
                size_t nSound = 0;
                for (double time = 0; time < kSeconds; time += 1 / rate) {
                    const uint32_t nPacked =
                        PackDateTime(Time64ToDateTime(1'700'000'000 + static_cast<int64_t>(time), 0));
                    Write(
                        media_test::Frame{0xFD, ++nSequence, {0x81, 0, 2, nAnnounced}, Slice(true, 1), nPacked}.Make());
                    for (; static_cast<double>(nSound + nBlock) < (time + 1 / rate) * 8000; nSound += nBlock)
                        Write(media_test::Sound(++nSequence, 14, 2, Bytes(nBlock, 0xD5)));
                }
                EXPECT_EQ(m_recorder.Close(), 1);
                EXPECT_EQ(File().Samples("moov/trak2").size(), (nSound + 1023) / 1024 + 1)
                    << rate << " pictures a second, sound in blocks of " << nBlock;
            }
        }
    }
}

// The time may leap ahead with every picture.
TEST_F(Mp4RecorderTest, PutsNoMoreSilenceIntoAFileThanItIsWorth) {
    for (const uint8_t nCodec : {26, 14}) {
        ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
        const Bytes sound = nCodec == 26 ? Adts(3, 1, Bytes(9, 1)) : Bytes(16, 0xD5);
        for (uint32_t n = 1; n < 2000; ++n) {
            const uint32_t nPacked = PackDateTime(Time64ToDateTime(1'700'000'000 + 60 * n, 0));
            Write(media_test::Frame{0xFD, 5 * n, {0x81, 0, 2, 25}, Slice(true, 1), nPacked}.Make());
            Write(media_test::Frame{0xF0, 5 * n + 1, {0x83, 1, nCodec, 9}, sound, nPacked}.Make());
        }
        EXPECT_EQ(m_recorder.Close(), 1);
        // Beside the silence there are ten frames for each block at most. How long these are is up to the encoder.
        const Mp4File file = File();
        const size_t nMost = 10'000 + file["mdat"].size() / 8 + size_t{10} * 2000;
        EXPECT_LT(file.Number("moov/trak2/mdia/minf/stbl/stsz", 8), nMost) << "codec " << int{nCodec};
    }
}

TEST_F(Mp4RecorderTest, TakesTheRateOfAacFromItsHeader) {
    Key(1);
    Sound(2, 26, 99);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_EQ(File().Number("moov/trak2/mdia/mdhd", 12), 16000U);
}

TEST_F(Mp4RecorderTest, LeavesOutSoundThatItCannotRecord) {
    Key(1);
    Sound(2, 14, 99);  // at an unknown rate
    Other(3);
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_FALSE(File().Has("moov/trak2"));
    ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
    Key(1);
    Sound(2, 99);  // of an unknown kind
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_FALSE(File().Has("moov/trak2"));
}

// An MP4 file takes H.264 and H.265 only, and begins with a key picture.
TEST_F(Mp4RecorderTest, TellsOfAFileWithoutItsPictures) {
    struct Case {
        std::vector<Bytes> frames;
        int32_t nCut;  // the result when the saving is stopped somewhere
        int32_t nWhole;
    };
    const Bytes key = KeyPicture(1, Slice(true, 1));
    const Bytes other = OtherPicture(2, Slice(false, 2));
    const Bytes mpeg4 = KeyPicture(3, Slice(true, 3), {.nCodec = 1});
    const Bytes empty = KeyPicture(3, Bytes(20, 0x55));
    for (const Case& test : {Case{{key, other}, 1, 1}, Case{{}, 1, 1}, Case{{other}, 1, 0}, Case{{mpeg4}, 0, 0},
                             Case{{empty}, 0, 0}, Case{{key, other, mpeg4}, 0, 0}}) {
        for (const bool bWhole : {false, true}) {
            ASSERT_EQ(m_recorder.Open(m_strPath.c_str()), 1);
            for (const Bytes& frame : test.frames)
                Write(frame);
            EXPECT_EQ(m_recorder.Close(bWhole), bWhole ? test.nWhole : test.nCut) << test.frames.size();
        }
    }
}

// Meant for the address sanitizer: pictures and sound that make no sense, within frames that do.
TEST_F(Mp4RecorderTest, SurvivesRandomMedia) {
    std::mt19937 random(1);
    const uint8_t codecs[] = {26, 14, 10, 17};
    for (int nRound = 0; nRound < 20; ++nRound) {
        const Picture picture{.nCodec = static_cast<uint8_t>(nRound % 2 == 0 ? 2 : 12)};
        const uint8_t nSoundCodec = codecs[nRound % 4];
        for (uint32_t n = 0; n < 500; ++n) {
            Bytes media(random() % 300);
            for (uint8_t& byte : media)
                byte = static_cast<uint8_t>(random() % 3 == 0 ? random() : random() % 2);
            Write(n % 2 == 0 ? KeyPicture(n, media, picture) : media_test::Sound(n, nSoundCodec, 2, media));
            media = Adts(random() % 16, random() % 8, media);
            media[random() % media.size()] = static_cast<uint8_t>(random());
            Write(media_test::Sound(n, nSoundCodec, 2, media));
        }
    }
    EXPECT_EQ(m_recorder.Close(), 1);
    EXPECT_GT(File().Samples("moov/trak").size(), 0U);
}

TEST_F(Mp4RecorderTest, GoesOnInTheNextFileOnceAFullDiskHasRoomAgain) {
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    uint32_t nSequence = 0;
    const auto record = [&](rlim_t nRoom) {  // a key picture and nine others
        const rlimit limit{nRoom, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
        for (int i = 0; i < 10; ++i) {
            Bytes slice(50'000, 0x77);
            std::ranges::copy(Slice(i == 0, 0), slice.begin());
            slice.back() = static_cast<uint8_t>(++nSequence);
            const Bytes frame = i == 0 ? KeyPicture(nSequence, slice) : OtherPicture(nSequence, slice);
            m_recorder.WriteFrame(frame.data(), frame.size());
        }
    };
    for (const rlim_t nRoom : {rlim_t{100}, rlim_t{100}, rlim_t{100}, rlim_t{520'000}, rlim_t{520'000}, old.rlim_cur})
        record(nRoom);
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, oldHandler);
    EXPECT_EQ(m_recorder.Close(), 0);
    // The first has no pictures, and further such attempts are gone.
    EXPECT_THAT(Numbers(File("gate_1.mp4"), "moov/trak"), ElementsAre(31, 32, 33, 34, 35, 36, 37, 38, 39, 40));
    EXPECT_THAT(Numbers(File("gate_2.mp4"), "moov/trak"), ElementsAre(51, 52, 53, 54, 55, 56, 57, 58, 59, 60));
    EXPECT_FALSE(std::filesystem::exists(m_folder / "gate_3.mp4"));
}

TEST(Mp4Recorder, ReportsWhatItCannotWrite) {
    const media_test::TestFolder folder;
    const std::string strFolder = folder / "gone";
    CMp4Recorder recorder;
    EXPECT_EQ(recorder.Open((strFolder + "/gate.mp4").c_str()), 0);
    std::filesystem::create_directory(strFolder);
    ASSERT_EQ(recorder.Open((strFolder + "/gate.mp4").c_str()), 1);
    const Bytes first = KeyPicture(1, Slice(true, 1));
    const Bytes second = KeyPicture(2, Slice(true, 2), {.nFrameRate = 30});
    EXPECT_EQ(recorder.WriteFrame(first.data(), first.size()), 0);
    std::filesystem::remove_all(strFolder);
    EXPECT_EQ(recorder.WriteFrame(second.data(), second.size()), -1);
    EXPECT_EQ(recorder.Close(), 0);
}

// Wherever the disk becomes full, also behind the last picture: a file without its index can't be played.
TEST(Mp4Recorder, TellsOfAFullDiskAtAnyPlace) {
    const media_test::TestFolder folder;
    const std::string strPath = folder / "gate.mp4";
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    const auto record = [&](rlim_t nRoom) {
        CMp4Recorder recorder;
        EXPECT_EQ(recorder.Open(strPath.c_str()), 1);
        const rlimit limit{nRoom, old.rlim_max};
        setrlimit(RLIMIT_FSIZE, &limit);
        for (uint8_t i = 1; i <= 20; ++i) {
            const Bytes picture = i == 1 ? KeyPicture(i, Slice(true, i)) : OtherPicture(i, Slice(false, i));
            recorder.WriteFrame(picture.data(), picture.size());
        }
        const int32_t nResult = recorder.Close();
        setrlimit(RLIMIT_FSIZE, &old);
        return nResult;
    };
    EXPECT_EQ(record(old.rlim_cur), 1);
    const auto nSize = std::filesystem::file_size(strPath);
    for (rlim_t nRoom = 50; nRoom < nSize; nRoom += 50)
        EXPECT_EQ(record(nRoom), 0) << nRoom << " of " << nSize;
    std::signal(SIGXFSZ, oldHandler);
}

}  // namespace
