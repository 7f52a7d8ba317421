#include "device/endpoint/analytics_alarms.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "device/endpoint/login_callbacks.h"
#include "protocol/alarm_messages.h"
#include "runtime/byte_reader.h"
#include "runtime/intervals.h"
#include "runtime/log_writer.h"

static_assert(sizeof(IVA_SCENE_RECORD) == 300);
static_assert(sizeof(IVA_PLATE_RECORD) == 392);
static_assert(sizeof(IVA_PARKING_RECORD) == 332);
static_assert(sizeof(IVA_STAFF_RECORD) == 840);
static_assert(sizeof(IVA_DVR_RECORD) == 652);

using std::chrono::milliseconds;

namespace {

// Tells an alarm to the first of the slots that has a callback.
template <class Alarm, const auto&... slots>
void TellAlarm(CApiCommMdl& endpoint, const CAnalyticsAlarm& source) {
    Alarm alarm;
    std::memset(&alarm, 0, sizeof(alarm));
    std::memcpy(&alarm.record, source.record.data(), source.record.size());
    alarm.record.head.dwSize = sizeof(alarm);
    alarm.record.head.byPicNum = source.nAnnounced;
    std::ranges::transform(source.pictures, alarm.pictures, [](const CAnalyticsPicture& picture) {
        return IVA_ALARM_PICTURE{picture.nValue1, picture.nValue2, static_cast<uint32_t>(picture.bytes.size()),
                                 picture.bytes.data()};
    });
    for (const auto slot : {slots...}) {
        if (const auto callback = FindCallback(endpoint, slot)) return callback(endpoint.GetLoginID(), &alarm);
    }
}

struct CTypeRow {
    uint16_t nFirst;
    uint16_t nLast;
    size_t nRecord;
    void (*pTell)(CApiCommMdl& endpoint, const CAnalyticsAlarm& alarm);
};

template <class Alarm, const auto&... slots>
constexpr CTypeRow Types(uint16_t nFirst, uint16_t nLast) {
    return {nFirst, nLast, sizeof(Alarm::record), TellAlarm<Alarm, slots...>};
}

constexpr CTypeRow kTypes[] = {
    Types<IVA_SCENE_ALARM, kAtmAlarmCallback, kAtmSsbAlarmCallback>(26, 50),
    Types<IVA_PLATE_ALARM, kPlateAlarmCallback>(51, 54),
    Types<IVA_PARKING_ALARM, kParkingAlarmCallback>(55, 55),
    Types<IVA_STAFF_ALARM, kStaffAlarmCallback>(61, 70),
    Types<IVA_SCENE_ALARM, kSsbAlarmCallback, kAtmSsbAlarmCallback>(71, 100),
    Types<IVA_SCENE_ALARM, kBzsAlarmCallback>(101, 130),
    Types<IVA_SCENE_ALARM, kFaceAlarmCallback>(131, 150),
    Types<IVA_DVR_ALARM, kDvrAlarmCallback>(151, 151),
};

const CTypeRow* FindType(uint16_t nType) {
    const auto* const pRow = std::ranges::find_if(
        kTypes, [nType](const CTypeRow& row) { return nType >= row.nFirst && nType <= row.nLast; });
    return pRow == std::end(kTypes) ? nullptr : pRow;
}

void AddPicture(CAnalyticsAlarm& alarm, CAnalyticsPicture picture) {
    if (++alarm.nArrived <= QVNET_IVA_MAX_PICTURES) alarm.pictures.push_back(std::move(picture));
}

bool IsSubscribed(const CApiCommMdl& endpoint) {
    return endpoint.GetLoginParam(&LoginParam::bAlarmSubscribed);
}

}  // namespace

CAnalyticsAlarmListener::CAnalyticsAlarmListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog)
    : CEndpointListener(endpoint), m_backlog(backlog) {
    backlog.AddStore(*this);
}

bool CAnalyticsAlarmListener::OnMessage(const CoreFrame::CPduRef& message) {
    const auto frame = message.Cast<CIAlarmInfo>();
    if (frame) OnIAlarmInfo(*frame);
    return !frame.IsNull();
}

