#include "device/endpoint/f6_events.h"

#include <algorithm>
#include <cstring>
#include <memory>
#include <type_traits>
#include <utility>

#include "device/endpoint/login_callbacks.h"
#include "f6/event_parser.h"
#include "message/inner_messages.h"
#include "runtime/intervals.h"
#include "runtime/log_writer.h"

using std::chrono::milliseconds;

namespace {

template <class Record>
void SetParser(EInnerId nInnerId, void (*pParse)(CJsonView root, Record& record)) {
    SetInnerFiller(nInnerId, [pParse](CJsonView root) {
        auto pRecord = std::make_unique<CInnerRecord<Record>>();
        pParse(root, pRecord->value);
        return pRecord;
    });
}

// An event with only those of its blocks that hold something, which are few.
class CPackedAlarm {
  public:
    explicit CPackedAlarm(const F6_ALARM_INFO& alarm) {
        static constexpr uint8_t kEmpty[kBlock] = {};
        const auto* const pBytes = reinterpret_cast<const uint8_t*>(&alarm);
        for (size_t nAt = 0; nAt < sizeof(alarm); nAt += kBlock) {
            const size_t nLength = std::min(kBlock, sizeof(alarm) - nAt);
            if (std::memcmp(pBytes + nAt, kEmpty, nLength) == 0) continue;
            m_places.push_back(static_cast<uint16_t>(nAt));
            m_bytes.insert(m_bytes.end(), pBytes + nAt, pBytes + nAt + nLength);
        }
    }

    size_t GetSize() const { return m_bytes.size() + m_places.size() * sizeof(uint16_t); }

    std::unique_ptr<F6_ALARM_INFO> Unpack() const {
        auto pAlarm = std::make_unique<F6_ALARM_INFO>();
        const uint8_t* pFrom = m_bytes.data();
        for (const size_t nAt : m_places) {
            const size_t nLength = std::min(kBlock, sizeof(*pAlarm) - nAt);
            std::memcpy(reinterpret_cast<uint8_t*>(pAlarm.get()) + nAt, pFrom, nLength);
            pFrom += nLength;
        }
        return pAlarm;
    }

  private:
    static constexpr size_t kBlock = 64;
    static_assert(sizeof(F6_ALARM_INFO) <= UINT16_MAX && std::is_trivially_copyable_v<F6_ALARM_INFO>);

    std::vector<uint16_t> m_places;
    std::vector<uint8_t> m_bytes;
};

}  // namespace

void RegisterF6EventRecords() {
    // An event that can't be read is told with what could.
    SetParser<F6_ALARM_INFO>(kInterF6Alarm,
                             [](CJsonView root, F6_ALARM_INFO& alarm) { ParseF6Alarm(root["params"], alarm); });
    SetParser(kInterF6AlarmVideo, ParseF6AlarmVideo);
    SetParser(kInterF6AlarmPic, ParseF6AlarmPicture);
    SetParser(kInterF6SensorNotify, ParseSensorReport);
}

CF6EventListener::CF6EventListener(CApiCommMdl& endpoint, CAlarmBacklog& backlog)
    : CEndpointListener(endpoint), m_backlog(backlog) {
    backlog.AddStore(*this);
}

bool CF6EventListener::OnMessage(const CoreFrame::CPduRef& message) {
    const auto notification = message.Cast<CInterRecordPdu>();
    if (!notification) return false;
    if (const auto* const pAlarm = notification->GetRecord<F6_ALARM_INFO>()) {
        OnF6Alarm(*pAlarm);
    } else if (const auto* const pPicture = notification->GetRecord<F6_ALARM_PICTURE>()) {
        OnF6AlarmPic(*pPicture, notification->GetTailData());
    } else {
        return false;
    }
    return true;
}

bool CF6EventListener::IsWanted() const {
    return !m_endpoint.GetLoginParam(&LoginParam::bF6EventsStopped);
}

void CF6EventListener::OnF6Alarm(const F6_ALARM_INFO& alarm) {
    if (!IsWanted()) return;
    // Its room comes first, or the event that takes the last of it would lose its own index.
    CAlarmBacklog::Share share = m_backlog.Take(sizeof(alarm.szIndex));
    CPackedAlarm packed(alarm);
    const size_t nSize = packed.GetSize();
    const bool bTold = share && m_backlog.Tell(nSize, [this, packed = std::move(packed)] {
        if (IsWanted()) CallApplication(m_endpoint, kF6AlarmCallback, packed.Unpack().get());
    });
    if (!bTold) return;
    WriteLog("OnF6Alarm %s", alarm.szIndex);

    const std::string strIndex = alarm.szIndex;
    std::lock_guard lock(m_mutex);
    const auto release = Clock::now() + milliseconds(Intervals().nF6PictureHoldMs);
    m_indexes.Take(strIndex);
    m_backlog.WakeAt(m_indexes.Add(strIndex, {release, std::move(share)}, milliseconds(Intervals().nF6IndexAgeMs)));
    for (Picture& picture : m_strayPictures.Take(strIndex))
        Release(std::move(picture), release);
}

