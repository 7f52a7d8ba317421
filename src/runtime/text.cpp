#include "runtime/text.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <bit>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <random>
#include <system_error>

namespace {

bool IsContinuation(char c) {
    return (static_cast<uint8_t>(c) & 0xC0) == 0x80;
}

size_t SequenceLength(char cFirst) {
    const int nOnes = std::countl_one(static_cast<uint8_t>(cFirst));
    return nOnes >= 2 && nOnes <= 4 ? static_cast<size_t>(nOnes) : 1;
}

// Where to cut a text that has more than nRoom bytes: there, or before the character that lies across.
size_t CutBetweenCharacters(const char* szText, size_t nRoom) {
    size_t nStart = nRoom;
    while (nStart > 0 && nRoom - nStart < 3 && IsContinuation(szText[nStart]))
        --nStart;
    return SequenceLength(szText[nStart]) > nRoom - nStart ? nStart : nRoom;
}

// Copies nLength bytes, or what fits of them, and returns their number. The texts may overlap.
size_t CopyCut(char* szDst, const char* szSrc, size_t nLength, size_t nRoom) {
    if (nLength > nRoom) nLength = CutBetweenCharacters(szSrc, nRoom);
    std::memmove(szDst, szSrc, nLength);
    return nLength;
}

constexpr std::array<std::string_view, 11> kColors = {"White", "Gray", "Yellow", "Pink",  "Red",  "Purple",
                                                      "Green", "Blue", "Brown",  "Black", "Other"};
constexpr size_t kNamedColors = 10;  // "Other" is written but not read

constexpr char ToLower(char c) {
    return c >= 'A' && c <= 'Z' ? static_cast<char>(c - 'A' + 'a') : c;
}

}  // namespace

size_t SafeStrCopy(char* szDst, const char* szSrc, size_t nDstSize) {
    if (!szDst || nDstSize == 0) return 0;
    // One byte more than fits tells a full field from a text that must be cut.
    const size_t nCopied = szSrc ? CopyCut(szDst, szSrc, strnlen(szSrc, nDstSize), nDstSize - 1) : 0;
    szDst[nCopied] = '\0';
    return nCopied;
}

size_t SafeStrCopy(char* szDst, std::string_view strSrc, size_t nDstSize) {
    return SafeStrCopyN(szDst, nDstSize, strSrc.data(), strSrc.size());
}

size_t SafeStrCopyN(char* szDst, size_t nDstSize, const char* szSrc, size_t nSrcLen) {
    if (!szDst || nDstSize == 0) return 0;
    const size_t nLength = szSrc ? strnlen(szSrc, std::min(nSrcLen, nDstSize)) : 0;
    const size_t nCopied = nLength > 0 ? CopyCut(szDst, szSrc, nLength, nDstSize - 1) : 0;
    szDst[nCopied] = '\0';
    return nCopied;
}

size_t Utf8ToAnsi(const char* szSrc, char* szDst, size_t nDstSize) {
    return SafeStrCopy(szDst, szSrc, nDstSize);
}

size_t AnsiToUtf8(const char* szSrc, size_t nSrcLen, char* szDst, size_t nDstSize) {
    if (!szDst || nDstSize == 0) return 0;
    const size_t nCopied = szSrc ? CopyCut(szDst, szSrc, strnlen(szSrc, nSrcLen), nDstSize) : 0;
    if (nCopied < nDstSize) szDst[nCopied] = '\0';
    return nCopied;
}

bool SplitAtSeparator(std::string_view strText, std::string_view strSeparator, std::string_view& strPiece,
                      std::string_view& strRest) {
    if (strText.empty()) return false;
    const size_t nFound = strSeparator.empty() ? std::string_view::npos : strText.find(strSeparator);
    strPiece = strText.substr(0, nFound);
    strRest = nFound == std::string_view::npos ? std::string_view() : strText.substr(nFound + strSeparator.size());
    return true;
}

std::string_view TrimBlanks(std::string_view strText) {
    constexpr std::string_view strBlanks = " \t\r\n";
    const size_t nFirst = strText.find_first_not_of(strBlanks);
    if (nFirst == std::string_view::npos) return {};
    return strText.substr(nFirst, strText.find_last_not_of(strBlanks) - nFirst + 1);
}

