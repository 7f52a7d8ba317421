#include "config/accounts/account_texts.h"

#include <strings.h>

#include <algorithm>
#include <iterator>
#include <span>
#include <type_traits>
#include <vector>

#include "runtime/str_parse.h"
#include "runtime/text.h"

static_assert(sizeof(QVNET_ACCOUNT_RIGHT) == 68);
static_assert(sizeof(QVNET_ACCOUNT_GROUP) == 2048 && sizeof(QVNET_ACCOUNT_GROUP_EX) == 2056);
static_assert(sizeof(QVNET_ACCOUNT_USER) == 2064 && sizeof(QVNET_ACCOUNT_USER_EX) == 2112);
static_assert(offsetof(QVNET_ACCOUNT_INFO, stUsers) == 74972 && sizeof(QVNET_ACCOUNT_INFO) == 487776);
static_assert(offsetof(QVNET_ACCOUNT_INFO_EX, byNameLen) == 497536 && sizeof(QVNET_ACCOUNT_INFO_EX) == 497792);

namespace {

CStrParse Split(std::string_view strText, std::string_view strSeparator) {
    CStrParse pieces;
    pieces.SetSeparator(strSeparator);
    pieces.SetTrim(false);
    pieces.SetText(strText);
    return pieces;
}

// --- Reading

// The fields of one record, taken in their order. Each function is false for a field that doesn't fit.
class CAccountReader {
  public:
    CAccountReader(std::string_view strRecord, const CAccountForm& form)
        : m_fields(Split(strRecord, ":")), m_form(form) {}

    int32_t GetCount() const { return m_fields.GetCount(); }
    bool IsStrict() const { return m_form.bStrict; }

    bool Number(uint32_t& nNumber, size_t nMostDigits = 32) { return ToNumber(Next(), nMostDigits, nNumber); }
    bool Text(std::span<char> field) { return Copy(Next(), field); }
    bool Name(std::span<char> field) { return Text(field.first(m_form.nNameLength)); }
    bool Password(std::span<char> field) { return Copy(m_fields.GetString(), field.first(m_form.nNameLength)); }
    template <class Holder>
    bool Rights(Holder& holder) {
        constexpr size_t kMostDigits = 7;
        CStrParse ids = Split(Next(), ",");
        if (ids.GetCount() > QVNET_MAX_RIGHTS) return false;
        holder.dwRightCount = static_cast<uint32_t>(ids.GetCount());
        return std::ranges::all_of(std::span(holder.dwRights, holder.dwRightCount),
                                   [&](uint32_t& nId) { return ToNumber(ids.GetString(), kMostDigits, nId); });
    }
    bool Flag(uint32_t& nFlag) {
        if (!IsStrict()) return Number(nFlag);
        const std::string strFlag = m_fields.GetString();
        nFlag = strFlag != "0";
        return strFlag.size() == 1;
    }

  private:
    std::string Next() {
        const std::string strField = m_fields.GetString();
        return IsStrict() ? strField : std::string(TrimBlanks(strField));
    }
    static bool Copy(std::string_view strText, std::span<char> field) {
        if (strText.size() > field.size()) return false;
        std::ranges::copy(strText, field.begin());
        return true;
    }
    bool ToNumber(const std::string& strNumber, size_t nMostDigits, uint32_t& nNumber) const {
        nNumber = static_cast<uint32_t>(TextToInt(strNumber));
        return !IsStrict() || strNumber.size() <= nMostDigits;
    }

