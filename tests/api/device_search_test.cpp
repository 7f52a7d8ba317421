// Devices on the local network, without a login.
#include <atomic>
#include <future>

#include "api/api_test.h"
#include "simulator/local_network.h"

namespace {

using namespace std::string_literals;
using Datagrams = CLocalNetwork::Datagrams;

constexpr char kMacA[] = "00:11:22:33:44:0A";
constexpr char kMacB[] = "00:11:22:33:44:0B";
constexpr char kMacC[] = "00:11:22:33:44:0C";

std::string MakeBlock(size_t nSize) {
    std::string strBlock(nSize, '\x55');
    strBlock.replace(24, 12, "\xC0\0\2\7\xFF\xFF\xFF\0\xC0\0\2\1"s);
    return strBlock.replace(66, 2, "\x88\x13");
}

std::string Pad(std::string strText, size_t nSize) {
    strText.resize(nSize);
    return strText;
}

class DeviceSearchTest : public ApiTest {
  protected:
    // The records as bytes.
    static std::vector<std::string> Search(int32_t nMethod, size_t nSize, uint32_t nWaitMs = 700) {
        std::string strBuffer(nSize, '?');
        int32_t nLength = -1;
        EXPECT_EQ(QVNET_SearchDevicesEx(strBuffer.data(), static_cast<int32_t>(nSize), &nLength, nWaitMs, nMethod), 1);
        std::vector<std::string> records;
        for (int32_t i = 0; i < nLength; i += 156)
            records.push_back(strBuffer.substr(i, 156));
        EXPECT_EQ(strBuffer.find_first_not_of('\0', nLength), std::string::npos);
        return records;
    }
    static SearchNetConfigRecord MakeRecord(const char* szMac, const char* szUser = "", const char* szPassword = "") {
        SearchNetConfigRecord record{};
        SafeStrCopy(record.szMAC, szMac);
        SafeStrCopy(record.szIdentity, "model");
        SafeStrCopy(record.szUserName, szUser);
        SafeStrCopy(record.szPassword, szPassword);
        return record;
    }
    int32_t OverNet(int32_t nMethod, SearchNetConfigRecord& record, SearchNetBlock* pBlock = nullptr) {
        return QVNET_SetDvrConfigOverNet(nMethod, &record, sizeof(record), pBlock, sizeof(*pBlock), &m_nRefusal);
    }

