/*
 * Builds small JPEG heads and Exif sections in memory and checks what CJpegExif takes out of them.
 * Jpeg strings marker sections together, Exif fills one of them with directories and values, and
 * Read hands the finished bytes to the reader. The tests then look at the result, the info and the
 * error text, going from a well-formed picture to wrong lengths, looping links and random damage.
 * Lengths and value offsets are worked out by hand, so a change to a layout has to be carried
 * through to its constants.
 */
#include "media/formats/jpeg_exif.h"

#include <gtest/gtest.h>

#include <memory>
#include <numeric>
#include <random>
#include <string>

#include "runtime/byte_writer.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes Text(std::string_view strText) {
    return {strText.begin(), strText.end()};
}

// Writes a JPEG head section by section.
class Jpeg {
  public:
    Jpeg() { m_data.U16BE(0xFFD8); }
    // The length field counts its own two bytes but not the marker, so 6 bytes of data get a
    // length of 8. At most 65533 bytes fit before the 16-bit field wraps.
    Jpeg& Add(uint8_t nMarker, const Bytes& data) {
        m_data.U8(0xFF);
        m_data.U8(nMarker);
        m_data.U16BE(static_cast<uint16_t>(data.size() + 2));
        m_data.Bytes(data);
        return *this;
    }
    // Ends the head with a start-of-scan section, where the reader has to stop. GetData gives the
    // same sections without that end.
    Bytes Finish() { return Add(0xDA, Bytes(10)).m_data.GetData(); }
    Bytes GetData() const { return m_data.GetData(); }

  private:
    CByteWriter m_data;
};

// Writes an Exif section: directories first, values that don't fit into their entry behind them.
class Exif {
  public:
    // Offsets count from the byte order mark, so the header of 2 + 2 + 4 bytes puts the first
    // directory at 8. The "Exif" prefix is added only in Finish, which keeps GetSize equal to the
    // offset of the next value.
    explicit Exif(bool bBigEndian) : m_bBigEndian(bBigEndian) {
        m_data.Text(bBigEndian ? "MM" : "II");
        U16(42);
        U32(8);
    }
    size_t GetSize() const { return m_data.GetSize(); }
    void U16(uint16_t n) { m_bBigEndian ? m_data.U16BE(n) : m_data.U16(n); }
    void U32(uint32_t n) { m_bBigEndian ? m_data.U32BE(n) : m_data.U32(n); }
    void Entry(uint16_t nTag, uint16_t nFormat, uint32_t nCount, uint32_t nValue) {
        U16(nTag);
        U16(nFormat);
        U32(nCount);
        // A single 16-bit value takes the first half of the 4-byte field. Written as 32 bits, a
        // big-endian 6 would be 00 00 00 06, and its first half would read as 0.
        if (nFormat == 3 && nCount == 1) {
            U16(static_cast<uint16_t>(nValue));
            U16(0);
        } else {
            U32(nValue);
        }
    }
    void Value(const Bytes& data) { m_data.Bytes(data); }
    Bytes Finish() const {
        Bytes data = Text({"Exif\0\0", 6});
        data.insert(data.end(), m_data.GetData().begin(), m_data.GetData().end());
        return data;
    }

  private:
    bool m_bBigEndian;
    CByteWriter m_data;
};

// The comment starts at 26: header 8, entry count 2, one entry 12, link to the next directory 4.
// It must be longer than 4 bytes, or it would belong into the entry itself.
Bytes UserComment(const Bytes& comment) {
    Exif exif(false);
    exif.U16(1);
    exif.Entry(37510, 7, static_cast<uint32_t>(comment.size()), 26);
    exif.U32(0);
    exif.Value(comment);
    return exif.Finish();
}

