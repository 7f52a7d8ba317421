// The functions that the finished library offers, held against the list of them.
#include <elf.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <fstream>
#include <set>
#include <sstream>
#include <string>

namespace {

// The servers whose functions are all there. One more goes in here when its last function arrives.
const std::set<std::string> kComplete = {"stub", "speech"};

std::string ReadFile(const char* szPath) {
    std::stringstream content;
    content << std::ifstream(szPath, std::ios::binary).rdbuf();
    return content.str();
}

template <class T>
T ReadAt(const std::string& strFile, size_t nOffset) {
    T value;
    std::memcpy(&value, strFile.substr(nOffset, sizeof(T)).data(), sizeof(T));
    return value;
}

// What the dynamic symbol table of a shared library defines.
std::set<std::string> ReadSymbols(const std::string& strFile) {
    std::set<std::string> names;
    const auto header = ReadAt<Elf64_Ehdr>(strFile, 0);
    const auto getSection = [&](size_t i) {
        return ReadAt<Elf64_Shdr>(strFile, header.e_shoff + i * header.e_shentsize);
    };
    for (size_t i = 0; i < header.e_shnum; ++i) {
        const Elf64_Shdr table = getSection(i);
        if (table.sh_type != SHT_DYNSYM) continue;
        const size_t nNames = getSection(table.sh_link).sh_offset;
        for (size_t nOffset = 0; nOffset < table.sh_size; nOffset += sizeof(Elf64_Sym)) {
            const auto symbol = ReadAt<Elf64_Sym>(strFile, table.sh_offset + nOffset);
            if (symbol.st_shndx != SHN_UNDEF) names.insert(strFile.c_str() + nNames + symbol.st_name);
        }
    }
    return names;
}

TEST(Exports, AreThoseOfTheList) {
    const std::set<std::string> exported = ReadSymbols(ReadFile(QVNET_LIBRARY));
    std::set<std::string> listed, missing;
    std::istringstream list(ReadFile(QVNET_EXPORTS));
    for (std::string strLine; std::getline(list, strLine);) {
        std::istringstream fields(strLine);
        std::string strName, strServer;
        fields >> strName >> strServer;
        listed.insert(strName);
        if (kComplete.count(strServer) != 0 && exported.count(strName) == 0) missing.insert(strName);
    }
    EXPECT_GT(listed.size(), 551U);
    EXPECT_THAT(missing, testing::IsEmpty());
    for (const std::string& strName : exported)
        EXPECT_EQ(listed.count(strName), 1U) << strName << " is exported, but not on the list";
}

}  // namespace
