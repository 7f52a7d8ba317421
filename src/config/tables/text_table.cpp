#include "config/tables/text_table.h"

#include <strings.h>

#include <algorithm>
#include <span>

#include "runtime/text.h"

namespace {

constexpr std::string_view kLineEnd = "\r\n";

uint32_t NumberOf(const CTextField& row, const std::string& strField, uint32_t nPresent) {
    if (row.pWords) {
        const std::span words(row.pWords, row.nWords);
        const auto it =
            std::ranges::find_if(words, [&](const char* szWord) { return strcasecmp(szWord, strField.c_str()) == 0; });
        return it == words.end() ? nPresent : static_cast<uint32_t>(it - words.begin());
    }
    const int32_t nValue = TextToInt(strField);
    return row.bFlag ? nValue != 0 : static_cast<uint32_t>(nValue);
}

std::string TextOf(const CTextField& row, uint32_t nValue) {
    if (row.pWords) return row.pWords[nValue < row.nWords ? nValue : 0];
    return std::to_string(row.bFlag ? nValue != 0 : static_cast<int32_t>(nValue));
}

// False for a text that has to fit and doesn't.
bool ReadField(const CTextField& row, const std::string& strField, char* pField) {
    if (row.member.eKind == CMember::kInteger) {
        StoreInteger(row.member, pField, NumberOf(row, strField, LoadInteger(row.member, pField)));
        return true;
    }
    if (row.bWhole && strField.size() >= row.member.nSize) return false;
    SafeStrCopy(pField, strField, row.member.nSize);
    return true;
}

// What the record is to have in place of its field.
std::string ChangeField(const CTextField& row, const std::string& strField, const char* pField) {
    if (row.member.eKind == CMember::kInteger) {
        const uint32_t nValue = LoadInteger(row.member, pField);
        const bool bSame = !strField.empty() && NumberOf(row, strField, ~nValue) == nValue;
        return bSame ? strField : TextOf(row, nValue);
    }
    std::string strShown(row.member.nSize, '\0');
    if (!ReadField(row, strField, strShown.data())) strShown.clear();
    const std::string strText(FieldText(pField, row.member.nSize));
    return strText == strShown.c_str() ? strField : strText;
}

}  // namespace

bool ReadTextRows(std::string_view strRecord, void* pStructure, const CTextRows& rows) {
    const std::vector<std::string> fields = SplitText(strRecord, rows.strFields);
    for (const CTextField& row : std::span(rows.pFirst, rows.nCount)) {
        if (row.nPlace >= fields.size()) continue;
        const std::string strField(TrimBlanks(fields[row.nPlace]));
        if (!ReadField(row, strField, static_cast<char*>(pStructure) + row.member.nOffset)) return false;
    }
    return true;
}

bool WriteTextRows(std::string& strRecord, const void* pStructure, const CTextRows& rows) {
    std::vector<std::string> fields = SplitText(strRecord, rows.strFields);
    for (const CTextField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bWritten) continue;
        if (row.nPlace >= fields.size()) fields.resize(row.nPlace + 1);
        const std::string strField(TrimBlanks(fields[row.nPlace]));
        std::string strNew = ChangeField(row, strField, static_cast<const char*>(pStructure) + row.member.nOffset);
        if (strNew == strField) continue;
        if (!IsOnePiece(strNew, rows.strFields) || !IsOnePiece(strNew, rows.strRecords)) return false;
        fields[row.nPlace] = std::move(strNew);
    }
    strRecord = JoinText(fields, rows.strFields);
    return true;
}

std::vector<std::string> SplitText(std::string_view strText, std::string_view strSeparator) {
    std::vector<std::string> pieces;
    if (strText.empty()) return pieces;
    size_t nStart = 0;
    for (size_t nEnd = 0; nEnd != std::string_view::npos; nStart = nEnd + strSeparator.size()) {
        nEnd = strText.find(strSeparator, nStart);
        pieces.emplace_back(strText.substr(nStart, nEnd == std::string_view::npos ? nEnd : nEnd - nStart));
    }
    return pieces;
}

std::string JoinText(const std::vector<std::string>& pieces, std::string_view strSeparator) {
    std::string strText;
    for (size_t i = 0; i < pieces.size(); ++i) {
        if (i > 0) strText += strSeparator;
        strText += pieces[i];
    }
    return strText;
}

bool IsOnePiece(std::string_view strText, std::string_view strSeparator) {
    if (strSeparator.empty()) return true;
    // Its end may form a separator with the one that follows.
    return (std::string(strText) += strSeparator).find(strSeparator) == strText.size();
}

bool SplitLines(std::string_view strText, std::string_view strKey, std::string_view& strValue) {
    const size_t nKey = strText.find(strKey);
    if (strKey.empty() || nKey == std::string_view::npos) return false;
    if (nKey != 0 && !strText.substr(0, nKey).ends_with(kLineEnd)) return false;
    const std::string_view strRest = strText.substr(nKey + strKey.size());
    if (!strRest.starts_with(':')) return false;
    strValue = strRest.substr(1, strRest.find(kLineEnd) - 1);
    return true;
}
