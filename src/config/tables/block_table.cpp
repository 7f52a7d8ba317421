#include "config/tables/block_table.h"

#include <arpa/inet.h>

#include <bit>
#include <cstring>
#include <string>

#include "runtime/address.h"
#include "runtime/text.h"

namespace {

// --- Numbers

uint32_t LoadNumber(const uint8_t* pPlace, size_t nWidth) {
    uint32_t nValue = 0;
    std::memcpy(&nValue, pPlace, nWidth);
    return nValue;
}

uint32_t ExtendSign(uint32_t nValue, size_t nWidth) {
    const size_t nUnused = 32 - 8 * nWidth;
    return static_cast<uint32_t>(static_cast<int32_t>(nValue << nUnused) >> nUnused);
}

void ReadNumber(const CBlockField& row, uint32_t nContext, const uint8_t* pPlace, char* pField) {
    uint32_t nValue = LoadNumber(pPlace, row.nWidth);
    if (row.nMask != 0) {
        nValue = (nValue & row.nMask) >> std::countr_zero(row.nMask);
    } else if (row.bSigned) {
        nValue = ExtendSign(nValue, row.nWidth);
    }
    StoreInteger(row.member, pField, row.pRead ? row.pRead(nValue, nContext).value_or(0) : nValue);
}

bool WriteNumber(const CBlockField& row, uint32_t nContext, uint8_t* pPlace, const char* pField) {
    if (row.bRead) {
        char shown[sizeof(uint32_t)];
        ReadNumber(row, nContext, pPlace, shown);
        if (std::memcmp(shown, pField, row.member.nSize) == 0) return true;
    }
    uint32_t nValue = LoadInteger(row.member, pField);
    if (row.pWrite) {
        const std::optional<uint32_t> mapped = row.pWrite(nValue, nContext);
        if (!mapped) return false;
        nValue = *mapped;
    }
    if (row.bTruth) nValue = nValue != 0;
    if (row.nMask != 0) {
        const uint32_t nOthers = LoadNumber(pPlace, row.nWidth) & ~row.nMask;
        nValue = nOthers | (nValue << std::countr_zero(row.nMask) & row.nMask);
    }
    std::memcpy(pPlace, &nValue, row.nWidth);
    return true;
}

// --- Texts

std::string_view TextInBlock(const CBlockField& row, const uint8_t* pPlace) {
    return FieldText(reinterpret_cast<const char*>(pPlace), row.nWidth);
}

void WriteText(const CBlockField& row, uint8_t* pPlace, const char* szField) {
    const std::string_view strText = FieldText(szField, row.member.nSize);
    std::string strShown(row.member.nSize, '\0');
    strShown.resize(SafeStrCopy(strShown.data(), TextInBlock(row, pPlace), strShown.size()));
    if (strShown == strText) return;
    std::memset(pPlace, 0, row.nWidth);
    AnsiToUtf8(strText.data(), strText.size(), reinterpret_cast<char*>(pPlace), row.nWidth - (row.bTerminated ? 1 : 0));
}

void ReadAddress(const CBlockField& row, const uint8_t* pPlace, char* szField) {
    SafeStrCopy(szField, Ipv4ToText(LoadNumber(pPlace, row.nWidth)), row.member.nSize);
}

bool WriteAddress(const CBlockField& row, uint8_t* pPlace, const char* szField) {
    const std::string strText(FieldText(szField, row.member.nSize));
    std::memset(pPlace, 0, row.nWidth);
    return strText.empty() || inet_pton(AF_INET, strText.c_str(), pPlace) == 1;
}

// --- Elements

CBlockRows InnerRows(const CBlockField& row, uint32_t nContext) {
    CBlockRows rows = row.inner;
    rows.nContext = nContext;
    return rows;
}

void ReadElement(const CBlockField& row, uint32_t nContext, std::span<const uint8_t> place, char* pField) {
    switch (row.eForm) {
        case CBlockField::kNumber:
            ReadNumber(row, nContext, place.data(), pField);
            break;
        case CBlockField::kText:
            SafeStrCopy(pField, TextInBlock(row, place.data()), row.member.nSize);
            break;
        case CBlockField::kRaw:
            std::memcpy(pField, place.data(), row.nWidth);
            break;
        case CBlockField::kAddress:
            ReadAddress(row, place.data(), pField);
            break;
        case CBlockField::kStructure:
            ReadRows(place, pField, InnerRows(row, nContext));
            break;
    }
}

bool WriteElement(const CBlockField& row, uint32_t nContext, std::span<uint8_t> place, const char* pField) {
    if (row.bIfSet && *pField == '\0') return true;
    switch (row.eForm) {
        case CBlockField::kNumber:
            return WriteNumber(row, nContext, place.data(), pField);
        case CBlockField::kText:
            WriteText(row, place.data(), pField);
            break;
        case CBlockField::kRaw:
            std::memcpy(place.data(), pField, row.nWidth);
            break;
        case CBlockField::kAddress:
            return WriteAddress(row, place.data(), pField);
        case CBlockField::kStructure:
            return WriteRows(place, pField, InnerRows(row, nContext));
    }
    return true;
}

}  // namespace

bool ReadRows(std::span<const uint8_t> block, void* pStructure, const CBlockRows& rows) {
    if (block.size() < rows.nSize) return false;
    for (const CBlockField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bRead) continue;
        char* pField = static_cast<char*>(pStructure) + row.member.nOffset;
        for (size_t i = 0; i < row.member.nCount; ++i, pField += row.member.nSize)
            ReadElement(row, rows.nContext, block.subspan(row.nPlace + i * row.nStride, row.nWidth), pField);
    }
    return true;
}

bool WriteRows(std::span<uint8_t> block, const void* pStructure, const CBlockRows& rows) {
    if (block.size() < rows.nSize) return false;
    for (const CBlockField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bWritten) continue;
        const char* pField = static_cast<const char*>(pStructure) + row.member.nOffset;
        for (size_t i = 0; i < row.member.nCount; ++i, pField += row.member.nSize)
            if (!WriteElement(row, rows.nContext, block.subspan(row.nPlace + i * row.nStride, row.nWidth), pField))
                return false;
    }
    return true;
}