    CLocalNetwork m_network;
    int32_t m_nRefusal = -1;
};

TEST_F(DeviceSearchTest, ListsThoseWhoAnswer) {
    const std::string strLong = Pad("model", 16) + std::string(40, 't');
    m_network.Add({.strMac = kMacA, .strRest = strLong, .strBlock = MakeBlock(164), .nType = 9, .nFlags = 1});
    m_network.Add({.strMac = kMacB, .strRest = std::string(23, 'i'), .strBlock = MakeBlock(88), .nFlags = 2});
    m_network.Add({.strMac = "short", .strBlock = MakeBlock(87)});
    // A frame that promises more than it has mustn't swallow the answers behind it.
    m_network.On(6060, [](const auto&) { return Datagrams{"", "junk", CDeviceFrame(0xB3, "cut").Encode(300)}; });

    const auto makeRecord = [](char nType, const std::string& strTexts, const std::string& strFlags) {
        return Pad("192.0.2.7", 16) + Pad("\x88\x13", 4) + Pad({nType}, 4) + Pad("255.255.255.0", 16) +
               Pad("192.0.2.1", 16) + Pad(strTexts, 89) + Pad(strFlags, 11);
    };
    const std::string strTextsA = Pad(kMacA, 40) + Pad("model", 16) + std::string(31, 't');
    EXPECT_THAT(Search(QVNET_SEARCH_OWN, 4 * 156),
                testing::ElementsAre(makeRecord(9, strTextsA, "\1"),
                                     makeRecord(0, Pad(kMacB, 40) + std::string(15, 'i'), "\0\1"s), Pad("", 156)));
    EXPECT_THAT(m_network.GetRequests(6060), testing::ElementsAre(Pad(Pad("\xA3\1\0\x68"s, 16) + "\2", 32)));
    EXPECT_THAT(Search(QVNET_SEARCH_OWN_5050, 2 * 156 - 1), testing::ElementsAre(makeRecord(9, strTextsA, "")));

    char buffer[156] = {'?'};
    int32_t nLength = 0;
    EXPECT_EQ(QVNET_SearchDevices(buffer, sizeof(buffer), nullptr, 10), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(buffer[0], '?');
    EXPECT_EQ(QVNET_SearchDevicesEx(buffer, sizeof(buffer), &nLength, 10, 3), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_ANSWER);
}

TEST_F(DeviceSearchTest, RunsAloneAndEndsWithTheLibrary) {
    auto first = std::async(std::launch::async, [] { return Search(QVNET_SEARCH_OWN, 156, 1000 * 1000); });
    ASSERT_TRUE(Await([&] { return !m_network.GetRequests(6060).empty(); }));
    for (int i = 0; i < 2; ++i) {
        SearchNetConfigRecord record = MakeRecord(kMacA);
        EXPECT_EQ(OverNet(QVNET_OVER_NET_CHECK, record), 0);
        EXPECT_EQ(QVNET_GetLastError(), 0U);
    }
    EXPECT_EQ(m_network.GetRequests(6060).size(), 1U);
    QVNET_Cleanup();
    EXPECT_EQ(first.wait_for(kPatience), std::future_status::ready);
    EXPECT_EQ(QVNET_Init(nullptr, nullptr), 1);
    EXPECT_THAT(Search(QVNET_SEARCH_OWN, 156, 0), testing::IsEmpty());
}

TEST_F(DeviceSearchTest, ReadsAndWritesNetworkSettings) {
    m_network.Add({.strMac = kMacA, .strRest = "model", .strBlock = MakeBlock(164), .bTakesSettings = false});
    m_network.Add({.strMac = kMacB, .strRest = Pad("model", 16) + "more", .strBlock = MakeBlock(96)});
    SearchNetConfigRecord record = MakeRecord(kMacB);
    SearchNetBlock block;
    const auto getBytes = [&] { return std::string(std::begin(block.byData), std::end(block.byData)); };
    ASSERT_EQ(OverNet(QVNET_OVER_NET_READ, record, &block), 1);
    EXPECT_EQ(record.nResult, 1);
    EXPECT_EQ(getBytes(), Pad(MakeBlock(96), 164));

    block.byData[27] = 99;
    const std::string strWritten = getBytes();
    EXPECT_EQ(OverNet(QVNET_OVER_NET_WRITE, record, &block), 1);
    EXPECT_EQ(record.nResult, 0);
    EXPECT_EQ(OverNet(QVNET_OVER_NET_READ, record, &block), 1);
    EXPECT_EQ(getBytes(), strWritten);

    record = MakeRecord(kMacA);
    EXPECT_EQ(OverNet(QVNET_OVER_NET_WRITE, record, &block), 1);  // sent, but refused
    EXPECT_EQ(record.nResult, -1);
    EXPECT_EQ(m_nRefusal, 0);
    record = MakeRecord("nobody");
    EXPECT_EQ(OverNet(QVNET_OVER_NET_READ, record, &block), 0);

    // A device without an identity is named by its address alone.
    m_network.Add({.strMac = kMacC, .strBlock = MakeBlock(164)});
    record = MakeRecord(kMacC);
    record.szIdentity[0] = '\0';
    EXPECT_EQ(OverNet(QVNET_OVER_NET_WRITE, record, &block), 1);
    EXPECT_EQ(record.nResult, 0);
    EXPECT_TRUE(m_network.GetRequests(6060).back().ends_with(kMacC));

    m_nRefusal = -1;
    EXPECT_EQ(OverNet(3, record, &block), 0);
    EXPECT_EQ(QVNET_GetLastError(), 0U);
    EXPECT_EQ(OverNet(QVNET_OVER_NET_READ, record), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);

    // Settings for nobody would be taken by everybody.
    const size_t nSent = m_network.GetRequests(6060).size();
    record.szMAC[0] = '\0';
    EXPECT_EQ(OverNet(QVNET_OVER_NET_WRITE, record, &block), 0);
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_PARAMETER);
    EXPECT_EQ(m_network.GetRequests(6060).size(), nSent);
    EXPECT_EQ(m_nRefusal, -1);
}

TEST_F(DeviceSearchTest, ChecksPasswords) {
    m_network.Add({.strMac = kMacA, .strRest = "model", .strPassword = "8letters"});
    m_network.Add({.strMac = kMacB, .strRest = "model", .strPassword = "a long password"});
    for (const auto& [szMac, szPassword] : {std::pair(kMacA, "8letters"), std::pair(kMacB, "a long password")}) {
        SearchNetConfigRecord record = MakeRecord(szMac, "admin", szPassword);
        EXPECT_EQ(OverNet(QVNET_OVER_NET_CHECK, record), 1);
        EXPECT_EQ(record.nResult, 0);
    }
    const int32_t refusals[] = {1, 2, 13, 4, 5, 6, 7, 13, 8, 13};  // by the device's reason
    for (uint8_t nReason = 0; nReason < std::size(refusals); ++nReason) {
        const std::string strMac = "00:11:22:33:44:1" + std::to_string(nReason);
        m_network.Add({.strMac = strMac, .strRest = "model", .nRefusalReason = nReason});
        SearchNetConfigRecord record = MakeRecord(strMac.c_str(), "admin", "wrong");
        EXPECT_EQ(OverNet(QVNET_OVER_NET_CHECK, record), 0);
        EXPECT_EQ(m_nRefusal, refusals[nReason]);
    }
    SearchNetConfigRecord record = MakeRecord("nobody");
    EXPECT_EQ(OverNet(QVNET_OVER_NET_CHECK, record), 0);
    EXPECT_EQ(record.nResult, -1);
    EXPECT_EQ(m_nRefusal, 0);
}

TEST_F(DeviceSearchTest, AProbeEndsAmidJunk) {
    const std::string strMatch = "<EndpointReference>urn:uuid:7</EndpointReference><XAddrs>http://192.0.2.7/</XAddrs>";
    m_network.On(3702, [strMatch](const auto&) { return Datagrams{"", strMatch}; });
    const std::jthread junk([this](const std::stop_token& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(50ms))
            m_network.Push(3702, "junk");
    });
    const std::string strRecord = Pad(Pad("192.0.2.7", 16) + Pad("7", 112) + Pad("Onvif Dev", 19) + "\1", 156);
    EXPECT_THAT(Search(QVNET_SEARCH_ONVIF, 3 * 156), testing::ElementsAre(strRecord, strRecord));
    EXPECT_EQ(m_network.GetRequests(3702).size(), 2U);
}

