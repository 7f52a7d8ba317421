#include "device/endpoint/sdk_device_info.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "f6/capabilities.h"
#include "protocol/login_kinds.h"
#include "runtime/data_center_ex.h"
#include "runtime/text.h"

AX_OS::CRefPtr<CSDKDeviceInfo> CSDKDeviceInfo::Find(int32_t nLoginID) {
    return CSDKDataCenterEx::GetInstance().GetDeviceInfo<CSDKDeviceInfo>(nLoginID);
}

std::array<uint32_t, CSDKDeviceInfo::kNumbers> CSDKDeviceInfo::MakeNumbers() {
    std::array<uint32_t, kNumbers> numbers{};
    numbers[kInfoRecordType8] = numbers[kInfoLogFormat] = kInfoUnknown;
    numbers[kInfoAlarmOutputs] = numbers[kInfoMostInputs] = 32;
    return numbers;
}

uint32_t CSDKDeviceInfo::GetInfo(EInfoNumber eNumber) const {
    std::lock_guard lock(m_mutex);
    return m_numbers[eNumber];
}

void CSDKDeviceInfo::SetInfo(EInfoNumber eNumber, uint32_t nValue) {
    std::lock_guard lock(m_mutex);
    m_numbers[eNumber] = eNumber == kInfoAnswerForms ? m_numbers[eNumber] | nValue : nValue;
    if (eNumber != kInfoDeviceType) return;
    SetText(kInfoTypeName, GetDeviceTypeName(nValue));
    SetText(kInfoModel, GetDeviceTypeName(nValue));
}

std::string CSDKDeviceInfo::GetInfo(EInfoText eText) const {
    std::lock_guard lock(m_mutex);
    const auto find = [this](EInfoText eWanted) {
        const auto it = m_texts.find(eWanted);
        return it == m_texts.end() ? std::string() : it->second;
    };
    const std::string strValue = find(eText);
    return strValue.empty() && eText == kInfoModel ? find(kInfoTypeName) : strValue;
}

void CSDKDeviceInfo::SetInfo(EInfoText eText, std::string_view strValue) {
    std::lock_guard lock(m_mutex);
    SetText(eText, strValue);
}

void CSDKDeviceInfo::SetText(EInfoText eText, std::string_view strValue) {
    char szText[1025];
    SafeStrCopy(szText, strValue, GetTextSize(eText));
    m_texts[eText] = szText;
}

size_t CSDKDeviceInfo::GetTextSize(EInfoText eText) {
    switch (eText) {
        case kInfoTypeName:
        case kInfoModel:
            return 32;
        case kInfoNetworkText:
            return 1025;
        default:
            return 48;
    }
}

std::string CSDKDeviceInfo::GetDeviceTypeName(uint32_t nType) {
    if (nType < 51) return "Digital video recorder";
    if (nType >= 141 && nType <= 159) return "Video analytics recorder";
    return "Unknown device type";
}

std::array<uint8_t, CSDKDeviceInfo::kRights> CSDKDeviceInfo::GetRights() const {
    std::lock_guard lock(m_mutex);
    return m_rights;
}

void CSDKDeviceInfo::SetRights(const std::array<uint8_t, kRights>& rights) {
    std::lock_guard lock(m_mutex);
    m_rights = rights;
}

std::array<uint8_t, CSDKDeviceInfo::kF6Caps> CSDKDeviceInfo::GetF6Caps() const {
    std::lock_guard lock(m_mutex);
    return m_f6Caps;
}

void CSDKDeviceInfo::SetF6Caps(const std::array<uint8_t, kF6Caps>& caps) {
    std::lock_guard lock(m_mutex);
    const auto before = std::exchange(m_f6Caps, caps);
    if (!m_bLoginFinished) return;
    for (const size_t nGroup : {kF6VideoInput, kF6FileStream, kF6Comm})
        m_f6Caps[nGroup] = before[nGroup];
}

bool CSDKDeviceInfo::SetDeviceMode(uint32_t nWord) {
    std::lock_guard lock(m_mutex);
    const size_t nPlace = nWord >> 16;
    if (nPlace >= m_deviceMode.size()) return false;
    m_deviceMode[nPlace] = static_cast<uint16_t>(nWord);
    return true;
}

