// Messages of the older JSON protocol, which carries one setting of a device at a time.
//
// A setting is a command name and a table (runtime/json/json_table.h) of its public structure. The class is declared in
// a header:
//
//     class CJosnUpnpState : public CF5Setting<UPNP_STATE_INFO> {
//       public:
//         CJosnUpnpState();
//     };
//
// and defined by its table:
//
//     JSON_TABLE(UpnpState, UPNP_STATE_INFO) = {
//         FIELD(nSize),
//         FIELD(nState),
//     };
//     CJosnUpnpState::CJosnUpnpState() : CF5Setting("UPNP_STATE", kTable<UpnpState>) {}
//
// An object serves one request and its answer, in this order:
//
//     to read     SetHeader({}, "GetConfig", channel), GetJsonStrCmd with the caller's structure, which may say what
//                 is asked for, clear the structure, send, ParseJson
//     to write    SetHeader({}, "SetConfig", channel), BuildJson, send; the text of the answer isn't read
//
// Whoever wants another name, operation or channel than the sender gives calls SetHeader first: the first value stays.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

#include "runtime/json/json_table.h"

// The part that knows no structure: for senders, which take every message, and for commands without a body. What has a
// structure is made and used as CF5Setting, so that only its own structure fits.
class CJosnParser {
  public:
    // Longer requests and answers are refused, but for settings with long lists.
    static constexpr size_t kMaxText = 65536;
    size_t GetMaxText() const { return m_bLongTexts ? SIZE_MAX : kMaxText; }

    // Sets what isn't set yet; an empty text or a channel of -1 sets nothing.
    void SetHeader(std::string_view strName, std::string_view strOperateType, int32_t nChannel);

    void AddRequestParam(std::string_view strKey, int32_t nValue);  // beside the name and the operation
    // Beside the request object, in requests without a body only.
    void AddIntParam(std::string_view strKey, int32_t nValue);
    void AddStringParam(std::string_view strKey, std::string_view strValue);

    // Writes the request without a body. False without a name or an operation, or when it becomes too long.
    bool GetJsonStrCmd(std::string& strText, const void* pStructure = nullptr) const;

    // Writes the request whose body is the structure. False when the setting can't be written or becomes too long.
    // Without a name or an operation there is nothing to write: true, and the text stays as it is.
    bool BuildJson(const void* pStructure, std::string& strText) const;

    // A setting that may hold more than its structure, such as long texts or the list of many cameras, is read before
    // it is written. The answer to the question becomes the request, changed only where the structure has something
    // else. False, and the text stays, for a structure with another number of entries than a get shows: whose the rest
    // is can't be told then, and it replaces the list.
    bool IsReadFirst() const { return m_eEntries != kAll; }
    std::string MakeQuestion() const;
    bool ChangeJson(std::string_view strReply, const void* pStructure, std::string& strText) const;

    // Reads the answer; what it doesn't name is 0 or empty. False, and the structure stays, when the text is no JSON or
    // the setting can't be read.
    bool ParseJson(std::string_view strReply, void* pStructure) const;

    // An integer of an answer: 0 when it is missing, -1 when the text is no JSON object or has no number there.
    static int32_t GetReplyIntValue(std::string_view strReply, std::string_view strKey);

  protected:
    // The entries that a set speaks for.
    enum EEntries : uint8_t {
        kAll,    // the device has no others
        kShown,  // those that a get shows
        kGiven   // those that the structure counts
    };

    CJosnParser() = default;  // a command whose name the caller gives
    CJosnParser(const char* szName, size_t nStructure, CJsonRows reply, CJsonRows body, CJsonRows question,
                bool bLongTexts, EEntries eEntries)
        : m_strName(szName),
          m_nStructure(nStructure),
          m_reply(reply),
          m_body(body),
          m_question(question),
          m_bLongTexts(bLongTexts),
          m_eEntries(eEntries) {}

  private:
    void WriteHeader(CJsonRef root) const;
    bool Finish(const CJson& json, std::string& strText) const;
    // Whether the structure has as many entries as are shown, or may have fewer: then so many are shown.
    bool HasSameEntries(const char* pStructure, char* pShown) const;

    std::string m_strName;
    std::string m_strOperateType;
    int32_t m_nChannel = -1;
    std::vector<std::pair<std::string, int32_t>> m_requestParams;
    std::vector<std::pair<std::string, int32_t>> m_intParams;
    std::vector<std::pair<std::string, std::string>> m_stringParams;

    size_t m_nStructure = 0;
    CJsonRows m_reply;
    CJsonRows m_body;
    CJsonRows m_question;
    bool m_bLongTexts = false;
    EEntries m_eEntries = kAll;
};

template <class T>
class CF5Setting : public CJosnParser {
    static_assert(std::is_trivially_copyable_v<T>);

  public:
    using Structure = T;

    bool GetJsonStrCmd(std::string& strText) const { return CJosnParser::GetJsonStrCmd(strText); }
    bool GetJsonStrCmd(std::string& strText, const T& structure) const {
        return CJosnParser::GetJsonStrCmd(strText, &structure);
    }
    bool BuildJson(const T& structure, std::string& strText) const {
        return CJosnParser::BuildJson(&structure, strText);
    }
    bool ParseJson(std::string_view strReply, T& structure) const {
        return CJosnParser::ParseJson(strReply, &structure);
    }

  protected:
    // For settings whose directions differ, or that have only one of them: {.reply = kTable<...>}.
    struct CTables {
        CJsonTable<T> reply = {};     // read from the answer
        CJsonTable<T> body = {};      // written as a setting
        CJsonTable<T> question = {};  // written beside a request to read, from what the caller's structure holds
        bool bLongTexts = false;      // full lists need more than kMaxText
        EEntries eEntries = kAll;
    };

    CF5Setting(const char* szName, CJsonTable<T> table, EEntries eEntries = kAll)
        : CF5Setting(szName, CTables{.reply = table, .body = table, .eEntries = eEntries}) {}
    CF5Setting(const char* szName, const CTables& tables)
        : CJosnParser(szName, sizeof(T), tables.reply, tables.body, tables.question, tables.bLongTexts,
                      tables.eEntries) {}
};