// --- Pictures

F6_ALARM_PICTURE CF6EventListener::Picture::Complete() const {
    F6_ALARM_PICTURE picture = record;
    picture.pData = bytes.data();
    picture.dwLength = static_cast<uint32_t>(bytes.size());
    picture.bNoData = bytes.empty();
    return picture;
}

void CF6EventListener::OnF6AlarmPic(const F6_ALARM_PICTURE& record, std::span<const uint8_t> tail) {
    const bool bDownload = record.bRealTime == 0;
    if (!bDownload && (!IsWanted() || !FindCallback(m_endpoint, kF6PictureCallback))) return;
    const std::string strIndex = record.szIndex;
    CAlarmBacklog::Share share = m_backlog.Take(sizeof(record) + tail.size(), !bDownload && !IsKnown(strIndex));
    if (!share) return;
    Picture picture{record, CPooledBytes(tail), std::move(share)};
    if (bDownload) {
        m_backlog.TellTaken([this, picture = std::move(picture)] {
            const F6_ALARM_PICTURE complete = picture.Complete();
            CallApplication(m_endpoint, kF6PictureDownloadCallback, &complete);
        });
        return;
    }

    WriteLog("OnF6AlarmPic %s, %d", record.szIndex, record.nSnapTime);
    std::lock_guard lock(m_mutex);
    picture.nArrival = m_nArrivals++;
    if (const Index* const pIndex = m_indexes.Find(strIndex)) {
        Release(std::move(picture), pIndex->release);
    } else {
        m_backlog.WakeAt(m_strayPictures.Add(strIndex, std::move(picture), milliseconds(Intervals().nStrayPictureMs)));
    }
}

bool CF6EventListener::IsKnown(const std::string& strIndex) {
    std::lock_guard lock(m_mutex);
    return m_indexes.Find(strIndex) != nullptr;
}

void CF6EventListener::Release(Picture picture, Clock::time_point time) {
    m_released.emplace(time, std::move(picture));
    m_backlog.WakeAt(time);
}

void CF6EventListener::DisptchF6AlarmPic(Clock::time_point now) {
    std::vector<Picture> due;
    while (!m_released.empty() && m_released.begin()->first <= now)
        due.push_back(std::move(m_released.extract(m_released.begin()).mapped()));
    std::ranges::sort(due, {}, &Picture::nArrival);
    std::string strLogged;
    for (Picture& picture : due) {
        if (std::exchange(strLogged, picture.record.szIndex) != picture.record.szIndex) {
            WriteLog(
                "[CApiCommMdl::DisptchF6AlarmPic >>>> ] Delete alarm id: %s to picture, reset map picture number: "
                "%zu.\n",
                picture.record.szIndex, m_released.size() + m_strayPictures.GetSize());
        }
        m_backlog.TellTaken([this, picture = std::move(picture)] {
            if (!IsWanted()) return;
            const F6_ALARM_PICTURE complete = picture.Complete();
            CallApplication(m_endpoint, kF6PictureCallback, &complete);
            WriteLog("DisptchF6AlarmPic %s, %d", complete.szIndex, complete.nSnapTime);
        });
    }
}

bool CF6EventListener::DropOldest(ESpare eSpare) {
    std::lock_guard lock(m_mutex);
    return eSpare == kStrayPicture ? m_strayPictures.DropOldest() : m_indexes.DropOldest();
}

IAlarmStore::Clock::time_point CF6EventListener::OnTime(Clock::time_point now) {
    std::lock_guard lock(m_mutex);
    DisptchF6AlarmPic(now);
    return std::min(
        {m_indexes.Expire(now), m_strayPictures.Expire(now), m_released.empty() ? kNever : m_released.begin()->first});
}

// A device may still send the pictures of its former events when it is back.
void CF6EventListener::OnSessionOver() {
    std::lock_guard lock(m_mutex);
    DisptchF6AlarmPic(kNever);
    m_strayPictures.Clear();
}

void CF6EventListener::Stop() {
    std::lock_guard lock(m_mutex);
    m_indexes.Clear();
    m_strayPictures.Clear();
    m_released.clear();
}
