// The texts in which devices list their accounts and take changes: records with "&&" between them, fields with ":",
// the ids of rights with ",".
//
//     a right   id:name:memo
//     a group   id:name:rights:memo
//     a user    id:name:password:group:rights:memo, and on some devices :flag
//
// The functions exist for QVNET_ACCOUNT_INFO and QVNET_ACCOUNT_INFO_EX.
#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "qvnet/accounts.h"

// What differs between the two forms.
struct CAccountForm {
    // A record must have exactly its fields, and a list fit its array. Otherwise missing fields are empty, further
    // fields and records are dropped, and so are the blanks and line ends around every field but a password.
    bool bStrict;
    size_t nNameLength;  // of the names of groups and users, and of passwords
    size_t nTextSize;    // of a change, with a zero byte behind it

    static constexpr CAccountForm Basic() { return {true, 8, 800}; }
    static constexpr CAccountForm Extended(size_t nNameLength) { return {false, nNameLength, 1024}; }
};

// Some devices call the right to their general settings "GeneralConf" and so on: makes those "...Config".
void RepairSectionNames(std::string& strRights);

// Each fills one list of a structure that was cleared. False for a record that can't be read, or has too long a field.
template <class Info>
bool ParseRightList(std::string_view strText, const CAccountForm& form, Info& info);
template <class Info>
bool ParseGroupList(std::string_view strText, const CAccountForm& form, Info& info);
// Tells whether the last user had the flag.
template <class Info>
bool ParseUserList(std::string_view strText, const CAccountForm& form, Info& info, bool& bHasFlag);

struct CAccountChange {
    int32_t nOperation;      // QVNET_ACCOUNT_...
    const void* pRecord;     // a group or a user of the form
    const void* pOldRecord;  // the same
};
// Nothing when a record is missing, or holds what the text can't carry.
template <class Info>
std::optional<std::string> BuildUserOperation(const CAccountChange& change, const CAccountForm& form, bool bSendFlag);