uint16_t CSDKDeviceInfo::GetDeviceMode(size_t nPlace) const {
    std::lock_guard lock(m_mutex);
    return nPlace < m_deviceMode.size() ? m_deviceMode[nPlace] : uint16_t{0};
}

CMediaAddress CSDKDeviceInfo::GetMediaAddress(size_t nIndex) const {
    std::lock_guard lock(m_mutex);
    return nIndex < kMediaAddresses ? m_mediaAddresses[nIndex] : CMediaAddress();
}

void CSDKDeviceInfo::SetMediaAddress(size_t nIndex, CMediaAddress address) {
    std::lock_guard lock(m_mutex);
    if (nIndex < kMediaAddresses) m_mediaAddresses[nIndex] = std::move(address);
}

bool CSDKDeviceInfo::IsUntold(const std::string& strSetting) const {
    std::lock_guard lock(m_mutex);
    return m_untold.contains(strSetting);
}

void CSDKDeviceInfo::SetUntold(const std::string& strSetting, bool bUntold) {
    std::lock_guard lock(m_mutex);
    if (bUntold) {
        m_untold.insert(strSetting);
    } else {
        m_untold.erase(strSetting);
    }
}

bool CSDKDeviceInfo::HasAnswered(const std::string& strQuestion) const {
    std::lock_guard lock(m_mutex);
    return m_answered.contains(strQuestion);
}

void CSDKDeviceInfo::SetAnswered(const std::string& strQuestion) {
    std::lock_guard lock(m_mutex);
    m_answered.insert(strQuestion);
    m_untold.erase(strQuestion);
}

CNetworkGaps CSDKDeviceInfo::GetNetworkGaps() const {
    std::lock_guard lock(m_mutex);
    return m_networkGaps;
}

void CSDKDeviceInfo::SetNetworkGaps(const CNetworkGaps& gaps) {
    std::lock_guard lock(m_mutex);
    m_networkGaps = gaps;
}

std::string CSDKDeviceInfo::GetReverseSerial() const {
    const bool bDialledIn = IsRegisteredLogin(m_target.nLoginType);
    return bDialledIn ? m_target.strAddress : std::string();
}

// --- Operation handles

void CSDKDeviceInfo::AddCommModule(int32_t nCategory, int32_t nHandle) {
    std::lock_guard lock(m_mutex);
    if (nCategory >= 0 && nCategory < static_cast<int32_t>(kCategories)) m_handles[nCategory].push_back(nHandle);
}

void CSDKDeviceInfo::RemoveCommModule(int32_t nCategory, int32_t nHandle) {
    FreePlaybackSlots(nHandle);
    std::lock_guard lock(m_mutex);
    if (nCategory < 0 || nCategory >= static_cast<int32_t>(kCategories)) return;
    std::erase(m_handles[nCategory], nHandle);
}

std::vector<int32_t> CSDKDeviceInfo::GetCommModules(int32_t nCategory) {
    std::lock_guard lock(m_mutex);
    return nCategory >= 0 && nCategory < static_cast<int32_t>(kCategories) ? m_handles[nCategory]
                                                                           : std::vector<int32_t>();
}

int32_t CSDKDeviceInfo::AllocPlaybackSlot(int32_t nHandle, int32_t nChannel) {
    std::lock_guard lock(m_mutex);
    auto& slots = m_playbackSlots[nChannel];
    const auto end = slots.begin() + (m_numbers[kInfoManyPlaybacks] == 1 ? kPlaybackSlots : 1);
    const auto free = std::find(slots.begin(), end, 0);
    if (free == end) return -1;
    *free = nHandle;
    return static_cast<int32_t>(free - slots.begin());
}

void CSDKDeviceInfo::FreePlaybackSlots(int32_t nHandle) {
    std::lock_guard lock(m_mutex);
    for (auto& [nChannel, slots] : m_playbackSlots)
        std::ranges::replace(slots, nHandle, 0);
}
