// Splits the text records of device configuration into tokens.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

class CStrParse {
  public:
    void SetSeparator(std::string_view strSeparator) { m_strSeparator = strSeparator; }  // ":" unless set
    void SetTrim(bool bTrim) { m_bTrim = bTrim; }  // tokens are trimmed unless cleared

    // Splits a text; false when it gives no token. "a::b" at ":" gives a, an empty token and b; "a:" gives a and an
    // empty token.
    bool SetText(std::string_view strText);

    int32_t GetCount() const { return static_cast<int32_t>(m_tokens.size()); }
    // Token nIndex, or the next one in sequence below 0. Empty beyond the last one.
    std::string GetString(int32_t nIndex = -1);
    int32_t GetInt(int32_t nIndex = -1);

  private:
    std::string m_strSeparator = ":";
    bool m_bTrim = true;
    size_t m_nNext = 0;
    std::vector<std::string> m_tokens;
};
