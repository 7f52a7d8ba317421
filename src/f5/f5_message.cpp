#include "f5/f5_message.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "runtime/diagnostics.h"
#include "runtime/json/json_changes.h"

void CJosnParser::SetHeader(std::string_view strName, std::string_view strOperateType, int32_t nChannel) {
    if (m_strName.empty()) m_strName = strName;
    if (m_strOperateType.empty()) m_strOperateType = strOperateType;
    if (m_nChannel == -1) m_nChannel = nChannel;
}

void CJosnParser::AddRequestParam(std::string_view strKey, int32_t nValue) {
    m_requestParams.emplace_back(strKey, nValue);
}

void CJosnParser::AddIntParam(std::string_view strKey, int32_t nValue) {
    m_intParams.emplace_back(strKey, nValue);
}

void CJosnParser::AddStringParam(std::string_view strKey, std::string_view strValue) {
    m_stringParams.emplace_back(strKey, strValue);
}

void CJosnParser::WriteHeader(CJsonRef root) const {
    const CJsonRef request = root["Request"];
    request["OperateType"] = m_strOperateType;
    request["Name"] = m_strName;
    if (m_nChannel != -1) request["Channel"] = m_nChannel;
    for (const auto& [strKey, nValue] : m_requestParams)
        request[strKey] = nValue;
}

// A text of exactly the allowed length loses its line feed, which nobody misses.
bool CJosnParser::Finish(const CJson& json, std::string& strText) const {
    std::string strAll = json.ToText();
    if (strAll.size() > GetMaxText()) return false;
    if (strAll.size() == GetMaxText()) strAll.pop_back();
    strText = std::move(strAll);
    return true;
}

bool CJosnParser::GetJsonStrCmd(std::string& strText, const void* pStructure) const {
    if (m_strName.empty() || m_strOperateType.empty()) {
        DebugLine("CJosnParser::GetJsonStrCmd: need command or operate type!\n");
        return false;
    }
    CJson json;
    WriteHeader(json.Root());
    for (const auto& [strKey, nValue] : m_intParams)
        json[strKey] = nValue;
    for (const auto& [strKey, strValue] : m_stringParams)
        json[strKey] = strValue;
    if (pStructure && !WriteRows(json.Root(), pStructure, m_question)) return false;
    return Finish(json, strText);
}

bool CJosnParser::BuildJson(const void* pStructure, std::string& strText) const {
    if (!pStructure || m_body.nCount == 0) return false;
    if (m_strName.empty() || m_strOperateType.empty()) return true;
    CJson json;
    if (!WriteRows(json.Root(), pStructure, m_body)) return false;
    WriteHeader(json.Root());
    return Finish(json, strText);
}

std::string CJosnParser::MakeQuestion() const {
    CJson json;
    WriteHeader(json.Root());
    json["Request"]["OperateType"] = "GetConfig";
    return json.ToText();
}

bool CJosnParser::HasSameEntries(const char* pStructure, char* pShown) const {
    for (const CJsonField& row : std::span(m_body.pFirst, m_body.nCount)) {
        if (row.nCountSize == 0) continue;
        uint32_t nGiven = 0;
        uint32_t nShown = 0;
        std::memcpy(&nGiven, pStructure + row.nCountOffset, row.nCountSize);
        std::memcpy(&nShown, pShown + row.nCountOffset, row.nCountSize);
        if (nGiven != nShown && m_eEntries == kShown) return false;
        if (nGiven < nShown) std::memcpy(pShown + row.nCountOffset, &nGiven, row.nCountSize);
    }
    return true;
}

bool CJosnParser::ChangeJson(std::string_view strReply, const void* pStructure, std::string& strText) const {
    std::vector<char> shown(m_nStructure);
    CJson setting;
    CJson before;
    CJson after;
    if (!pStructure || !setting.Parse(strReply) || !setting.View().IsObject()) return false;
    setting.Root().Remove("Request");
    for (const CJsonField& row : std::span(m_reply.pFirst, m_reply.nCount))
        if (!row.bWritten) setting.Root().Remove(row.szKey);  // devices tell it, but aren't told
    if (setting.View().GetNames().empty()) return true;       // nothing that could be kept
    if (!ReadRows(setting.View(), shown.data(), m_reply, JsonReading::kForgiving) ||
        !HasSameEntries(static_cast<const char*>(pStructure), shown.data()) ||
        !WriteRows(before.Root(), shown.data(), m_body) || !WriteRows(after.Root(), pStructure, m_body)) {
        return false;
    }
    // What is left out at the end of a list has a place all the same.
    for (const CJsonField& row : std::span(m_body.pFirst, m_body.nCount)) {
        const size_t nSize = std::max(before.View()[row.szKey].GetSize(), after.View()[row.szKey].GetSize());
        if (nSize == 0) continue;
        before[row.szKey].At(nSize - 1);
        after[row.szKey].At(nSize - 1);
    }
    CarryChanges(setting.Root(), before.View(), after.View());
    WriteHeader(setting.Root());
    strText = setting.ToText();
    return true;
}

bool CJosnParser::ParseJson(std::string_view strReply, void* pStructure) const {
    CJson json;
    if (!pStructure || m_reply.nCount == 0 || !json.Parse(strReply)) return false;
    std::memset(pStructure, 0, m_nStructure);
    return ReadRows(json.View(), pStructure, m_reply, JsonReading::kForgiving);
}

int32_t CJosnParser::GetReplyIntValue(std::string_view strReply, std::string_view strKey) {
    CJson json;
    if (strKey.empty() || strKey.size() > 128 || !json.Parse(strReply) || !json.View().IsObject()) return -1;
    const CJsonView value = json.View()[strKey];
    return value.IsAbsent() || value.IsNull() ? 0 : value.Or(-1);
}
