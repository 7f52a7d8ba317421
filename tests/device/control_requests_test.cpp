#include "device/requests/control_requests.h"

#include "device/asked_device.h"
#include "protocol/parsers.h"

namespace {

using ControlRequests = AskedDevice;

// Each request with its header and body.
TEST_F(ControlRequests, SayWhatTheDeviceIsToDo) {
    struct Case {
        const char* szName;
        std::function<uint32_t(int32_t nLogin)> ask;
        int nRequest;
        Header header;
        std::string strBody;
        uint32_t nUnknownLogin, nNoLogin;
    };
    const std::array<uint8_t, 5> fields = {1, 2, 3, 4, 5};
    const std::array<uint8_t, 7> key = {1, 2, 3, 4, 5, 6, 7};
    CDateTime time{2024, 5, 6, 7, 8, 9};
    const Header states = {{8, 1},  {9, 1},  {10, 1}, {11, 1}, {12, 1}, {13, 1}, {14, 1}, {15, 1},
                           {16, 1}, {17, 1}, {18, 1}, {19, 1}, {20, 1}, {21, 1}, {22, 1}, {23, 1}};
    constexpr uint32_t kRefused = QVNET_ERROR_FAILED, kNoLogin = QVNET_ERROR_INVALID_HANDLE,
                       kParameter = QVNET_ERROR_PARAMETER;
    const Case cases[] = {
        // clang-format off
        {"control", [](auto n) { return DevControlRequest(n, 1, 2, 3, Bytes{'a'}, kWaitMs); },
         0x60, {{8, 1}, {12, 2}, {16, 3}}, "a", kNoLogin, kNoLogin},
        {"information", [&](auto n) { return DevDealInfoRequest(n, fields, Bytes{'a'}, kWaitMs); },
         0x61, {{8, 1}, {12, 2}, {16, 3}, {20, 4}, {24, 5}}, "a", kNoLogin, kNoLogin},
        {"refresh", [](auto n) { return InfoRefreshRequest(n, 1, 2, 3, Bytes{'a'}, kWaitMs); },
         0x31, {{8, 1}, {16, 2}, {17, 3}}, "a", kNoLogin, kNoLogin},
        {"clock", [&](auto n) { return TimeManageRequest(n, false, time, kWaitMs); },
         0x24, {{8, 1}, {16, 24}, {17, 5}, {18, 6}, {19, 7}, {20, 8}, {21, 9}}, "", kNoLogin, kParameter},
        {"names", [](auto n) { return SetChannelNameRequest(n, "a&&b", kWaitMs); },
         0xC6, {{8, 'c'}, {9, 'o'}, {10, 'n'}, {11, 'f'}, {12, 'i'}, {13, 'g'}}, "a&&b", kNoLogin, kParameter},
        {"16 channels", [](auto n) { return RecordControlRequest(n, Bytes(16, 1), kWaitMs); },
         0xC5, states, "", kRefused, kNoLogin},
        {"17 channels", [](auto n) { return RecordControlRequest(n, Bytes(17, '1'), kWaitMs); },
         0xC5, {}, std::string(17, '1'), kRefused, kNoLogin},
        {"recording", [](auto n) { return RecordControlRequest(n, {0x04030201, {5, 6, 7}}, Bytes{'a'}, kWaitMs); },
         0xC5, {{8, 1}, {9, 2}, {10, 3}, {11, 4}, {12, 5}, {13, 6}, {14, 7}}, "a", kRefused, kNoLogin},
        {"key", [&](auto n) { return NetKeyControlRequest(n, key, kWaitMs); },
         0x99, {{16, 0x90}, {17, 1}, {18, 2}, {19, 3}, {20, 4}, {22, 5}}, "", kRefused, kNoLogin},
        {"search", [](auto n) { return NVRSearchRequest(n, true, 5); },
         0x90, {{8, 1}, {9, 5}}, "", kNoLogin, kNoLogin},
        {"end of search", [](auto n) { return NVRSearchRequest(n, false, 5); },
         0x90, {{8, 2}, {9, 5}}, "", kNoLogin, kNoLogin},
        {"camera", [](auto n) { return IPCOperateRequest(n, false, 5); },
         0x91, {{8, 2}, {9, 5}}, "", kNoLogin, kNoLogin},
        // clang-format on
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.szName);
        m_device.ForgetRequests();
        EXPECT_EQ(test.ask(m_nLogin), 0u);
        EXPECT_EQ(GetHeader(GetRequest(test.nRequest)), test.header);
        EXPECT_EQ(GetRequest(test.nRequest).GetBody(), test.strBody);
        EXPECT_EQ(test.ask(kUnknownLogin), test.nUnknownLogin);
        EXPECT_EQ(test.ask(0), test.nNoLogin);
    }
    EXPECT_EQ(RecordControlRequest(m_nLogin, std::span<const uint8_t>(), kWaitMs), QVNET_ERROR_PARAMETER);
}