void CAnalyticsAlarmListener::OnIAlarmInfo(const CIAlarmInfo& frame) {
    if (!IsSubscribed(m_endpoint)) return;
    if (frame.m_nPicture != 0) {
        DealPic(frame.GetExtBuffer(), frame.m_nSecondKey, frame.m_nKind, false);
    } else if (FindCallback(m_endpoint, kAlarmVideoCallback)) {
        DealIAlarmInfo(frame);
    }
}

// --- Records and pictures

void CAnalyticsAlarmListener::DealPic(std::span<const uint8_t> buffer, uint32_t nValue1, uint32_t nValue2,
                                      bool bAlarm) {
    constexpr size_t kShortest = 40;
    if (buffer.size() < kShortest) return WriteLog("CApiCommMdl::DealPic Ext lenth = %zu, too small.", buffer.size());
    CByteReader head(buffer);
    CAnalyticsAlarm alarm;
    alarm.nId = head.U32At(offsetof(IVA_RECORD_HEAD, dwAlarmID));
    alarm.nType = head.U16At(offsetof(IVA_RECORD_HEAD, wAlarmType));
    alarm.nAnnounced = head.U8At(offsetof(IVA_RECORD_HEAD, byPicNum));
    const CTypeRow* const pType = FindType(alarm.nType);
    if (!pType) return WriteLog("Unknow iva alarm type: %d", alarm.nType);

    const auto record = buffer.first(std::min(buffer.size(), pType->nRecord));
    if (bAlarm) {
        alarm.share = m_backlog.Take(record.size());
        if (!alarm.share) return;
        alarm.record.assign(record.begin(), record.end());
    }
    CAnalyticsPicture picture{nValue1, nValue2, {}, {}};
    const auto bytes = buffer.subspan(record.size());
    if (!bytes.empty()) picture.share = m_backlog.Take(bytes.size(), !bAlarm && !IsWaiting(alarm.nId));
    if (picture.share) picture.bytes = CPooledBytes(bytes);

    std::lock_guard lock(m_mutex);
    Collect(std::move(alarm), std::move(picture));
}

bool CAnalyticsAlarmListener::IsWaiting(uint32_t nId) {
    std::lock_guard lock(m_mutex);
    return m_alarms.Find(nId) != nullptr;
}

// Takes an alarm, a picture of one, or both. What hasn't come, or found no room, has no share of the backlog.
void CAnalyticsAlarmListener::Collect(CAnalyticsAlarm alarm, CAnalyticsPicture picture) {
    const uint32_t nId = alarm.nId;
    CAnalyticsAlarm* const pWaiting = m_alarms.Find(nId);
    if (!pWaiting && !alarm.share) {
        const milliseconds life(Intervals().nStrayPictureMs);
        if (picture.share) m_backlog.WakeAt(m_strayPictures.Add(nId, std::move(picture), life));
        return;
    }
    CAnalyticsAlarm& whole = pWaiting ? *pWaiting : alarm;
    for (CAnalyticsPicture& earlier : m_strayPictures.Take(nId))
        AddPicture(whole, std::move(earlier));
    if (picture.share) AddPicture(whole, std::move(picture));
    if (!pWaiting) {
        WriteLog("alarm id: %u, type:%d, nPicNum %zu of %d, addevent ret = %u.", nId, whole.nType, whole.nArrived,
                 whole.nAnnounced, nId);
    }
    if (whole.nArrived >= whole.nAnnounced) {
        WriteLog("alarm id: %u, nPicNum %zu of %d, setevent ret = %d.", nId, whole.nArrived, whole.nAnnounced, 0);
        DisptchAlarmInfo(std::move(whole));
        m_alarms.Take(nId);
    } else if (!pWaiting) {
        m_backlog.WakeAt(m_alarms.Add(nId, std::move(alarm), milliseconds(Intervals().nAlarmPictureWaitMs)));
    }
}

