#include "f6/f6_message.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "runtime/json/json_changes.h"

namespace {

// Fills records from the elements of a list, or from a value that stands for its only one. What can't be read is passed
// over. Returns the number of records.
size_t ReadRecords(CJsonView list, std::span<uint8_t> out, size_t nRecord, CJsonRows rows) {
    const size_t nElements = list.IsArray() ? list.GetSize() : 1;
    const size_t nRoom = out.size() / nRecord;
    size_t nRead = 0;
    for (size_t i = 0; i < nElements && nRead < nRoom; ++i) {
        uint8_t* const pRecord = out.data() + nRead * nRecord;
        if (ReadRows(list.IsArray() ? list[i] : list, pRecord, rows, JsonReading::kStrict)) {
            ++nRead;
        } else {
            std::memset(pRecord, 0, nRecord);
        }
    }
    return nRead;
}

// Devices may answer with an array where they are sent an object, and the other way round.
void TakeForm(CJsonRef value, bool bArray) {
    if (value.View().IsArray() == bArray) return;
    CJson other;
    if (bArray) {
        other.Root().Append() = value.View();
    } else {
        other.Root() = value.View()[0];
    }
    value = other.View();
}

std::string NameForChannel(std::string strName, int32_t nChannel) {
    const size_t nPlace = strName.find("%d");
    if (nPlace != std::string::npos) strName.replace(nPlace, 2, std::to_string(nChannel));
    return strName;
}

}  // namespace

// --- CF6JsonParser

bool CF6JsonParser::ParseJson(std::string_view, std::span<uint8_t>, size_t& nOutLength) {
    nOutLength = 0;
    return false;
}

void CF6JsonParser::BuildF6Request(CJson& request, std::string& strText, std::string_view strMethod, int32_t nChannel) {
    request["method"] = strMethod;
    if (nChannel > -1) request["channel"] = nChannel;
    strText = request.ToText();
}

// --- CF6TableMessage

bool CF6TableMessage::Build(const void* pInput, std::string& strText, std::string_view strMethod,
                            int32_t nChannel) const {
    const bool bNeedsInput = m_form.szSetMethod ? strMethod == m_form.szSetMethod : !m_form.bInputOptional;
    if (strMethod.empty() || (!pInput && bNeedsInput)) return false;
    CJson request = m_members;
    if (pInput && !WriteRows(request.Root(), pInput, m_form.request)) return false;
    BuildF6Request(request, strText, strMethod, m_form.bSendsChannel ? nChannel : -1);
    return true;
}

bool CF6TableMessage::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    if (m_form.nOutput == 0 || (!m_form.szRecords && out.size() != m_form.nOutput)) return false;
    std::ranges::fill(out, uint8_t{0});
    CJson reply;
    if (!reply.Parse(strReply)) return false;
    if (m_form.szRecords) {
        const CJsonView list = FindMember(reply.View(), m_form.szRecords);
        m_nListSize = list.GetSize();
        if (list.IsArray()) nOutLength = m_form.nOutput * ReadRecords(list, out, m_form.nOutput, m_form.reply);
        return true;
    }
    if (!ReadRows(reply.View(), out.data(), m_form.reply, JsonReading::kStrict)) return false;
    nOutLength = out.size();
    return true;
}

// --- CF6ConfigTable

bool CF6ConfigTable::WriteTable(CJsonRef params, const void* pInput, size_t nInputs) const {
    if (!pInput) return false;
    if (!m_form.bRecords) return WriteRows(params, pInput, m_form.rows);
    if (m_form.bWritesOne) return WriteRows(params["table"], pInput, m_form.rows);
    const CJsonRef list = m_form.szList ? params["table"].At(0)[m_form.szList] : params["table"];
    for (size_t i = 0; i < nInputs; ++i) {
        const uint8_t* const pRecord = static_cast<const uint8_t*>(pInput) + i * m_form.nStructure;
        if (!WriteRows(list.Append(), pRecord, m_form.rows)) return false;
    }
    return true;
}

void CF6ConfigTable::WriteChannel(CJsonRef params, const void* pInput, size_t nInputs, int32_t nChannel) const {
    if (pInput && m_form.channelOffset) {
        if (nInputs != 1) return;
        std::memcpy(&nChannel, static_cast<const uint8_t*>(pInput) + *m_form.channelOffset, sizeof(nChannel));
    } else if (nChannel < 0) {
        return;
    }
    params[m_form.szChannelKey] = nChannel;
}