TEST_F(ControlRequests, TellWhyTheDeviceRefuses) {
    struct Case {
        int nRequest;
        CDeviceFrame answer;
        std::function<uint32_t()> ask;
        uint32_t nCode;
    };
    CDateTime time{2024, 5, 6, 7, 8, 9};
    const auto control = [&] { return DevControlRequest(m_nLogin, 1, 0, 0, {}, kWaitMs); };
    const auto clock = [&] { return TimeManageRequest(m_nLogin, true, time, kWaitMs); };
    const auto refresh = [&] { return InfoRefreshRequest(m_nLogin, 1, 0, 0, {}, kWaitMs); };
    const auto camera = [&] { return IPCOperateRequest(m_nLogin, true, 0); };
    const Case cases[] = {
        {0x60, CDeviceFrame(0x60).Set8(12, 1), control, QVNET_ERROR_NO_RIGHT},
        {0x60, CDeviceFrame(0x60).Set8(12, 2), control, 0x8000001A},
        {0x60, CDeviceFrame(0x60).Set8(12, 3), control, QVNET_ERROR_FAILED},
        {0x24, CDeviceFrame(0x24).Set8(9, 2), clock, QVNET_ERROR_NO_RIGHT},
        {0x24, CDeviceFrame(0x24).Set8(9, 1), clock, QVNET_ERROR_FAILED},
        {0x31, CDeviceFrame(0x31).Set8(9, 1), refresh, QVNET_ERROR_FAILED},
        {0x91, CDeviceFrame(0x91).Set32(16, 0x100), camera, QVNET_ERROR_FAILED},
    };
    for (const Case& test : cases) {
        Answer(test.answer, test.nRequest);
        EXPECT_EQ(test.ask(), test.nCode) << test.nRequest;
    }
    EXPECT_EQ(time.nYear, 2024u);
}

TEST_F(ControlRequests, ReadTheClock) {
    Answer(CDeviceFrame(0x24).SetHeader(16, "\x15\x01\x02\x03\x04\x05"), 0x24);
    CDateTime time{2024, 5, 6, 7, 8, 9};
    EXPECT_EQ(TimeManageRequest(m_nLogin, true, time, kWaitMs), 0u);
    EXPECT_EQ(FormatDateTime(time), "2021-01-02 03:04:05");
    EXPECT_EQ(GetHeader(GetRequest(0x24)), Header());
}

// Answers every request with a frame.
class CAlarmDevice : public CoreFrame::CCommMdl, private IPduReceiver {
  public:
    void Stop() override {}
    void DealPdu(const CoreFrame::CPduRef& pdu) override {
        m_request = pdu;
        const std::string strAnswer = m_answer.Encode();
        CKodvripParser().Parse(reinterpret_cast<const uint8_t*>(strAnswer.data()),
                               static_cast<int32_t>(strAnswer.size()), *this);
    }
    CDeviceFrame GetRequest() const {
        const auto buffer = m_request.Cast<CDvripPDU>()->Encode();
        const auto bytes = buffer->GetBytes();
        CDeviceFrame frame;
        frame.Decode(std::string(bytes.begin(), bytes.end()));
        return frame;
    }
    CDeviceFrame m_answer;

  private:
    void OnRecvPdu(CoreFrame::CPduRef pdu) override { PostPdu(pdu, m_request); }
    CoreFrame::CPduRef m_request;
};

TEST_F(SessionFixture, AlarmsAreAskedFor) {
    CSDKDataCenter& center = CSDKDataCenter::GetInstance();
    const int32_t nLogin = center.NewLoginID();
    const AX_OS::CRefPtr<CApiCommMdl> apiMdl(new CApiCommMdl(nLogin));
    const AX_OS::CRefPtr<CAlarmDevice> device(new CAlarmDevice);
    center.RegisterCommMdl(apiMdl);
    center.RegisterCommMdl(device);
    center.SetApiCommTag(nLogin, apiMdl->GetName());
    center.SetDeviceCommTag(nLogin, device->GetName());

    const std::array<uint8_t, 16> record = {2, 160, 1, 2, 3, 4, 77, 77, 5, 6, 7, 8, 9, 10, 11, 12};
    std::string strAnswer;
    const auto ask = [&](const CDeviceFrame& answer) {
        device->m_answer = answer;
        return AlarmEventRequest(nLogin, record, {strAnswer, 4});
    };
    EXPECT_EQ(ask(CDeviceFrame(0x69, "12345")), 0u);
    EXPECT_EQ(strAnswer, "1234");
    EXPECT_EQ(device->GetRequest().GetHeader(8, 24), std::string("\2\0\0\0\xA0\1\2\3\0\0\4\0\0\0\0\0"
                                                                 "\5\6\7\x08\x09\x0A\x0B\x0C",
                                                                 24));
    EXPECT_EQ(ask(CDeviceFrame(0x69).Set8(16, 2)), QVNET_ERROR_NO_RIGHT);
    EXPECT_EQ(ask(CDeviceFrame(0x69).Set8(16, 3)), 0x8000006Au);
    EXPECT_EQ(ask(CDeviceFrame(0x69).Set8(16, 1)), QVNET_ERROR_FAILED);
    EXPECT_EQ(AlarmEventRequest(0, record), QVNET_ERROR_INVALID_HANDLE);
}

}  // namespace
