#include "config/blocks/channel_names.h"

#include <algorithm>
#include <cstring>
#include <mutex>
#include <span>
#include <utility>

#include "config/tables/text_table.h"
#include "device/requests/control_requests.h"
#include "device/requests/device_requests.h"
#include "device/requests/reading_before_writing.h"
#include "runtime/data_center_ex.h"
#include "runtime/text.h"

namespace {

constexpr std::string_view kSeparator = "&&";
constexpr uint8_t kAsFields = 0;
constexpr uint8_t kAsText = 1;
constexpr uint32_t kHasNamesAsText = 2;  // of kInfoAnswerForms
constexpr size_t kLongestAnswer = size_t{1} << 20;
constexpr size_t kLongestText = 2048;
constexpr char kSetting[] = "channel names";  // as a text
constexpr char kFieldSetting[] = "channel name fields";

// It has answered with one before.
bool HasText(const CConfigCall& call) {
    return (call.device->GetInfo(kInfoAnswerForms) & kHasNamesAsText) != 0;
}

uint32_t AskForNames(int32_t nLoginID, CSDKDeviceInfo& device, uint8_t nForm, uint32_t nWaitMs, std::string& strNames) {
    const uint32_t nResult = QueryDevChannelName(nLoginID, nForm, {strNames, kLongestAnswer}, nWaitMs);
    if (nResult == kSuccess && nForm == kAsText) device.SetInfo(kInfoAnswerForms, kHasNamesAsText);
    // A refusal may be the connection's own, and so tells nothing of the device. Nor does an answer without any fields.
    const bool bNoFields = nResult == kSuccess && nForm == kAsFields && strNames.empty();
    return nResult == QVNET_ERROR_FAILED || bNoFields ? QVNET_ERROR_NO_ANSWER : nResult;
}

// Names in that form. It may only have missed the question for them, or have paused.
bool MayHave(uint8_t nForm, const CConfigCall& call) {
    constexpr uint32_t kShortMs = 1000;
    const char* const szSetting = nForm == kAsText ? kSetting : kFieldSetting;
    if (HasText(call)) return nForm == kAsText;
    if (call.device->IsUntold(szSetting)) return false;
    std::string strNames;
    bool bPaused = false;
    // It has just had the whole wait for such a question, so the first one here is short. The others suit a slow line.
    bool bAsked = false;
    const auto ask = [&](uint32_t nWaitMs) {
        const uint32_t nThisMs = std::exchange(bAsked, true) ? nWaitMs : kShortMs;
        return AskForNames(call.nLoginID, *call.device, nForm, nThisMs, strNames);
    };
    const uint32_t nUsualMs = CSDKDataCenterEx::GetInstance().GetNetworkParam().nWaitTime;
    const uint32_t nWaitMs = std::max(call.nWaitMs > 0 ? call.nWaitMs : nUsualMs, kShortMs);
    return ReadBeforeWriting(call.nLoginID, *call.device, szSetting, nWaitMs, ask, bPaused) == kSuccess || bPaused;
}

}  // namespace

CChannelNames::CChannelNames(const CConfigCall& call) : m_call(call), m_bText(HasText(call)) {}

uint32_t CChannelNames::Query() {
    std::string strText;
    if (AskForNames(m_call.nLoginID, *m_call.device, kAsText, m_call.nWaitMs, strText) == kSuccess) {
        m_bText = true;
        m_bManyBytes = strText.size() > kLongestText;
        m_names = SplitText(strText.c_str(), kSeparator);
        return m_names.empty() ? QVNET_ERROR_WRONG_ANSWER : kSuccess;
    }
    const uint32_t nResult =
        QueryDevChannelName(m_call.nLoginID, kAsFields, {m_strFields, kLongestAnswer}, m_call.nWaitMs);
    if (nResult != kSuccess) return nResult;
    m_bText = false;
    if (!m_strFields.empty()) m_call.device->SetAnswered(kFieldSetting);
    return kSuccess;
}

size_t CChannelNames::GetCount() const {
    return m_bText ? m_names.size() : m_strFields.size() / kField;
}

std::string_view CChannelNames::GetName(size_t nChannel) const {
    if (nChannel >= GetCount()) return {};
    return m_bText ? m_names[nChannel] : FieldText(&m_strFields[nChannel * kField], kField);
}

void CChannelNames::Show(size_t nChannel, char* szField) const {
    SafeStrCopy(szField, GetName(nChannel), kField);
}

size_t CChannelNames::GetRoom() const {
    return m_bText ? m_call.device->GetInfo(kInfoChannelCount) : std::max(GetCount(), kLeastFields);
}

bool CChannelNames::Change(size_t nChannel, std::string_view strName) {
    char szShown[kField];
    Show(nChannel, szShown);
    if (strName == szShown) return true;
    if (m_bText) {
        m_names.resize(std::max(m_names.size(), nChannel + 1));
        m_names[nChannel] = strName;
        return IsOnePiece(strName, kSeparator);
    }
    std::string strField(strName);
    strField.resize(kField);
    m_strFields.resize(std::max(m_strFields.size(), (nChannel + 1) * kField));
    m_strFields.replace(nChannel * kField, kField, strField);
    return true;
}

std::string CChannelNames::Build() const {
    if (!m_bText) {
        std::string strFields(std::max(m_strFields.size(), kLeastFields * kField), '\0');
        std::ranges::copy(m_strFields, strFields.begin());
        return strFields;
    }
    std::vector<std::string> names = m_names;
    names.resize(std::max(names.size(), GetRoom()));
    return JoinText(names, kSeparator);
}

