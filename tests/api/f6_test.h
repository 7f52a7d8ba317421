// What the tests of F6 settings, queries and decoders share. Their JSON texts have ' in place of ".
#pragma once

#include <memory>

#include "api/api_test.h"
#include "simulator/test_texts.h"

inline std::string Quoted(std::string strJson) {
    std::ranges::replace(strJson, '\'', '"');
    return strJson;
}

// As the library writes it: members in byte order, without blanks.
inline std::string Canonical(const std::string& strJson) {
    CJson json;
    EXPECT_TRUE(json.Parse(Quoted(strJson))) << strJson;
    return json.ToText();
}

// Whether everything that a text says stands in a value, which may have further members.
inline testing::AssertionResult HoldsJson(CJsonView actual, CJsonView expected, const std::string& strPath = "") {
    for (const std::string& strName : expected.GetNames()) {
        if (auto result = HoldsJson(actual[strName], expected[strName], strPath + "." + strName); !result)
            return result;
    }
    for (size_t i = 0; i < expected.GetSize(); ++i) {
        if (auto result = HoldsJson(actual[i], expected[i], strPath + "." + std::to_string(i)); !result) return result;
    }
    const bool bSame = expected.IsObject()   ? actual.IsObject()
                       : expected.IsArray()  ? actual.GetSize() == expected.GetSize()
                       : expected.IsNumber() ? actual.IsNumber() && actual.Or(0.0) == expected.Or(0.0)
                                             : !actual.IsAbsent() && actual.ToText() == expected.ToText();
    if (bSame) return testing::AssertionSuccess();
    return testing::AssertionFailure() << strPath << " is " << actual.ToText() << "and not " << expected.ToText();
}
inline testing::AssertionResult HoldsJson(CJsonView actual, const std::string& strExpected) {
    CJson expected;
    expected.Parse(Canonical(strExpected));
    return HoldsJson(actual, expected.View());
}

// The last error of a call that has failed; 1 for one that hasn't.
inline uint32_t FailureOf(int32_t nResult) {
    return nResult == 0 ? QVNET_GetLastError() : 1;
}

class F6DeviceTest : public ApiTest {
  protected:
    static constexpr int32_t kWait = 30000;

    void Answers(const char* szMethod, const std::string& strParams = "null") {
        m_device.On(szMethod, F6Reply(Quoted("{'result':true,'params':" + strParams + "}")));
    }
    void Refuses(const char* szMethod, const std::string& strWord = "no") {
        m_device.On(szMethod, F6Reply(Quoted("{'result':false,'error':{'message':'" + strWord + "'}}")));
    }
    void Holds(const std::string& strName, const std::string& strTable) {
        m_device.SetF6Config(strName, Quoted(strTable));
    }

    // The last call of a method, without the method and what the connection adds.
    CJson Sent(const char* szMethod) const {
        const std::vector<CDeviceRequest> calls = m_device.GetRequests(szMethod);
        CJson call;
        if (calls.empty()) return call;
        call.Root() = calls.back().GetJson();
        for (const char* szMember : {"method", "id", "session"})
            call.Root().Remove(szMember);
        return call;
    }
    testing::AssertionResult WasSent(const char* szMethod, const std::string& strCall) const {
        const std::string strSent = Sent(szMethod).ToText();
        if (strSent == Canonical(strCall)) return testing::AssertionSuccess();
        return testing::AssertionFailure() << szMethod << " was " << strSent;
    }

    CSimulatedDevice m_device;
    const int32_t m_lLoginID = LogIn(m_device);
};
