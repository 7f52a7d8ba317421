// Text: bounded copies, trimming, splitting, and small checks.
//
// The local code page is UTF-8. A text of a public structure is filled by SafeStrCopy, which always terminates and
// never cuts a character in half.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstring>
#include <string>
#include <string_view>
#include <type_traits>

// Copies at most nDstSize - 1 bytes and a terminator. Returns the number of bytes copied without it. A null source
// gives an empty text; a null destination or a size of 0 does nothing.
size_t SafeStrCopy(char* szDst, const char* szSrc, size_t nDstSize);
size_t SafeStrCopy(char* szDst, std::string_view strSrc, size_t nDstSize);
// Takes at most nSrcLen bytes of the source.
size_t SafeStrCopyN(char* szDst, size_t nDstSize, const char* szSrc, size_t nSrcLen);

// What stands in a text field that may be full, without a terminator.
inline std::string_view FieldText(const char* szField, size_t nWidth) {
    return {szField, strnlen(szField, nWidth)};
}
template <size_t N>
std::string_view FieldText(const char (&szField)[N]) {
    return FieldText(szField, N);
}

// Fills a whole text field. A source that is a field itself is read no further than its width.
template <size_t N, typename Source = std::string_view>
size_t SafeStrCopy(char (&szField)[N], const Source& source) {
    if constexpr (std::is_array_v<Source>) {
        return SafeStrCopy(szField, FieldText(source), N);
    } else {
        return SafeStrCopy(szField, source, N);
    }
}

// Between the devices' UTF-8 and the local code page. The first fills a text for the application and always terminates
// it. The second fills a field of a frame, which may become full: it is terminated where there is room. Both cut
// between characters and return the bytes written without the terminator.
size_t Utf8ToAnsi(const char* szSrc, char* szDst, size_t nDstSize);
size_t AnsiToUtf8(const char* szSrc, size_t nSrcLen, char* szDst, size_t nDstSize);

// Splits a text at the first separator: piece before it, rest after it. Without one the piece is the whole text and
// the rest is empty. False for an empty text, which leaves both as they are. The rest may be the text itself.
bool SplitAtSeparator(std::string_view strText, std::string_view strSeparator, std::string_view& strPiece,
                      std::string_view& strRest);

// The text without blanks, tabs and line ends on both sides.
std::string_view TrimBlanks(std::string_view strText);

// The value that follows a key up to a terminator, as in "b=2;". Returns the position just after the key, or npos when
// either is missing or the value doesn't fit; szOut is filled with zeros first.
size_t FindKeyValue(std::string_view strText, std::string_view strKey, std::string_view strTerminator, char* szOut,
                    size_t nOutSize);

// A decimal number as atoi reads it: blanks, a sign, digits; 0 when there are none. Saturates instead of overflowing.
int32_t TextToInt(std::string_view strText);

// Eight hexadecimal digits, or letters and digits of any other number. The empty text is valid.
bool IsValidDeviceSerial(std::string_view strSerial);

// Counts up from 0 for the whole process: ids of requests and messages.
uint32_t NextSequenceNo();

// A new GUID, as "xxxxxxxx-xxxx-xxxx-xxxx-xxxxxxxxxxxx" in lower case.
std::string MakeGuidText();

// Colours of analytics records: 1 white, 2 gray, ... 10 black; 0 for other texts.
int32_t ColorNameToIndex(std::string_view strName);
std::string ColorIndexToName(int32_t nCode, bool bCapital);

// Makes every folder of a path that does not exist yet. Both '/' and '\' separate folders. False when one can't be
// made, or for an empty path or one of 260 characters or more.
bool CreateDirectories(const char* szPath);