size_t FindKeyValue(std::string_view strText, std::string_view strKey, std::string_view strTerminator, char* szOut,
                    size_t nOutSize) {
    constexpr size_t nMissing = std::string_view::npos;
    if (!szOut || nOutSize == 0) return nMissing;
    std::memset(szOut, 0, nOutSize);

    const size_t nKey = strText.find(strKey);
    if (nKey == nMissing) return nMissing;
    const size_t nValue = nKey + strKey.size();
    const size_t nEnd = strText.find(strTerminator, nValue);
    if (nEnd == nMissing || nEnd - nValue >= nOutSize) return nMissing;
    strText.copy(szOut, nEnd - nValue, nValue);
    return nValue;
}

int32_t TextToInt(std::string_view strText) {
    strText.remove_prefix(std::min(strText.find_first_not_of(" \t\n\v\f\r"), strText.size()));
    const bool bNegative = strText.starts_with('-');
    if (bNegative || strText.starts_with('+')) strText.remove_prefix(1);

    constexpr int64_t nMax = std::numeric_limits<int32_t>::max();
    int64_t nValue = 0;
    for (const char c : strText) {
        if (c < '0' || c > '9') break;
        nValue = std::min(nValue * 10 + (c - '0'), nMax + 1);
    }
    return static_cast<int32_t>(bNegative ? -nValue : std::min(nValue, nMax));
}

bool IsValidDeviceSerial(std::string_view strSerial) {
    constexpr std::string_view strHexDigits = "0123456789abcdefABCDEF";
    constexpr std::string_view strLettersAndDigits = "0123456789abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ";
    const auto strAllowed = strSerial.size() == 8 ? strHexDigits : strLettersAndDigits;
    return strSerial.find_first_not_of(strAllowed) == std::string_view::npos;
}

uint32_t NextSequenceNo() {
    static std::atomic<uint32_t> nNext = 0;
    return nNext.fetch_add(1, std::memory_order_relaxed);
}

std::string MakeGuidText() {
    std::random_device random;
    uint32_t nWords[4];
    for (auto& nWord : nWords)
        nWord = random();
    nWords[1] = (nWords[1] & 0xFFFF0FFF) | 0x00004000;  // version 4: random
    nWords[2] = (nWords[2] & 0x3FFFFFFF) | 0x80000000;  // the usual variant

    char szGuid[37];
    std::snprintf(szGuid, sizeof(szGuid), "%08x-%04x-%04x-%04x-%04x%08x", nWords[0], nWords[1] >> 16,
                  nWords[1] & 0xFFFF, nWords[2] >> 16, nWords[2] & 0xFFFF, nWords[3]);
    return szGuid;
}

int32_t ColorNameToIndex(std::string_view strName) {
    if (strName.empty()) return 0;
    for (size_t i = 0; i < kNamedColors; ++i) {
        const auto strColor = kColors[i];
        const bool bInitial = strName[0] == strColor[0] || strName[0] == ToLower(strColor[0]);
        if (bInitial && strName.substr(1) == strColor.substr(1)) return static_cast<int32_t>(i) + 1;
    }
    return 0;
}

std::string ColorIndexToName(int32_t nCode, bool bCapital) {
    const bool bKnown = nCode >= 1 && nCode <= static_cast<int32_t>(kColors.size());
    std::string strName(bKnown ? kColors[static_cast<size_t>(nCode) - 1] : "Unknown");
    if (!bCapital) strName[0] = ToLower(strName[0]);
    return strName;
}

bool CreateDirectories(const char* szPath) {
    constexpr size_t nMaxPath = 260;
    const size_t nLength = szPath ? strnlen(szPath, nMaxPath) : 0;
    if (nLength == 0 || nLength == nMaxPath) return false;

    std::string strPath(szPath, nLength);
    std::replace(strPath.begin(), strPath.end(), '\\', '/');
    std::error_code error;
    std::filesystem::create_directories(strPath, error);
    return !error;
}
