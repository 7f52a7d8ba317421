#include "device/requests/login_caps.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <cstring>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "device/requests/device_requests.h"
#include "device/requests/f6_message_calls.h"
#include "device/requests/reading_before_writing.h"
#include "f5/network_access.h"
#include "f6/capabilities.h"
#include "f6/device_information.h"
#include "platform/player_loader.h"
#include "protocol/login_kinds.h"
#include "protocol/query_messages.h"
#include "runtime/address.h"
#include "runtime/byte_reader.h"
#include "runtime/intervals.h"
#include "runtime/text.h"

static_assert(sizeof(DeviceInfoV30) == 7924);
static_assert(offsetof(DeviceInfoV30, dwChanNum) == 132);
static_assert(offsetof(DeviceInfoV30, dwDiskNum) == 144);
static_assert(offsetof(DeviceInfoV30, dwVideoStandard) == 176);
static_assert(offsetof(DeviceInfoV30, szProcessInfo) == 244);
static_assert(offsetof(DeviceInfoV30, szSoftwareVersion) == 432);
static_assert(offsetof(DeviceInfoV30, stEnable) == 2480);
static_assert(offsetof(DeviceInfoV30, stF6Caps) == 3312);

namespace {

constexpr uint32_t kWaitMs = 1000;
constexpr uint32_t kShortWaitMs = 500;
constexpr uint32_t kLastWaitMs = 100;  // after a reconnection, once the device has kept silent
constexpr int32_t kSerialNumber = CDevSystemInfo::kSerialNumber;
constexpr char kAttributes[] = "attributes";  // the alarm inputs are among them: without them the events are empty

template <size_t N>
void SetIfGiven(char (&szField)[N], const char* szText) {
    if (*szText) SafeStrCopy(szField, std::string_view(szText));
}

class CLoginCaps {
  public:
    CLoginCaps(int32_t nLoginID, CSDKDeviceInfo& device, DeviceInfoV30& info, bool bFull = false)
        : m_nLoginID(nLoginID), m_device(device), m_info(info), m_bFull(bFull) {}

    void Run(const CDvripLoginAck& answer);
    void QueryF6();
    void QueryIdentity(const CDeviceEvent& event);
    uint32_t QueryAttributesWithin(uint32_t nWaitMs);

  private:
    using Query = void (CLoginCaps::*)();

    void TakeAnswer(const CDvripLoginAck& answer);
    void QueryLate();
    void QueryAttributes();
    void QuerySerial();
    void QueryText37();
    void QuerySoftware();
    void QueryDisks();
    void QueryMediaAddresses();
    uint32_t QueryFeatures();
    void TakeChannelFeature(uint32_t nMask);
    uint32_t QueryF6Caps();
    void QueryF6Texts();
    bool QueryF6Versions();
    void QueryProduct(bool bVersionsKnown);
    void TakeProductVersion(const CProductDefinition& product);
    void Finish();

    template <class Question>
    bool Ask(const std::string& strQuestion, Question ask);
    uint32_t NoteLate(uint32_t nError, Query pQuery);
    std::optional<std::string> QueryText(int32_t nType, Query pNeeded = nullptr);
    template <class Message>
    bool CallF6(const char* szMethod, typename Message::Output& output);
    template <size_t N>
    void CallF6Text(const char* szMethod, char (&szField)[N]);

