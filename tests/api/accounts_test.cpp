#include <cstring>
#include <memory>

#include "api/f6_test.h"
#include "simulator/device_accounts.h"

namespace {

using Texts = std::vector<std::string>;

// "1,2,3" and so on.
std::string Ids(size_t nCount) {
    std::string strIds;
    for (size_t i = 1; i <= nCount; ++i)
        strIds += (i == 1 ? "" : ",") + std::to_string(i);
    return strIds;
}

template <size_t N>
void Fill(char (&szField)[N], const std::string& strText) {
    std::memset(szField, 0, N);
    strText.copy(szField, N);
}

CDeviceAccounts SomeAccounts() {
    return {{"1:Config:x", "2:ComConf:serial ports", "3:PtzConfig:", "4:NetConfIG:y"},
            {"1:admins:1,2,3:all"},
            {"1:admin:12345678:1:1,3:first"}};
}

struct CBasicForm {
    using Info = QVNET_ACCOUNT_INFO;
    static constexpr auto Query = QVNET_QueryUserInfo;
    static constexpr auto Operate = QVNET_OperateUserInfo;
    static constexpr bool kExtended = false;
};
struct CExtendedForm {
    using Info = QVNET_ACCOUNT_INFO_EX;
    static constexpr auto Query = QVNET_QueryUserInfoEx;
    static constexpr auto Operate = QVNET_OperateUserInfoEx;
    static constexpr bool kExtended = true;
};

template <class Form>
class Accounts : public F6DeviceTest {
  protected:
    using Group = std::remove_extent_t<decltype(Form::Info::stGroups)>;
    using User = std::remove_extent_t<decltype(Form::Info::stUsers)>;

    // Both return the last error.
    uint32_t Read() { return Checked(Form::Query(m_lLoginID, m_pInfo.get(), kWait)); }
    uint32_t Change(int32_t nOperation, const void* pRecord, const void* pOld = nullptr) {
        return Checked(Form::Operate(m_lLoginID, nOperation, pRecord, pOld, kWait));
    }
    uint32_t Read(const CDeviceAccounts& accounts) {
        accounts.Teach(m_device);
        return Read();
    }
    std::string GetSent(int nRequest) const { return m_device.GetRequests({0xA6, nRequest}).back().GetBody(); }
    static uint32_t Checked(int32_t nResult) {
        EXPECT_EQ(nResult, QVNET_GetLastError() == 0);
        return QVNET_GetLastError();
    }

    const std::unique_ptr<typename Form::Info> m_pInfo = std::make_unique<typename Form::Info>();
};
using Forms = testing::Types<CBasicForm, CExtendedForm>;
TYPED_TEST_SUITE(Accounts, Forms);

TYPED_TEST(Accounts, AreAddedReadChangedAndDeleted) {
    const auto& info = *this->m_pInfo;
    CDeviceAccounts accounts = SomeAccounts();
    accounts.bLongNames = true;
    ASSERT_EQ(this->Read(accounts), 0U);
    EXPECT_EQ(info.dwRightCount, 4U);
    EXPECT_STREQ(info.stRights[1].szName, "ComConfig");
    EXPECT_STREQ(info.stRights[1].szMemo, "serial ports");
    EXPECT_STREQ(info.stRights[3].szName, "NetConfIG");

    typename TestFixture::Group group{2, "", 2, {1, 3}, ""};
    const std::string strFull(sizeof(group.szName), 'n'), strMemo(32, 'm');
    Fill(group.szName, strFull);
    Fill(group.szMemo, strMemo);
    typename TestFixture::User user{};
    user.dwId = 5;
    user.dwGroupId = 2;
    Fill(user.szName, "Jürgen");
    Fill(user.szPassword, strFull);
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_ADD_GROUP, &group), 0U);
    EXPECT_EQ(this->GetSent(2), "2:" + strFull + ":1,3:" + strMemo);
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_ADD_USER, &user), 0U);
    EXPECT_EQ(this->GetSent(6), "5:Jürgen:" + strFull + ":2::");
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_ADD_USER, &user), QVNET_ERROR_USER_EXISTS);
    ASSERT_EQ(this->Read(), 0U);
    EXPECT_EQ(std::memcmp(&info.stGroups[1], &group, sizeof(group)), 0);
    EXPECT_EQ(std::memcmp(&info.stUsers[1], &user, sizeof(user)), 0);

    const typename TestFixture::Group newGroup{9, "guests", 1, {4}, "few"};
    auto newUser = info.stUsers[0];
    Fill(newUser.szName, "eve");
    Fill(newUser.szPassword, "new");
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_MODIFY_GROUP, &newGroup, &group), 0U);
    EXPECT_EQ(this->GetSent(4), strFull + ":2:guests:4:few");
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_CHANGE_PASSWORD, &newUser, &user), 0U);
    EXPECT_EQ(this->GetSent(10), "Jürgen:" + strFull + ":new:new");
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_CHANGE_PASSWORD, &newUser, &user), QVNET_ERROR_PASSWORD_REFUSED_8);
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_MODIFY_USER, &newUser, &user), 0U);
    EXPECT_EQ(this->GetSent(8), "Jürgen:5:eve:" + strFull + ":1:1,3:first");
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_DELETE_USER, &newUser), 0U);
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_DELETE_GROUP, &newGroup), 0U);
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_DELETE_GROUP, &newGroup), QVNET_ERROR_NO_SUCH_GROUP);
    ASSERT_EQ(this->Read(), 0U);
    EXPECT_EQ(info.dwGroupCount + info.dwUserCount, 2U);
}