    CStrParse m_fields;
    const CAccountForm& m_form;
};

bool ParseRightRecord(CAccountReader& fields, QVNET_ACCOUNT_RIGHT& right) {
    if (fields.GetCount() == 0) return fields.IsStrict();  // the basic form leaves its place empty
    if (fields.IsStrict() && fields.GetCount() != 3) return false;
    if (!fields.Number(right.dwId, 31) || !fields.Text(right.szName) || !fields.Text(right.szMemo)) return false;
    if (!fields.IsStrict()) right.szName[sizeof(right.szName) - 1] = '\0';
    return true;
}

template <class Group>
bool ParseGroupRecord(CAccountReader& fields, Group& group) {
    if (fields.IsStrict() && fields.GetCount() != 4) return false;
    return fields.Number(group.dwId) && fields.Name(group.szName) && fields.Rights(group) && fields.Text(group.szMemo);
}

template <class User>
bool ParseUserRecord(CAccountReader& fields, User& user, bool& bHasFlag) {
    if (fields.IsStrict() && fields.GetCount() != 6 && fields.GetCount() != 7) return false;
    bHasFlag = fields.GetCount() >= 7;
    return fields.Number(user.dwId) && fields.Name(user.szName) && fields.Password(user.szPassword) &&
           fields.Number(user.dwGroupId) && fields.Rights(user) && fields.Text(user.szMemo) &&
           (!bHasFlag || fields.Flag(user.dwExtFlag));
}

// The basic form counts a list when all of it has been read, the extended one before.
template <class Record, size_t N, class Parse>
bool ParseList(std::string_view strText, const CAccountForm& form, Record (&records)[N], uint32_t& nCount,
               Parse parse) {
    CStrParse texts = Split(strText, "&&");
    const auto nRecords = static_cast<size_t>(texts.GetCount());
    const auto nKept = static_cast<uint32_t>(std::min(nRecords, N));
    if (!form.bStrict) nCount = nKept;
    for (size_t i = 0; i < nRecords; ++i) {
        CAccountReader fields(texts.GetString(), form);
        Record record{};
        if ((form.bStrict && i == N) || !parse(fields, record)) return false;
        if (i < N) records[i] = record;
    }
    nCount = nKept;
    return true;
}

// --- Writing

// Puts the fields of a change together, and remembers one that can't be sent.
class CAccountWriter {
  public:
    explicit CAccountWriter(const CAccountForm& form) : m_form(form) {}

    CAccountWriter& Number(uint32_t nNumber) { return Add(ToText(nNumber)); }
    template <size_t N>
    CAccountWriter& Name(const char (&szName)[N]) {
        if (FieldText(szName).size() > m_form.nNameLength) m_bFailed = true;
        return Add(FieldText(szName));
    }
    // What every group and user ends with.
    template <class Holder>
    CAccountWriter& RightsAndMemo(const Holder& holder) {
        if (holder.dwRightCount > QVNET_MAX_RIGHTS) m_bFailed = true;
        std::string strIds;
        for (uint32_t i = 0; i < holder.dwRightCount && !m_bFailed; ++i)
            strIds.append(i == 0 ? "" : ",").append(ToText(holder.dwRights[i]));
        return Add(strIds).Add(FieldText(holder.szMemo));
    }

    std::optional<std::string> Finish() const {
        if (m_bFailed || m_strText.size() >= m_form.nTextSize) return std::nullopt;
        return m_strText;
    }

  private:
    static std::string ToText(uint32_t nNumber) { return std::to_string(static_cast<int32_t>(nNumber)); }

    // A separator can't be escaped: it would make the device take the next text for the group, or for the rights.
    CAccountWriter& Add(std::string_view strField) {
        if (strField.find(':') != strField.npos || strField.find("&&") != strField.npos) m_bFailed = true;
        m_strText.append(m_nFields++ == 0 ? "" : ":").append(strField);
        return *this;
    }

