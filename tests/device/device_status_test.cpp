#include "device/requests/device_status.h"

#include "device/asked_device.h"
#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"

namespace {

class DeviceStatus : public AskedDevice {
  protected:
    // Asks into a buffer of a size that is filled with 'x'.
    uint32_t Ask(int32_t nType, size_t nSize) {
        m_record.assign(nSize, 'x');
        m_nLength = 77;
        return QueryDevStatus(m_nLogin, nType, m_record, m_nLength, kWaitMs);
    }
    void AnswerWith(const CDeviceFrame& frame) {
        m_device.On(0xA1, [frame](const CDeviceRequest& request) {
            return CDeviceFrame(frame).Set8(0, 0xB1).Set8(8, request.Get8(8));
        });
    }
    void AnswerWith(const std::string& strBody) { AnswerWith(CDeviceFrame(0, strBody)); }
    uint32_t Word(size_t nOffset) { return CByteReader(m_record).U32At(nOffset); }
    std::vector<uint32_t> Words(size_t nOffset, size_t nCount) {
        std::vector<uint32_t> words;
        for (size_t i = 0; i < nCount; ++i)
            words.push_back(Word(nOffset + 4 * i));
        return words;
    }
    Bytes m_record;
    uint32_t m_nLength = 0;
};

using Words = std::vector<uint32_t>;

TEST_F(DeviceStatus, StatesOfAllChannels) {
    m_login.m_record->SetInfo(kInfoChannelCount, 9);
    m_login.m_record->SetInfo(kInfoAlarmInputs, 5);
    // The groups at 16, 20 and 24, of which the first and the last are unknown to the device.
    AnswerWith(CDeviceFrame().Set8(13, 5).Set32(16, 1).Set32(20, 0x80000001).Set32(24, 1));
    Ask(0, 105);  // may get the answer to a heartbeat, which is the same question, from before
    EXPECT_EQ(Ask(0, 105), 0u);
    EXPECT_EQ(m_nLength, 104u);
    EXPECT_EQ(Words(0, 2), (::Words{9, 5}));
    const auto flags = [this](size_t nOffset) {
        return Bytes(m_record.begin() + static_cast<ptrdiff_t>(nOffset),
                     m_record.begin() + static_cast<ptrdiff_t>(nOffset + 32));
    };
    EXPECT_EQ(flags(8), Bytes(32, 127));
    EXPECT_EQ(flags(40), Bytes(32, 0));
    Bytes second(32, 0);
    second.front() = second.back() = 1;
    EXPECT_EQ(flags(72), second);
    EXPECT_EQ(m_record[104], 'x');

    EXPECT_EQ(Ask(0, 103), 0u);
    EXPECT_EQ(m_record, Bytes(103, 'x'));
    EXPECT_EQ(m_nLength, 77u);
    EXPECT_EQ(QueryDevStatus(m_nLogin, 0, kWaitMs), 0u);
}

TEST_F(DeviceStatus, FlagsAndWhatTheDeviceSends) {
    AnswerWith(CDeviceFrame(0, "raw").Set32(9, 5));
    EXPECT_EQ(Ask(1, 4), 0u);
    EXPECT_EQ(m_record, (Bytes{1, 0, 1, 0}));
    EXPECT_EQ(m_nLength, 4u);
    EXPECT_EQ(Ask(1, 40), 0u);
    EXPECT_EQ(m_nLength, 32u);
    m_device.ForgetRequests();
    EXPECT_EQ(Ask(99, 8), 0u);
    EXPECT_EQ(m_device.CountRequests({0xA1, 1}), 1u);
    EXPECT_EQ(m_nLength, 3u);
    EXPECT_EQ(m_record, (Bytes{'r', 'a', 'w', 'x', 'x', 'x', 'x', 'x'}));
    AnswerWith("");
    EXPECT_EQ(Ask(99, 8), QVNET_ERROR_WRONG_ANSWER);
    EXPECT_EQ(Ask(7, 8), 0u);
    EXPECT_EQ(m_record, Bytes(8, 'x'));
}

TEST_F(DeviceStatus, StateWithItsTime) {
    std::string strBody(24, '\0');
    CFieldWriter body(strBody.data(), strBody.size());
    body.U32At(0, PackDateTime({2021, 3, 4, 5, 6, 7}));
    for (uint32_t i = 1; i <= 4; ++i)
        body.U32At(4 * i, 10 * i);
    const ::Words time = {21, 3, 4, 5, 6, 7, 10, 20, 30, 40};

    body.U32At(20, 1);
    AnswerWith(strBody);
    EXPECT_EQ(Ask(4, 48), 0u);
    EXPECT_EQ(m_nLength, 48u);
    EXPECT_EQ(Word(0), 1u);
    EXPECT_EQ(Words(4, 10), time);
    EXPECT_EQ(Word(44), 1u);
    for (const auto& [nState, nTold] : {std::pair(4u, 0u), std::pair(7u, 7u)}) {
        body.U32At(20, nState);
        AnswerWith(strBody);
        EXPECT_EQ(Ask(4, 48), 0u);
        EXPECT_EQ(Word(0), 1u);
        EXPECT_EQ(Words(4, 10), ::Words(10, 0));
        EXPECT_EQ(Word(44), nTold);
    }
    strBody.resize(20);
    const std::string strStates("\x11\0\0\0\x22\0\0\0\x33\0\0\0\x44\0\0\0", 16);
    for (const auto& [strFurther, nFurther] : {std::pair("", 0u), std::pair("abcd", 0x6261u)}) {
        AnswerWith(strBody + strStates + strFurther);
        EXPECT_EQ(Ask(4, 48), 0u);
        EXPECT_EQ(Word(0), 0x11223344u);
        EXPECT_EQ(Words(4, 10), time);
        EXPECT_EQ(Word(44), nFurther << 16 | 0xFFFF);
    }
    AnswerWith(strBody);
    EXPECT_EQ(Ask(4, 48), 0u);
    EXPECT_EQ(m_record, Bytes(48, 0));
}

TEST_F(DeviceStatus, ThreeValues) {
    AnswerWith(std::string("\0\x33\2\3", 4) + std::string(60, 'x'));
    EXPECT_EQ(Ask(11, 12), 0u);
    EXPECT_EQ(Words(0, 3), (::Words{1, 3, 2}));
    AnswerWith(std::string(63, '\x32'));
    EXPECT_EQ(Ask(11, 12), QVNET_ERROR_FAILED);
}

TEST_F(DeviceStatus, ValuesByIndex) {
    constexpr uint32_t kOld = 0x78787878;
    AnswerWith("0:0:5&& 3:0:7\r\n&&2:1:9&&4:0:1&&-1:0:1&&&&1:0:8");
    EXPECT_EQ(Ask(12, 16), 0u);
    EXPECT_EQ(Words(0, 4), (::Words{5, kOld, kOld, 7}));
    EXPECT_EQ(m_nLength, 16u);
    EXPECT_EQ(m_device.WaitFor({0xA1, 12}).GetBody(), std::string("\0\xFF\0\0", 4));
    EXPECT_EQ(Ask(12, 80), 0u);
    EXPECT_EQ(Word(16), 1u);
    EXPECT_EQ(m_nLength, 64u);
    for (const std::string& strWrong :
         {std::string(), std::string("0:5"), std::string("0:0:1:1"), std::string(1025, '1')}) {
        AnswerWith(strWrong);
        EXPECT_EQ(Ask(12, 16), QVNET_ERROR_WRONG_ANSWER);
    }
}

TEST_F(DeviceStatus, MobileNetworks) {
    const std::string strNetworks = "TD-SCDMA:1\r\nWCDMA:2\r\nCDMA1x:3\r\nEDGE:4\r\nEVDO:5\r\n";
    AnswerWith(strNetworks + "NetType:WCDMA\r\n");
    EXPECT_EQ(Ask(13, 280), 0u);
    EXPECT_EQ(m_nLength, 280u);
    EXPECT_EQ(Words(0, 8), (::Words{280, 1, 2, 3, 4, 5, 2, 0}));
    AnswerWith(strNetworks + "NetType:5G\r\n");
    EXPECT_EQ(Ask(13, 280), 0u);
    EXPECT_EQ(Word(24), 0u);
    AnswerWith(strNetworks.substr(0, 30));
    EXPECT_EQ(Ask(13, 280), QVNET_ERROR_WRONG_ANSWER);
    EXPECT_EQ(Words(0, 4), (::Words{0, 1, 2, 0}));
}

TEST_F(DeviceStatus, Failures) {
    EXPECT_EQ(QueryDevStatus(0, 0, kWaitMs), QVNET_ERROR_INVALID_HANDLE);
    EXPECT_EQ(QueryDevStatus(kUnknownLogin, 0, kWaitMs), QVNET_ERROR_INVALID_HANDLE);
    AnswerNothing(0xA1);
    EXPECT_EQ(QueryDevStatus(m_nLogin, 5, 20), QVNET_ERROR_NO_ANSWER);
}

}  // namespace
