#include "device/discovery/search_comm_mdl.h"

#include <algorithm>
#include <cstring>
#include <string>

#include "protocol/parsers.h"
#include "protocol/ws_discovery.h"
#include "qvnet/login.h"
#include "runtime/address.h"
#include "runtime/byte_reader.h"
#include "runtime/settings.h"
#include "runtime/text.h"
#include "runtime/text_bytes.h"
#include "transport/socket_calls.h"

static_assert(sizeof(DeviceSearchRecord) == 156 && offsetof(DeviceSearchRecord, byOnvif) == 147);
static_assert(sizeof(OnvifSearchRecord) == 156 && offsetof(OnvifSearchRecord, byOnvif) == 147);
static_assert(sizeof(SearchNetConfigRecord) == 156 && offsetof(SearchNetConfigRecord, nResult) == 148);

namespace {

constexpr uint8_t kNetworkBlock = 2;  // what a search asks for
constexpr uint32_t kReadWaitMs = 1000;
constexpr uint32_t kAnswerWaitMs = 2000;

// The extra part of an answer.
constexpr size_t kMacSize = 17;
constexpr size_t kKeySize = 33;  // the MAC address and the identity
constexpr size_t kLongExtra = 65;

AX_OS::CRefPtr<CSearchDevice> MakeSearch(bool bForList) {
    const auto request = CSearchDevice::Create();
    request->m_nValueA = bForList;
    request->m_nValueB = kNetworkBlock;
    return request;
}

DeviceSearchRecord ReadRecord(const CSearchDeviceAck& answer, bool bWithFlags) {
    constexpr size_t kShortestBlock = 88;
    DeviceSearchRecord record{};
    const auto extra = answer.GetDataBuffer(0, kFrameExtra);
    const auto copy = [&extra](char* szField, size_t nOffset, size_t nMost) {
        std::memcpy(szField, extra.data() + nOffset, std::min(nMost, extra.size() - nOffset));
    };
    if (extra.size() >= kMacSize) copy(record.szMAC, 0, kMacSize);
    if (extra.size() > kMacSize) copy(record.szIdentity, kMacSize, sizeof(record.szIdentity) - 1);
    if (extra.size() >= kLongExtra) copy(record.szText, kKeySize, sizeof(record.szText) - 1);

    record.nDeviceType = answer.m_nDeviceType;
    record.byFlagA = bWithFlags && (answer.m_nFlags & 1) != 0;
    record.byFlagB = bWithFlags && answer.m_nFlags == 2;

    CByteReader block(answer.GetDataBuffer());
    if (block.GetSize() < kShortestBlock || answer.m_nForm != kNetworkBlock) return record;
    SafeStrCopy(record.szAddress, Ipv4ToText(block.U32At(24)));
    SafeStrCopy(record.szSecondAddress, Ipv4ToText(block.U32At(28)));
    SafeStrCopy(record.szThirdAddress, Ipv4ToText(block.U32At(32)));
    record.nPort = block.U16At(66);
    return record;
}

bool HasRoom(std::span<uint8_t> buffer, size_t nLength) {
    return buffer.size() - nLength >= sizeof(DeviceSearchRecord);
}

template <class Record>
void Append(std::span<uint8_t> buffer, size_t& nLength, const Record& record) {
    std::memcpy(buffer.data() + nLength, &record, sizeof(record));
    nLength += sizeof(record);
}

std::string GetKey(const SearchNetConfigRecord& record) {
    return std::string(FieldText(record.szMAC)).append(FieldText(record.szIdentity));
}

void Begin(SearchNetConfigRecord& record) {
    record.nResult = -1;
    record.nRefusal = 0;
}

int32_t MapRefusal(uint8_t nReason) {
    switch (nReason) {
        case 0:
            return QVNET_LOGIN_PASSWORD_WRONG;
        case 1:
            return QVNET_LOGIN_NO_SUCH_USER;
        case 3:
            return QVNET_LOGIN_ALREADY_LOGGED_IN;
        case 4:
            return QVNET_LOGIN_ACCOUNT_LOCKED;
        case 5:
            return QVNET_LOGIN_BLACKLISTED;
        case 6:
            return QVNET_LOGIN_DEVICE_BUSY;
        case 8:
            return QVNET_LOGIN_SUBCONNECT_FAILED;
        default:
            return QVNET_LOGIN_UNKNOWN_ERROR;
    }
}

}  // namespace

template <class Answer, class Take>
bool CSearchCommMdl::Ask(CSearchPDU& request, Ports ports, uint32_t nWaitMs, Take take) {
    m_take = [&take](const CoreFrame::CPduRef& pdu) {
        const auto answer = pdu.Cast<Answer>();
        return answer && take(*answer);
    };
    const auto link = AX_OS::MakeRef<CSDKBroadcast>(this, 0, kSearchParser);
    const bool bSent = Broadcast(*link, ports, request.Encode(), std::chrono::milliseconds(nWaitMs));
    m_take = nullptr;
    return bSent;
}

