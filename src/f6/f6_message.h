// Messages of the newer JSON protocol: a method with its "params", and a reply with a result and "params" of its own.
//
// Most messages are two tables (runtime/json/json_table.h), rooted at the request and at the reply, and a class that
// ties them to their structures:
//
//     class CF6DevP2PState : public CF6Message<CF6None, P2P_STATE_INFO> {
//       public:
//         CF6DevP2PState();
//     };
//
//     JSON_TABLE(P2PState, P2P_STATE_INFO) = {
//         NeedsObject("params"),
//         FIELD_AS("params.State", nState).Words(kStates),
//     };
//     CF6DevP2PState::CF6DevP2PState() : CF6Message({.reply = kTable<P2PState>}) {}
//
// The device's configuration tables are read and written by a CF6Setting, see there.
//
// An object serves one call: set m_pInput if the message has an input, BuildJson with the method and the channel, send,
// store the reply's result code in m_nResult whatever it is, and when the call succeeded and an output is wanted, clear
// it and hand it to ParseJson.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <type_traits>

#include "runtime/json/json.h"
#include "runtime/json/json_table.h"

class CF6JsonParser {
  public:
    virtual ~CF6JsonParser() = default;

    // Writes the request; a channel of -1 is none. False without a method, or without an input that the message needs.
    virtual bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const = 0;

    // Reads the reply into the caller's memory and tells how many bytes were filled. False when the text is no JSON,
    // lacks what the message needs, or the memory hasn't the size of its structure. Messages whose reply is only a
    // result code have nothing to read: false.
    virtual bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength);

    int32_t m_nResult = 0;  // of the last reply; below 0 for a failure

  protected:
    // Adds the method, and the channel when it is above -1, to what the message has written.
    static void BuildF6Request(CJson& request, std::string& strText, std::string_view strMethod, int32_t nChannel);
};

// --- Messages of tables

struct CF6None {};  // no input, or no output

// Does the work of CF6Message for any structures.
class CF6TableMessage : public CF6JsonParser {
  public:
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;

    // A member of the request that doesn't come from the input, as in Member("params.window") = nWindow. One that is
    // given no value is null. The rows of the table are written over these, and without an input they go out alone.
    CJsonRef Member(std::string_view strKey) { return PlaceMember(m_members.Root(), strKey); }

    size_t m_nListSize = 0;  // of a reply with records: the elements that it has, read or not

  protected:
    struct CForm {
        CJsonRows request;
        CJsonRows reply;
        const char* szRecords;
        size_t nOutput;
        bool bSendsChannel;
        bool bInputOptional;
        const char* szSetMethod;
    };
    explicit CF6TableMessage(const CForm& form) : m_form(form) {}
    bool Build(const void* pInput, std::string& strText, std::string_view strMethod, int32_t nChannel) const;

  private:
    CForm m_form;
    CJson m_members;
};

template <class In, class Out>
class CF6Message : public CF6TableMessage {
  public:
    using Input = In;
    using Output = Out;

    // What the request is written from; stays the caller's.
    const In* m_pInput = nullptr;

    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override {
        static constexpr CF6None kNoInput;  // its rows are constants
        if constexpr (std::is_same_v<In, CF6None>) return Build(&kNoInput, strText, strMethod, nChannel);
        return Build(m_pInput, strText, strMethod, nChannel);
    }
    using CF6TableMessage::ParseJson;
    bool ParseJson(std::string_view strReply, Out& out) {
        size_t nLength = 0;
        return ParseJson(strReply, {reinterpret_cast<uint8_t*>(&out), sizeof(out)}, nLength);
    }

  protected:
    struct CTables {
        CJsonTable<In> request = {};
        CJsonTable<Out> reply = {};
        // The key of a list in the reply whose elements the table describes: the output is an array, and takes as many
        // as it has room for.
        const char* szRecords = nullptr;
        bool bSendsChannel = false;   // beside the method
        bool bInputOptional = false;  // without an input no row is written
        // Of a message that gets and sets: only this method needs the input.
        const char* szSetMethod = nullptr;
    };
    explicit CF6Message(const CTables& tables)
        : CF6TableMessage({tables.request, tables.reply, tables.szRecords,
                           std::is_same_v<Out, CF6None> ? 0 : sizeof(Out), tables.bSendsChannel, tables.bInputOptional,
                           tables.szSetMethod}) {
        static_assert(std::is_trivially_copyable_v<Out>);
    }
};

