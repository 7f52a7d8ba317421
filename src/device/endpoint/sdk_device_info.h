// What the library knows of a device that an application has logged in to.
//
//   const auto device = CSDKDeviceInfo::Find(nLoginID);
//   if (!device) return QVNET_ERROR_INVALID_HANDLE;
//   if (nChannel >= device->GetInfo(kInfoChannelCount)) ...
//
// The login makes the record and fills it; what only some operations need is asked from the device when they first run.
// All operations may be called by any thread.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "framework/session_interfaces.h"
#include "qvnet/network_config.h"

// What the login was asked for. It never changes.
struct CLoginTarget {
    uint32_t nLoginType = 0;  // QVNET_LOGIN_...
    std::string strAddress;   // dotted for the types 0 to 3, else the device's serial
    uint32_t nPort = 0;
    std::string strUserName;  // UTF-8
};

struct CMediaAddress {
    std::string strAddress;
    uint32_t nPort = 0;
};

// What the last reading of the network settings didn't get from the device. The application was shown zeros in its
// place; a set that still has them leaves the device's own values alone.
struct CNetworkGaps {
    bool bHostF = false;
    bool bHostG = false;
    bool bInterfaces = false;  // one of their lists
    bool bNames = true;        // the one with their names, or there was no reading yet
    // As that reading gave them, or as the application has set them since: what it has set, it can take back.
    std::optional<QVNET_NET_CFG> known;
};

// Numbers. "Answer byte" is a byte of the header with which the device has accepted the login.
enum EInfoNumber : int32_t {
    kInfoAnswerForms = 0,  // bits of the forms in which the device has answered: setting one keeps the others
    kInfoProtocolVersion = 1,
    kInfoAnswerByte2 = 2,
    kInfoDeviceType = 3,       // setting it sets both names, too
    kInfoRecordType8 = 10,     // stays kInfoUnknown: no search for recordings needs to know
    kInfoLogFormat = 11,       // 4 the new one, 0 the old one, kInfoUnknown
    kInfoAnswerFlag31 = 12,    // bit 3 of answer byte 31
    kInfoAnswerByte20 = 13,    // further connections
    kInfoMediaAddresses = 14,  // above 0: those of a login of type 1 are used
    kInfoNetworkForm = 15,     // always 0
    kInfoAnswerByte1 = 16,
    kInfoAlarmInputs = 17,
    kInfoAlarmOutputs = 18,  // all that there can be until the device tells, which a busy one doesn't at the login
    kInfoAudioDetections = 19,
    kInfoChannelCount = 20,
    kInfoListedDisks = 21,        // entries that F6 has last shown the application, or a format; 0: it isn't known
    kInfoReconnectDownload = 24,  // "RC_DOWN"
    kInfoManyPlaybacks = 25,      // 1: 16 playbacks for each channel, 0: one
    kInfoChannelFeature = 26,     // 0, 1 or 2
    kInfoNewFileSystem = 27,
    kInfoSpeaksF6 = 28,
    kInfoMostInputs = 29,  // the alarm inputs, or all that there can be until the device tells
};
inline constexpr uint32_t kInfoUnknown = 0xFFFFFFFF;

// Texts, each cut to its width.
enum EInfoText : int32_t {
    kInfoTypeName = 4,
    kInfoModel = 5,  // the type's name as long as there is none
    kInfoSoftwareVersion = 6,
    kInfoWebVersion = 7,
    kInfoSerialNumber = 8,
    kInfoSystemText37 = 9,
    kInfoNetworkText = 23,  // stays empty: each get and set reads the device's network interfaces anew
};

class CSDKDeviceInfo final : public ILoginRecord {
  public:
    static constexpr size_t kRights = 80;
    static constexpr size_t kF6Caps = 256;

    explicit CSDKDeviceInfo(CLoginTarget target) : m_target(std::move(target)) { m_rights.fill(1); }

    // The record of a login; empty when there is none.
    static AX_OS::CRefPtr<CSDKDeviceInfo> Find(int32_t nLoginID);

    const CLoginTarget& GetTarget() const { return m_target; }

    uint32_t GetInfo(EInfoNumber eNumber) const;
    void SetInfo(EInfoNumber eNumber, uint32_t nValue);
    std::string GetInfo(EInfoText eText) const;
    void SetInfo(EInfoText eText, std::string_view strValue);

    // What the device calls itself by its type number.
    static std::string GetDeviceTypeName(uint32_t nType);

    // One byte for each right of the user, 1 when the user has it.
    std::array<uint8_t, kRights> GetRights() const;
    void SetRights(const std::array<uint8_t, kRights>& rights);
    // One byte for each group of F6 methods. Live views, recordings and serial ports, which devices have without F6,
    // too, keep the form that the login has found: what was begun or found in one can't go on in the other.
    std::array<uint8_t, kF6Caps> GetF6Caps() const;
    void SetF6Caps(const std::array<uint8_t, kF6Caps>& caps);
    // One value for each of 64 places. The word has the place in its upper half, the value in its lower one; false for
    // a place that isn't there.
    bool SetDeviceMode(uint32_t nWord);
    uint16_t GetDeviceMode(size_t nPlace) const;