TEST_F(DeviceSearchTest, PlugsCamerasIn) {
    m_network.On(6072, [](const std::string& strRequest) {
        const std::string strResult = strRequest.find("192.0.2.7") != std::string::npos ? "Success" : "Full";
        return Datagrams{strRequest,
                         "no JSON",
                         R"({"Response":{"DestMac":5}})",
                         R"({"Response":[]})",
                         R"({"Response":{"DestMac":"other","Result":"Success"}})",
                         R"({"Response":{"DestMac":"0A","Result":7}})",
                         R"({"Response":{"DestMac":"0A","Result":")" + strResult + R"("}})"};
    });
    const std::pair<PnpRequest, int32_t> cases[] = {
        {{QVNET_PNP_ADD, "0A", "192.0.2.7"}, 1},
        {{QVNET_PNP_ADD, "0A", "192.0.2.8"}, 0},
        {{QVNET_PNP_DELETE, "0A", "192.0.2.8"}, 1},
        {{QVNET_PNP_DELETE, "", "192.0.2.7"}, 0},
    };
    for (const auto& [request, nResult] : cases)
        EXPECT_EQ(QVNET_PnpConctrl(&request, 0), nResult) << request.dwOperation << request.szSlaveIP;
    EXPECT_EQ(QVNET_GetLastError(), QVNET_ERROR_NO_ANSWER);
    EXPECT_THAT(
        m_network.GetRequests(6072).front(),
        testing::MatchesRegex(
            R"(\{"Request":\{"DestMac":"0A","Name":"AddSlaveIP","RequestMac":"[0-9A-F:]{17}","SlaveIP":"192.0.2.7"\}\}.)"));
    EXPECT_THAT(m_network.GetRequests(6072).back(), testing::HasSubstr("DelSlaveIP"));
}

}  // namespace
