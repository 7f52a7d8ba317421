/*
 * Answers the account command 0xA6 from text records: header byte 8 picks the operation, and the
 * request's body carries its fields between colons. Operations 1, 5 and 9 list rights, groups and
 * users, 2 to 4 change groups, 6 to 8 change users, and 10 sets a password. A change reports its
 * EResult in header byte 12. Teach gives the handler a copy of the accounts, in which the changes
 * of successive requests add up, while the object it was called on stays as it was.
 */
#include "simulator/device_accounts.h"

#include <algorithm>

#include "runtime/str_parse.h"

namespace {

using Texts = std::vector<std::string>;

// These values go out in header byte 12 of the answer.
enum EResult : uint8_t { kDone = 0, kMalformed = 1, kExists = 2, kUnknown = 4, kWrongPassword = 8 };

Texts GetFields(const std::string& strRecord) {
    CStrParse parser;
    parser.SetTrim(false);
    parser.SetText(strRecord);
    Texts fields(static_cast<size_t>(parser.GetCount()));
    std::ranges::generate(fields, [&] { return parser.GetString(); });
    return fields;
}

std::string Join(const Texts& texts, const char* szSeparator) {
    std::string strAll;
    for (size_t i = 0; i < texts.size(); ++i)
        strAll += (i == 0 ? "" : szSeparator) + texts[i];
    return strAll;
}

Texts::iterator FindName(Texts& records, const std::string& strName) {
    // Index 1 is the name, after the id; at() throws for a record with fewer than two fields.
    return std::ranges::find_if(records, [&](const auto& strRecord) { return GetFields(strRecord).at(1) == strName; });
}

// The step counts from the operation that adds: then come deleting and changing.
EResult Change(Texts& records, size_t nFields, int nStep, const Texts& fields) {
    // Adding takes a whole record, deleting only the name, changing the old name and then a whole
    // record. For groups, with nFields 4, that makes 4, 1 and 5 fields.
    const size_t kExpected[] = {nFields, 1, nFields + 1};
    if (fields.size() != kExpected[nStep]) return kMalformed;
    const auto record = FindName(records, fields[nStep == 0 ? 1 : 0]);
    if (nStep == 0) {
        if (record != records.end()) return kExists;
        records.push_back(Join(fields, ":"));
    } else if (record == records.end()) {
        return kUnknown;
    } else if (nStep == 1) {
        records.erase(record);
    } else {
        *record = Join({fields.begin() + 1, fields.end()}, ":");  // behind the old name stands the new record
    }
    return kDone;
}

EResult ChangePassword(Texts& users, const Texts& fields) {
    // The fields are name, old password and the new password twice; the two copies must agree.
    if (fields.size() != 4 || fields[2] != fields[3]) return kMalformed;
    const auto user = FindName(users, fields[0]);
    if (user == users.end()) return kUnknown;
    Texts record = GetFields(*user);
    if (record.at(2) != fields[1]) return kWrongPassword;
    record[2] = fields[2];
    *user = Join(record, ":");
    return kDone;
}

CDeviceFrame Serve(CDeviceAccounts& accounts, const CDeviceRequest& request) {
    const uint8_t nOperation = request.Get8(8);
    const Texts fields = GetFields(request.GetBody());
    CDeviceFrame answer = CDeviceFrame(0xB5).Set8(8, nOperation);
    if (nOperation == 1) return answer.SetBody(Join(accounts.rights, "&&"));
    if (nOperation == 5) return answer.SetBody(Join(accounts.groups, "&&"));
    if (nOperation == 9) return answer.SetBody(Join(accounts.users, "&&"));
    if (nOperation == 10) return answer.Set8(12, ChangePassword(accounts.users, fields));
    if (nOperation >= 2 && nOperation <= 4) return answer.Set8(12, Change(accounts.groups, 4, nOperation - 2, fields));
    if (nOperation < 6 || nOperation > 8) return answer.Set8(12, kMalformed);
    // Subtracting 6 turns the operations 6, 7 and 8 into the steps 0, 1 and 2 of Change.
    return answer.Set8(12, Change(accounts.users, accounts.bFlag ? 7 : 6, nOperation - 6, fields));
}

}  // namespace

void CDeviceAccounts::Teach(CSimulatedDevice& device) const {
    // The captures of the lambda are const, but what the shared pointer points to is not, so Serve
    // can change it; copies of the handler share one set of accounts.
    device.On(0xA6, [pKept = std::make_shared<CDeviceAccounts>(*this)](const CDeviceRequest& request) {
        return Serve(*pKept, request);
    });
    std::string strLimits(32, '\0');
    strLimits[1] = bLongNames ? 16 : 8;
    device.SetAnswer(0xA4, 26, "Rovud.a4.9:1:Login");
    device.SetAnswer(0xA4, 9, strLimits);
}
