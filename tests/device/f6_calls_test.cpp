#include "device/requests/f6_calls.h"

#include "device/asked_device.h"
#include "runtime/data_center_ex.h"

namespace {

class F6Calls : public AskedDevice {
  protected:
    F6Calls() { m_login.m_record->SetInfo(kInfoSpeaksF6, 1); }
    uint32_t Call(CAnswerBuffer tail = nullptr, const char* szRequest = R"({"method":"face.get","id":7})") {
        m_strAnswer = "old";
        return F6MethodCall(m_nLogin, szRequest, m_strAnswer, m_nResult, kWaitMs, tail);
    }
    std::string m_strAnswer;
    int32_t m_nResult = 77;
};

TEST_F(F6Calls, BringTheAnswerAndWhatFollowsIt) {
    m_device.SetF6("face.get", R"({"a":1})", std::string(100, 't'));
    std::string strTail;
    EXPECT_EQ(Call(strTail), 0u);
    EXPECT_EQ(m_nResult, 0);
    EXPECT_NE(m_strAnswer.find(R"("params":{"a":1})"), std::string::npos) << m_strAnswer;
    EXPECT_EQ(strTail, std::string(100, 't'));
    EXPECT_EQ(Call({strTail, 50}), QVNET_ERROR_BUFFER_TOO_SMALL);
    EXPECT_NE(m_strAnswer, "old");
    char buffer[100] = {'x'};
    EXPECT_EQ(Call({buffer, 100, nullptr}), 0u);
    EXPECT_EQ(buffer[0], 'x');
}

// The numbers of messages use all 32 bits and wrap. Those of calls come back from devices that know signed ones only.
TEST_F(F6Calls, HaveNumbersThatEachDeviceCanGiveBack) {
    m_device.On("face.get", [](const CDeviceRequest& call) {
        const int32_t nId = call.GetJson()["id"].Or(0);
        EXPECT_GT(nId, 0);
        return F6Message("{\"id\":" + std::to_string(nId) + ",\"result\":true}", "", {.nId = call.Get32(8)});
    });
    for (const uint32_t nSerial : {INT32_MAX - 1U, INT32_MAX + 1U, UINT32_MAX - 1, 0U}) {
        CoreFrame::NextSerial() = nSerial;
        for (int i = 0; i < 3; ++i)
            EXPECT_EQ(Call(nullptr, R"({"method":"face.get"})"), 0u) << nSerial;
    }
}

TEST_F(F6Calls, FailForTheirReason) {
    m_device.On("face.get", F6Reply(R"({"result":-5})"));
    EXPECT_EQ(Call(), QVNET_ERROR_FAILED);
    EXPECT_EQ(m_nResult, -5);
    EXPECT_EQ(m_strAnswer, "old");
    m_device.ForgetRequests();
    EXPECT_EQ(Call(nullptr, "no json"), QVNET_ERROR_FAILED);
    EXPECT_EQ(F6MethodCall(0, "{}", m_strAnswer, m_nResult, kWaitMs), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(F6MethodCall(kUnknownLogin, "{}", m_strAnswer, m_nResult, kWaitMs), QVNET_ERROR_INVALID_HANDLE);
    m_login.m_record->SetInfo(kInfoSpeaksF6, 0);
    EXPECT_EQ(Call(), QVNET_ERROR_NO_F6);
    EXPECT_EQ(m_device.CountRequests(0xF6), 0u);

    m_login.m_record->SetInfo(kInfoSpeaksF6, 1);
    AnswerNothing(0xF6);
    EXPECT_EQ(F6MethodCall(m_nLogin, R"({"method":"face.get"})", m_strAnswer, m_nResult, 20), QVNET_ERROR_NO_ANSWER);
    EXPECT_EQ(m_nResult, 0);
}

TEST_F(F6Calls, CarryData) {
    const Bytes data(70000, 'd');
    const auto call = [&](const char* szRequest) {
        CSDKDataCenterEx::SetLastError(77);
        return F6MethodCallWithData(m_nLogin, szRequest, data, m_strAnswer, kWaitMs);
    };
    m_device.SetF6("face.add", R"({"personID":3})");
    EXPECT_EQ(call(R"({"method":"face.add"})"), 0u);
    EXPECT_EQ(CSDKDataCenterEx::GetLastError(), 0u);
    EXPECT_NE(m_strAnswer.find("personID"), std::string::npos);
    EXPECT_EQ(m_device.WaitFor("face.add").m_strTail, std::string(data.begin(), data.end()));
    m_device.On("face.add", F6Reply(R"({"result":-5})"));
    EXPECT_EQ(call(R"({"method":"face.add"})"), QVNET_ERROR_FAILED);
    EXPECT_EQ(CSDKDataCenterEx::GetLastError(), QVNET_ERROR_FAILED);
    EXPECT_EQ(call(""), QVNET_ERROR_FAILED);
    EXPECT_EQ(CSDKDataCenterEx::GetLastError(), 77u);
    m_login.m_record->SetInfo(kInfoSpeaksF6, 0);
    EXPECT_EQ(call("{}"), QVNET_ERROR_NO_F6);
    EXPECT_EQ(CSDKDataCenterEx::GetLastError(), QVNET_ERROR_NO_F6);
}

}  // namespace