void CSearchCommMdl::OnNetPacket(CoreFrame::CPduRef pdu, ISDKConnection*, uint32_t) {
    if (!m_take || !m_take(pdu)) return;
    m_take = nullptr;
    Finish();
}

// --- Searching

bool CSearchCommMdl::SearchDevices(int32_t nMethod, uint32_t nWaitMs, std::span<uint8_t> buffer, size_t& nLength) {
    nLength = 0;
    return nMethod == QVNET_SEARCH_ONVIF ? OnvifProbe(buffer, nLength)
                                         : SearchOwnProtocol(nMethod, nWaitMs, buffer, nLength);
}

bool CSearchCommMdl::SearchOwnProtocol(int32_t nMethod, uint32_t nWaitMs, std::span<uint8_t> buffer, size_t& nLength) {
    if (nMethod != QVNET_SEARCH_OWN && nMethod != QVNET_SEARCH_OWN_5050) return false;  // it has no port to send to
    const bool bUsual = nMethod == QVNET_SEARCH_OWN;
    return Ask<CSearchDeviceAck>(*MakeSearch(true), bUsual ? kUsualPorts : Ports{5050, 5050}, nWaitMs,
                                 [&](const CSearchDeviceAck& answer) {
                                     if (HasRoom(buffer, nLength)) Append(buffer, nLength, ReadRecord(answer, bUsual));
                                     return false;
                                 });
}

bool CSearchCommMdl::OnvifProbe(std::span<uint8_t> buffer, size_t& nLength) {
    constexpr uint16_t kPort = 3702;
    constexpr int kTimeToLive = 219;
    constexpr std::chrono::seconds kSilence(3);
    const auto exchange = BeginExchange();
    if (!exchange) return false;
    const CNetAddress group{TextToIpv4(GetSetting("probe.target", "239.255.255.250").c_str()), kPort};
    const CFileDescriptor socket = MakeMulticastSender(group, kTimeToLive);
    if (!socket || !BindSocket(socket.Get(), {0, kPort})) return false;
    for (const std::string& strProbe : MakeOnvifProbes())
        SendTo(socket.Get(), TextAsBytes(strProbe), &group);

    auto end = std::chrono::steady_clock::now() + kSilence;
    while (HasRoom(buffer, nLength) && Await(end, socket.Get())) {
        uint8_t datagram[5000];
        CNetAddress source;
        const ssize_t nSize = ReceiveFrom(socket.Get(), datagram, &source);
        if (nSize < 0 && errno != EAGAIN) break;
        const auto record = ReadProbeMatch(
            FieldText(reinterpret_cast<const char*>(datagram), static_cast<size_t>(std::max<ssize_t>(nSize, 0))));
        if (!record) continue;
        Append(buffer, nLength, *record);
        end = std::chrono::steady_clock::now() + kSilence;
    }
    return true;
}

// --- Network settings

bool CSearchCommMdl::SetDvrConfigOverNet(SearchNetConfigRecord& record) {
    constexpr size_t kFieldSize = 8;
    Begin(record);
    const auto request = CSearchLogin::Create();
    if (record.szMAC[0] != '\0' && record.szIdentity[0] != '\0') request->m_strIdentity = GetKey(record);
    const std::string strUser(FieldText(record.szUserName));
    const std::string strPassword(FieldText(record.szPassword));
    if (strUser.size() <= kFieldSize && strPassword.size() <= kFieldSize) {
        request->m_strUserName = strUser;
        request->m_strPassword = strPassword;
    } else {
        request->m_strCredentials = strUser + "&&" + strPassword;
    }
    return Ask<CSearchLoginAck>(*request, kUsualPorts, kAnswerWaitMs, [&](const CSearchLoginAck& answer) {
        if (answer.m_nResult == 0) {
            record.nResult = 0;
        } else {
            record.nRefusal = MapRefusal(answer.m_nReason);
        }
        return true;
    });
}

bool CSearchCommMdl::SetDvrConfigOverNetEx(SearchNetConfigRecord& record, SearchNetBlock& block) {
    Begin(record);
    const std::string strKey = GetKey(record);
    return Ask<CSearchDeviceAck>(*MakeSearch(false), kUsualPorts, kReadWaitMs, [&](const CSearchDeviceAck& answer) {
        const auto extra = answer.GetDataBuffer(0, kFrameExtra);
        if (CByteReader(extra).Text(std::min(extra.size(), kKeySize)) != strKey) return false;
        const auto data = answer.GetDataBuffer();
        std::copy_n(data.begin(), std::min(data.size(), sizeof(block)), block.byData);
        record.nResult = 1;
        return true;
    });
}

bool CSearchCommMdl::SetDvrConfigOverNetV2(SearchNetConfigRecord& record, const SearchNetBlock& block) {
    Begin(record);
    const auto request = CSearchSetConfig::Create();
    request->m_strIdentity = GetKey(record);
    request->WriteBytes(0, block.byData);
    return Ask<CSearchSetConfigAck>(*request, kUsualPorts, kAnswerWaitMs, [&](const CSearchSetConfigAck& answer) {
        if (answer.m_nResult == 0) record.nResult = 0;
        return true;
    });
}
