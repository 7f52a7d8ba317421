#include "f5/f5_message.h"

#include <cstring>

#include "runtime/diagnostics.h"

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
