#include "config/state/xml_log.h"

#include <tinyxml.h>

#include <algorithm>
#include <cctype>
#include <charconv>
#include <string_view>

#include "runtime/data_center_ex.h"
#include "runtime/date_time.h"
#include "runtime/error_codes.h"
#include "runtime/text.h"

static_assert(sizeof(XmlLogRecord) == 32);

namespace {

constexpr size_t kNone = std::string_view::npos;

bool IsElement(char cFirst) {
    const auto nFirst = static_cast<uint8_t>(cFirst);
    return std::isalpha(nFirst) != 0 || nFirst == '_' || nFirst >= 127;
}

// Behind the ">" of a tag. Only elements have quoted values, which may contain one.
size_t FindTagEnd(std::string_view strXml, size_t nTag) {
    if (!IsElement(strXml[nTag + 1])) return strXml.find('>', nTag);
    size_t nEnd = strXml.find_first_of("\"'>", nTag);
    while (nEnd != kNone && strXml[nEnd] != '>') {
        const size_t nQuote = strXml.find(strXml[nEnd], nEnd + 1);
        nEnd = nQuote == kNone ? kNone : strXml.find_first_of("\"'>", nQuote + 1);
    }
    return nEnd;
}

// What is no element, but may look as if it contained some.
size_t FindOpaqueEnd(std::string_view strXml, size_t nTag) {
    const std::string_view strRest = strXml.substr(nTag);
    if (strRest.starts_with("<!--")) return strXml.find("-->", nTag + 4);
    if (strRest.starts_with("<![CDATA[")) return strXml.find("]]>", nTag + 9);
    return nTag;
}

// TinyXML calls itself for each level, so a text could exhaust the stack. This goes through it as TinyXML does:
// wherever the two saw different tags, levels could be hidden.
bool IsShallow(std::string_view strXml) {
    constexpr int32_t kMostLevels = 64;
    int32_t nLevel = 0;
    for (size_t nTag = strXml.find('<'); nTag != kNone && nTag + 1 < strXml.size(); nTag = strXml.find('<', nTag + 1)) {
        const size_t nOpaque = FindOpaqueEnd(strXml, nTag);
        if (nOpaque != nTag) {
            nTag = nOpaque;
            if (nTag == kNone) break;
            continue;
        }
        const char cFirst = strXml[nTag + 1];
        if (cFirst == '?') return false;  // these have rules of their own
        nTag = FindTagEnd(strXml, nTag);
        if (nTag == kNone) break;
        if (cFirst == '/') nLevel = std::max(nLevel - 1, 0);
        if (IsElement(cFirst) && strXml[nTag - 1] != '/' && ++nLevel > kMostLevels) return false;
    }
    return true;
}

// The text behind its declaration.
std::string_view SkipDeclaration(std::string_view strXml) {
    const size_t nFirst = strXml.find('<');
    if (nFirst == kNone || !strXml.substr(nFirst).starts_with("<?")) return strXml;
    const size_t nEnd = strXml.find("?>", nFirst);
    return nEnd == kNone ? std::string_view() : strXml.substr(nEnd + 2);
}

std::string_view GetAttribute(const TiXmlElement& element, const char* szName) {
    const char* const szValue = element.Attribute(szName);
    return szValue ? szValue : "";
}

void ReadHexBytes(std::string_view strDigits, std::span<uint8_t> bytes) {
    for (uint8_t& nByte : bytes) {
        const std::string_view strByte = strDigits.substr(0, 2);
        if (std::from_chars(strByte.data(), strByte.data() + strByte.size(), nByte, 16).ec != std::errc()) return;
        strDigits.remove_prefix(strByte.size());
    }
}

XmlLogRecord MakeRecord(const TiXmlElement& element) {
    constexpr size_t kContextBytes = 8;
    XmlLogRecord record{};
    const std::string_view strTime = GetAttribute(element, "time");
    ParseDateTimeToPacked(strTime.data(), static_cast<int32_t>(strTime.size()), record.dwTime);
    record.wType = static_cast<uint16_t>(TextToInt(GetAttribute(element, "type")));
    record.wData = static_cast<uint16_t>(TextToInt(GetAttribute(element, "data")));
    SafeStrCopy(record.szUser, GetAttribute(element, "username"));
    const TiXmlNode* const pText = element.FirstChild();
    if (pText) ReadHexBytes(pText->ValueStr(), std::span(record.byContext).first(kContextBytes));
    return record;
}

}  // namespace

uint32_t ParseXmlLog(const std::string& strXml, std::span<XmlLogRecord> records, uint32_t& nCount) {
    nCount = 0;
    const std::string strElements(SkipDeclaration(strXml.c_str()));
    if (!IsShallow(strElements)) return QVNET_ERROR_WRONG_ANSWER;
    TiXmlDocument document;
    document.Parse(strElements.c_str(), nullptr, TIXML_ENCODING_UTF8);
    for (const TiXmlElement* pResult = document.FirstChildElement("result"); pResult;
         pResult = pResult->NextSiblingElement("result")) {
        if (nCount >= records.size()) {
            CSDKDataCenterEx::SetLastError(QVNET_ERROR_BUFFER_TOO_SMALL);
            break;
        }
        records[nCount++] = MakeRecord(*pResult);
    }
    return kSuccess;
}
