// The functions that the finished library offers, held against the list of them.
#include <elf.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <map>
#include <set>
#include <sstream>
#include <string>

namespace {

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
            const bool bSection = ELF64_ST_TYPE(symbol.st_info) == STT_SECTION;  // some linkers list those, too
            if (symbol.st_shndx != SHN_UNDEF && !bSection) names.insert(strFile.c_str() + nNames + symbol.st_name);
        }
    }
    return names;
}

// The number of arguments of each function that a public header declares.
std::map<std::string, size_t> ReadDeclarations() {
    std::map<std::string, size_t> functions;
    for (const auto& header : std::filesystem::directory_iterator(QVNET_HEADERS)) {
        const std::string strText = ReadFile(header.path().c_str());
        for (size_t nAt = 0; (nAt = strText.find("\nQVNET_API ", nAt)) != std::string::npos; ++nAt) {
            const size_t nOpen = strText.find('(', nAt);
            const size_t nName = strText.find_last_of(" *", nOpen) + 1;
            const std::string strArguments = strText.substr(nOpen + 1, strText.find(')', nOpen) - nOpen - 1);
            functions[strText.substr(nName, nOpen - nName)] =
                strArguments == "void" ? 0 : std::ranges::count(strArguments, ',') + 1;
        }
    }
    return functions;
}

TEST(Exports, AreThoseOfTheList) {
    std::set<std::string> exported = ReadSymbols(ReadFile(QVNET_LIBRARY));
    std::map<std::string, size_t> declared = ReadDeclarations();
    std::istringstream list(ReadFile(QVNET_EXPORTS));
    for (std::string strLine; std::getline(list, strLine);) {
        if (strLine.starts_with('#')) continue;
        std::istringstream fields(strLine);
        std::string strName, strServer;
        size_t nArguments = 0;
        fields >> strName >> strServer >> nArguments;
        EXPECT_EQ(exported.erase(strName), 1U) << strName << " isn't exported";
        const auto declaration = declared.extract(strName);
        EXPECT_TRUE(declaration && declaration.mapped() == nArguments)
            << strName << " isn't declared with " << nArguments;
    }
    EXPECT_THAT(exported, testing::IsEmpty()) << "are exported, but not on the list";
    EXPECT_THAT(declared, testing::IsEmpty()) << "are declared, but not on the list";
}

}  // namespace