TYPED_TEST(Accounts, HaveTheFlagWhereTheDeviceHasIt) {
    const auto& info = *this->m_pInfo;
    CDeviceAccounts accounts = SomeAccounts();
    accounts.bFlag = true;
    accounts.users = {"1:admin:p:1:1:m:0", "2:bob:p:1:1:m:1"};
    accounts.Teach(this->m_device);
    typename TestFixture::User user{};
    Fill(user.szName, "eve");
    user.dwExtFlag = 7;
    if (TypeParam::kExtended) this->Read();  // the basic form finds it out by itself
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_ADD_USER, &user), 0U);
    EXPECT_EQ(this->GetSent(6), "0:eve::0:::1");
    ASSERT_EQ(this->Read(), 0U);
    EXPECT_EQ(info.stUsers[0].dwExtFlag, 0U);
    EXPECT_EQ(info.stUsers[1].dwExtFlag, 1U);
    if constexpr (TypeParam::kExtended) {
        EXPECT_EQ(info.dwAccountMode, QVNET_ACCOUNTS_WITH_FLAG);
    } else {
        EXPECT_EQ(info.dwUserFlag, 1U);
    }
}

TYPED_TEST(Accounts, RefuseWhatATextCannotCarry) {
    using Record = typename TestFixture::User;
    SomeAccounts().Teach(this->m_device);
    const std::function<void(Record&)> kSpoilers[] = {
        [](Record& user) { Fill(user.szName, "a:b"); },
        [](Record& user) { Fill(user.szPassword, "p:1:1"); },
        [](Record& user) { Fill(user.szMemo, "a&&b"); },
        [](Record& user) { user.dwRightCount = 501; },
        [](Record& user) { user.dwRightCount = 0xFFFFFFFF; },
        [](Record& user) { std::fill_n(user.dwRights, user.dwRightCount = 500, 10); },
        [](Record& user) { Fill(user.szName, sizeof(user.szName) > 8 ? "nine byte" : ":"); },  // the device takes 8
    };
    for (const auto& spoil : kSpoilers) {
        Record user{};
        spoil(user);
        EXPECT_EQ(this->Change(QVNET_ACCOUNT_ADD_USER, &user), QVNET_ERROR_PARAMETER) << &spoil - kSpoilers;
    }
    Record user{};
    for (const int32_t nOperation : {-1, 7, 2, 5, 6})
        EXPECT_EQ(this->Change(nOperation, &user), QVNET_ERROR_PARAMETER) << nOperation;
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_ADD_GROUP, nullptr), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(this->m_device.CountRequests({0xA6, 6}), 0U);
    Fill(user.szName, "admin");
    Fill(user.szMemo, "isn't sent: fine");
    EXPECT_EQ(this->Change(QVNET_ACCOUNT_DELETE_USER, &user), 0U);

    EXPECT_EQ(FailureOf(TypeParam::Operate(1, 4, &user, nullptr, 0)), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(FailureOf(TypeParam::Query(1, this->m_pInfo.get(), 0)), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(FailureOf(TypeParam::Query(this->m_lLoginID, nullptr, 0)), QVNET_ERROR_PARAMETER);
}

TYPED_TEST(Accounts, AreReadToTheLimitsOfTheirForm) {
    constexpr uint32_t kBad = QVNET_ERROR_FAILED;
    const auto pRights = &CDeviceAccounts::rights, pGroups = &CDeviceAccounts::groups, pUsers = &CDeviceAccounts::users;
    const struct {
        Texts CDeviceAccounts::*pList;
        Texts records;
        uint32_t nBasic, nExtended;
    } kCases[] = {
        {pRights, Texts(500, "1:a:b"), 0, 0},
        {pRights, Texts(501, "1:a:b"), kBad, 0},
        {pRights, {"1:a"}, kBad, 0},
        {pRights, {"1:a:b", ""}, 0, kBad},
        {pRights, {"1:" + std::string(33, 'a') + ":b"}, kBad, kBad},
        {pRights, {std::string(39985, '1') + ":a:AlarmConf"}, kBad, 0},  // longer than an answer when it is repaired
        {pRights, {std::string(40001, '1')}, QVNET_ERROR_BUFFER_TOO_SMALL, QVNET_ERROR_BUFFER_TOO_SMALL},
        {pGroups, Texts(20, "1234567:fullname:" + Ids(500) + ":" + std::string(32, 'm')), 0, 0},
        {pUsers, Texts(200, "1234567:fullname:password:1:" + Ids(500) + ":" + std::string(32, 'm')), 0, 0},
        {pGroups, Texts(21, "1:a:1:b"), kBad, 0},
        {pGroups, {"1:nine byte:1:b"}, kBad, kBad},
        {pGroups, {"1:a:12345678:b"}, kBad, 0},
        {pGroups, {}, QVNET_ERROR_WRONG_ANSWER, QVNET_ERROR_WRONG_ANSWER},
        {pUsers, Texts(201, "1:a:p:1:1:m"), kBad, 0},
        {pUsers, {"1:a:p:1:" + Ids(501) + ":m"}, kBad, kBad},
        {pUsers, {"1:a:p:1:1"}, kBad, 0},
        {pUsers, {"1:a:p:1:1:m:10"}, kBad, 0},
    };
    for (const auto& row : kCases) {
        CDeviceAccounts accounts = SomeAccounts();
        accounts.*row.pList = row.records;
        EXPECT_EQ(this->Read(accounts), TypeParam::kExtended ? row.nExtended : row.nBasic) << &row - kCases;
        EXPECT_LE(this->m_pInfo->dwUserCount, 200U);
        if (row.pList != pRights) {
            EXPECT_EQ(this->m_pInfo->dwRightCount, 4U);
        }
    }

    const auto& info = *this->m_pInfo;
    ASSERT_EQ(this->Read({{"1:" + std::string(32, 'r') + ":"}, {"1:g::"}, {"1:a:p:1:" + Ids(500) + ":m"}}), 0U);
    EXPECT_EQ(FieldText(info.stRights[0].szName).size(), TypeParam::kExtended ? 31U : 32U);
    EXPECT_EQ(info.stGroups[0].dwRightCount, 0U);
    EXPECT_EQ(info.stUsers[0].dwRightCount, 500U);
    EXPECT_EQ(info.stUsers[0].dwRights[499], 500U);
}

using ExtendedAccounts = Accounts<CExtendedForm>;

TEST_F(ExtendedAccounts, LoseTheBlanksAroundAllButPasswords) {
    ASSERT_EQ(Read({{"1: Config :x"}, {"1:g: :" + std::string(32, 'm') + "\r\n"}, {"1:\tbob : p :1:1:m\r\n"}}), 0U);
    EXPECT_STREQ(m_pInfo->stRights[0].szName, "Config");
    EXPECT_EQ(m_pInfo->stGroups[0].dwRightCount, 0U);
    EXPECT_STREQ(m_pInfo->stUsers[0].szName, "bob");
    EXPECT_STREQ(m_pInfo->stUsers[0].szPassword, " p ");
    EXPECT_STREQ(m_pInfo->stUsers[0].szMemo, "m");
}

TEST_F(ExtendedAccounts, HaveLongNamesByAbilityOrElseByVersion) {
    const struct {
        const char* szVersion;
        bool bAbility;
        bool bLongNames;
        int nLength;
    } kCases[] = {{"2.2", false, false, 16},   {"2.610.0000.1", false, false, 16},
                  {"2.103.0", false, true, 8}, {"V3", false, true, 8},
                  {"3.0", true, false, 8},     {"1.0", true, true, 16}};
    for (const auto& row : kCases) {
        CSimulatedDevice device({.strSoftware = row.szVersion});
        CDeviceAccounts accounts = SomeAccounts();
        accounts.bLongNames = row.bLongNames;
        accounts.Teach(device);
        if (!row.bAbility) device.SetAnswer(0xA4, 26, "FTP:1:Record");
        const int32_t lLoginID = LogIn(device);
        ASSERT_EQ(QVNET_QueryUserInfoEx(lLoginID, m_pInfo.get(), kWait), 1);
        EXPECT_EQ(m_pInfo->byNameLen, row.nLength) << row.szVersion;
        EXPECT_EQ(m_pInfo->byPasswordLen, row.nLength);
        EXPECT_EQ(m_pInfo->dwAccountMode, row.nLength == 16 ? QVNET_ACCOUNTS_LONG_NAMES : QVNET_ACCOUNTS_BASIC);
        QVNET_Logout(lLoginID);
    }
}

class DeviceMode : public ApiTest {
  protected:
    static constexpr uint32_t kWait = 30000;

    CSimulatedDevice m_device{{.features = {}}};  // over F6 no rights are checked
    const int32_t m_lLoginID = LogIn(m_device);
};

TEST_F(DeviceMode, RightsReachTheCommandsThatCheckThem) {
    const auto choose = [&](uint32_t nChoice) { return QVNET_SetDeviceMode(m_lLoginID, QVNET_MODE_RIGHTS, &nChoice); };
    // The lists of protocols that reading the ports asks for: "P" with the right to PTZ, "C" with that to serial ports.
    const auto getAllowed = [&] {
        m_device.ForgetRequests();
        QVNET_COMM_CFG config;
        uint32_t nLength = 0;
        QVNET_GetDevConfig(m_lLoginID, QVNET_CONFIG_PORTS, -1, &config, sizeof(config), &nLength, kWait);
        return std::string(m_device.CountRequests({0xCD, 0}), 'P') +
               std::string(m_device.CountRequests({0xCD, 1}), 'C');
    };
    const auto rebuild = [&](const CDeviceAccounts& accounts) {
        accounts.Teach(m_device);
        return Await([&] { return choose(QVNET_RIGHTS_OF_USER) == 1; });  // it waits only half a second
    };
    EXPECT_EQ(getAllowed(), "PC");
    CDeviceAccounts accounts = SomeAccounts();
    EXPECT_TRUE(rebuild(accounts));
    EXPECT_EQ(getAllowed(), "P");

    m_device.Disturb({0xA6, 9}, {.refusal = 6});
    EXPECT_EQ(choose(QVNET_RIGHTS_OF_USER), 0);
    EXPECT_EQ(choose(2), 1);
    EXPECT_EQ(getAllowed(), "P");
    m_device.StopDisturbing();

    accounts.users = {"1:other:p:1:2,3:m"};
    accounts.rights.erase(accounts.rights.begin() + 1);  // what the device doesn't list is allowed
    EXPECT_TRUE(rebuild(accounts));
    EXPECT_EQ(getAllowed(), "C");
    EXPECT_EQ(choose(QVNET_RIGHTS_ALL), 1);
    EXPECT_EQ(getAllowed(), "PC");

    accounts = SomeAccounts();
    accounts.groups = {"1:administrators:1,2,3:all"};
    accounts.users.push_back("2:somebody's name:p:1:1:m");
    EXPECT_TRUE(rebuild(accounts));
    EXPECT_EQ(getAllowed(), "P");
}

TEST_F(DeviceMode, NeedsItsValue) {
    for (const int32_t nType : {-1, 0, 1, 2, 3, 4, 5})
        EXPECT_EQ(QVNET_SetDeviceMode(m_lLoginID, nType, nullptr), nType < 2 || nType > 4) << nType;
    for (const uint32_t nValue : {63U << 16 | 7, 64U << 16})
        EXPECT_EQ(QVNET_SetDeviceMode(m_lLoginID, QVNET_MODE_VALUE, &nValue), nValue >> 16 < 64);
    EXPECT_EQ(QVNET_SetDeviceMode(1, QVNET_MODE_TALK_LOCAL, nullptr), 0);
}

}  // namespace