bool CF6ConfigTable::Build(const void* pInput, size_t nInputs, std::string& strText, std::string_view strMethod,
                           int32_t nChannel) const {
    const bool bWrites = strMethod == "configManager.setConfig";
    if (!bWrites && strMethod != "configManager.getConfig") return false;
    const std::string strName = NameForChannel(m_form.szName, nChannel);
    if (bWrites && nChannel < 0 && strName != m_form.szName) return false;
    CJson request;
    const CJsonRef params = request["params"];
    params["name"] = strName;
    if (m_form.szChannelKey) WriteChannel(params, pInput, nInputs, nChannel);
    if (bWrites && !WriteTable(params, pInput, nInputs)) return false;
    BuildF6Request(request, strText, strMethod, m_form.bSendsChannel ? nChannel : -1);
    return true;
}

bool CF6ConfigTable::Read(CJsonView params, void* pOutput) const {
    return ReadRows(params, pOutput, m_form.rows, JsonReading::kStrict);
}

// The frame is what stands beside the rows.
bool CF6ConfigTable::ChangeRows(CJsonRef present, const void* pInput, const CJson& frame) const {
    std::vector<uint8_t> held(m_form.nStructure);
    CJson before = frame;
    CJson after = frame;
    if (!Read(present.View(), held.data()) || !WriteRows(before.Root(), held.data(), m_form.rows) ||
        !WriteRows(after.Root(), pInput, m_form.rows)) {
        return false;
    }
    if (!present.View().IsObject()) {
        present = after.View();
        return true;
    }
    for (CJson* const pWritten : {&before, &after})
        if (m_form.pKeepPlaces) m_form.pKeepPlaces(pWritten->Root(), present.View());
    CarryChanges(present, before.View(), after.View());
    return true;
}

bool CF6ConfigTable::Change(CJsonRef params, const void* pInput, size_t nInputs) const {
    CJson frame;
    frame.Root() = params.View();
    frame.Root().Remove("table");
    CJson whole = frame;
    if (!WriteTable(whole.Root(), pInput, nInputs)) return false;
    const CJsonView written = whole.View()["table"];
    const CJsonView table = params.View()["table"];
    if (!table.IsAbsent() && !table.IsNull() && !table.IsObject() && !table.IsArray()) return false;
    if (table.IsArray() ? table.GetSize() == 0 && written.IsObject() : table.GetNames().empty()) {
        params = whole.View();
        return true;
    }
    if (!m_form.bRecords && !Read(params.View(), std::vector<uint8_t>(m_form.nStructure).data())) return false;
    if (!written.IsAbsent()) TakeForm(params["table"], written.IsArray());
    if (!m_form.bRecords) return ChangeRows(params, pInput, frame);
    if (m_form.bWritesOne) return ChangeRows(params["table"], pInput, CJson());

    const CJsonRef list = m_form.szList ? params["table"].At(0)[m_form.szList] : params["table"];
    TakeForm(list, true);
    if (list.View().GetSize() != nInputs) {
        list = m_form.szList ? written[0][m_form.szList] : written;
        return true;
    }
    for (size_t i = 0; i < nInputs; ++i) {
        if (!ChangeRows(list.At(i), static_cast<const uint8_t*>(pInput) + i * m_form.nStructure, CJson())) return false;
    }
    return true;
}

bool CF6ConfigTable::ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) {
    nOutLength = 0;
    if (out.empty() || (!m_form.bRecords && out.size() != m_form.nStructure)) return false;
    std::ranges::fill(out, uint8_t{0});
    CJson reply;
    if (!reply.Parse(strReply)) return false;
    const CJsonView params = reply.View()["params"];
    if (!params.IsObject()) return false;
    if (!m_form.bRecords) {
        if (!Read(params, out.data())) return false;
        nOutLength = out.size();
        return true;
    }
    CJsonView table = params["table"];
    if (m_form.szList) table = (table.IsArray() ? table[0] : table)[m_form.szList];
    if (table.IsArray() || table.IsObject()) {
        nOutLength = m_form.nStructure * ReadRecords(table, out, m_form.nStructure, m_form.rows);
    }
    return true;
}
