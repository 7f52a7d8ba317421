// Holds the exported functions of an F5 setting against a text of that setting.
#pragma once

#include <cstring>
#include <functional>
#include <memory>
#include <span>
#include <sstream>
#include <type_traits>

#include "api/api_test.h"
#include "f5/f5_setting.h"
#include "simulator/f5_habits.h"

struct CF5Case {
    const char* szName;
    std::string strMembers;                       // of the setting, without the braces
    CSimulatedDevice::F5Parameters parameters{};  // of the request object
    std::string strAnswerOnly{};                  // further members, which the device has but doesn't get
    std::string strLimited{};                     // the counts that don't stay at 100, as "name=limit "
    bool bKeepsAll = false;                       // what the structure has no room for stays
};

inline CF5Case KeepsAll(CF5Case test) {
    test.bKeepsAll = true;
    return test;
}

class F5ExportsTest : public ApiTest {
  protected:
    F5ExportsTest() { CF5Habits::Teach(m_device); }

    // Members with these keys, and with another number in each: "a b" gives "a":1,"b":2.
    std::string Numbers(const std::string& strKeys) {
        std::string strMembers;
        std::istringstream keys(strKeys);
        for (std::string strKey; keys >> strKey;)
            strMembers += (strMembers.empty() ? "\"" : ",\"") + strKey + "\":" + std::to_string(m_nLast++ % 255 + 1);
        return strMembers;
    }
    std::string Object(const std::string& strKeys) { return "{" + Numbers(strKeys) + "}"; }
    std::string Objects(size_t nCount, const std::string& strKeys) {
        std::string strList;
        for (size_t i = 0; i < nCount; ++i)
            strList += (i > 0 ? "," : "") + Object(strKeys);
        return "[" + strList + "]";
    }
    // Members that are objects of the same kind.
    std::string Each(const std::string& strNames, const std::string& strKeys) {
        std::string strMembers;
        std::istringstream names(strNames);
        for (std::string strName; names >> strName;)
            strMembers += (strMembers.empty() ? "\"" : ",\"") + strName + "\":" + Object(strKeys);
        return strMembers;
    }

    // What is read from the text and written back is the text again. Then both sides overfill everything.
    template <class T, class Const, class... Args>
    void Both(const CF5Case& test, int32_t (*get)(int32_t, T*, Args...), int32_t (*set)(int32_t, Const*, Args...),
              std::type_identity_t<Args>... args) {
        const auto pConfig = std::make_unique<T>();
        Both(
            test, pConfig.get(), sizeof(T), [&] { return get(m_lLoginID, pConfig.get(), args...); },
            [&] { return set(m_lLoginID, pConfig.get(), args...); });
    }
    // The same with functions of another form. They use the structure.
    void Both(const CF5Case& test, void* pConfig, size_t nSize, const std::function<int32_t()>& get,
              const std::function<int32_t()>& set) {
        SCOPED_TRACE(test.szName);
        Get(test, pConfig, nSize, get);
        ExpectSent(set(), test);

        CJson overfilled;
        Overfill(Parse(test.strMembers).View(), overfilled.Root());
        m_device.SetF5(test.szName, overfilled.ToText(), test.parameters);
        EXPECT_EQ(get(), 1);
        EXPECT_EQ(set(), 1);
        const CDeviceRequest request = GetLastRequest();
        std::string strLimited;
        for (const std::string& strKey : request.GetJson().GetNames()) {
            const CJsonView value = request.GetJson()[strKey];
            if (value.IsInteger() && value.Or(0) != 100) strLimited += strKey + "=" + std::to_string(value.Or(0)) + " ";
        }
        EXPECT_EQ(strLimited, test.strLimited);

        CheckFurtherMembers(test, pConfig, nSize, get, set);

        std::memset(pConfig, 0x55, nSize);  // counts above all arrays, texts without an end
        EXPECT_EQ(set(), 1);
    }
    // The structure that is read from the text.
    template <class T, class... Args>
    T Get(const CF5Case& test, int32_t (*get)(int32_t, T*, Args...), std::type_identity_t<Args>... args) {
        T info;
        Get(test, &info, sizeof(T), [&] { return get(m_lLoginID, &info, args...); });
        return info;
    }
    // The call has succeeded, and has sent the text.
    void ExpectSent(int32_t nResult, const CF5Case& test, const char* szOperateType = "SetConfig") const {
        EXPECT_EQ(nResult, 1) << test.szName;
        CJson request = Parse(test.strMembers);
        request["Request"]["Name"] = test.szName;
        request["Request"]["OperateType"] = szOperateType;
        for (const auto& [strKey, nValue] : test.parameters)
            request["Request"][strKey] = nValue;
        EXPECT_EQ(GetLastRequest().GetBody(), request.ToText());
    }

