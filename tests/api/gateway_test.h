// What the tests of the face library and of sensors share: one login, and a look at what its device was asked.
#pragma once

#include "api/transfer_test.h"

class GatewayTest : public TransferTest {
  protected:
    static constexpr int32_t kWait = 20000;

    // The "params" of the last call of a method.
    std::string Asked(const char* szMethod) const {
        const auto requests = m_device.GetRequests(szMethod);
        return requests.empty() ? "nothing" : requests.back().GetJson()["params"].ToText();
    }
    // A text as Asked would give it.
    static std::string Json(const std::string& strText) {
        CJson json;
        EXPECT_TRUE(json.Parse(strText)) << strText;
        return json.ToText();
    }

    CSimulatedDevice m_device;
    const int32_t m_lLoginID = LogIn(m_device);
};