// What a camera writes: a main directory, the Exif directory, and one with a thumbnail.
Bytes CameraExif(bool bBigEndian) {
    // A directory takes 2 + 12 * entries + 4 bytes, which gives kSub = 74, kThumb = 188 and
    // kValues = 218. A new entry changes the factor here and the count written before the entries.
    constexpr uint32_t kMain = 8, kSub = kMain + 2 + 5 * 12 + 4, kThumb = kSub + 2 + 9 * 12 + 4,
                       kValues = kThumb + 2 + 2 * 12 + 4;
    Exif exif(bBigEndian);
    exif.U16(5);
    exif.Entry(271, 2, 6, kValues);
    exif.Entry(274, 3, 1, 6);
    exif.Entry(282, 5, 1, kValues + 6);
    exif.Entry(296, 3, 1, 3);
    exif.Entry(34665, 4, 1, kSub);
    exif.U32(kThumb);
    exif.U16(9);
    exif.Entry(33434, 5, 1, kValues + 14);
    // The test expects an ISO value of 400 from this 2, so the reader has to scale it.
    exif.Entry(34855, 3, 1, 2);
    exif.Entry(37377, 5, 1, kValues + 6);  // must not replace the exposure time
    exif.Entry(37378, 10, 1, kValues + 22);
    exif.Entry(37385, 3, 1, 9);
    exif.Entry(40962, 4, 1, 640);
    exif.Entry(40963, 3, 1, 480);
    exif.Entry(41486, 5, 1, kValues + 6);
    exif.Entry(41488, 3, 1, 2);
    exif.U32(0);
    exif.U16(2);
    exif.Entry(513, 4, 1, kValues + 30);
    exif.Entry(514, 4, 1, 3);
    exif.U32(0);
    EXPECT_EQ(exif.GetSize(), kValues);
    exif.Value(Text({"Maker\0", 6}));
    // Three fractions of 8 bytes follow the 6 bytes of text: 72/1 at +6, 1/50 at +14 and 4/1 at
    // +22. That puts the thumbnail at +30.
    for (const uint32_t n : {72, 1, 1, 50, 4, 1}) {
        exif.U32(n);
    }
    exif.Value({7, 8, 9});
    return exif.Finish();
}

// The copy is gone on return while the tests look at the info afterwards, so nothing in the info
// may point into the buffer.
bool Read(CJpegExif& reader, const Bytes& data) {
    // A buffer of just this size lets the sanitizer see a read beyond it.
    const auto pData = std::make_unique<uint8_t[]>(data.size());
    std::copy(data.begin(), data.end(), pData.get());
    return reader.ReadJpegBuffer(pData.get(), data.size());
}

TEST(JpegExifTest, ReadsTheTagsInBothByteOrders) {
    for (const bool bBigEndian : {false, true}) {
        CJpegExif reader;
        ASSERT_TRUE(Read(reader, Jpeg()
                                     .Add(0xE0, Text("JFIF"))
                                     .Add(0xE1, Text("http://"))
                                     .Add(0xE1, CameraExif(bBigEndian))
                                     .Add(0xC0, {8, 0x01, 0x20, 0x02, 0x80, 3})
                                     .Finish()));
        const JPEG_IMAGE_INFO& info = reader.GetInfo();
        EXPECT_TRUE(info.bExif) << reader.GetErrorText();
        EXPECT_EQ(info.nHeight, 0x120);
        EXPECT_EQ(info.nWidth, 0x280);
        EXPECT_EQ(info.nIsColor, 1);
        EXPECT_EQ(info.nProcess, 0xC0);
        EXPECT_STREQ(info.szCameraMake, "Maker");
        EXPECT_EQ(info.nOrientation, 6);
        EXPECT_FLOAT_EQ(info.fXResolution, 72);
        // Unit 3 stands for centimetres, and 1 / 2.54 inch is 0.3937008.
        EXPECT_FLOAT_EQ(info.fResolutionUnit, 0.3937008F);
        EXPECT_FLOAT_EQ(info.fExposureTime, 0.02F);
        EXPECT_FLOAT_EQ(info.fApertureFNumber, 4);
        EXPECT_EQ(info.nISOequivalent, 400);
        EXPECT_EQ(info.nFlashUsed, 1);
        EXPECT_FLOAT_EQ(info.fCCDWidth, 640.0F / 72);
        EXPECT_EQ(Bytes(info.thumbnail.begin(), info.thumbnail.end()), (Bytes{7, 8, 9}));
    }
}

