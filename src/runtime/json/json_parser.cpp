#include "runtime/json/json_parser.h"

#include <charconv>
#include <cmath>
#include <cstdint>
#include <string>

namespace {

constexpr int kMaxDepth = 128;
constexpr size_t kMaxValues = 1000000;  // each takes fifty times the memory of its shortest text

bool IsHighSurrogate(uint32_t nCode) {
    return nCode >= 0xD800 && nCode < 0xDC00;
}
bool IsLowSurrogate(uint32_t nCode) {
    return nCode >= 0xDC00 && nCode < 0xE000;
}

void AppendUtf8(std::string& strText, uint32_t nCode) {
    const auto append = [&](uint32_t nByte) { strText += static_cast<char>(nByte); };
    if (nCode < 0x80) {
        append(nCode);
        return;
    }
    if (nCode < 0x800) {
        append(0xC0 | nCode >> 6);
    } else {
        if (nCode < 0x10000) {
            append(0xE0 | nCode >> 12);
        } else {
            append(0xF0 | nCode >> 18);
            append(0x80 | (nCode >> 12 & 0x3F));
        }
        append(0x80 | (nCode >> 6 & 0x3F));
    }
    append(0x80 | (nCode & 0x3F));
}

class CJsonReader {
  public:
    explicit CJsonReader(std::string_view strText) : m_pNext(strText.data()), m_pEnd(m_pNext + strText.size()) {}

    // Blanks before it are skipped.
    bool ReadValue(CJsonRef place, int nDepth) {
        if (++m_nValues > kMaxValues) return false;
        switch (Peek()) {
            case '{':
                return nDepth < kMaxDepth && ReadObject(place, nDepth + 1);
            case '[':
                return nDepth < kMaxDepth && ReadArray(place, nDepth + 1);
            case '"': {
                std::string_view strValue;
                if (!ReadString(strValue)) return false;
                place = strValue;
                return true;
            }
            case 't':
                place = true;
                return Take("true");
            case 'f':
                place = false;
                return Take("false");
            case 'n':
                return Take("null");
            default:
                return ReadNumber(place);
        }
    }

  private:
    // The next character that is no blank and in no comment, or 0 at the end.
    char Peek() {
        while (m_pNext != m_pEnd) {
            const char c = *m_pNext;
            if (c == '/') {
                if (!SkipComment()) return c;
            } else if (c == ' ' || c == '\n' || c == '\r' || c == '\t') {
                ++m_pNext;
            } else {
                return c;
            }
        }
        return 0;
    }

    bool SkipComment() {
        const std::string_view strRest = Rest();
        const bool bBlock = strRest.starts_with("/*");
        if (!bBlock && !strRest.starts_with("//")) return false;
        const size_t nEnd = bBlock ? strRest.find("*/", 2) : strRest.find_first_of("\r\n", 2);
        if (nEnd == std::string_view::npos) {
            m_pNext = m_pEnd;
        } else {
            m_pNext += nEnd + (bBlock ? 2 : 1);
        }
        return true;
    }

    std::string_view Rest() const { return {m_pNext, static_cast<size_t>(m_pEnd - m_pNext)}; }

    bool Take(std::string_view strToken) {
        if (!Rest().starts_with(strToken)) return false;
        m_pNext += strToken.size();
        return true;
    }

    bool TakeAfterBlanks(char c) {
        if (Peek() != c) return false;
        ++m_pNext;
        return true;
    }

    bool ReadObject(CJsonRef place, int nDepth) {
        ++m_pNext;
        place.SetObject();
        if (TakeAfterBlanks('}')) return true;
        do {
            std::string_view strName;
            if (Peek() != '"' || !ReadString(strName)) return false;
            const CJsonRef member = place[strName];
            if (!TakeAfterBlanks(':')) return false;
            if (!member.View().IsNull()) member.SetNull();  // a second one of this name
            if (!ReadValue(member, nDepth)) return false;
        } while (TakeAfterBlanks(','));
        return TakeAfterBlanks('}');
    }