// --- Configuration tables of the device

// Does the work of CF6Setting for any structure.
class CF6ConfigTable : public CF6JsonParser {
  public:
    bool ParseJson(std::string_view strReply, std::span<uint8_t> out, size_t& nOutLength) override;
    bool HasRecords() const { return m_form.bRecords; }

  protected:
    struct CForm {
        const char* szName;
        CJsonRows rows;
        size_t nStructure;
        const char* szChannelKey;
        bool bSendsChannel;
        bool bRecords;
        bool bWritesOne;
        const char* szList;
        std::optional<size_t> channelOffset;
        void (*pKeepPlaces)(CJsonRef written, CJsonView present);
    };
    explicit CF6ConfigTable(const CForm& form) : m_form(form) {}
    bool Build(const void* pInput, size_t nInputs, std::string& strText, std::string_view strMethod,
               int32_t nChannel) const;
    bool Read(CJsonView params, void* pOutput) const;
    bool Change(CJsonRef params, const void* pInput, size_t nInputs) const;

  private:
    bool ChangeRows(CJsonRef present, const void* pInput, const CJson& frame) const;
    bool WriteTable(CJsonRef params, const void* pInput, size_t nInputs) const;
    void WriteChannel(CJsonRef params, const void* pInput, size_t nInputs, int32_t nChannel) const;

    CForm m_form;
};

// Read with "configManager.getConfig", written with "configManager.setConfig". The rows start at "params", where the
// device's table stands under "table":
//
//     JSON_TABLE(General, GENERAL_CFG) = {
//         NeedsObject("table"),
//         FIELD_AS("table.LocalNo", nLocalNo),
//         FIELD_AS("table.MachineName", szMachineName),
//     };
//     CF6JsonGeneral::CF6JsonGeneral() : CF6Setting({"General", kTable<General>}) {}
//
// Special code that writes a table finds the name and the channel already there.
//
// A setting of records has rows for one record, and any number of records in the caller's memory.
template <class T>
class CF6Setting : public CF6ConfigTable {
    static_assert(std::is_trivially_copyable_v<T>);

  public:
    using Input = T;
    using Output = T;

    // What is written; stays the caller's.
    const T* m_pInput = nullptr;
    size_t m_nInputs = 1;  // of records

    bool BuildJson(std::string& strText, std::string_view strMethod, int32_t nChannel) const override {
        return Build(m_pInput, m_nInputs, strText, strMethod, nChannel);
    }
    using CF6ConfigTable::ParseJson;
    bool ParseJson(std::string_view strReply, T& out) {
        size_t nLength = 0;
        return ParseJson(strReply, {reinterpret_cast<uint8_t*>(&out), sizeof(out)}, nLength);
    }

    // The table in the "params" of a reply, into a structure of zeros. Not for records.
    bool ReadTable(CJsonView params, T& out) const { return Read(params, &out); }
    // Changes the device's table in "params" where the input differs from it, or writes one that isn't there. Another
    // number of records than the table has replaces them: whose the others are can't be told. False when the table
    // can't be read.
    bool ChangeTable(CJsonRef params) const { return Change(params, m_pInput, m_nInputs); }

  protected:
    struct CTable {
        // The device's name of the table. "%d" in it stands for the channel, without which such a table isn't written.
        const char* szName;
        CJsonTable<T> rows;
        const char* szChannelKey = nullptr;  // the member of "params" that carries a channel above -1
        bool bSendsChannel = false;          // beside the method
        bool bRecords = false;               // read from an array, or from an object as its only element
        bool bWritesOne = false;             // of records only the first is written, as an object
        const char* szList = nullptr;        // the records stand under this member of the table's first entry
        // Where a record has its own channel. Then that is written under szChannelKey, and only for a single record.
        std::optional<size_t> channelOffset = {};
        // For a change, of a table or of each record: adds to what is written of a structure the places of entries that
        // it passes over, or the changes would go into others.
        void (*pKeepPlaces)(CJsonRef written, CJsonView present) = nullptr;
    };
    explicit CF6Setting(const CTable& table)
        : CF6ConfigTable({table.szName, table.rows, sizeof(T), table.szChannelKey, table.bSendsChannel, table.bRecords,
                          table.bWritesOne, table.szList, table.channelOffset, table.pKeepPlaces}) {}
};