    const int32_t m_nLoginID;
    CSDKDeviceInfo& m_device;
    DeviceInfoV30& m_info;
    const bool m_bFull;     // the application wants the information: asks also for what only goes there
    bool m_bAgain = false;  // after a reconnection
    bool m_bMissing = false;
    uint32_t m_nWaitMs = kWaitMs;
    std::vector<Query> m_late;  // what later operations need, and the device hasn't answered
};

void CLoginCaps::Run(const CDvripLoginAck& answer) {
    TakeAnswer(answer);
    QueryAttributes();
    QuerySerial();
    QueryText37();
    QuerySoftware();
    if (m_bFull) QueryDisks();
    QueryMediaAddresses();
    QueryF6();
    QueryLate();
    m_device.ReopenF6Question();
    if (m_device.GetInfo(kInfoSpeaksF6) != 0) {
        QueryF6Texts();
        QueryProduct(m_bFull && QueryF6Versions());
    }
    Finish();
}

// What these tell holds until the login ends, and so would their silence. The device may only have been busy. If it
// still is, the first of them shows it.
void CLoginCaps::QueryLate() {
    for (const Query pQuery : std::exchange(m_late, {})) {
        if (m_late.empty()) (this->*pQuery)();
    }
}

void CLoginCaps::QueryF6() {
    const uint32_t nFeatures = QueryFeatures(), nCaps = QueryF6Caps();
    m_device.SetF6Answered(nFeatures == kSuccess && nCaps == kSuccess);
    const bool bSilent = nFeatures == QVNET_ERROR_NO_ANSWER || nCaps == QVNET_ERROR_NO_ANSWER;
    if (!bSilent) m_device.ReopenF6Question(Intervals().nF6PauseMs);
}

void CLoginCaps::QueryIdentity(const CDeviceEvent& event) {
    m_bAgain = true;
    if (event.nDeviceType != m_device.GetInfo(kInfoDeviceType)) m_device.SetInfo(kInfoDeviceType, event.nDeviceType);
    m_device.SetInfo(kInfoProtocolVersion, event.nVersion);
    if (!m_device.HasAnswered(std::to_string(kSerialNumber))) m_device.SetInfo(kInfoSerialNumber, event.strSerial);
    // It may have gone before it could tell the login. But this may also be what it never tells, or why it always goes.
    if (!m_device.HasAnswered(kAttributes) && m_device.TakeRepetition()) QueryAttributes();
    QuerySerial();
    const bool bF6 = m_device.GetInfo(kInfoSpeaksF6) != 0;
    if (bF6) QueryF6Texts();
    // What tells the version in several answers is only worth something with all of them.
    const std::string strVersion = m_device.GetInfo(kInfoSoftwareVersion);
    m_bMissing = false;
    QuerySoftware();
    const bool bVersions = bF6 && QueryF6Versions();
    if (bF6 && !m_bMissing) QueryProduct(bVersions);
    if (m_bMissing) m_device.SetInfo(kInfoSoftwareVersion, strVersion);
}

// Asks what goes by that name, and passes the wait on.
template <class Question>
bool CLoginCaps::Ask(const std::string& strQuestion, Question ask) {
    if (m_bAgain && !m_device.HasAnswered(strQuestion)) return false;
    const uint32_t nError = ask(m_nWaitMs);
    if (nError == kSuccess) m_device.SetAnswered(strQuestion);
    if (m_bAgain && nError == QVNET_ERROR_NO_ANSWER) m_nWaitMs = kLastWaitMs;
    m_bMissing |= nError != kSuccess;
    return nError == kSuccess;
}

uint32_t CLoginCaps::NoteLate(uint32_t nError, Query pQuery) {
    if (pQuery && nError == QVNET_ERROR_NO_ANSWER) m_late.push_back(pQuery);
    return nError;
}

void CLoginCaps::TakeAnswer(const CDvripLoginAck& answer) {
    m_device.SetInfo(kInfoChannelCount, answer.m_nChannelCount);
    m_device.SetInfo(kInfoAnswerFlag31, answer.HasFlag31() ? 1 : 0);
    m_device.SetInfo(kInfoDeviceType, answer.m_nDeviceType);
    m_device.SetInfo(kInfoMediaAddresses, answer.m_nByte14);
    m_device.SetInfo(kInfoAnswerByte2, answer.m_nByte2);
    m_device.SetInfo(kInfoAnswerByte1, answer.m_nByte1);
    m_device.SetInfo(kInfoAnswerByte20, answer.m_nSubLinks);
    m_device.SetInfo(kInfoProtocolVersion, answer.GetVersion());
    m_device.SetInfo(kInfoModel, answer.m_strModel);
    m_device.SetInfo(kInfoSerialNumber, answer.m_strSerial);
}

void CLoginCaps::QueryAttributes() {
    NoteLate(QueryAttributesWithin(kWaitMs), &CLoginCaps::QueryAttributes);
}

uint32_t CLoginCaps::QueryAttributesWithin(uint32_t nWaitMs) {
    constexpr int32_t kType = 1;
    constexpr size_t kSize = 32;
    std::vector<uint8_t> bytes;
    const uint32_t nError = QueryDevSystemInfo(m_nLoginID, kType, {bytes, kSize}, nWaitMs);
    if (nError != kSuccess) return nError;
    bytes.resize(kSize);
    CByteReader attributes(bytes);
    SetPlayerDeviceVersion(uint32_t{attributes.U8At(22)} << 16 | attributes.U8At(23) << 8 | attributes.U8At(24));
    m_device.SetInfo(kInfoAlarmInputs, attributes.U8At(4));
    m_device.SetInfo(kInfoMostInputs, attributes.U8At(4));
    m_device.SetInfo(kInfoAlarmOutputs, attributes.U8At(5));
    m_device.SetAnswered(kAttributes);
    m_info.dwAlarmInNum = attributes.U8At(4);
    m_info.dwAlarmOutNum = attributes.U8At(5);
    m_info.dwAttr3 = attributes.U8At(3);
    m_info.dwAttr7 = attributes.U8At(7);
    m_info.dwAttr8 = attributes.U8At(8);
    m_info.dwAttr9 = attributes.U8At(9);
    m_info.dwAttr10 = attributes.U8At(10);
    std::snprintf(m_info.szBuildDate, sizeof(m_info.szBuildDate), "%d-%02d-%02d", attributes.U16At(12),
                  attributes.U8At(14), attributes.U8At(15));
    return kSuccess;
}

void CLoginCaps::QuerySerial() {
    if (const auto strSerial = QueryText(kSerialNumber, &CLoginCaps::QuerySerial)) {
        m_device.SetInfo(kInfoSerialNumber, *strSerial);
        SafeStrCopy(m_info.szSerialNumber, *strSerial);
    }
}

void CLoginCaps::QueryText37() {
    constexpr int32_t kText37 = 37;
    if (const auto strText = QueryText(kText37)) {
        m_device.SetInfo(kInfoSystemText37, *strText);
        SafeStrCopy(m_info.szSystemText37, *strText);
    }
}

void CLoginCaps::QuerySoftware() {
    constexpr int32_t kSoftwareVersion = 8;
    const auto strVersion = QueryText(kSoftwareVersion, &CLoginCaps::QuerySoftware);
    if (strVersion) m_device.SetInfo(kInfoSoftwareVersion, *strVersion);
}

std::optional<std::string> CLoginCaps::QueryText(int32_t nType, Query pNeeded) {
    constexpr size_t kSize = 48;
    std::string strText;
    const bool bAnswered = Ask(std::to_string(nType), [&](uint32_t nWaitMs) {
        return NoteLate(QueryDevSystemInfo(m_nLoginID, nType, {strText, kSize}, nWaitMs), pNeeded);
    });
    if (!bAnswered) return std::nullopt;
    strText.resize(strnlen(strText.data(), strText.size()));
    return strText;
}

// The answer has a head of either length, and a record for each disk.
void CLoginCaps::QueryDisks() {
    constexpr int32_t kDisks = 2;
    constexpr size_t kSize = 12576;
    constexpr size_t kHead = 144, kLongHead = 288, kRecord = 48, kMaxDisks = 128;
    std::vector<uint8_t> bytes;
    if (QueryDevSystemInfo(m_nLoginID, kDisks, {bytes, kSize}, kShortWaitMs) != kSuccess) return;
    const size_t nDisks = CByteReader(bytes).U32At(0);
    if (nDisks > kMaxDisks) return;
    const size_t nRecords = nDisks * kRecord;
    if (bytes.size() == kHead + nRecords || bytes.size() == kLongHead + nRecords) {
        m_info.dwDiskNum = static_cast<uint32_t>(nDisks);
    }
}

// Where live views go instead of the address that was logged in to.
void CLoginCaps::QueryMediaAddresses() {
    constexpr int32_t kNetwork = 2;
    constexpr size_t kSizes[] = {164, 96, 88};
    const uint32_t nLoginType = m_device.GetTarget().nLoginType;
    if (nLoginType != QVNET_LOGIN_MULTICAST && nLoginType != QVNET_LOGIN_UDP) return;
    std::vector<uint8_t> bytes;
    const uint32_t nError = QueryDevConfig(m_nLoginID, kNetwork, 0, {bytes, kSizes[0]}, kShortWaitMs);
    if (NoteLate(nError, &CLoginCaps::QueryMediaAddresses) != kSuccess) return;
    if (std::find(std::begin(kSizes), std::end(kSizes), bytes.size()) == std::end(kSizes)) return;

    // A short block hasn't all of them: these become 0.0.0.0, which live views don't use.
    CByteReader network(bytes);
    const auto take = [&](size_t nIndex, size_t nAddress, size_t nPort) {
        m_device.SetMediaAddress(nIndex, {Ipv4ToText(network.U32At(nAddress)), network.U16At(nPort)});
    };
    if (nLoginType == QVNET_LOGIN_UDP) return take(3, 24, 72);
    take(0, 76, 80);
    take(1, 112, 110);
    take(2, 120, 118);
}

uint32_t CLoginCaps::QueryFeatures() {
    DEVICE_ENABLE_INFO& list = m_info.stEnable;
    CJosnDevEnable message;
    message.SetHeader({}, "GetConfig", -1);
    std::string strRequest, strReply;
    message.GetJsonStrCmd(strRequest);
    CF5Result result;
    const uint32_t nError =
        F5JsonRequest(m_nLoginID, strRequest, {strReply, message.GetMaxText()}, result, Intervals().nFeatureWaitMs);
    if (nError != kSuccess || !message.ParseJson(strReply, list)) return nError;
    for (size_t i = 0; i < std::size(list.szEn); ++i) {
        const std::string_view strName = FieldText(list.szEn[i]);
        const uint32_t nMask = list.dwEnMask[i];
        const bool bOn = (nMask & 1) != 0;
        if (strName == "JSONF6" && bOn) m_device.SetInfo(kInfoSpeaksF6, 1);
        if (strName == "RC_DOWN" && bOn) m_device.SetInfo(kInfoReconnectDownload, 1);
        if (strName == "NewFs") m_device.SetInfo(kInfoNewFileSystem, 1);
        if (strName == "CHANNEL") TakeChannelFeature(nMask);
    }
    return kSuccess;
}

void CLoginCaps::TakeChannelFeature(uint32_t nMask) {
    constexpr uint32_t kManyPlaybacks = 0x10, kFirstForm = 0x20000, kSecondForm = 0x80000;
    const bool bBySerial = IsSerialLogin(m_device.GetTarget().nLoginType);
    if ((nMask & kManyPlaybacks) != 0) m_device.SetInfo(kInfoManyPlaybacks, bBySerial ? 0 : 1);
    const uint32_t nForm = (nMask & kSecondForm) != 0 ? 2 : (nMask & kFirstForm) != 0 ? 1 : 0;
    m_device.SetInfo(kInfoChannelFeature, nForm);
}

uint32_t CLoginCaps::QueryF6Caps() {
    F6_GLOBAL_CAPS& caps = m_info.stF6Caps;
    if (m_device.GetInfo(kInfoSpeaksF6) == 0) return kSuccess;
    CF6GlobalCaps message;
    const uint32_t nError = ::CallF6(m_nLoginID, message, "Global.getCaps", caps, -1, Intervals().nFeatureWaitMs);
    caps.nSupport = 1;
    if (nError == kSuccess) m_device.SetF6Caps(std::to_array(caps.byGroup));
    return nError;
}

template <class Message>
bool CLoginCaps::CallF6(const char* szMethod, typename Message::Output& output) {
    return Ask(szMethod, [&](uint32_t nWaitMs) {
        Message message;
        return ::CallF6(m_nLoginID, message, szMethod, output, -1, nWaitMs);
    });
}

template <size_t N>
void CLoginCaps::CallF6Text(const char* szMethod, char (&szField)[N]) {
    CDeviceText text;
    if (CallF6<CF6JsonMagicboxGet>(szMethod, text)) SetIfGiven(szField, text.szText);
}

void CLoginCaps::QueryF6Texts() {
    CDeviceText type;
    if (CallF6<CF6JsonMagicboxGet>("magicBox.getDeviceType", type) && *type.szText) {
        m_device.SetInfo(kInfoTypeName, type.szText);
    }
    if (!m_bFull) return;
    CallF6Text("magicBox.getHardwareVersion", m_info.szHardwareVersion);
    CallF6Text("magicBox.getProcessInfo", m_info.szProcessInfo);
}

bool CLoginCaps::QueryF6Versions() {
    CSoftwareVersion version;
    if (!CallF6<CF6JsonMagicboxGetSoftVersion>("magicBox.getSoftwareVersion", version)) return false;
    SafeStrCopy(m_info.szSoftwareVersion, version.szVersion);
    SafeStrCopy(m_info.szBuildDate, version.szBuildDate);
    SafeStrCopy(m_info.szWebVersion, version.szWebVersion);
    if (*m_info.szSoftwareVersion) m_device.SetInfo(kInfoSoftwareVersion, m_info.szSoftwareVersion);
    if (*m_info.szWebVersion) m_device.SetInfo(kInfoWebVersion, m_info.szWebVersion);
    return true;
}

void CLoginCaps::QueryProduct(bool bVersionsKnown) {
    CProductDefinition product;
    if (!CallF6<CF6JsonProductDefinition>("magicBox.getProductDefinition", product)) return;
    if (*product.szDevice) m_device.SetInfo(kInfoModel, product.szDevice);
    if (!bVersionsKnown) {
        if (*product.szWebVersion) m_device.SetInfo(kInfoWebVersion, product.szWebVersion);
        TakeProductVersion(product);
        SetIfGiven(m_info.szBuildDate, product.szBuildDate);
    }
    m_info.dwVideoStandard = static_cast<uint32_t>(product.nVideoStandard);
    SetIfGiven(m_info.szWebBuildDate, product.szWebBuildDate);
    SetIfGiven(m_info.szLanguage, product.szLanguage);
}

// Devices with one channel write the third number with four digits.
void CLoginCaps::TakeProductVersion(const CProductDefinition& product) {
    if (!*product.szTypeVersion) return;
    char szVersion[64];
    std::snprintf(
        szVersion, sizeof(szVersion), m_device.GetInfo(kInfoChannelCount) == 1 ? "%d.%d.%04d.%d.%s" : "%d.%d.%d.%d.%s",
        product.nMajorVersion, product.nMinorVersion, product.nOemVersion, product.nRevision, product.szTypeVersion);
    m_device.SetInfo(kInfoSoftwareVersion, szVersion);
}

void CLoginCaps::Finish() {
    m_info.dwChanNum = m_device.GetInfo(kInfoChannelCount);
    m_info.dwDevType = m_device.GetInfo(kInfoDeviceType);
    SafeStrCopy(m_info.szDevType, m_device.GetInfo(kInfoTypeName));
    SafeStrCopy(m_info.szModel, m_device.GetInfo(kInfoModel));
    SafeStrCopy(m_info.szSoftwareVersion, m_device.GetInfo(kInfoSoftwareVersion));
    SafeStrCopy(m_info.szWebVersion, m_device.GetInfo(kInfoWebVersion));
}

void AskAgainForF6(int32_t nLoginID, CSDKDeviceInfo& device) {
    std::lock_guard lock(device.GetF6Mutex());
    if (!device.TakeF6Question()) return;
    DeviceInfoV30 unwanted{};
    CLoginCaps(nLoginID, device, unwanted).QueryF6();
}

}  // namespace

