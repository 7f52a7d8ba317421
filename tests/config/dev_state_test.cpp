// States that no device connection can ask for yet: a module answers in its place.
#include "config/dev_config_converter.h"
#include "device/session_fixture.h"
#include "protocol/alarm_messages.h"
#include "qvnet/device_state.h"
#include "runtime/error_codes.h"

namespace {

class CAlarmDevice : public CoreFrame::CCommMdl {
  public:
    void Stop() override {}
    void DealPdu(const CoreFrame::CPduRef& request) override {
        m_nClass = request.Cast<CDevAlarmEvent>()->m_nClass;
        const auto answer = CDevAlarmEventAck::Create();
        answer->WriteBytes(0, m_strAnswer);
        PostPdu(answer, request);
    }
    std::string m_strAnswer;
    uint8_t m_nClass = 0;
};

TEST_F(SessionFixture, AlarmStates) {
    CSDKDataCenter& center = CSDKDataCenter::GetInstance();
    const int32_t nLogin = center.NewLoginID();
    const AX_OS::CRefPtr<CApiCommMdl> apiMdl(new CApiCommMdl(nLogin));
    const AX_OS::CRefPtr<CAlarmDevice> device(new CAlarmDevice);
    center.RegisterCommMdl(apiMdl);
    center.RegisterCommMdl(device);
    center.SetApiCommTag(nLogin, apiMdl->GetName());
    center.SetDeviceCommTag(nLogin, device->GetName());
    CSDKDataCenterEx::GetInstance().AddDeviceInfo(nLogin, AX_OS::MakeRef<CSDKDeviceInfo>(CLoginTarget()));

    QVNET_ALARM_STATES states;
    uint32_t nReturned = 0;
    const auto query = [&](const char* szAnswer, size_t nLength) {
        device->m_strAnswer.assign(szAnswer, nLength);
        return CDevConfigConverter::QueryDevState(nLogin, QVNET_DEVSTATE_ALARMS, &states, sizeof(states), &nReturned,
                                                  20000);
    };
    EXPECT_EQ(query("\x01\x80\0\0", 4), kSuccess);
    EXPECT_EQ(device->m_nClass, 4);
    EXPECT_EQ(nReturned, 16U);
    EXPECT_THAT(states.byState, testing::ElementsAre(1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1));
    EXPECT_EQ(query("\x01\x80\0\0\0", 5), QVNET_ERROR_FAILED);
    EXPECT_EQ(nReturned, 0U);
}

}  // namespace
