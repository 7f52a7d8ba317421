#include "config/state/xml_log.h"

#include <tinyxml.h>

#include <charconv>
#include <cstring>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "runtime/data_center_ex.h"
#include "runtime/date_time.h"
#include "runtime/error_codes.h"
#include "runtime/text.h"

static_assert(sizeof(XmlLogRecord) == 32);

namespace {

constexpr size_t kNone = std::string_view::npos;

constexpr TiXmlEncoding kEncoding = TIXML_ENCODING_UTF8;

struct CXmlElement {
    std::string strName;
    std::map<std::string, std::string, std::less<>> attributes;
    std::optional<std::string> strFirstChild;  // its text, or the name of an element

    std::string GetAttribute(std::string_view strAttribute) const {
        const auto it = attributes.find(strAttribute);
        return it == attributes.end() ? "" : it->second;
    }
};

// TiXmlDocument calls itself for each level of a text, so that a device could exhaust the stack. This takes the same
// steps, made of TinyXML's own functions, and keeps the open elements in a list instead.
class CXmlReader : TiXmlDocument {
  public:
    // False for a text that is nested too deep. What follows a fault is left out.
    bool Read(std::string strText) {
        // Far more than are meant: a text that is no UTF-8 may hide the ends of its elements.
        constexpr size_t kMostLevels = 100000;
        strText.append(4, '\0');  // TinyXML steps over the end when it cuts through a character
        const char* p = SkipWhiteSpace(strText.c_str(), kEncoding);
        while (p && *p != '\0' && m_open.size() <= kMostLevels)
            p = SkipWhiteSpace(ReadNext(p), kEncoding);
        return m_open.size() <= kMostLevels;
    }
    // Those that stand in no other.
    const std::vector<CXmlElement>& GetElements() const { return m_elements; }

  private:
    // Each of these returns what is behind the piece that it has read, and null at a fault.

    const char* ReadNext(const char* p) {
        if (!m_open.empty() && *p != '<') return ReadContent(p);
        if (!m_open.empty() && p[1] == '/') return ReadEndTag(p);
        const std::unique_ptr<TiXmlNode> node(Identify(p, kEncoding));
        if (!node) return nullptr;
        if (node->ToElement()) return ReadStartTag(p);
        if (node->ToDeclaration()) {
            // TinyXML's own reading of one that is cut short ends the process, unless its distribution has mended it.
            p = std::strstr(p, "?>");
            return p ? p + 2 : nullptr;
        }
        p = node->Parse(p, nullptr, kEncoding);
        AddChild(node->ValueStr());
        return p;
    }

    const char* ReadContent(const char* p) {
        TiXmlText text("");
        p = text.Parse(p, nullptr, kEncoding);
        if (!TrimBlanks(text.ValueStr()).empty()) AddChild(text.ValueStr());
        return p;
    }

    const char* ReadStartTag(const char* p) {
        CXmlElement element;
        p = ReadName(SkipWhiteSpace(p + 1, kEncoding), &element.strName, kEncoding);
        p = ReadAttributes(p, element);
        AddChild(element.strName);
        if (m_open.empty()) m_elements.push_back(element);
        if (!p) return nullptr;
        if (*p == '/') return p[1] == '>' ? p + 2 : nullptr;
        m_open.push_back(element.strName);
        return p + 1;
    }

    // Up to the ">" or "/" that ends the tag.
    static const char* ReadAttributes(const char* p, CXmlElement& element) {
        for (p = SkipWhiteSpace(p, kEncoding); p && *p != '/' && *p != '>'; p = SkipWhiteSpace(p, kEncoding)) {
            TiXmlAttribute attribute;
            p = attribute.Parse(p, nullptr, kEncoding);
            if (!p || *p == '\0') return nullptr;
            if (!element.attributes.emplace(attribute.Name(), attribute.ValueStr()).second) return nullptr;
        }
        return p;
    }

    const char* ReadEndTag(const char* p) {
        const std::string strTag = "</" + m_open.back();
        if (!StringEqual(p, strTag.c_str(), false, kEncoding)) return nullptr;
        p = SkipWhiteSpace(p + strTag.size(), kEncoding);
        if (!p || *p != '>') return nullptr;
        m_open.pop_back();
        return p + 1;
    }

    void AddChild(const std::string& strValue) {
        if (m_open.size() == 1 && !m_elements.back().strFirstChild) m_elements.back().strFirstChild = strValue;
    }

    std::vector<std::string> m_open;  // names
    std::vector<CXmlElement> m_elements;
};

// The text behind its declaration.
std::string_view SkipDeclaration(std::string_view strXml) {
    const size_t nFirst = strXml.find('<');
    if (nFirst == kNone || !strXml.substr(nFirst).starts_with("<?")) return strXml;
    const size_t nEnd = strXml.find("?>", nFirst);
    return nEnd == kNone ? std::string_view() : strXml.substr(nEnd + 2);
}

void ReadHexBytes(std::string_view strDigits, std::span<uint8_t> bytes) {
    for (uint8_t& nByte : bytes) {
        const std::string_view strByte = strDigits.substr(0, 2);
        if (std::from_chars(strByte.data(), strByte.data() + strByte.size(), nByte, 16).ec != std::errc()) return;
        strDigits.remove_prefix(strByte.size());
    }
}

XmlLogRecord MakeRecord(const CXmlElement& element) {
    constexpr size_t kContextBytes = 8;
    XmlLogRecord record{};
    const std::string strTime = element.GetAttribute("time");
    ParseDateTimeToPacked(strTime.data(), static_cast<int32_t>(strTime.size()), record.dwTime);
    record.wType = static_cast<uint16_t>(TextToInt(element.GetAttribute("type")));
    record.wData = static_cast<uint16_t>(TextToInt(element.GetAttribute("data")));
    SafeStrCopy(record.szUser, element.GetAttribute("username"));
    ReadHexBytes(element.strFirstChild.value_or(""), std::span(record.byContext).first(kContextBytes));
    return record;
}

}  // namespace

uint32_t ParseXmlLog(const std::string& strXml, std::span<XmlLogRecord> records, uint32_t& nCount) {
    nCount = 0;
    CXmlReader reader;
    if (!reader.Read(std::string(SkipDeclaration(strXml.c_str())))) return QVNET_ERROR_WRONG_ANSWER;
    for (const CXmlElement& element : reader.GetElements()) {
        if (element.strName != "result") continue;
        if (nCount >= records.size()) {
            CSDKDataCenterEx::SetLastError(QVNET_ERROR_BUFFER_TOO_SMALL);
            break;
        }
        records[nCount++] = MakeRecord(element);
    }
    return kSuccess;
}
