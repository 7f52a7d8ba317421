#include "device/requests/device_requests.h"

#include <cstring>

#include "device/asked_device.h"

namespace {

using DeviceRequests = AskedDevice;

TEST_F(DeviceRequests, AddressConfigurationBlocks) {
    struct Case {
        int32_t nType;
        uint32_t nIndex;
        Header header;
    };
    const Case cases[] = {
        {250, 3, {{16, 0x7C}, {24, 8}, {25, 3}}},
        {242, 3, {{16, 242}}},
        {261, 3, {{16, 5}}},
        {125, 0x50102, {{16, 125}, {24, 5}, {25, 2}}},
        {39, 0x103, {{16, 39}, {24, 3}}},
        {34, 3, {{16, 34}, {17, 3}}},
        {30, 3, {{16, 30}, {18, 3}}},
    };
    const auto getHeader = [this](int nCommand) {
        return GetHeader(GetRequest(nCommand).SetHeader(8, std::string(6, '\0')));  // the device has checked these
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.nType);
        std::string strBlock;
        EXPECT_EQ(SetupDevConfig(m_nLogin, test.nType, test.nIndex, Bytes{'a', 0, 'b'}, kWaitMs), 0u);
        EXPECT_EQ(getHeader(0xC1), test.header);
        EXPECT_EQ(QueryDevConfig(m_nLogin, test.nType, test.nIndex, strBlock, kWaitMs), 0u);
        EXPECT_EQ(getHeader(0xA3), test.header);
        EXPECT_EQ(strBlock, std::string("a\0b", 3));
    }
    // Only the write tells the index of this type.
    EXPECT_EQ(SetupDevConfig(m_nLogin, 9, 3, Bytes{1}, kWaitMs), 0u);
    EXPECT_EQ(getHeader(0xC1), (Header{{16, 9}, {17, 3}}));
}

TEST_F(DeviceRequests, CarryTheStartOfSomeBlocksInTheHeader) {
    EXPECT_EQ(SetupDevConfig(m_nLogin, 13, 0, Bytes{9, 1, 2, 3, 'a', 'b'}, kWaitMs), 0u);
    EXPECT_EQ(GetRequest(0xC1).Get8(20), 9);
    EXPECT_EQ(GetRequest(0xC1).GetBody(), "ab");
    EXPECT_EQ(SetupDevConfig(m_nLogin, 14, 0, Bytes{9, 1}, kWaitMs), 0u);
    EXPECT_EQ(GetRequest(0xC1).GetBody(), "");

    struct Case {
        uint8_t nByte;
        const char* szPrefix;
    };
    for (const Case& test : {Case{7, "0007"}, Case{0xFB, "-005"}, Case{0x80, "-128"}}) {
        Answer(CDeviceFrame(0xB3, "0123456789").Set8(16, 13).Set8(20, test.nByte), 0xA3);
        std::string strBlock;
        EXPECT_EQ(QueryDevConfig(m_nLogin, 13, 0, {strBlock, 14}, kWaitMs), 0u);
        EXPECT_EQ(strBlock, test.szPrefix + std::string("0123456789"));
        EXPECT_EQ(QueryDevConfig(m_nLogin, 13, 0, {strBlock, 13}, kWaitMs), QVNET_ERROR_BUFFER_TOO_SMALL);
        EXPECT_EQ(QueryDevConfig(m_nLogin, 13, 0, {strBlock, 3}, kWaitMs), QVNET_ERROR_BUFFER_TOO_SMALL);
        EXPECT_EQ(strBlock, "");
    }
}

