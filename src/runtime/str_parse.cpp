#include "runtime/str_parse.h"

#include "runtime/text.h"

bool CStrParse::SetText(std::string_view strText) {
    m_nNext = 0;
    m_tokens.clear();
    if (m_strSeparator.empty()) return false;

    std::string_view strPiece;
    std::string_view strRest = strText;
    while (SplitAtSeparator(strRest, m_strSeparator, strPiece, strRest)) {
        m_tokens.emplace_back(m_bTrim ? TrimBlanks(strPiece) : strPiece);
    }
    if (strText.ends_with(m_strSeparator)) m_tokens.emplace_back();
    return !m_tokens.empty();
}

std::string CStrParse::GetString(int32_t nIndex) {
    const size_t nToken = nIndex < 0 ? m_nNext : static_cast<size_t>(nIndex);
    if (nToken >= m_tokens.size()) return {};
    m_nNext = nToken + 1;
    return m_tokens[nToken];
}

int32_t CStrParse::GetInt(int32_t nIndex) {
    return TextToInt(GetString(nIndex));
}
