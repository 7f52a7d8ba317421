/*
 * Feeds hand-made H.264, H.265 and AAC units to the MP4 writer and compares the finished file with
 * expected bytes. A test opens a muxer, sets its tracks, passes pictures and sound, and has
 * MP4_StartWriteContent add the index; Mp4File then looks up boxes by path and samples by track.
 * The first test pins down the whole layout, the later ones single rules: which units make a
 * sample, how long a track lasts, what happens beyond 32 bits and after a failed write. Tracks
 * must be set before data arrives, and the index comes last.
 */
#include "media/formats/mp4_muxer.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>

#include "media/formats/mp4_index.h"
#include "media/mp4_reader.h"

namespace {

using media_test::Adts;
using media_test::Append;
using media_test::Bytes;
using media_test::Hex;
using media_test::Mp4File;
using testing::ElementsAre;
using testing::SizeIs;

// The low five bits of the first byte give the unit type, 7 for the sequence and 8 for the picture
// parameter set. Bytes 42 C0 1E come back in the avcC box.
const Bytes kSps{0x67, 0x42, 0xC0, 0x1E, 0x95};
const Bytes kPps{0x68, 0xCE, 0x3C};

// A picture as devices send it, its parts with start codes of 4 and 3 bytes by turns.
Bytes Stream(const std::vector<Bytes>& nalus) {
    Bytes stream;
    for (size_t i = 0; i < nalus.size(); ++i) {
        // The muxer has to accept both start codes and write a 4-byte length in place of either.
        Append(stream, i % 2 == 0 ? Bytes{0, 0, 0, 1} : Bytes{0, 0, 1});
        Append(stream, nalus[i]);
    }
    return stream;
}

class Mp4MuxerTest : public testing::Test {
  protected:
    void SetUp() override {
        MP4_CreateMuxer(m_pMuxer);
        ASSERT_EQ(MP4_OpenFile(*m_pMuxer, m_strPath.c_str()), 0);
    }
    // The stream lives only for this call, so the muxer can't keep a pointer into it.
    int32_t Video(const std::vector<Bytes>& nalus) {
        const Bytes stream = Stream(nalus);
        return MP4_WriteVideoData(*m_pMuxer, stream.data(), stream.size());
    }
    int32_t Sound(const Bytes& data) { return AAC_AnalyzeDataOpenStream(*m_pMuxer, data.data(), data.size()); }
    // Freeing the muxer before the file is read makes sure that nothing is left in its buffers. A
    // test that goes on after this needs a new muxer from SetUp.
    Mp4File Finish() {
        EXPECT_EQ(MP4_StartWriteContent(*m_pMuxer), 0);
        MP4_FreeMuxer(m_pMuxer);
        return Mp4File(std::filesystem::path(m_strPath));
    }