bool CChannelNames::Fits() const {
    return !m_bText || m_bManyBytes || Build().size() <= kLongestText;
}

uint32_t CChannelNames::Setup() const {
    // A device with a text would take fields for a single name.
    if (!m_bText && MayHave(kAsText, m_call)) return QVNET_ERROR_NO_ANSWER;
    return SetChannelNameRequest(m_call.nLoginID, Build());
}

uint32_t QueryChannelName(int32_t nLoginID, char* pNames, int32_t nSize, int32_t* pnCount, uint32_t nWaitMs) {
    if (!pNames || !pnCount) return QVNET_ERROR_PARAMETER;
    const auto nBytes = static_cast<size_t>(std::max(nSize, 0));
    std::memset(pNames, 0, nBytes);
    *pnCount = 0;
    const CConfigCall call = MakeConfigCall(nLoginID, -1, nWaitMs);
    if (!call.device) return QVNET_ERROR_INVALID_HANDLE;
    CChannelNames names(call);
    if (const uint32_t nError = names.Query()) return nError;
    const size_t nCount = std::min(names.GetCount(), nBytes / CChannelNames::kField);
    for (size_t i = 0; i < nCount; ++i)
        names.Show(i, pNames + i * CChannelNames::kField);
    *pnCount = static_cast<int32_t>(nCount);
    return kSuccess;
}

uint32_t SetupChannelName(int32_t nLoginID, const char* pNames, int32_t nSize) {
    constexpr size_t kField = CChannelNames::kField;
    if (nLoginID < 1) return QVNET_ERROR_INVALID_HANDLE;
    const size_t nGiven = static_cast<size_t>(std::max(nSize, 0)) / kField;
    if (!pNames || nGiven < CChannelNames::kLeastFields) return QVNET_ERROR_PARAMETER;
    const CConfigCall call = MakeConfigCall(nLoginID, -1, 0);
    if (!call.device) return QVNET_ERROR_INVALID_HANDLE;

    std::lock_guard lock(call.device->GetConfigMutex());
    CChannelNames names(call);
    const uint32_t nRead = names.Query();
    const size_t nRoom = names.GetRoom();
    const size_t nChannels = std::max<size_t>(nRoom, call.device->GetInfo(kInfoChannelCount));
    if (nRead != kSuccess && nGiven < nChannels) return nRead;  // the others could lose their names
    for (size_t i = 0; i < std::min(nGiven, nChannels); ++i) {
        const std::string_view strName = FieldText(pNames + i * kField, kField);
        if (i >= nRoom ? !strName.empty() : !names.Change(i, strName)) return QVNET_ERROR_PARAMETER;
    }
    return names.Fits() ? names.Setup() : QVNET_ERROR_PARAMETER;
}

uint32_t QueryLongChannelNames(int32_t nLoginID, CSDKDeviceInfo& device, NVR_NET_CH_NAME_EX_CFG& names,
                               uint32_t nWaitMs) {
    std::string strText;
    if (const uint32_t nError = AskForNames(nLoginID, device, kAsText, nWaitMs, strText)) return nError;
    const std::vector<std::string> pieces = SplitText(strText.c_str(), kSeparator);
    names.nValidNum = static_cast<uint32_t>(std::min(pieces.size(), std::size(names.chName)));
    for (size_t i = 0; i < names.nValidNum; ++i)
        SafeStrCopy(names.chName[i], pieces[i]);
    return kSuccess;
}

uint32_t SetupLongChannelNames(int32_t nLoginID, CSDKDeviceInfo& device, const NVR_NET_CH_NAME_EX_CFG& names) {
    const std::span given(names.chName, std::min<size_t>(names.nValidNum, std::size(names.chName)));
    std::string strText;
    const auto ask = [&](uint32_t nWaitMs) { return AskForNames(nLoginID, device, kAsText, nWaitMs, strText); };
    const bool bAll = given.size() >= device.GetInfo(kInfoChannelCount);
    std::lock_guard lock(device.GetConfigMutex());
    bool bPaused = false;
    const bool bInVain = bAll && device.IsUntold(kSetting) && device.IsUntold(kFieldSetting);
    const uint32_t nRead =
        bInVain ? QVNET_ERROR_NO_ANSWER : ReadBeforeWriting(nLoginID, device, kSetting, 0, ask, bPaused);
    if (bPaused) return nRead;
    if (nRead != kSuccess && !bAll) return QVNET_ERROR_FAILED;
    // A device with fields would take the whole text for its first name.
    if (nRead != kSuccess && MayHave(kAsFields, {.nLoginID = nLoginID, .device = &device})) return QVNET_ERROR_FAILED;

    std::vector<std::string> pieces = SplitText(strText.c_str(), kSeparator);
    const size_t nPresent = pieces.size();
    pieces.resize(std::max(nPresent, given.size()));
    for (size_t i = 0; i < given.size(); ++i) {
        char szShown[sizeof(names.chName[i])];
        SafeStrCopy(szShown, pieces[i]);
        const std::string_view strName = FieldText(given[i]);
        if (i < nPresent && strName == szShown) continue;
        if (!IsOnePiece(strName, kSeparator)) return QVNET_ERROR_PARAMETER;
        pieces[i] = strName;
    }
    return SetChannelNameRequest(nLoginID, JoinText(pieces, kSeparator));
}