TEST_F(DeviceRequests, FillAnApplicationsBufferWhenItIsLargeEnough) {
    m_device.SetAnswer(0xA4, 1, "12345");
    Bytes buffer(8, 'x');
    uint32_t nLength = 77;
    EXPECT_EQ(QueryDevSystemInfo(m_nLogin, 1, {buffer.data(), 8, &nLength}, kWaitMs), 0u);
    EXPECT_EQ(buffer, (Bytes{'1', '2', '3', '4', '5', 0, 0, 0}));
    EXPECT_EQ(nLength, 5u);
    EXPECT_EQ(QueryDevSystemInfo(m_nLogin, 1, {buffer.data(), 5, &nLength}, kWaitMs), 0u);
    buffer.assign(8, 'x');
    EXPECT_EQ(QueryDevSystemInfo(m_nLogin, 1, {buffer.data(), 4, &nLength}, kWaitMs), QVNET_ERROR_BUFFER_TOO_SMALL);
    EXPECT_EQ(buffer, (Bytes{0, 0, 0, 0, 'x', 'x', 'x', 'x'}));
    EXPECT_EQ(nLength, 0u);
    EXPECT_EQ(QueryDevSystemInfo(m_nLogin, 1, {nullptr, 8, &nLength}, kWaitMs), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(QueryDevSystemInfo(m_nLogin, 1, {buffer.data(), 8, nullptr}, kWaitMs), QVNET_ERROR_PARAMETER);
}

// Each question with its header and body, and the codes of its failures.
TEST_F(DeviceRequests, AskAndFail) {
    struct Case {
        const char* szName;
        std::function<uint32_t(int32_t nLogin, CAnswerBuffer answer, uint32_t nWaitMs)> ask;
        int nRequest;
        Header header;
        std::string strBody;
        CDeviceFrame answer;
        CDeviceFrame refusal;
        uint32_t nRefused, nNoAnswer, nUnknownLogin, nNoLogin;
    };
    constexpr uint32_t kRefused = QVNET_ERROR_FAILED, kNoLogin = QVNET_ERROR_INVALID_HANDLE,
                       kParameter = QVNET_ERROR_PARAMETER;
    CProtocolValues values;
    const Case cases[] = {
        // clang-format off
        {"block", [](auto n, auto to, auto w) { return QueryDevConfig(n, 1, 0, to, w); },
         0xA3, {{8, 'c'}, {9, 'o'}, {10, 'n'}, {11, 'f'}, {12, 'i'}, {13, 'g'}, {16, 1}}, "",
         CDeviceFrame(0xB3, "answer").Set8(16, 1), CDeviceFrame(0xB3).Set8(16, 1).Set8(19, 1),
         kRefused, QVNET_ERROR_NO_ANSWER, kRefused, kNoLogin},
        {"information", [](auto n, auto to, auto w) { return QueryDevSystemInfo(n, 4, to, w); },
         0xA4, {{8, 4}, {12, 255}}, "",
         CDeviceFrame(0xB4, "answer").Set8(8, 4), CDeviceFrame(0xB4).Set8(8, 4).Set8(16, 1),
         kRefused, QVNET_ERROR_NO_ANSWER, kNoLogin, kParameter},
        {"information 31", [](auto n, auto to, auto w) { return QueryDevSystemInfo(n, 31, to, w); },
         0xA4, {{8, 31}, {20, 1}}, "",
         CDeviceFrame(0xB4, "answer").Set8(8, 31), CDeviceFrame(0xB4).Set8(8, 31).Set8(16, 1),
         kRefused, QVNET_ERROR_NO_ANSWER, kNoLogin, kParameter},
        {"capacity", [](auto n, auto to, auto w) { return QueryDSPCapacity(n, 2, 3, to, w); },
         0x83, {{8, 3}, {9, 2}}, "",
         CDeviceFrame(0x83, "answer"), CDeviceFrame(0x83).Set8(8, 1),
         kRefused, kRefused, kRefused, kNoLogin},
        {"protocols", [&](auto n, auto to, auto w) { return DevProtocalRequest(n, 1, 2, to, values, w); },
         0xCD, {{8, 1}, {9, 2}}, "",
         CDeviceFrame(0xE4, "answer").Set8(9, 5).Set32(10, 0x12345678), CDeviceFrame(0xE4),
         0, kRefused, kNoLogin, kParameter},
        {"log", [](auto n, auto to, auto w) { return QueryDevLog(n, {2, 4, 1, "condition"}, to, w); },
         0xA2, {{9, 2}, {16, 4}, {17, 1}}, "condition",
         CDeviceFrame(0xB2, "answer").Set32(8, 6), CDeviceFrame(0xB2),
         0, QVNET_ERROR_NO_ANSWER, kRefused, kNoLogin},
        // clang-format on
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.szName);
        std::string strAnswer;
        Answer(test.answer, test.nRequest);
        EXPECT_EQ(test.ask(m_nLogin, strAnswer, kWaitMs), 0u);
        EXPECT_EQ(strAnswer, "answer");
        EXPECT_EQ(GetHeader(GetRequest(test.nRequest)), test.header);
        EXPECT_EQ(GetRequest(test.nRequest).GetBody(), test.strBody);
        EXPECT_EQ(test.ask(m_nLogin, {strAnswer, 5}, kWaitMs), QVNET_ERROR_BUFFER_TOO_SMALL);
        Answer(test.refusal, test.nRequest);
        EXPECT_EQ(test.ask(m_nLogin, strAnswer, kWaitMs), test.nRefused);
        AnswerNothing(test.nRequest);
        EXPECT_EQ(test.ask(m_nLogin, strAnswer, 20), test.nNoAnswer);
        EXPECT_EQ(test.ask(kUnknownLogin, strAnswer, kWaitMs), test.nUnknownLogin);
        EXPECT_EQ(test.ask(0, strAnswer, kWaitMs), test.nNoLogin);
    }
    EXPECT_EQ(SetupDevConfig(m_nLogin, 1, 0, {}, kWaitMs), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(SetupDevConfig(kUnknownLogin, 1, 0, Bytes{1}, kWaitMs), QVNET_ERROR_INVALID_HANDLE);
}

TEST_F(DeviceRequests, TellTheProtocolValues) {
    Answer(CDeviceFrame(0xE4, "list").Set8(9, 5).Set32(10, 0x12345678), 0xCD);
    CProtocolValues values;
    std::string strList;
    EXPECT_EQ(DevProtocalRequest(m_nLogin, 1, 2, strList, values, kWaitMs), 0u);
    EXPECT_EQ(values.nByte, 5);
    EXPECT_EQ(values.nWord, 0x12345678u);
}

TEST_F(DeviceRequests, ReadTheNamesThatWereAskedFor) {
    std::string strNames;
    m_device.SetChannelNames({"door", "yard"});
    EXPECT_EQ(QueryDevChannelName(m_nLogin, 1, strNames, kWaitMs), 0u);
    EXPECT_EQ(strNames, "door&&yard");
    EXPECT_EQ(QueryDevChannelName(m_nLogin, 0, {strNames, 63}, kWaitMs), QVNET_ERROR_BUFFER_TOO_SMALL);
    EXPECT_EQ(strNames, "door&&yard");
}

TEST_F(DeviceRequests, LookForRecordings) {
    RecordQueryParam query{};
    query.nStreamType = 1;
    query.stStartTime = {2021, 3, 4, 5, 6, 7};
    query.stEndTime = {2022, 1, 2, 3, 4, 5};
    std::memset(query.szCardNo, 'c', sizeof(query.szCardNo));  // full, without an end
    query.nSubKind = 9;
    query.nRecordId[0] = 0x11223344;
    query.nRecordId[1] = 0x55667788;
    std::memset(query.byText, 't', sizeof(query.byText));
    Answer(CDeviceFrame(0xB6, "records"), 0xA5);
    const auto ask = [&](uint32_t nType, const Header& header, const std::string& strBody) {
        SCOPED_TRACE(nType);
        query.nRecordType = nType;
        std::string strRecords;
        EXPECT_EQ(QueryDevRecord(m_nLogin, query, strRecords, kWaitMs), 0u);
        EXPECT_EQ(strRecords, "records");
        EXPECT_EQ(GetHeader(GetRequest(0xA5)), header);
        EXPECT_EQ(GetRequest(0xA5).GetBody(), strBody);
    };
    const auto withStart = [](int nChannel, Header header) {
        const Header start = {{8, nChannel}, {9, 0xE5}, {10, 7}, {11, 3}, {12, 4}, {13, 5}, {14, 6}, {15, 7}};
        header.insert(header.begin(), start.begin(), start.end());
        return header;
    };
    const std::string strEnd = "\xE6\x07\x01\x02\x03\x04\x05";
    ask(1, withStart(1, {{16, 1}, {19, 2}}), strEnd);
    query.nChannel = 255;
    query.nStreamType = 0;
    ask(0, withStart(255, {}), strEnd);
    ask(4, withStart(255, {{16, 4}}), std::string(20, 'c'));

    query.stEndTime = {2021, 3, 4, 5, 6, 7};
    ask(15, withStart(255, {{16, 15}}), "\x87\x51\xC8\x54" + std::string(19, 'c') + std::string("\0\x14\0\0\0", 5));
    ask(7, withStart(255, {{16, 7}, {20, 0xE5}, {21, 7}, {22, 3}, {23, 4}, {24, 5}, {25, 6}, {26, 7}}), "");
    query.nMode = 2;
    query.nTextFlag = 1;
    const Header byId = {{8, 255}, {9, 0x44},  {10, 0x33}, {11, 0x22}, {12, 0x11}, {16, 7},
                         {18, 2},  {20, 0x88}, {21, 0x77}, {22, 0x66}, {23, 0x55}, {27, 9}};
    ask(7, byId, std::string(64, 't'));

    Answer(CDeviceFrame(0xB6), 0xA5);
    std::string strRecords = "old";
    EXPECT_EQ(QueryDevRecord(m_nLogin, query, strRecords, kWaitMs), 0u);
    EXPECT_EQ(strRecords, "");
}

TEST_F(DeviceRequests, TellWhatADeviceSaysAboutAccounts) {
    std::string strUsers;
    const auto ask = [&](uint8_t nOperation, const CDeviceFrame& answer) {
        Answer(answer, 0xA6);
        return DevAccountRequest(m_nLogin, nOperation, "user", strUsers, kWaitMs);
    };
    EXPECT_EQ(ask(1, CDeviceFrame(0xB5, "list")), 0u);
    EXPECT_EQ(strUsers, "list");
    EXPECT_EQ(GetHeader(GetRequest(0xA6)), (Header{{8, 1}}));
    EXPECT_EQ(GetRequest(0xA6).GetBody(), "user");
    EXPECT_EQ(ask(5, CDeviceFrame(0xB5)), QVNET_ERROR_WRONG_ANSWER);
    EXPECT_EQ(ask(9, CDeviceFrame(0xB5, "x").Set8(12, 3)), 0x8000001Fu);
    EXPECT_EQ(ask(11, CDeviceFrame(0xB5, "x").Set8(12, 6)), QVNET_ERROR_NO_RIGHT);
    EXPECT_EQ(ask(11, CDeviceFrame(0xB5, "x").Set8(12, 1)), QVNET_ERROR_WRONG_ANSWER);
    EXPECT_EQ(strUsers, "list");
    EXPECT_EQ(ask(2, CDeviceFrame(0xB5).Set8(12, 11)), 0x80000166u);
    EXPECT_EQ(ask(3, CDeviceFrame(0xB5).Set8(12, 11)), QVNET_ERROR_FAILED);
    EXPECT_EQ(ask(10, CDeviceFrame(0xB5)), 0u);
}

TEST(DeviceAccounts, ResultsDependOnTheOperation) {
    EXPECT_EQ(MapDeviceError(6, 12), 0x80000167u);
    EXPECT_EQ(MapDeviceError(7, 12), QVNET_ERROR_FAILED);
    for (const int32_t nOperation : {1, 5, 9, 11})
        EXPECT_EQ(MapDeviceError(nOperation, 0), QVNET_ERROR_PARAMETER);
}

TEST_F(DeviceRequests, ExchangeJson) {
    const std::string strJson = R"({"Request":{"Name":"N","OperateType":"GetConfig"}})";
    const std::string strAnswer = R"({"Request":{"Name":"N","OperateType":"AckGetConfig"}})";
    std::string strReply;
    CF5Result result;
    const auto ask = [&](const CDeviceFrame& answer, CAnswerBuffer to) {
        Answer(answer, 0xF5);
        result = {77, 77};
        return F5JsonRequest(m_nLogin, strJson, to, result, kWaitMs);
    };
    EXPECT_EQ(ask(CDeviceFrame(0xF5, strAnswer).Set8(13, 4), strReply), 0u);
    EXPECT_EQ(strReply, strAnswer);
    EXPECT_EQ(result.nResult, 0);
    EXPECT_EQ(result.nSecondResult, 4);
    EXPECT_EQ(GetHeader(GetRequest(0xF5)), Header());
    EXPECT_EQ(GetRequest(0xF5).GetBody(), strJson);
    EXPECT_EQ(ask(CDeviceFrame(0xF5, strAnswer), nullptr), 0u);
    EXPECT_EQ(ask(CDeviceFrame(0xF5, strAnswer), {strReply, strAnswer.size() - 1}), QVNET_ERROR_BUFFER_TOO_SMALL);

    constexpr std::pair<uint8_t, uint32_t> kCodes[] = {
        {3, QVNET_ERROR_NOT_SUPPORTED}, {5, 0x80000193}, {6, 0x80000194}, {4, QVNET_ERROR_WRONG_ANSWER}};
    for (const auto& [nResult, nCode] : kCodes) {
        EXPECT_EQ(ask(CDeviceFrame(0xF5, strAnswer).Set8(12, nResult), strReply), nCode);
        EXPECT_EQ(result.nResult, nResult);
        // Without JSON the results aren't told.
        EXPECT_EQ(ask(CDeviceFrame(0xF5, "Err:unsupport").Set8(12, nResult), strReply), nCode);
        EXPECT_EQ(result.nResult, 77);
    }
    EXPECT_EQ(ask(CDeviceFrame(0xF5, "Err:unsupport"), strReply), QVNET_ERROR_WRONG_ANSWER);
    AnswerNothing(0xF5);
    EXPECT_EQ(F5JsonRequest(m_nLogin, strJson, strReply, result, 20), QVNET_ERROR_NO_ANSWER);
    EXPECT_EQ(F5JsonRequest(0, strJson, strReply, result, 20), QVNET_ERROR_INVALID_HANDLE);
}

}  // namespace