    // Where live views go when the device has further addresses for media: 0 to 2 for a login of type 1 (the main one
    // and those of the play types 3 and 4), 3 for one of type 2.
    static constexpr size_t kMediaAddresses = 4;
    CMediaAddress GetMediaAddress(size_t nIndex) const;
    void SetMediaAddress(size_t nIndex, CMediaAddress address);

    // The device's number of the subscription to F6 events; 0 without one.
    uint32_t GetF6Subscription() const { return m_nF6Subscription; }
    void SetF6Subscription(uint32_t nId) { m_nF6Subscription = nId; }

    // Which questions of the login the device has answered: those it may be asked again.
    bool HasAnswered(const std::string& strQuestion) const;
    void SetAnswered(const std::string& strQuestion);
    // What the login has asked in vain is asked again after so many reconnections at most.
    bool TakeRepetition() { return m_nRepetitions.fetch_sub(1) > 0; }

    // Whether it speaks F6, and how much of it, is asked once more by the first who needs to know, if the login hasn't
    // been told. One that refuses may be starting: it is asked again after a pause, a silent one after a reconnection.
    // The lock is held by whoever asks.
    std::mutex& GetF6Mutex() { return m_f6Mutex; }
    bool TakeF6Question() {
        if (Clock::now() < m_f6Time.load()) return false;
        m_f6Time = Clock::time_point::max();
        return true;
    }
    void SetF6Answered(bool bAnswered) { m_bF6Answered = bAnswered; }
    void ReopenF6Question(uint32_t nPauseMs = 0) {
        if (!m_bF6Answered) m_f6Time = Clock::now() + std::chrono::milliseconds(nPauseMs);
    }

    // Held while something of the device's configuration is read, changed and written back.
    std::mutex& GetConfigMutex() { return m_configMutex; }

    // Settings that the device doesn't tell when it is asked for them: see reading_before_writing.h.
    bool IsUntold(const std::string& strSetting) const;
    void SetUntold(const std::string& strSetting, bool bUntold);

    CNetworkGaps GetNetworkGaps() const;
    void SetNetworkGaps(const CNetworkGaps& gaps);

    // Set when the call that logs in is about to return: before that the application hears nothing of the login.
    void SetLoginFinished() { m_bLoginFinished = true; }
    bool IsLoginFinished() const override { return m_bLoginFinished; }
    std::string GetReverseSerial() const override;

    // --- The operation handles of the login, by category (see EModuleKind)

    void AddCommModule(int32_t nCategory, int32_t nHandle) override;
    void RemoveCommModule(int32_t nCategory, int32_t nHandle) override;  // frees its playback slots, too
    std::vector<int32_t> GetCommModules(int32_t nCategory) override;

    // Takes a place for a playback or download of a channel; -1 when the device can't play more of it at a time.
    int32_t AllocPlaybackSlot(int32_t nHandle, int32_t nChannel);
    void FreePlaybackSlots(int32_t nHandle);

  private:
    using Clock = std::chrono::steady_clock;

    static constexpr size_t kNumbers = 30;
    static constexpr size_t kCategories = 7;
    static constexpr size_t kPlaybackSlots = 16;

    static size_t GetTextSize(EInfoText eText);
    void SetText(EInfoText eText, std::string_view strValue);

    const CLoginTarget m_target;
    std::mutex m_configMutex;
    std::mutex m_f6Mutex;
    std::atomic<bool> m_bF6Answered{true};
    std::atomic<Clock::time_point> m_f6Time{Clock::time_point::max()};
    std::atomic<int32_t> m_nRepetitions{3};
    std::atomic<uint32_t> m_nF6Subscription{0};
    std::atomic<bool> m_bLoginFinished{false};

    mutable std::mutex m_mutex;  // guards all that follows
    std::array<uint32_t, kNumbers> m_numbers = MakeNumbers();
    std::map<EInfoText, std::string> m_texts;
    std::set<std::string> m_answered;
    std::array<uint8_t, kRights> m_rights;
    std::array<uint8_t, kF6Caps> m_f6Caps{};
    std::array<uint16_t, 64> m_deviceMode{};
    std::set<std::string> m_untold;
    CNetworkGaps m_networkGaps;
    std::array<CMediaAddress, kMediaAddresses> m_mediaAddresses;
    std::array<std::vector<int32_t>, kCategories> m_handles;
    std::map<int32_t, std::array<int32_t, kPlaybackSlots>> m_playbackSlots;  // by channel; 0 is free

    static std::array<uint32_t, kNumbers> MakeNumbers();
};
