#include "config/tables/text_table.h"

#include <strings.h>

#include <algorithm>
#include <span>

#include "runtime/text.h"

namespace {

constexpr size_t kLongestNumber = 31;

uint32_t NumberOf(const CTextField& row, const std::string& strField, uint32_t nPresent) {
    if (row.pWords) {
        const std::span words(row.pWords, row.nWords);
        const auto it =
            std::ranges::find_if(words, [&](const char* szWord) { return strcasecmp(szWord, strField.c_str()) == 0; });
        return it == words.end() ? row.otherwise.value_or(nPresent) : static_cast<uint32_t>(it - words.begin());
    }
    const int32_t nValue = TextToInt(strField);
    return row.bFlag ? nValue != 0 : static_cast<uint32_t>(nValue);
}

std::string TextOf(const CTextField& row, const char* pField) {
    if (row.member.eKind == CMember::kText) return std::string(FieldText(pField, row.member.nSize));
    uint32_t nValue = LoadInteger(row.member, pField);
    if (row.bFlag) nValue = nValue != 0;
    if (row.pWords) return row.pWords[nValue < row.nWords ? nValue : 0];
    return std::to_string(static_cast<int32_t>(nValue));
}

// False for what has to fit and doesn't.
bool ReadField(const CTextField& row, const std::string& strField, char* pField) {
    if (row.member.eKind == CMember::kInteger) {
        if (row.bWhole && strField.size() > kLongestNumber) return false;
        StoreInteger(row.member, pField, NumberOf(row, strField, LoadInteger(row.member, pField)));
        return true;
    }
    if ((row.bWhole || row.bIfFits) && strField.size() >= row.member.nSize) return !row.bWhole;
    SafeStrCopy(pField, strField, row.member.nSize);
    return true;
}

std::string FieldOf(const CTextRows& rows, const std::string& strPiece) {
    return rows.bTrimmed ? std::string(TrimBlanks(strPiece)) : strPiece;
}

// Whether the structure holds what reading the field would give.
bool IsShown(const CTextField& row, const std::string& strField, const char* pField) {
    std::string strShown(row.member.nSize, '\0');
    ReadField(row, strField, strShown.data());
    return TextOf(row, strShown.data()) == TextOf(row, pField);
}

// Its end can run only into a separator that follows it: an outer one behind the last field of the record, and that of
// the fields wherever the record or the table goes on.
bool CanStand(const std::vector<std::string>& fields, size_t nPlace, const CTextRows& rows) {
    const std::string& strText = fields[nPlace];
    const auto isWhole = [&](std::string_view strSeparator, bool bFollows) {
        return strSeparator.empty() ||
               (bFollows ? IsOnePiece(strText, strSeparator) : strText.find(strSeparator) == std::string::npos);
    };
    const bool bLast = nPlace + 1 == fields.size();
    const bool bGoesOn = !bLast || std::ranges::any_of(std::span(rows.pFirst, rows.nCount),
                                                       [=](const CTextField& row) { return row.nPlace > nPlace; });
    return isWhole(rows.strFields, bGoesOn) && isWhole(rows.outer[0], bLast) && isWhole(rows.outer[1], bLast);
}

}  // namespace

bool ReadTextRows(std::string_view strRecord, void* pStructure, const CTextRows& rows) {
    const std::vector<std::string> fields = SplitText(strRecord, rows.strFields);
    for (const CTextField& row : std::span(rows.pFirst, rows.nCount)) {
        if (row.nPlace >= fields.size()) continue;
        char* const pField = static_cast<char*>(pStructure) + row.member.nOffset;
        if (!ReadField(row, FieldOf(rows, fields[row.nPlace]), pField)) return false;
    }
    return true;
}

bool WriteTextRows(std::string& strRecord, const void* pStructure, const CTextRows& rows, bool bAllFields) {
    std::vector<std::string> fields = SplitText(strRecord, rows.strFields);
    const size_t nPresent = fields.size();
    const auto fieldOf = [=](const CTextField& row) {
        return static_cast<const char*>(pStructure) + row.member.nOffset;
    };
    size_t nAll = nPresent;
    bool bGrows = bAllFields;
    for (const CTextField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bWritten || row.nPlace < nPresent) continue;
        nAll = std::max<size_t>(nAll, row.nPlace + 1);
        bGrows = bGrows || !IsShown(row, "", fieldOf(row));
    }
    if (bGrows) fields.resize(nAll);
    for (const CTextField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bWritten || row.nPlace >= fields.size()) continue;
        const std::string strField = FieldOf(rows, fields[row.nPlace]);
        const bool bLacking = row.nPlace >= nPresent || (bAllFields && strField.empty());
        if (!bLacking && IsShown(row, strField, fieldOf(row))) continue;
        fields[row.nPlace] = TextOf(row, fieldOf(row));
        if (!CanStand(fields, row.nPlace, rows)) return false;
    }
    // What was the last field has a separator behind it now.
    if (nPresent > 0 && fields.size() > nPresent && !IsOnePiece(fields[nPresent - 1], rows.strFields)) return false;
    strRecord = JoinText(fields, rows.strFields);
    return true;
}

void ReadKeyRows(std::string_view strLines, void* pStructure, const CTextRows& rows) {
    for (const CTextField& row : std::span(rows.pFirst, rows.nCount)) {
        const std::vector<std::string> values = FindKeyLines(strLines, row.strKey);
        if (!values.empty()) ReadField(row, values.front(), static_cast<char*>(pStructure) + row.member.nOffset);
    }
}

bool AppendKeyRows(std::string& strLines, const void* pStructure, const CTextRows& rows) {
    for (const CTextField& row : std::span(rows.pFirst, rows.nCount)) {
        if (!row.bWritten) continue;
        const std::string strValue = TextOf(row, static_cast<const char*>(pStructure) + row.member.nOffset);
        if (strValue.find_first_of(kKeyLineEnd) != std::string::npos) return false;
        strLines.append(row.strKey).append(":").append(strValue).append(kKeyLineEnd);
    }
    return true;
}

std::vector<std::string> FindKeyLines(std::string_view strLines, std::string_view strKey) {
    std::vector<std::string> values;
    for (const std::string& strLine : SplitText(strLines, kKeyLineEnd))
        if (strLine.find(':') == strKey.size() && strncasecmp(strLine.c_str(), strKey.data(), strKey.size()) == 0) {
            values.push_back(strLine.substr(strKey.size() + 1));
        }
    return values;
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
    if (nKey != 0 && !strText.substr(0, nKey).ends_with(kKeyLineEnd)) return false;
    const std::string_view strRest = strText.substr(nKey + strKey.size());
    if (!strRest.starts_with(':')) return false;
    strValue = strRest.substr(1, strRest.find(kKeyLineEnd) - 1);
    return true;
}