TEST(JpegExifTest, UserCommentComesWithItsLength) {
    const auto read = [](const Bytes& comment) {
        CJpegExif reader;
        EXPECT_TRUE(Read(reader, Jpeg().Add(0xE1, UserComment(comment)).Add(0xFE, Text("other")).Finish()));
        EXPECT_TRUE(reader.GetInfo().bExif) << reader.GetErrorText();
        return std::string(reader.GetInfo().szComment, reader.GetInfo().nCommentLength);
    };
    // The explicit length keeps the zero bytes, which a plain C string would end at. The 8-byte
    // ASCII prefix is taken off the comment, the UNICODE one stays on.
    const std::string strBinary("\x01\0\x02\xFF\0", 5);
    EXPECT_EQ(read(Text(std::string("ASCII\0\0\0", 8) + strBinary)), strBinary);
    EXPECT_EQ(read(Text(std::string("UNICODE\0", 8) + strBinary)), std::string("UNICODE\0", 8) + strBinary);
    EXPECT_EQ(read(Bytes(65000, 'x')), std::string(65000, 'x'));
}

TEST(JpegExifTest, KeepsTheFirstCommentSection) {
    CJpegExif reader;
    ASSERT_TRUE(Read(reader, Jpeg().Add(0xFE, Text("a\r\nb\rc\td\x01")).Add(0xFE, Text("second")).Finish()));
    // A CR before LF is dropped, a lone CR and other control characters become '?', and tabs stay.
    // The second read reuses the reader, so it also shows that the first comment is not kept.
    EXPECT_STREQ(reader.GetInfo().szComment, "a\nb?c\td?");
    ASSERT_TRUE(Read(reader, Jpeg().Add(0xFE, Bytes(20000, 'x')).Finish()));
    EXPECT_EQ(reader.GetInfo().szComment, std::string(20000, 'x'));
}

TEST(JpegExifTest, StopsAtTheImageDataOrAtAnError) {
    struct Case {
        const char* szName;
        Bytes data;
        bool bGood;
        const char* szError;
    };
    const auto sections = [](int32_t n) {
        Jpeg jpeg;
        while (n-- > 0) {
            jpeg.Add(0xDB, {1});
        }
        return jpeg.Finish();
    };
    // The last 0xFF belongs to the marker itself, but the limit counts it too: six in a row pass
    // and seven do not.
    const auto padded = [](size_t n) {
        Bytes data{0xFF, 0xD8};
        data.insert(data.end(), n, 0xFF);
        data.insert(data.end(), {0xDA, 0, 2});
        return data;
    };
    Bytes late = Jpeg().Finish();
    const Bytes exif = Jpeg().Add(0xE1, CameraExif(false)).GetData();
    // The first two bytes are left out, so the Exif section follows the scan header directly, with
    // no second start of image.
    late.insert(late.end(), exif.begin() + 2, exif.end());

    // A false result comes with an empty error text where the data just isn't a usable JPEG. In
    // the cut section, length 9 promises 7 bytes of data and only one is there.
    const Case cases[] = {
        {"empty", {}, false, ""},
        {"no JPEG", Text("GIF89a"), false, ""},
        {"20 sections", sections(20), true, ""},
        {"21 sections", sections(21), false, "Too many sections in jpg file"},
        {"6 padding bytes", padded(6), true, ""},
        {"7 padding bytes", padded(7), false, ""},
        {"end of image", {0xFF, 0xD8, 0xFF, 0xD9}, false, ""},
        {"length below 2", {0xFF, 0xD8, 0xFF, 0xDB, 0, 1}, false, "invalid marker"},
        {"cut section", {0xFF, 0xD8, 0xFF, 0xDB, 0, 9, 1}, false, "Premature end of file?"},
        {"Exif behind the image data", late, true, ""},
    };
    for (const Case& test : cases) {
        CJpegExif reader;
        EXPECT_EQ(Read(reader, test.data), test.bGood) << test.szName;
        EXPECT_STREQ(reader.GetErrorText(), test.szError) << test.szName;
        EXPECT_FALSE(reader.GetInfo().bExif) << test.szName;
    }
}