    CDeviceRequest GetLastRequest() const {
        const std::vector<CDeviceRequest> requests = m_device.GetRequests(0xF5);
        return requests.empty() ? CDeviceRequest() : requests.back();
    }
    static uint32_t ErrorOf(int32_t nResult) { return nResult != 0 ? 0 : QVNET_GetLastError(); }

    // A structure as integers of 32 bits, from a byte on.
    template <class T>
    static std::vector<int32_t> Words(const T& structure, size_t nCount, size_t nOffset = 0) {
        std::vector<int32_t> words(nCount);
        std::memcpy(words.data(), reinterpret_cast<const char*>(&structure) + nOffset, 4 * nCount);
        return words;
    }

    CSimulatedDevice m_device;
    const int32_t m_lLoginID = LogIn(m_device);

  private:
    static CJson Parse(const std::string& strMembers) {
        CJson json;
        EXPECT_TRUE(json.Parse("{" + strMembers + "}")) << strMembers;
        return json;
    }

    // Every integer becomes 100, every text longer than its field, and the outer arrays get 41 elements.
    static void Overfill(CJsonView value, CJsonRef place, bool bInArray = false) {
        place = value;
        if (value.IsInteger()) place = 100;
        if (value.IsString() && !value.Or("").empty()) place = std::string(300, 'x');
        for (const std::string& strName : value.GetNames())
            Overfill(value[strName], place[strName], bInArray);
        for (size_t i = 0; value.GetSize() > 0 && i < (bInArray ? value.GetSize() : 41); ++i)
            Overfill(value[i % value.GetSize()], place.At(i), true);
    }

    void Get(const CF5Case& test, void* pInfo, size_t nSize, const std::function<int32_t()>& get) {
        const char* const szComma = test.strAnswerOnly.empty() ? "" : ",";
        m_device.SetF5(test.szName, "{" + test.strMembers + szComma + test.strAnswerOnly + "}", test.parameters);
        std::memset(pInfo, 0x55, nSize);
        ExpectSent(get(), {test.szName, "", test.parameters}, "GetConfig");
    }

    // The device has more than the structure knows: entries, texts of any length, further members. Some settings keep
    // all of that, whatever else is changed in them. Any other becomes what a set sends: one request, as devices know
    // it.
    void CheckFurtherMembers(const CF5Case& test, void* pConfig, size_t nSize, const std::function<int32_t()>& get,
                             const std::function<int32_t()>& set) {
        CJson held;
        Overfill(Parse(test.strMembers).View(), held.Root());
        held["further"] = "member";
        for (size_t i = 0; i < held.View()["nError"].GetSize(); ++i)
            held["nError"].At(i) = 0;  // or the cameras aren't told
        const auto countChanges = [&] {
            return CountDifferent(held.View(), m_device.GetF5(test.szName, test.parameters).View());
        };
        m_device.SetF5(test.szName, held.ToText(), test.parameters);
        EXPECT_EQ(get(), 1);
        EXPECT_EQ(set(), 1);
        EXPECT_EQ(countChanges() == 0, test.bKeepsAll);
        if (!test.bKeepsAll) return;

        const std::span bytes(static_cast<char*>(pConfig), nSize);
        *std::find_if(bytes.rbegin(), bytes.rend(), [](char c) { return c != 0; }) ^= 1;
        EXPECT_EQ(set(), 1);
        EXPECT_EQ(countChanges(), 1U);
    }

    // Values, wherever they stand.
    static size_t CountDifferent(CJsonView one, CJsonView other) {
        if (one == other) return 0;
        size_t nDifferent = 0;
        for (const std::string& strName : one.GetNames())
            nDifferent += CountDifferent(one[strName], other[strName]);
        for (size_t i = 0; i < one.GetSize(); ++i)
            nDifferent += CountDifferent(one[i], other[i]);
        return std::max<size_t>(nDifferent, 1);
    }

    int m_nLast = 0;
};