// From here on its id is free for a new alarm.
void CAnalyticsAlarmListener::DisptchAlarmInfo(CAnalyticsAlarm alarm) {
    if (!alarm.pictures.empty()) {
        WriteLog(
            "[CApiCommMdl::DisptchAlarmInfo >>> ] Delete alarm id: %u to alarm picture, reset map picture number: "
            "%zu.\n",
            alarm.nId, m_strayPictures.GetSize());
    }
    alarm.nAnnounced = std::max(alarm.nAnnounced, static_cast<uint8_t>(alarm.pictures.size()));
    m_backlog.TellTaken([this, alarm = std::move(alarm)] {
        if (!IsSubscribed(m_endpoint)) return;
        FindType(alarm.nType)->pTell(m_endpoint, alarm);
        WriteLog("m_mapAlarmLog.erase(itLog) alarm id: %u, type:%d.", alarm.nId, alarm.nType);
        WriteLog("EE ALARM! devHandle = %d, dev:%s:%u, alarmid: %u, needpic = %d, pic = %zu, CALLBACK FINISH.",
                 m_endpoint.GetLoginID(), m_endpoint.GetLoginParam(&LoginParam::strDeviceAddress).c_str(),
                 m_endpoint.GetLoginParam(&LoginParam::nDevicePort), alarm.nId, alarm.nAnnounced,
                 alarm.pictures.size());
    });
}

bool CAnalyticsAlarmListener::DropOldest(ESpare eSpare) {
    std::lock_guard lock(m_mutex);
    return eSpare == kStrayPicture && m_strayPictures.DropOldest();
}

IAlarmStore::Clock::time_point CAnalyticsAlarmListener::OnTime(Clock::time_point now) {
    std::lock_guard lock(m_mutex);
    const auto next = m_alarms.Expire(now, [this](CAnalyticsAlarm&& alarm) { DisptchAlarmInfo(std::move(alarm)); });
    return std::min(next, m_strayPictures.Expire(now));
}

// The alarms are told with the pictures that have come. The others would be given to new alarms of the same number.
void CAnalyticsAlarmListener::OnSessionOver() {
    std::lock_guard lock(m_mutex);
    m_alarms.Expire(kNever, [this](CAnalyticsAlarm&& alarm) { DisptchAlarmInfo(std::move(alarm)); });
    m_strayPictures.Clear();
}

void CAnalyticsAlarmListener::Stop() {
    std::lock_guard lock(m_mutex);
    m_alarms.Clear();
    m_strayPictures.Clear();
}

// --- The video that comes with an alarm

void CAnalyticsAlarmListener::DealIAlarmInfo(const CIAlarmInfo& frame) {
    constexpr uint8_t kEnd = 18;  // devices differ in where they put it
    const uint8_t nChannel = frame.m_nKind;
    if (nChannel >= m_videoStates.size()) return;
    const bool bMarked = frame.m_nSubType == kEnd || frame.m_nFragmentIndex == kEnd;
    const auto block = bMarked ? std::span<const uint8_t>() : frame.GetExtBuffer();
    m_backlog.Tell(block.size(), [this, nChannel, nSerial = frame.m_nMessageId, bytes = CPooledBytes(block)] {
        if (!IsSubscribed(m_endpoint)) return;
        int32_t& nState = m_videoStates[nChannel];
        if (!bytes.empty()) {
            const bool bRuns = nState == QVNET_ALARM_VIDEO_FIRST || nState == QVNET_ALARM_VIDEO_MORE;
            nState = bRuns ? QVNET_ALARM_VIDEO_MORE : QVNET_ALARM_VIDEO_FIRST;
        } else if (std::exchange(nState, QVNET_ALARM_VIDEO_END) == QVNET_ALARM_VIDEO_END) {
            return;
        }
        CallApplication(m_endpoint, kAlarmVideoCallback, nSerial, DateTime{}, nState, int32_t{nChannel}, bytes.data(),
                        static_cast<uint32_t>(bytes.size()));
    });
}
