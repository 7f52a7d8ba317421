#include "protocol/qvav/frame_pack.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <ctime>

#include "runtime/byte_reader.h"
#include "runtime/date_time.h"
#include "simulator/media_frames.h"

namespace {

using media_test::Bytes;
using testing::ElementsAre;
using testing::ElementsAreArray;

CFramePack SoundPack(int32_t nChecksumType) {
    CFramePack pack;
    pack.EnableExtension(CFramePack::kAudioExtension);
    pack.SetExtension(CFramePack::kAudioExtension, {1, 14, 2});
    pack.SetParam(3, QvavFrame::kAudio, nChecksumType);
    return pack;
}

TEST(Crc32, IsTheStandardOneAndGoesOnFromPieceToPiece) {
    const Bytes text = media_test::Text("123456789, and some more for the long steps");
    EXPECT_EQ(Crc32Calc(text.data(), 9), 0xCBF43926);
    const uint32_t nWhole = Crc32Calc(text.data(), text.size());
    for (size_t nCut = 0; nCut <= text.size(); ++nCut) {
        EXPECT_EQ(Crc32Calc(text.data() + nCut, text.size() - nCut, Crc32Calc(text.data(), nCut)), nWhole);
    }
}

TEST(FramePack, WritesASoundFrame) {
    CFramePack pack = SoundPack(CFramePack::kCrc32);
    pack.SetSubType(9);  // for data frames only
    const Bytes sound(320, 0xD5);
    uint32_t nSize = 0;
    ASSERT_EQ(pack.Pack(nullptr, 320, nullptr, nSize), 0);
    ASSERT_EQ(nSize, 364U);

    Bytes frame(nSize + 4, 0xEE);
    nSize += 4;
    const CDateTime before = Time64ToDateTime(std::time(nullptr), kLocalZone);
    ASSERT_EQ(pack.Pack(sound.data(), 320, frame.data(), nSize), 364);
    const CDateTime after = Time64ToDateTime(std::time(nullptr), kLocalZone);

    CByteReader reader(frame);
    EXPECT_EQ(reader.Text(4), "QVAV");
    EXPECT_THAT(reader.Bytes(4), ElementsAre(0xF0, 0, 3, 0));
    const uint32_t nSequence = reader.U32();
    EXPECT_EQ(reader.U32(), 364U);
    const uint32_t nTime = reader.U32();
    EXPECT_GE(nTime, PackDateTime(before));
    EXPECT_LE(nTime, PackDateTime(after));
    EXPECT_EQ(reader.U16(), 0);
    EXPECT_EQ(reader.U8(), 12);
    uint8_t nSum = 0;
    for (size_t i = 0; i < 23; ++i)
        nSum = static_cast<uint8_t>(nSum + frame[i]);
    EXPECT_EQ(reader.U8(), nSum);
    EXPECT_THAT(reader.Bytes(4), ElementsAre(0x83, 1, 14, 2));
    EXPECT_EQ(reader.U8(), 0x88);
    EXPECT_EQ(reader.U32(), Crc32Calc(sound.data(), sound.size()));
    EXPECT_THAT(reader.Bytes(3), ElementsAre(0, 0, 2));
    EXPECT_THAT(reader.Bytes(320), ElementsAreArray(sound));
    EXPECT_EQ(reader.Text(4), "qvav");
    EXPECT_EQ(reader.U32(), 364U);
    EXPECT_EQ(reader.U32(), 0xEEEEEEEE) << "bytes after the frame stay";

    ASSERT_EQ(pack.Pack(sound.data(), 320, frame.data(), nSize), 364);
    EXPECT_EQ(CByteReader(frame).U32At(8), nSequence + 1);
}

TEST(FramePack, WritesTheBlocksThatAreEnabled) {
    CFramePack pack;
    pack.SetParam(0, QvavFrame::kData, CFramePack::kNoChecksum);
    pack.SetSubType(9);
    pack.SetExtension(CFramePack::kVideoExtension, {7, 7, 7});  // not enabled yet
    const Bytes payload{1, 2, 4};
    Bytes frame(100);
    uint32_t nSize = 100;
    ASSERT_EQ(pack.Pack(payload.data(), 3, frame.data(), nSize), 35);
    EXPECT_EQ(frame[5], 9);
    EXPECT_THAT(std::span(frame).subspan(22, 5), ElementsAre(0, testing::_, 1, 2, 4));

    pack.EnableExtension(CFramePack::kVideoExtension | CFramePack::kSizeExtension);
    pack.SetExtension(CFramePack::kSizeExtension, {0, 80, 60});
    pack.SetParam(0, QvavFrame::kData, CFramePack::kXor);
    ASSERT_EQ(pack.Pack(payload.data(), 3, frame.data(), nSize), 51);
    EXPECT_THAT(std::span(frame).subspan(24, 19),
                ElementsAre(0x80, 0, 80, 60, 0x81, 0, 0, 0, 0x88, 7, 0, 0, 0, 0, 0, 1, 1, 2, 4));
}

TEST(FramePack, RefusesWhatItCannotWrite) {
    CFramePack pack;
    Bytes buffer(64);
    uint32_t nSize = 0;
    EXPECT_EQ(pack.Pack(buffer.data(), 4, nullptr, nSize), -3) << "no type, not even for the size";
    EXPECT_EQ(pack.Pack(nullptr, 4, buffer.data(), nSize = 64), -1);
    EXPECT_EQ(pack.Pack(buffer.data(), 0, buffer.data(), nSize = 64), -1);
    EXPECT_EQ(pack.Pack(buffer.data(), 4, buffer.data(), nSize = 0), -1);
    pack.SetParam(0, QvavFrame::kAudio, CFramePack::kNoChecksum);
    EXPECT_EQ(pack.Pack(buffer.data(), 4, buffer.data(), nSize = 35), -2);
    EXPECT_EQ(pack.Pack(buffer.data(), 0xFFFFFFF0, nullptr, nSize), -1) << "longer than a frame can say";
}

}  // namespace