    // The order of these members matters: the path is made from the folder, and the muxer is
    // destroyed before both.
    media_test::TestFolder m_folder;
    std::string m_strPath = m_folder / "test.mp4";
    mp4muxer_ptr m_pMuxer;
};

// At 25 pictures a second a picture lasts 40 ms, so two make 0x50 ms. One AAC frame of 1024
// samples at 8000 Hz lasts 0x80 ms, and the movie takes the longer of the two.
TEST_F(Mp4MuxerTest, WritesEveryBox) {
    MP4_SetVideoTrack(*m_pMuxer, MP4_H264, 640, 480, 25);
    MP4_SetAudioTrack(*m_pMuxer, MP4_AAC, 8000, 16, 1);
    EXPECT_EQ(Video({kSps, kPps, {0x06, 5}, {0x65, 1, 2}}), 0);
    EXPECT_EQ(Sound(Adts(11, 1, {0xAA, 0xBB})), 0);
    EXPECT_EQ(Video({{0x41, 3}}), 0);
    const Mp4File file = Finish();

    // Nine 32-bit numbers that leave the picture as it is: 1.0 is 0x00010000 in the first two
    // columns and 0x40000000 in the last.
    const std::string strMatrix =
        "00010000000000000000000000000000000100000000000000000000000000004000000"
        "0";
    // Creation and modification time are compared with a constant, so they can't come from the
    // clock.
    const std::string strTimes = "7c25b0807c25b080";
    // Boxes are listed in file order, with "trak2" as the key of the second track. A box that
    // holds others shows only its own fields. The media starts at 0x30, behind 32 bytes of ftyp, 8
    // of free and the 8-byte mdat header. The first picture has 9 + 7 + 7 = 0x17 bytes with its
    // lengths, as the 0x06 unit is left out; so the sound lies at 0x47 and the second picture at
    // 0x49.
    const std::vector<std::pair<std::string, std::string>> boxes{
        {"ftyp",
         "69736f6d"
         "00000200"
         "69736f6d69736f326176633"
         "16d703431"},
        {"free", ""},
        {"mdat",
         "000000056742c01e95"
         "0000000368ce3c"
         "00000003650102"
         "aabb"
         "000000024103"},
        {"moov", ""},
        {"moov/mvhd", "00000000" + strTimes +
                          "000003e8"
                          "00000080"
                          "00010000"
                          "0100"
                          "00000000000000000000" +
                          strMatrix + std::string(48, '0') + "00000005"},
        {"moov/trak", ""},
        {"moov/trak/tkhd", "00000003" + strTimes +
                               "00000001"
                               "00000000"
                               "00000050"
                               "0000000000000000"
                               "00000000"
                               "0000"
                               "0000" +
                               strMatrix +
                               "02800000"
                               "01e00000"},
        {"moov/trak/edts", ""},
        {"moov/trak/edts/elst",
         "00000000"
         "00000001"
         "00000050"
         "00000000"
         "00010000"},
        {"moov/trak/mdia", ""},
        {"moov/trak/mdia/mdhd", "00000000" + strTimes +
                                    "000003e8"
                                    "00000050"
                                    "15c7"
                                    "0000"},
        {"moov/trak/mdia/hdlr",
         "00000000"
         "00000000"
         "76696465"
         "000000000000000000000000"
         "566964656f48616e646c657200"},
        {"moov/trak/mdia/minf", ""},
        {"moov/trak/mdia/minf/vmhd",
         "00000001"
         "0000000000000000"},
        {"moov/trak/mdia/minf/dinf", ""},
        {"moov/trak/mdia/minf/dinf/dref",
         "00000000"
         "00000001"},
        {"moov/trak/mdia/minf/dinf/dref/url ", "00000001"},
        {"moov/trak/mdia/minf/stbl", ""},
        {"moov/trak/mdia/minf/stbl/stsd",
         "00000000"
         "00000001"},
        {"moov/trak/mdia/minf/stbl/stsd/avc1",
         "000000000000"
         "0001" +
             std::string(32, '0') +
             "0280"
             "01e0"
             "00480000"
             "00480000"
             "00000000"
             "0001" +
             std::string(64, '0') +
             "0018"
             "ffff"},
        {"moov/trak/mdia/minf/stbl/stsd/avc1/avcC",
         "01"
         "42c01e"
         "ff"
         "e1"
         "0005"
         "6742c01e95"
         "01"
         "0003"
         "68ce3c"},
        {"moov/trak/mdia/minf/stbl/stts",
         "00000000"
         "00000001"
         "00000002"
         "00000028"},
        {"moov/trak/mdia/minf/stbl/stss",
         "00000000"
         "00000001"
         "00000001"},
        {"moov/trak/mdia/minf/stbl/stsc",
         "00000000"
         "00000001"
         "00000001"
         "00000001"
         "00000001"},
        {"moov/trak/mdia/minf/stbl/stsz",
         "00000000"
         "00000000"
         "00000002"
         "00000017"
         "00000006"},
        {"moov/trak/mdia/minf/stbl/stco",
         "00000000"
         "00000002"
         "00000030"
         "00000049"},
        {"moov/trak2", ""},
        {"moov/trak2/tkhd", "00000003" + strTimes +
                                "00000002"
                                "00000000"
                                "00000080"
                                "0000000000000000"
                                "00000000"
                                "0100"
                                "0000" +
                                strMatrix +
                                "00000000"
                                "00000000"},
        {"moov/trak2/mdia", ""},
        {"moov/trak2/mdia/mdhd", "00000000" + strTimes +
                                     "00001f40"
                                     "00000400"
                                     "15c7"
                                     "0000"},
        {"moov/trak2/mdia/hdlr",
         "00000000"
         "00000000"
         "736f756e"
         "000000000000000000000000"
         "536f756e6448616e646c657200"},
        {"moov/trak2/mdia/minf", ""},
        {"moov/trak2/mdia/minf/smhd",
         "00000000"
         "0000000000000000"},
        {"moov/trak2/mdia/minf/dinf", ""},
        {"moov/trak2/mdia/minf/dinf/dref",
         "00000000"
         "00000001"},
        {"moov/trak2/mdia/minf/dinf/dref/url ", "00000001"},
        {"moov/trak2/mdia/minf/stbl", ""},
        {"moov/trak2/mdia/minf/stbl/stsd",
         "00000000"
         "00000001"},
        {"moov/trak2/mdia/minf/stbl/stsd/mp4a",
         "000000000000"
         "0001"
         "0000000000000000"
         "0001"
         "0010"
         "00000000"
         "1f400000"},
        {"moov/trak2/mdia/minf/stbl/stsd/mp4a/esds",
         "00000000"
         "0380808022"
         "0002"
         "00"
         "0480808014"
         "40"
         "15"
         "000210"
         "0001f400"
         "0001f400"
         "0580808002"
         "1588"
         "0680808001"
         "02"},
        {"moov/trak2/mdia/minf/stbl/stts",
         "00000000"
         "00000001"
         "00000001"
         "00000400"},
        {"moov/trak2/mdia/minf/stbl/stsc",
         "00000000"
         "00000001"
         "00000001"
         "00000001"
         "00000001"},
        {"moov/trak2/mdia/minf/stbl/stsz",
         "00000000"
         "00000000"
         "00000001"
         "00000002"},
        {"moov/trak2/mdia/minf/stbl/stco",
         "00000000"
         "00000001"
         "00000047"},
    };
    std::vector<std::string> order;
    for (const auto& [strBox, strHex] : boxes) {
        order.push_back(strBox);
        EXPECT_EQ(Hex(file[strBox]), strHex) << strBox;
    }
    // The lookups above would not notice an extra or misplaced box; comparing the order does.
    EXPECT_EQ(file.GetOrder(), order);
}

TEST_F(Mp4MuxerTest, MakesOneSampleOfThePartsOfAPicture) {
    MP4_SetVideoTrack(*m_pMuxer, MP4_H264, 640, 480, 25);
    // The delimiter 0x09 is dropped and the three slices share one sample. The bytes 0, 0, 3 in
    // the second slice are no start code and must not split it.
    Video({{0x09, 0x10}, {0x65, 1}, {0x65, 2, 0, 0, 3}, {0x65, 3}});
    Video({{0x68, 9}, {0x06, 1}});  // no picture in it, but what the next one needs
    Video({{0x41, 4}, {0x41, 5}});
    const Mp4File file = Finish();
    EXPECT_THAT(file.Samples("moov/trak"),
                ElementsAre(Bytes{0, 0, 0, 2, 0x65, 1, 0, 0, 0, 5, 0x65, 2, 0, 0, 3, 0, 0, 0, 2, 0x65, 3},
                            Bytes{0, 0, 0, 2, 0x68, 9, 0, 0, 0, 2, 0x41, 4, 0, 0, 0, 2, 0x41, 5}));
    // Just one entry, sample 1: the 0x41 slices of the second sample don't make it a key picture.
    EXPECT_EQ(Hex(file["moov/trak/mdia/minf/stbl/stss"]), "000000000000000100000001");
    EXPECT_FALSE(file.Has("moov/trak2"));
}

TEST_F(Mp4MuxerTest, KeepsEveryKindOfH265Picture) {
    MP4_SetVideoTrack(*m_pMuxer, MP4_H265, 640, 480, 25);
    uint32_t nPictures = 0;
    // An H.265 unit has its type in bits 1 to 6 of the first byte, hence the shift. Types 0 to 9
    // and 16 to 21 give 16 samples.
    for (uint8_t nType = 0; nType < 64; ++nType) {
        Video({{static_cast<uint8_t>(nType << 1), 1, nType}});
        if (nType <= 9 || (nType >= 16 && nType <= 21)) ++nPictures;
    }
    const Mp4File file = Finish();
    EXPECT_THAT(file.Samples("moov/trak"), SizeIs(nPictures));
    // Types 0 to 9 become samples 1 to 10, so the six key types 16 to 21 are samples 0x0b to 0x10.
    EXPECT_EQ(Hex(file["moov/trak/mdia/minf/stbl/stss"]),
              "00000000"
              "00000006"
              "0000000b"
              "0000000c"
              "0000000d"
              "0000000e"
              "0000000f"
              "00000010");
    // Units 0x20, 0x21 and 0x22 are the three kinds of parameter sets, each listed with one unit
    // of 3 bytes. They come after the pictures in this test and still get in, since the index is
    // made at the end.
    EXPECT_EQ(Hex(file["moov/trak/mdia/minf/stbl/stsd/hev1/hvcC"]),
              "01"
              "000000000000000000000000"
              "f000"
              "fc"
              "fd"
              "f8"
              "f8"
              "0000"
              "03"
              "03"
              "20"
              "0001"
              "0003"
              "400120"
              "21"
              "0001"
              "0003"
              "420121"
              "22"
              "0001"
              "0003"
              "440122");
}

TEST_F(Mp4MuxerTest, LeavesTheConfigurationEmptyWithoutParameterSets) {
    MP4_SetVideoTrack(*m_pMuxer, MP4_H264, 640, 480, 25);
    // A picture parameter set alone is not enough: without a sequence parameter set the box stays,
    // but with nothing in it.
    Video({kPps, {0x65, 1}});
    EXPECT_TRUE(Finish()["moov/trak/mdia/minf/stbl/stsd/avc1/avcC"].empty());
}

// The seconds that a track lasts by its own clock, which is what players go by.
double Seconds(const Mp4File& file, const std::string& strTrack) {
    // The numbers are byte offsets into the box contents. In mdhd, 4 bytes of version and flags
    // and two 4-byte times come before the rate at 12 and the duration at 16. In stts the first
    // entry has its count at 8 and its ticks at 12, so this only works for tracks with one entry.
    const double rate = file.Number(strTrack + "/mdia/mdhd", 12);
    const double ticks = file.Number(strTrack + "/mdia/minf/stbl/stts", 12);
    const double count = file.Number(strTrack + "/mdia/minf/stbl/stts", 8);
    EXPECT_EQ(file.Number(strTrack + "/mdia/mdhd", 16), ticks * count);
    // The edit list tells how many ticks players skip at the start. The track header leaves them
    // out and counts in milliseconds, hence the conversion and the tolerance of 1.
    const double skipped = file.Has(strTrack + "/edts/elst") ? file.Number(strTrack + "/edts/elst", 12) : 0;
    EXPECT_NEAR(file.Number(strTrack + "/tkhd", 20), (ticks * count - skipped) / rate * 1000, 1);
    return ticks * count / rate;
}

TEST(Mp4Clock, KeepsTimeAtEveryRate) {
    const media_test::TestFolder folder;
    struct Case {
        uint32_t nFrameRate;
        uint32_t nRateIndex;
        uint32_t nSampleRate;
        uint32_t nChannels;
    };
    for (const Case& test : {Case{1, 11, 8000, 2}, Case{12, 8, 16000, 1}, Case{15, 4, 44100, 2}, Case{25, 3, 48000, 1},
                             Case{30, 5, 32000, 2}, Case{60, 0, 96000, 7}, Case{120, 7, 22050, 1}}) {
        mp4muxer_ptr pMuxer;
        MP4_CreateMuxer(pMuxer);
        const std::string strPath = folder / "test.mp4";
        ASSERT_EQ(MP4_OpenFile(*pMuxer, strPath.c_str()), 0);
        MP4_SetVideoTrack(*pMuxer, MP4_H264, 640, 480, test.nFrameRate);
        // The rate is 0 and the channel count often wrong on purpose: both have to come from the
        // ADTS headers.
        MP4_SetAudioTrack(*pMuxer, MP4_AAC, 0, 16, 1);
        const Bytes picture = Stream({{0x65, 1}});
        for (uint32_t i = 0; i < test.nFrameRate * 60; ++i)
            MP4_WriteVideoData(*pMuxer, picture.data(), picture.size());
        const Bytes sound = Adts(test.nRateIndex, test.nChannels, {1, 2, 3});
        // Rounding down loses less than one frame. At 8000 Hz that is 468 frames instead of
        // 468.75, or 59.904 seconds, which the tolerance of 0.13 below allows.
        const uint32_t nSounds = test.nSampleRate * 60 / 1024;
        for (uint32_t i = 0; i < nSounds; ++i)
            AAC_AnalyzeDataOpenStream(*pMuxer, sound.data(), sound.size());
        ASSERT_EQ(MP4_StartWriteContent(*pMuxer), 0);

        const Mp4File file{std::filesystem::path(strPath)};
        // Whole milliseconds would not pass here: at 30 pictures a second, 1800 pictures of 33 ms
        // last only 59.4 seconds.
        EXPECT_DOUBLE_EQ(Seconds(file, "moov/trak"), 60) << test.nFrameRate;
        EXPECT_NEAR(Seconds(file, "moov/trak2"), 60, 0.13) << test.nSampleRate;
        const Bytes esds = file["moov/trak2/mdia/minf/stbl/stsd/mp4a/esds"];
        // Byte 35 is where the two configuration bytes start: object type 2, then rate index and
        // channels. Index 11 with one channel would give 0x1588, as in the first test.
        EXPECT_EQ(esds[35] << 8 | esds[36], int(2 << 11 | test.nRateIndex << 7 | test.nChannels << 3));
    }
}

TEST_F(Mp4MuxerTest, TakesAacFramesOutOfTheirHeaders) {
    MP4_SetAudioTrack(*m_pMuxer, MP4_AAC, 0, 16, 1);
    Sound(Bytes(20, 0x55));  // no header, and no rate from anywhere else
    Sound(Adts(11, 1, {1, 2, 3}));
    Bytes two = Adts(11, 1, {4});
    Append(two, Adts(11, 1, {5, 6}));
    Sound(two);
    Bytes withChecksum = Adts(11, 1, {0xCC, 0xCC, 7});
    // Clearing the lowest bit says that a 2-byte checksum follows the 7-byte header, so 0xCC, 0xCC
    // belongs to the header and only 7 is sound.
    withChecksum[1] = 0xF0;
    Sound(withChecksum);
    // Now that the rate is known, data without a header still loses its first 7 bytes. Nothing is
    // left of this block, and 8, 9 of the next.
    Sound(Bytes(7, 0x55));
    Sound({1, 2, 3, 4, 5, 6, 7, 8, 9});
    EXPECT_THAT(Finish().Samples("moov/trak"),
                ElementsAre(Bytes{1, 2, 3}, Bytes{4}, Bytes{5, 6}, Bytes{7}, Bytes{8, 9}));
}

TEST_F(Mp4MuxerTest, EncodesOtherSound) {
    for (const uint32_t nRate : {8000U, 4000U}) {
        // The fixture has already run this once, but Finish frees the muxer, so each rate starts
        // with a new one on the same path.
        SetUp();
        MP4_SetAudioTrack(*m_pMuxer, MP4_ToAAC, nRate, 16, 1);
        for (int i = 0; i < 20; ++i)
            Sound(Bytes(nRate, 0xD5));
        // Each call above passes one second of sound at one byte per sample, so 20 calls have to
        // last about 20 seconds, also at 4000 Hz.
        EXPECT_NEAR(Seconds(Finish(), "moov/trak"), 20, 0.5) << nRate;
    }
}

TEST_F(Mp4MuxerTest, LeavesOutSoundThatItCannotEncode) {
    MP4_SetAudioTrack(*m_pMuxer, MP4_ToAAC, 0, 16, 1);
    // Without a rate nothing can be encoded, yet this counts as success, so the recording goes on
    // without a sound track.
    EXPECT_EQ(Sound(Bytes(5120, 0xD5)), 0);
    EXPECT_FALSE(Finish().Has("moov/trak"));
}

// Encoding hours of silence would hold up whoever stops the recording.
TEST_F(Mp4MuxerTest, PutsNoSilenceBeforeMoreThanTwoChannels) {
    MP4_SetAudioTrack(*m_pMuxer, MP4_ToAAC, 8000, 16, 3);
    const Bytes sound(3 * 1024, 0xD5);
    EXPECT_EQ(AAC_AnalyzeDataOpenStream(*m_pMuxer, sound.data(), sound.size(), std::chrono::hours(3)), 0);
    // Three hours of silence at 8000 Hz would take 84,375 frames of 1024 samples.
    EXPECT_EQ(Finish().Samples("moov/trak").size(), 2U);
}

TEST_F(Mp4MuxerTest, GoesBeyondFourGibibytes) {
    constexpr uint64_t kHole = 5ULL << 30;
    MP4_SetVideoTrack(*m_pMuxer, MP4_H264, 640, 480, 25);
    Video({kSps, kPps, {0x65, 1}});
    // The hole takes no room on the disk; the writer takes it for media.
    ASSERT_EQ(fseeko(m_pMuxer->pFile.get(), kHole, SEEK_SET), 0);
    // The first picture still waits in pending at this point, so the old count is the very offset
    // that the index has noted for it.
    const uint64_t nBefore = std::exchange(m_pMuxer->nWritten, kHole);
    // Otherwise the first picture would be written behind the hole and push the second one away
    // from kHole. Its entry in the index stays, though its bytes are never written.
    m_pMuxer->pending.Clear();
    Video({{0x41, 2}});
    ASSERT_EQ(MP4_StartWriteContent(*m_pMuxer), 0);

    std::ifstream file(m_strPath, std::ios::binary);
    Bytes head(48);
    file.read(reinterpret_cast<char*>(head.data()), 48);
    // The 8 bytes of the free box give room for a 64-bit mdat header. Size 1 says that the real
    // size follows the name: 0x140000000 + 6 - 32 = 0x13fffffe6, as the box starts at 32 and the
    // second picture takes 6 bytes.
    EXPECT_EQ(Hex(std::span(head).subspan(32)),
              "00000001"
              "6d646174"
              "0000000"
              "13fffffe6");
    file.seekg(kHole + 6);
    const Mp4File index(Bytes{std::istreambuf_iterator<char>(file), {}});
    CByteWriter offsets;
    offsets.U32(0);
    offsets.U32BE(2);
    offsets.U64BE(nBefore);
    offsets.U64BE(kHole);
    EXPECT_EQ(index["moov/trak/mdia/minf/stbl/co64"], offsets.GetData());
}

TEST(Mp4Index, CountsLongTimesIn64Bits) {
    mp4muxer_t muxer;
    MP4_SetAudioTrack(muxer, MP4_AAC, 48000, 16, 1);
    // 4,200,000 frames of 1024 samples make 4,300,800,000 ticks, or 0x100590000, just past 32
    // bits. The muxer needs no file for this, because only the index is made.
    muxer.audio.samples.resize(4'200'000);  // a little more than a day
    const Mp4File index(MP4_MakeIndex(muxer));
    // Forty hex digits are the 4 bytes of version and flags and two times, which take 8 bytes each
    // in this version of the box.
    EXPECT_EQ(Hex(index["moov/trak/mdia/mdhd"]).substr(40),
              "0000bb80"
              "0000000100590000"
              "15c70000");
}

TEST_F(Mp4MuxerTest, ReportsAFailedWriteAndKeepsWhatWasWritten) {
    MP4_SetVideoTrack(*m_pMuxer, MP4_H264, 640, 480, 25);
    MP4_SetAudioTrack(*m_pMuxer, MP4_AAC, 8000, 16, 1);
    // The filler has no zero bytes, so no start code can turn up inside the slice.
    Bytes slice(100'000, 0x77);
    slice[0] = 0x65;

    // The system sends this signal when a file hits the size limit, and by default it ends the
    // process. Ignored, it lets the write fail with an error instead.
    const auto oldHandler = std::signal(SIGXFSZ, SIG_IGN);
    rlimit old{};
    getrlimit(RLIMIT_FSIZE, &old);
    const rlimit small{1'000'000, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &small);
    int nWritten = 0;
    while (nWritten < 100 && Video({slice}) == 0)
        ++nWritten;
    // Once a write has failed, later pictures and sound have to be refused too, or the index would
    // point to data that isn't there.
    const int32_t nNext = Video({slice});
    const int32_t nSound = Sound(Adts(11, 1, {1, 2, 3}));
    const int32_t nFinished = MP4_StartWriteContent(*m_pMuxer);  // the index finds no more room than the pictures
    // Both settings hold for the whole process, so they are put back before anything is checked or
    // another file is written.
    setrlimit(RLIMIT_FSIZE, &old);
    std::signal(SIGXFSZ, oldHandler);

    EXPECT_LT(nWritten, 12);
    EXPECT_EQ(nNext, -1);
    EXPECT_EQ(nSound, -1);
    EXPECT_EQ(nFinished, -1);
    const Mp4File file{std::filesystem::path(m_strPath)};
    EXPECT_FALSE(file.Has("moov/trak2"));  // its only sound is lost, and some players refuse an empty track
    const auto samples = file.Samples("moov/trak");
    // A sample takes 100,004 bytes, so nine fit below the limit. The failed finish must still
    // leave an index of whole pictures, with none cut short.
    EXPECT_GE(samples.size(), 8U);
    for (const Bytes& sample : samples)
        EXPECT_EQ(sample.size(), slice.size() + 4);
}

TEST(Mp4Muxer, ReportsAPathThatCannotBeWritten) {
    // The first path can't be opened at all. The second opens but refuses the data, so
    // MP4_OpenFile has to notice that its first bytes did not get out.
    for (const char* szPath : {"/no/such/folder/test.mp4", "/dev/full"}) {
        mp4muxer_ptr pMuxer;
        MP4_CreateMuxer(pMuxer);
        EXPECT_EQ(MP4_OpenFile(*pMuxer, szPath), -1) << szPath;
    }
}

}  // namespace
