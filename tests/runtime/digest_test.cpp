#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <string>

#include "runtime/des.h"
#include "runtime/md5.h"

namespace {

std::string Hex(const uint8_t* pData, size_t nSize) {
    std::string strHex;
    for (size_t i = 0; i < nSize; ++i) {
        strHex += "0123456789abcdef"[pData[i] >> 4];
        strHex += "0123456789abcdef"[pData[i] & 15];
    }
    return strHex;
}

TEST(Md5, GivesTheDigestsOfTheRfc) {
    const std::pair<const char*, const char*> cases[] = {
        {"", "d41d8cd98f00b204e9800998ecf8427e"},
        {"a", "0cc175b9c0f1b6a831c399e269772661"},
        {"message digest", "f96b697d7cb7938d525a2f31aaf161d0"},
        {"ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789", "d174ab98d277d9f5a5611c2c9f419d9f"},
        {"12345678901234567890123456789012345678901234567890123456789012345678901234567890",
         "57edf4a22be3c955ac49da2e2107b67a"}};
    for (const auto& [szText, szDigest] : cases)
        EXPECT_EQ(Hex(MD5Digest(szText).data(), 16), szDigest);
}

TEST(Md5, TakesItsInputInAnyPieces) {
    for (size_t nSize = 0; nSize < 200; ++nSize) {
        const std::string strText(nSize, 'x');
        CMd5 md5;
        for (size_t nAt = 0, nPiece = 1; nAt < nSize; nAt += nPiece, nPiece = nPiece * 3 % 71) {
            md5.Update(strText.data() + nAt, std::min(nPiece, nSize - nAt));
        }
        EXPECT_EQ(md5.Final(), MD5Digest(strText)) << nSize;
    }
}

// The results come from a second implementation, written over whole numbers instead of bits. With the usual order of
// bits and the last exchange it gives the results of standard DES.
struct DesCase {
    std::string strKey;
    std::string strText;
    const char* szResult;
};

const DesCase kDesCases[] = {
    {"", std::string(8, '\0'), "acec93d9a7c03c98"},  // standard DES: 8ca64de9c1b123a7
    {"abc", std::string("admin\0\0\0", 8), "6b55c281b6acdc69"},
    {"12345678", "0123456789abcdef", "f8707db7bbddc58853f19f192ed74ca3"},
    {"\x80\xff\x01\x02\x03\x04\x05\x06", "\xf8\xf9\xfa\xfb\xfc\xfd\xfe\xff", "ceb979d426837339"},
    {"123456789", "0123456789abcdef", "55abeed46c5c8b2fe5b2daf6864cbb20"},
    {"0123456789abcdefXYZ", "0123456789abcdef", "c6d1458596c3a3aa269485565a6211ee"}};

TEST(Des, EnciphersAsDevicesExpect) {
    for (const DesCase& row : kDesCases) {
        // The last block counts whole, and the buffers may be one.
        uint8_t buffer[24];
        std::memset(buffer, 0xEE, sizeof(buffer));
        std::memcpy(buffer, row.strText.data(), row.strText.size());
        EXPECT_TRUE(DesEncrypt(buffer, buffer, row.strText.size() - 7, row.strKey.data(), row.strKey.size()));
        EXPECT_EQ(Hex(buffer, row.strText.size()), row.szResult);
        EXPECT_EQ(buffer[row.strText.size()], 0xEE);

        const CDes des(row.strKey);
        for (size_t i = 0; i < row.strText.size(); i += 8)
            des.DecryptBlock(buffer + i, buffer + i);
        EXPECT_EQ(std::memcmp(buffer, row.strText.data(), row.strText.size()), 0);
    }
}

TEST(Des, RefusesMissingArguments) {
    uint8_t block[8] = {};
    EXPECT_FALSE(DesEncrypt(nullptr, block, 8, "key", 3));
    EXPECT_FALSE(DesEncrypt(block, nullptr, 8, "key", 3));
    EXPECT_FALSE(DesEncrypt(block, block, 8, nullptr, 3));
    EXPECT_FALSE(DesEncrypt(block, block, 0, "key", 3));
    EXPECT_EQ(Hex(block, 8), "0000000000000000");
}

}  // namespace