    const CAccountForm& m_form;
    std::string m_strText;
    size_t m_nFields = 0;
    bool m_bFailed = false;
};

// These two are false when the operation needs an old record and has none.
template <class Group>
bool WriteGroupChange(CAccountWriter& fields, const CAccountChange& change) {
    const Group& group = *static_cast<const Group*>(change.pRecord);
    const auto* const pOld = static_cast<const Group*>(change.pOldRecord);
    if (change.nOperation == QVNET_ACCOUNT_ADD_GROUP) {
        fields.Number(group.dwId).Name(group.szName).RightsAndMemo(group);
    } else if (change.nOperation == QVNET_ACCOUNT_DELETE_GROUP) {
        fields.Name(group.szName);
    } else if (change.nOperation == QVNET_ACCOUNT_MODIFY_GROUP && pOld) {
        fields.Name(pOld->szName).Number(pOld->dwId).Name(group.szName).RightsAndMemo(group);
    } else {
        return false;
    }
    return true;
}

template <class User>
bool WriteUserChange(CAccountWriter& fields, const CAccountChange& change, bool bSendFlag) {
    const User& user = *static_cast<const User*>(change.pRecord);
    const auto* const pOld = static_cast<const User*>(change.pOldRecord);
    const auto writeRest = [&] {
        fields.Number(user.dwGroupId).RightsAndMemo(user);
        if (bSendFlag) fields.Number(user.dwExtFlag != 0);
    };
    if (change.nOperation == QVNET_ACCOUNT_ADD_USER) {
        fields.Number(user.dwId).Name(user.szName).Name(user.szPassword);
        writeRest();
    } else if (change.nOperation == QVNET_ACCOUNT_DELETE_USER) {
        fields.Name(user.szName);
    } else if (change.nOperation == QVNET_ACCOUNT_MODIFY_USER && pOld) {
        fields.Name(pOld->szName).Number(pOld->dwId).Name(user.szName).Name(pOld->szPassword);
        writeRest();
    } else if (change.nOperation == QVNET_ACCOUNT_CHANGE_PASSWORD && pOld) {
        fields.Name(pOld->szName).Name(pOld->szPassword).Name(user.szPassword).Name(user.szPassword);
    } else {
        return false;
    }
    return true;
}

template <class Info>
using GroupOf = std::remove_extent_t<decltype(Info::stGroups)>;
template <class Info>
using UserOf = std::remove_extent_t<decltype(Info::stUsers)>;

}  // namespace

void RepairSectionNames(std::string& strRights) {
    for (const std::string_view strName :
         {"GeneralConf", "EncodeConf", "RecordConf", "ComConf", "NetConf", "AlarmConf"}) {
        const size_t nStart = strRights.find(strName);
        if (nStart == std::string::npos) continue;
        const size_t nEnd = nStart + strName.size();
        if (strncasecmp(strRights.c_str() + nEnd, "ig", 2) != 0) strRights.insert(nEnd, "ig");
    }
}

template <class Info>
bool ParseRightList(std::string_view strText, const CAccountForm& form, Info& info) {
    return ParseList(strText, form, info.stRights, info.dwRightCount, ParseRightRecord);
}

template <class Info>
bool ParseGroupList(std::string_view strText, const CAccountForm& form, Info& info) {
    return ParseList(strText, form, info.stGroups, info.dwGroupCount, ParseGroupRecord<GroupOf<Info>>);
}

template <class Info>
bool ParseUserList(std::string_view strText, const CAccountForm& form, Info& info, bool& bHasFlag) {
    bHasFlag = false;
    return ParseList(strText, form, info.stUsers, info.dwUserCount,
                     [&](CAccountReader& fields, auto& user) { return ParseUserRecord(fields, user, bHasFlag); });
}

template <class Info>
std::optional<std::string> BuildUserOperation(const CAccountChange& change, const CAccountForm& form, bool bSendFlag) {
    if (!change.pRecord) return std::nullopt;
    CAccountWriter fields(form);
    const bool bWritten = change.nOperation < QVNET_ACCOUNT_ADD_USER
                              ? WriteGroupChange<GroupOf<Info>>(fields, change)
                              : WriteUserChange<UserOf<Info>>(fields, change, bSendFlag);
    return bWritten ? fields.Finish() : std::nullopt;
}

#define ACCOUNT_TEXTS(Info)                                                           \
    template bool ParseRightList(std::string_view, const CAccountForm&, Info&);       \
    template bool ParseGroupList(std::string_view, const CAccountForm&, Info&);       \
    template bool ParseUserList(std::string_view, const CAccountForm&, Info&, bool&); \
    template std::optional<std::string> BuildUserOperation<Info>(const CAccountChange&, const CAccountForm&, bool)

ACCOUNT_TEXTS(QVNET_ACCOUNT_INFO);
ACCOUNT_TEXTS(QVNET_ACCOUNT_INFO_EX);
