/*
 * Checks ReadBlock and WriteBlock, which carry values between a block of bytes and a structure by
 * the rows of a BLOCK_TABLE. A row ties an offset in the block to a field, and the calls chained
 * to it change the width, the form or the direction. The tests read a prepared block, write it
 * back from changed fields and compare the bytes, so that a write outside its row shows. The guard
 * fields have no row and must keep their value.
 */
#include "config/tables/block_table.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <numeric>
#include <string>
#include <vector>

namespace {

using Bytes = std::vector<uint8_t>;

// Every byte differs from its neighbours, and none is 0.
Bytes MakePattern(size_t nSize) {
    Bytes block(nSize);
    // Byte n is 0x81 + n, so a value tells its offset: 0x89 comes from 8. This holds for blocks of
    // up to 127 bytes, as the next one would wrap to 0.
    std::iota(block.begin(), block.end(), uint8_t{0x81});
    return block;
}

// Keeps zero bytes, which a comparison as C strings would stop at. The range must lie within the
// block.
std::string TextAt(const Bytes& block, size_t nOffset, size_t nSize) {
    return {block.begin() + static_cast<ptrdiff_t>(nOffset), block.begin() + static_cast<ptrdiff_t>(nOffset + nSize)};
}

// --- Numbers

struct NUMBERS {
    uint8_t byOne;
    uint16_t wTwo;
    uint32_t dwFour;
    uint32_t dwNarrow;
    uint8_t byWide;
    int32_t nSigned;
    uint8_t byFlag;
    uint32_t dwLow;
    uint32_t dwMapped;
    uint32_t dwReadOnly;
    uint32_t dwGuard;
};

// Less5 serves reading and Plus5 writing: 0x91 at offset 16 reads as 0x8C, and a 7 is written as
// 12.
uint32_t Less5(uint32_t nValue) {
    return nValue - 5;
}
uint32_t Plus5(uint32_t nValue) {
    return nValue + 5;
}

// Without a width of its own, a row takes that of its field. Two rows share byte 15 and leave its
// two lowest bits to nobody; bytes 1, 17 and 20 to 23 have no row at all.
BLOCK_TABLE(Numbers, NUMBERS, 24) = {
    AT(0, byOne),
    AT(2, wTwo),
    AT(4, dwFour),
    AT(8, dwNarrow).U16(),
    AT(10, byWide).U32(),
    AT(14, nSigned).I8(),
    AT(15, byFlag).Bit(7),
    AT(15, dwLow).U8().Bits(0x7C),
    AT(16, dwMapped).U8().By<Less5, Plus5>(),
    AT(18, dwReadOnly).U16().ReadOnly(),
};

TEST(BlockTable, NumbersHaveTheWidthOfTheirRow) {
    Bytes block = MakePattern(24);
    block[14] = 0xFE;
    // With all bits set, Bit(7) gives 1, and the five bits of 0x7C are shifted down to 0x1F.
    block[15] = 0xFF;
    NUMBERS numbers{};
    ASSERT_TRUE(ReadBlock(block, numbers, kBlock<Numbers>));
    EXPECT_EQ(numbers.byOne, 0x81);
    EXPECT_EQ(numbers.wTwo, 0x8483);
    EXPECT_EQ(numbers.dwFour, 0x88878685U);
    EXPECT_EQ(numbers.dwNarrow, 0x8A89U);
    // The block has four bytes here, 0x8B to 0x8E with the lowest first, and the field keeps only
    // the lowest.
    EXPECT_EQ(numbers.byWide, 0x8B);
    EXPECT_EQ(numbers.nSigned, -2);
    EXPECT_EQ(numbers.byFlag, 1);
    EXPECT_EQ(numbers.dwLow, 0x1FU);
    EXPECT_EQ(numbers.dwMapped, 0x8CU);
    EXPECT_EQ(numbers.dwReadOnly, 0x9493U);
    EXPECT_EQ(numbers.dwGuard, 0U);

    // Some values are too large for their place: 0x10004 is cut to 4 in two bytes, and 0x21 to 1
    // in five bits.
    numbers = {.byOne = 1,
               .wTwo = 2,
               .dwFour = 3,
               .dwNarrow = 0x10004,
               .byWide = 5,
               .nSigned = -6,
               .byFlag = 0,
               .dwLow = 0x21,
               .dwMapped = 7,
               .dwReadOnly = 8,
               .dwGuard = 9};
    ASSERT_TRUE(WriteBlock(std::span(block), numbers, kBlock<Numbers>));
    // Byte 15 was 0xFF: bit 7 is cleared, the 1 goes to bit 2, and the two lowest bits stay, which
    // makes 0x07. The read-only bytes 0x93 and 0x94 stay as well.
    const Bytes expected = {1, 0x82, 2,    0,    3,  0,    0,    0,    4,    0,    5,    0,
                            0, 0,    0xFA, 0x07, 12, 0x92, 0x93, 0x94, 0x95, 0x96, 0x97, 0x98};
    EXPECT_EQ(block, expected);
}

TEST(BlockTable, TouchesNothingOfAShortBlock) {
    // One byte less than the table's 24. All rows would still fit, as the last one ends at 20, but
    // the size of the table decides.
    Bytes block = MakePattern(23);
    const Bytes before = block;
    NUMBERS numbers{};
    EXPECT_FALSE(ReadBlock(block, numbers, kBlock<Numbers>));
    EXPECT_FALSE(WriteBlock(std::span(block), numbers, kBlock<Numbers>));
    EXPECT_EQ(numbers.byOne, 0);
    EXPECT_EQ(block, before);
}

// --- Texts

struct TEXTS {
    char szText[8];
    char szShort[4];
    char szEnded[4];
    char chRaw[4];
    char szAddress[16];
    char szIfSet[16];
    uint32_t dwGuard;
};

BLOCK_TABLE(Texts, TEXTS, 32) = {
    AT(0, szText).Width(6), AT(6, szShort).Width(8),     AT(14, szEnded).Terminated(),
    AT(18, chRaw).Raw(),    AT(24, szAddress).Address(), AT(28, szIfSet).Address().IfSet(),
};

TEST(BlockTable, TextsKeepToTheirFields) {
    Bytes block(32);
    // Fills the fields without gaps: six bytes, eight, four with a final zero, and four raw ones
    // with zeros among them.
    std::memcpy(block.data(), "abcdefpqrstuvwxyz\0A\0B\0", 22);
    block[24] = 192, block[26] = 2, block[27] = 1;
    TEXTS texts{};
    ASSERT_TRUE(ReadBlock(block, texts, kBlock<Texts>));
    EXPECT_STREQ(texts.szText, "abcdef");
    EXPECT_STREQ(texts.szShort, "pqr");
    EXPECT_STREQ(texts.szEnded, "xyz");
    EXPECT_EQ(std::string(texts.chRaw, 4), std::string("A\0B\0", 4));
    EXPECT_STREQ(texts.szAddress, "192.0.2.1");
    EXPECT_STREQ(texts.szIfSet, "0.0.0.0");

    // What the application hasn't changed stays, also what it couldn't see.
    const Bytes before = block;
    // szShort holds only "pqr" of the eight bytes "pqrstuvw". Writing it back must not wipe out
    // the other five.
    ASSERT_TRUE(WriteBlock(std::span(block), texts, kBlock<Texts>));
    EXPECT_EQ(block, before);

    std::memcpy(texts.szText, "12345678", 8);  // full, and longer than the block's
    // A changed text replaces the whole field of eight bytes, so zeros follow "new" and nothing of
    // the old text remains.
    std::memcpy(texts.szShort, "new\0", 4);
    // Four characters fill the field, but a Terminated row keeps its last byte zero, so "123"
    // arrives.
    std::memcpy(texts.szEnded, "1234", 4);
    std::memcpy(texts.szAddress, "", 1);
    std::memcpy(texts.szIfSet, "", 1);
    // Shows the effect of IfSet: this byte is still there after the write, while the four bytes of
    // szAddress become zero.
    block[31] = 7;
    ASSERT_TRUE(WriteBlock(std::span(block), texts, kBlock<Texts>));
    // The last zero before "123" is spelled with three octal digits, or the escape would swallow
    // the digits that follow.
    EXPECT_EQ(TextAt(block, 0, 18), std::string("123456new\0\0\0\0\000123\0", 18));
    EXPECT_EQ(TextAt(block, 24, 8), std::string("\0\0\0\0\0\0\0\7", 8));
    EXPECT_EQ(texts.dwGuard, 0U);

    for (const char* szWrong : {"device", "1.2.3", "1.2.3.256", "1.2.3.4.5", " "}) {
        std::strncpy(texts.szAddress, szWrong, sizeof(texts.szAddress));
        EXPECT_FALSE(WriteBlock(std::span(block), texts, kBlock<Texts>)) << szWrong;
    }
}

// --- Structures and arrays

struct INNER {
    uint8_t byLevel;
    uint16_t wRate;
};
struct OUTER {
    uint32_t dwBytes[3];
    INNER inner[2][2];
    uint8_t byCells[2][3];
    uint8_t byTwo[4];
};

BLOCK_TABLE(Inner, INNER, 3) = {
    AT(1, wRate),
    AT(0, byLevel),
};
// The four inner structures lie at 4, 9, 14 and 19, each with three bytes used and two between
// that belong to no row. Of byTwo only the first two elements are in the block.
BLOCK_TABLE(Outer, OUTER, 34) = {
    AT(0, dwBytes).U8(),
    AT(4, inner).Of<Inner>().Every(5),
    AT(24, byCells),
    AT(30, byTwo).First(2),
};

TEST(BlockTable, ArraysFollowTheirStride) {
    const Bytes record = MakePattern(34);
    Bytes block = record;
    block.insert(block.end(), record.begin(), record.end());
    // The level of inner[0][1] in the second record, at 4 + 5. It breaks the pattern, so a read
    // from the first record would show.
    block[34 + 9] = 1;
    OUTER outer{};
    ASSERT_TRUE(ReadBlock(block, outer, kBlock<Outer>, 1));
    EXPECT_EQ(outer.dwBytes[2], 0x83U);
    EXPECT_EQ(outer.inner[0][1].byLevel, 1);
    EXPECT_EQ(outer.inner[1][1].wRate, 0x9695);  // at 4 + 3 * 5 + 1
    EXPECT_EQ(outer.byCells[1][2], 0x9E);
    EXPECT_THAT(outer.byTwo, testing::ElementsAre(0x9F, 0xA0, 0, 0));
    // Record 2 would start at byte 68, which is where the block ends.
    EXPECT_FALSE(ReadBlock(block, outer, kBlock<Outer>, 2));

    const Bytes before = block;
    ASSERT_TRUE(WriteBlock(std::span(block), outer, kBlock<Outer>, 1));
    EXPECT_EQ(block, before);
    // inner[1][0] is the third structure, at 4 + 2 * 5 = 14, so its rate lies at 15 with the low
    // byte first.
    outer.inner[1][0].wRate = 0x102;
    ASSERT_TRUE(WriteBlock(std::span(block), outer, kBlock<Outer>, 1));
    EXPECT_EQ(block[34 + 15], 2);
    EXPECT_EQ(block[34 + 16], 1);
    EXPECT_TRUE(std::equal(record.begin(), record.end(), block.begin()));
}

}  // namespace