    bool ReadArray(CJsonRef place, int nDepth) {
        ++m_pNext;
        place.SetArray();
        if (TakeAfterBlanks(']')) return true;
        do {
            if (!ReadValue(place.Append(), nDepth)) return false;
        } while (TakeAfterBlanks(','));
        return TakeAfterBlanks(']');
    }

    // The result holds until the next string is read.
    bool ReadString(std::string_view& strValue) {
        const char* pBegin = ++m_pNext;
        while (m_pNext != m_pEnd && *m_pNext != '"' && *m_pNext != '\\')
            ++m_pNext;
        if (m_pNext == m_pEnd) return false;
        strValue = {pBegin, static_cast<size_t>(m_pNext - pBegin)};
        return TakeQuote() || ReadRestOfString(strValue);
    }

    bool TakeQuote() {
        if (*m_pNext != '"') return false;
        ++m_pNext;
        return true;
    }

    // From the first escaped character on.
    bool ReadRestOfString(std::string_view& strValue) {
        m_strDecoded = strValue;
        while (m_pNext != m_pEnd) {
            const char c = *m_pNext++;
            if (c == '"') {
                strValue = m_strDecoded;
                return true;
            }
            if (c != '\\') {
                m_strDecoded += c;
            } else if (!ReadEscaped()) {
                return false;
            }
        }
        return false;
    }

    bool ReadEscaped() {
        static constexpr std::string_view kLetters = "\"\\/bfnrt";
        static constexpr std::string_view kPlain = "\"\\/\b\f\n\r\t";
        if (m_pNext == m_pEnd) return false;
        const char c = *m_pNext++;
        if (c == 'u') return ReadCodePoint();
        const size_t nAt = kLetters.find(c);
        if (nAt == std::string_view::npos) return false;
        m_strDecoded += kPlain[nAt];
        return true;
    }

    // Half a surrogate pair becomes U+FFFD, since UTF-8 has no form for it.
    bool ReadCodePoint() {
        uint32_t nCode = 0;
        if (!ReadHex(nCode)) return false;
        if (IsHighSurrogate(nCode)) {
            const char* pAfter = m_pNext;
            uint32_t nLow = 0;
            if (Take("\\u") && ReadHex(nLow) && IsLowSurrogate(nLow)) {
                nCode = 0x10000 + ((nCode & 0x3FF) << 10) + (nLow & 0x3FF);
            } else {
                m_pNext = pAfter;
            }
        }
        AppendUtf8(m_strDecoded, IsHighSurrogate(nCode) || IsLowSurrogate(nCode) ? 0xFFFD : nCode);
        return true;
    }

    bool ReadHex(uint32_t& nCode) {
        if (m_pEnd - m_pNext < 4) return false;
        const auto [pAfter, error] = std::from_chars(m_pNext, m_pNext + 4, nCode, 16);
        if (pAfter != m_pNext + 4) return false;
        m_pNext = pAfter;
        return true;
    }

    // Whole numbers stay whole as far as 64 bits go.
    bool ReadNumber(CJsonRef place) {
        int64_t nSigned = 0;
        const auto [pAfter, error] = std::from_chars(m_pNext, m_pEnd, nSigned);
        if (error == std::errc::invalid_argument) return false;
        const bool bWhole = pAfter == m_pEnd || (*pAfter != '.' && *pAfter != 'e' && *pAfter != 'E');
        if (bWhole && error == std::errc()) {
            m_pNext = pAfter;
            place = nSigned;
            return true;
        }
        uint64_t nUnsigned = 0;
        if (bWhole && std::from_chars(m_pNext, m_pEnd, nUnsigned).ec == std::errc()) {
            m_pNext = pAfter;
            place = nUnsigned;
            return true;
        }
        double fValue = 0;
        const auto result = std::from_chars(m_pNext, m_pEnd, fValue);
        if (result.ec != std::errc() || !std::isfinite(fValue)) return false;
        m_pNext = result.ptr;
        place = fValue;
        return true;
    }

    const char* m_pNext;
    const char* m_pEnd;
    size_t m_nValues = 0;
    std::string m_strDecoded;
};

}  // namespace

bool ParseJson(std::string_view strText, CJsonRef place) {
    return CJsonReader(strText).ReadValue(place, 0);
}
