// The alarms of a simulated device: who has subscribed to what, and the frames in which they are reported.
//
//     CAlarmSource alarms(device);
//     ... the library subscribes ...
//     alarms.WaitForSubscribers(160);
//     alarms.Send(160, AlarmEvent(160, AnalyticsRecord({.nId = 7, .nPictures = 1})));
//     alarms.Send(160, AnalyticsPicture({.nId = 7}, "a picture", {1, 0}));
//
// Each class is subscribed to by itself, and a subscription ends with its connection.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "simulator/simulated_device.h"

// --- Frames

CDeviceFrame AlarmEvent(uint8_t nClass, std::string strBody, uint8_t nOperation = 1);

struct CAnalyticsRecord {
    uint32_t nId = 0;
    uint16_t nType = 26;
    uint8_t nPictures = 0;
    size_t nSize = 300;
};
// Behind its head every byte is the low one of its offset.
std::string AnalyticsRecord(const CAnalyticsRecord& record);
// A picture behind its record: whole, or in as many fragments as the order has indexes.
CFrames AnalyticsPicture(const CAnalyticsRecord& record, const std::string& strPicture,
                         const std::vector<uint8_t>& order = {});

CFrames F6Event(const std::string& strParams);
// "eventManager.pictureData" or "eventManager.videoData" with these members beside the method.
CFrames F6EventPicture(const std::string& strMembers, const std::string& strPicture);
CFrames F6EventVideo(const std::string& strMembers, const std::string& strVideo);

// --- The device's side

class CAlarmSource {
  public:
    static constexpr int kF6Events = 256;  // in place of a class

    explicit CAlarmSource(CSimulatedDevice& device);

    // To those who have subscribed, F6 events over the link that they asked for. Returns their number.
    size_t Send(int nClass, const CFrames& frames);
    // Throws when there aren't as many within half a minute.
    void WaitForSubscribers(int nClass, size_t nSubscribers = 1) const;

    void SetState(uint8_t nClass, std::string strBody);  // what a query of the class is answered
    // For "eventManager.queryEventList", the oldest first. The time is the event's "UTC".
    void StoreEvent(const std::string& strCode, int64_t nTime, int nTimeZone = 0);

  private:
    struct CState;
    std::vector<int> FindLinks(int nClass) const;

    CSimulatedDevice& m_device;
    const std::shared_ptr<CState> m_pState;  // which the device's answers hold, too
};
