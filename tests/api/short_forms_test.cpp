// The short forms of functions, which only hand their arguments on: each does what its full form does.
#include "api/recordings_test.h"
#include "qvnet/remote_playback.h"

namespace {

using Receiver = CRecordingReceiver;

class ShortForms : public RecordingsTest {};
INSTANTIATE_TEST_SUITE_P(Both, ShortForms, testing::Bool(), NameProtocol);

TEST_P(ShortForms, LogInAndPlay) {
    const std::string strAll = AddRecordings(3, 20);
    const RecordFileInfo record = Find().at(1);
    const DateTime start = RecordingTime(20), end = RecordingTime(40);  // the same
    const CDeviceSettings& settings = m_device.GetSettings();
    DeviceInfo info{};
    int32_t nError = -1;
    const int32_t lLoginID = QVNET_Login("127.0.0.1", m_device.GetPort(), settings.strUser.c_str(),
                                         settings.strPassword.c_str(), &info, &nError);
    EXPECT_EQ(nError, QVNET_LOGIN_SUCCESS);
    EXPECT_EQ(info.chSerialNumber, settings.strSerial);

    const struct {
        const char* szForm;
        bool bData;
        std::function<int32_t(Receiver* pUser, Receiver* pDataUser)> start;
    } kForms[] = {
        {"ByTime", false,
         [&](auto pUser, auto) {
             return QVNET_PlayBackByTime(lLoginID, 0, &start, &end, nullptr, Receiver::OnPosition, pUser);
         }},
        {"ByTimeEx", true,
         [&](auto pUser, auto pDataUser) {
             return QVNET_PlayBackByTimeEx(lLoginID, 0, &start, &end, nullptr, Receiver::OnPosition, pUser,
                                           Receiver::OnData, pDataUser);
         }},
        {"ByRecordFile", false,
         [&](auto pUser, auto) {
             return QVNET_PlayBackByRecordFile(lLoginID, &record, nullptr, Receiver::OnPosition, pUser);
         }},
        {"ByRecordFileEx", true,
         [&](auto pUser, auto pDataUser) {
             return QVNET_PlayBackByRecordFileEx(lLoginID, &record, nullptr, Receiver::OnPosition, pUser,
                                                 Receiver::OnData, pDataUser);
         }},
    };
    for (const auto& form : kForms) {
        SCOPED_TRACE(form.szForm);
        Receiver receiver, dataReceiver;
        const int32_t lHandle = form.start(&receiver, &dataReceiver);
        ASSERT_GT(lHandle, 0) << std::hex << QVNET_GetLastError();
        EXPECT_TRUE(receiver.AwaitEnd());
        EXPECT_EQ(QVNET_StopPlayBack(lHandle), 1);
        EXPECT_EQ(receiver.Get().nTotal, 20U);
        EXPECT_TRUE(AreSameBytes(dataReceiver.Get().strRaw, form.bData ? strAll.substr(20 * 1024, 20 * 1024) : ""));
    }
    QVNET_Logout(lLoginID);
}

}  // namespace
