// A login to a simulated device, for what is asked through it.
//
//   Answer(CDeviceFrame(0xB4, "SERIAL"), 0xA4);
//   EXPECT_EQ(QueryDevSystemInfo(m_nLogin, 7, strSerial), 0u);
//   EXPECT_EQ(GetHeader(GetRequest(0xA4)), (Header{{8, 7}}));
#pragma once

#include <functional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "device/session_fixture.h"
#include "runtime/error_codes.h"

class AskedDevice : public SessionFixture {
  protected:
    using Bytes = std::vector<uint8_t>;
    using Header = std::vector<std::pair<int, int>>;

    void SetUp() override { ASSERT_TRUE(m_login.IsAccepted()); }
    void TearDown() override { EXPECT_THAT(m_device.GetFaults(), testing::IsEmpty()); }

    void Answer(const CDeviceFrame& frame, int nRequest) {
        m_device.On(nRequest, [frame](const CDeviceRequest&) { return frame; });
    }
    void AnswerNothing(int nRequest) {
        m_device.On(nRequest, [](const CDeviceRequest&) { return CFrames(); });
    }
    // The last request of a command, which is waited for if need be.
    CDeviceRequest GetRequest(int nCommand) {
        m_device.WaitFor(nCommand);
        return m_device.GetRequests(nCommand).back();
    }
    // The bytes of a header that aren't 0, behind those that all frames have.
    static Header GetHeader(const CDeviceFrame& frame) {
        Header header;
        for (size_t i = 8; i < CDeviceFrame::kHeaderSize; ++i) {
            if (frame.Get8(i) != 0) header.emplace_back(i, frame.Get8(i));
        }
        return header;
    }

    static constexpr uint32_t kWaitMs = 20000;
    static constexpr int32_t kUnknownLogin = 12;
    CSimulatedDevice m_device;
    CTestLogin m_login{m_device};
    const int32_t m_nLogin = m_login.m_nId;
};