TEST(JpegExifTest, DamagedExifLeavesTheRestReadable) {
    const auto error = [](const Bytes& exif) {
        CJpegExif reader;
        EXPECT_TRUE(Read(reader, Jpeg().Add(0xE1, exif).Add(0xC0, {8, 0, 1, 0, 1, 1}).Finish()));
        EXPECT_FALSE(reader.GetInfo().bExif);
        EXPECT_EQ(reader.GetInfo().nHeight, 1);
        return std::string(reader.GetErrorText());
    };
    const auto one = [](uint16_t nTag, uint16_t nFormat, uint32_t nCount, uint32_t nValue, uint32_t nNext = 0) {
        Exif exif(true);
        exif.U16(1);
        exif.Entry(nTag, nFormat, nCount, nValue);
        exif.U32(nNext);
        return exif.Finish();
    };
    EXPECT_EQ(error(one(271, 2, 100, 8)), "Illegal pointer offset value in EXIF.");
    // Added in 32 bits, 0xFFFFFFF0 + 100 wraps to 84, so a check of the sum alone would see a
    // small number.
    EXPECT_EQ(error(one(271, 2, 100, 0xFFFFFFF0)), "Illegal pointer offset value in EXIF.");
    // 0x20000001 values of 8 bytes wrap to 8 bytes in 32 bits, and these would fit into the 26
    // bytes behind the prefix.
    EXPECT_EQ(error(one(271, 12, 0x20000001, 8)), "Illegal pointer offset value in EXIF.") << "8 bytes in 32 bits";
    EXPECT_EQ(error(one(271, 13, 1, 0)), "Illegal format code in EXIF dir");
    EXPECT_EQ(error(one(34665, 4, 1, 5000)), "Illegal subdirectory link");
    EXPECT_EQ(error(one(34665, 4, 1, 8)), "Too many directories in EXIF.") << "links to itself";
    EXPECT_EQ(error(one(274, 3, 1, 1, 8)), "Too many directories in EXIF.") << "goes on with itself";
}

TEST(JpegExifTest, ReadsAFileAsItReadsABuffer) {
    const Bytes data = Jpeg().Add(0xE1, CameraExif(true)).Finish();
    std::FILE* pFile = std::tmpfile();
    ASSERT_TRUE(pFile);
    std::fwrite(data.data(), 1, data.size(), pFile);
    // Going from writing to reading on one stream needs a positioning call, and the reader has to
    // start at the first byte.
    std::rewind(pFile);
    CJpegExif reader;
    EXPECT_TRUE(reader.ReadJpegFile(pFile));
    EXPECT_TRUE(reader.GetInfo().bExif);
    std::fclose(pFile);
}

// Under the address sanitizer this finds every read outside the picture.
TEST(JpegExifTest, SurvivesRandomDamage) {
    // The fixed seed and the plain remainder below make a failure come back with the same bytes in
    // every run. The argument of below must not be 0.
    std::mt19937 random(20240506);
    const auto below = [&random](size_t n) { return random() % n; };
    const Bytes comment = UserComment(Text({"ASCII\0\0\0text", 12}));
    for (int32_t i = 0; i < 20000; ++i) {
        Bytes data = Jpeg()
                         .Add(0xE1, CameraExif(i % 2 == 0))
                         .Add(0xE1, comment)
                         .Add(0xFE, Text("a\r\nb"))
                         .Add(0xC0, {8, 0, 1, 0, 1, 1})
                         .Finish();
        for (size_t n = 1 + below(8); n > 0; --n) {
            // The first two bytes stay intact so that the reader gets past the start of image.
            // Half of the damage is 0xFF, which begins a marker.
            data[2 + below(data.size() - 2)] = below(2) ? static_cast<uint8_t>(random()) : uint8_t{0xFF};
        }
        if (below(4) == 0) data.resize(below(data.size()));
        CJpegExif reader;
        Read(reader, data);
        const auto thumbnail = reader.GetInfo().thumbnail;
        // The sum can't exceed this bound; what counts is that it touches each thumbnail byte, so
        // that the sanitizer sees a range that is wrong.
        ASSERT_LE(std::accumulate(thumbnail.begin(), thumbnail.end(), size_t{0}), thumbnail.size() * 255);
        ASSERT_LE(reader.GetInfo().nCommentLength, JPEG_IMAGE_INFO::kMaxComment);
    }
}

}  // namespace
