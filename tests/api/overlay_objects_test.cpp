#include <sys/stat.h>

#include "api/transfer_test.h"
#include "media/formats/picture_argument.h"

namespace {

// --- Metadata, written by hand

// All numbers are of one byte.
std::string Number(int nMember, size_t n) {
    return {static_cast<char>(nMember << 3 | 1), static_cast<char>(n)};
}
std::string Nested(int nMember, const std::string& strBytes) {
    const size_t n = strBytes.size();
    if (n < 256) return std::string{static_cast<char>(nMember << 3 | 2), static_cast<char>(n)} + strBytes;
    return std::string{static_cast<char>(nMember << 3 | 6), static_cast<char>(n), static_cast<char>(n >> 8), '\0'} +
           strBytes;
}
std::string ThreePoints(char nMember) {
    return std::string{'\x84', nMember, 12} + std::string("\1\0\2\0\3\0\4\0\xFF\xFF\0\x80", 12);
}
const std::string kColor = "\xC1\5\x33\x22\x11\x44";

std::string Element(int nType, const std::string& strData) {
    return Nested(0, Number(1, nType) + kColor + Nested(4, strData));
}
// A box (2) or a line (6).
std::string Shape(int nType, int nAssortment, int nSubType) {
    const std::string strShape =
        Number(1, nAssortment) + Number(2, nSubType) + Number(3, 77) + Number(4, 1) + ThreePoints(5);
    return Element(nType, Nested(1, Nested(0, strShape)));
}

std::string Packet(const std::string& strElements) {
    return Nested(0, Nested(1, strElements));
}

std::string MakeSnapshot(const std::string& strComment) {
    CByteWriter exif;
    exif.Text(std::string_view("Exif\0\0II*\0\x08\0\0\0\1\0\x86\x92\7\0", 20));
    exif.U32(static_cast<uint32_t>(strComment.size()));
    exif.U32(26);
    exif.U32(0);
    exif.Text(strComment);
    CByteWriter jpeg;
    jpeg.Text("\xFF\xD8\xFF\xE1");
    jpeg.U16BE(static_cast<uint16_t>(exif.GetSize() + 2));
    jpeg.Bytes(exif.GetData());
    jpeg.Text(std::string_view("\xFF\xDA\0\2", 4));
    jpeg.Zeros(260);
    return {jpeg.GetData().begin(), jpeg.GetData().end()};
}

class OverlayObjectsTest : public TransferTest {
  protected:
    int32_t Read(const std::string& strPicture, size_t nRoom) {
        m_objects.resize(nRoom);
        int32_t nCount = 0;
        const int32_t nResult = QVNET_GetOverlayObject(strPicture.c_str(), static_cast<int32_t>(strPicture.size()),
                                                       m_objects.data(), static_cast<int32_t>(nRoom), &nCount);
        m_objects.resize(static_cast<size_t>(nCount));
        return nResult;
    }
    std::vector<OverlayObjectInfo> m_objects;
};

TEST_F(OverlayObjectsTest, HaveTheirEventCodes) {
    const std::array<int, 4> shapes[] = {
        {2, 0, 3, 200},  {2, 1, 1, 400},  {2, 1, 5, 404}, {2, 1, 6, 0},    {2, 2, 0, 0},    {2, 2, 6, 215},
        {2, 2, 7, 251},  {2, 2, 16, 304}, {2, 2, 17, 0},  {2, 2, 18, 201}, {2, 2, 21, 307}, {2, 2, 22, 351},
        {2, 2, 26, 258}, {2, 2, 27, 0},   {6, 1, 0, 450}, {6, 1, 9, 451},  {6, 2, 0, 354},  {6, 2, 1, 0},
    };
    for (const auto& [nType, nAssortment, nSubType, nCode] : shapes) {
        ASSERT_EQ(Read(MakeSnapshot(Packet(Shape(nType, nAssortment, nSubType))), 1), 1);
        EXPECT_EQ(m_objects.at(0).nEventCode, nCode) << nType << " " << nAssortment << " " << nSubType;
    }
}

TEST_F(OverlayObjectsTest, ComeFromAFileOrABuffer) {
    const std::string strWire = Element(4, ThreePoints(1) + Number(2, 2));
    const std::string strRegion = Element(3, Nested(1, Nested(0, ThreePoints(1))));
    const std::string strPicture = MakeSnapshot(Packet(strWire + Shape(2, 0, 0) + strRegion));
    ASSERT_EQ(Read(MakeFile("snapshot", strPicture), 30), 1);
    ASSERT_EQ(m_objects.size(), 3U);
    EXPECT_EQ(std::pair(m_objects[0].nEventCode, m_objects[2].nEventCode), std::pair(100, 200));

    ASSERT_EQ(Read(strPicture, 2), 1);
    ASSERT_EQ(m_objects.size(), 2U);
    const auto& [wire, box] = std::tie(m_objects[0], m_objects[1]);
    EXPECT_EQ(std::tuple(wire.byBox, wire.nDirection, wire.nObjectID), std::tuple(0, 2, 0));
    EXPECT_EQ(std::tuple(box.byBox, box.nDirection, box.nObjectID, box.nPointCount), std::tuple(255, 0, 77, 3));
    EXPECT_THAT(box.byColor, testing::ElementsAre(0x33, 0x22, 0x11));
    EXPECT_EQ(std::pair(box.stPoints[2].nX, box.stPoints[2].nY), std::pair(65535, 32768));
}

TEST_F(OverlayObjectsTest, FillAPicturesWholeText) {
    constexpr size_t kBoxes = 2400;
    std::string strBoxes;
    for (size_t i = 0; i < kBoxes; ++i)
        strBoxes += Nested(0, Number(3, i % 100) + ThreePoints(5));
    const std::string strPacket = Packet(Element(2, Nested(1, strBoxes)));
    ASSERT_GT(strPacket.size(), 45000U);
    ASSERT_EQ(Read(MakeSnapshot(strPacket), kBoxes + 1), 1);
    ASSERT_EQ(m_objects.size(), kBoxes);
    EXPECT_EQ(m_objects.back().nObjectID, 99);
}

TEST_F(OverlayObjectsTest, WhatHasNone) {
    ASSERT_EQ(mkfifo((m_folder / "pipe").c_str(), 0600), 0);
    for (const std::string& strPath : {m_folder / "pipe", m_folder / "missing", m_folder / "", std::string(259, 'x')})
        EXPECT_FAILS_WITH(Read(strPath, 1), QVNET_ERROR_FILE);
    for (const std::string& strSource : {std::string(260, 'x'), MakeFile("text", "text"), MakeSnapshot("\2\3\x0A\1\1"),
                                         MakeSnapshot("\2\x7Fno packet")}) {
        EXPECT_FAILS_WITH(Read(strSource, 1), QVNET_ERROR_BAD_DATA);
    }
    OverlayObjectInfo object;
    int32_t nCount = 0;
    EXPECT_FAILS_WITH(QVNET_GetOverlayObject("a", 1, &object, 1, nullptr), QVNET_ERROR_PARAMETER);
    EXPECT_FAILS_WITH(QVNET_GetOverlayObject("a", 1, &object, -1, &nCount), QVNET_ERROR_PARAMETER);
    EXPECT_FAILS_WITH(QVNET_GetOverlayObject("/no/file", -1, &object, 1, &nCount), QVNET_ERROR_FILE);
}

TEST_F(OverlayObjectsTest, OnlyPicturesAreSentOrOverwritten) {
    const std::tuple<const char*, std::string, bool> cases[] = {
        {"a.JPeG", "anything", true}, {"a.bmp", "anything", true}, {"jpeg", "\xFF\xD8\xFF", true},
        {"png", "\x89PNG\r\n", true}, {"empty", "", true},         {"a.jpg.txt", "secret", false},
    };
    for (const auto& [szName, strContent, bPicture] : cases) {
        SCOPED_TRACE(szName);
        const std::string strPath = MakeFile(szName, strContent);
        std::vector<uint8_t> picture;
        EXPECT_EQ(ReadPictureArgument(strPath.c_str(), 1, picture), bPicture ? 0 : QVNET_ERROR_FILE);
        EXPECT_EQ(picture, media_test::Text(bPicture ? strContent : ""));
        EXPECT_EQ(WritePictureFile(strPath.c_str(), media_test::Text("new")), bPicture ? 0 : QVNET_ERROR_FILE);
        EXPECT_EQ(ReadFileBytes(strPath), bPicture ? "new" : strContent);
    }
    std::vector<uint8_t> picture;
    EXPECT_EQ(ReadPictureArgument(MakeFile("big.jpg", std::string(1 << 20, 'x')).c_str(), 259, picture),
              QVNET_ERROR_FILE);
    EXPECT_EQ(ReadPictureArgument(std::string(260, 'x').data(), 260, picture), 0U);
    EXPECT_EQ(picture.size(), 260U);
    EXPECT_EQ(WritePictureFile("/dev/null", picture), QVNET_ERROR_FILE);
    EXPECT_EQ(WritePictureFile((m_folder / "fresh").c_str(), picture), 0U);
}

}  // namespace