void QueryLoginCaps(int32_t nLoginID, const CDvripLoginAck& answer, CSDKDeviceInfo& device, DeviceInfoV30* pInfo) {
    DeviceInfoV30 unwanted{};
    CLoginCaps(nLoginID, device, pInfo ? *pInfo : unwanted, pInfo != nullptr).Run(answer);
}

bool MayHaveUntoldInputs(int32_t nLoginID, CSDKDeviceInfo& device) {
    if (device.HasAnswered(kAttributes) || device.IsUntold(kAttributes)) return false;
    DeviceInfoV30 unwanted{};
    CLoginCaps caps(nLoginID, device, unwanted);
    const auto ask = [&](uint32_t nMs) { return caps.QueryAttributesWithin(nMs); };
    bool bPaused = false;
    ReadBeforeWriting(nLoginID, device, kAttributes, Intervals().nFeatureWaitMs, ask, bPaused);
    return bPaused && !device.HasAnswered(kAttributes);  // it may have told another thread
}

bool SpeaksF6(int32_t nLoginID, CSDKDeviceInfo& device) {
    if (device.GetInfo(kInfoSpeaksF6) == 0) AskAgainForF6(nLoginID, device);
    return device.GetInfo(kInfoSpeaksF6) != 0;
}

bool HasF6Group(int32_t nLoginID, CSDKDeviceInfo& device, int32_t nGroup) {
    const auto hasGroup = [&] { return device.GetF6Caps().at(static_cast<size_t>(nGroup)) != 0; };
    if (!hasGroup()) AskAgainForF6(nLoginID, device);
    return hasGroup();
}

void QueryIdentity(int32_t nLoginID, const CDeviceEvent& event, CSDKDeviceInfo& device) {
    device.ReopenF6Question();
    DeviceInfoV30 unwanted{};
    CLoginCaps(nLoginID, device, unwanted).QueryIdentity(event);
}
