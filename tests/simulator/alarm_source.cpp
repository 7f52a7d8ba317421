#include "simulator/alarm_source.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <set>
#include <stdexcept>
#include <utility>

#include "runtime/byte_writer.h"
#include "simulator/await.h"

CDeviceFrame AlarmEvent(uint8_t nClass, std::string strBody, uint8_t nOperation) {
    return CDeviceFrame(0x69, std::move(strBody)).Set8(8, nOperation).Set8(12, nClass);
}

std::string AnalyticsRecord(const CAnalyticsRecord& record) {
    std::string strRecord(record.nSize, '\0');
    for (size_t i = 0; i < strRecord.size(); ++i)
        strRecord[i] = static_cast<char>(i);
    CFieldWriter head(strRecord.data(), strRecord.size());
    head.U32At(4, record.nId);
    head.U16At(12, record.nType);
    head.U8At(15, record.nPictures);
    return strRecord;
}

CFrames AnalyticsPicture(const CAnalyticsRecord& record, const std::string& strPicture,
                         const std::vector<uint8_t>& order) {
    const std::string strBody = AnalyticsRecord(record) + strPicture;
    CDeviceFrame frame(0xEE);
    frame.Set32(17, record.nId).Set8(21, static_cast<uint8_t>(order.size())).Set8(24, 1);
    if (order.empty()) return frame.SetBody(strBody);
    const size_t nPiece = (strBody.size() + order.size() - 1) / order.size();
    CFrames frames;
    for (const uint8_t nIndex : order)
        frames.push_back(
            frame.Set8(22, nIndex).SetBody(strBody.substr(std::min(nIndex * nPiece, strBody.size()), nPiece)));
    return frames;
}

CFrames F6Event(const std::string& strParams) {
    return F6Message(R"({"method":"eventManager.notify","params":)" + strParams + "}");
}

CFrames F6EventPicture(const std::string& strMembers, const std::string& strPicture) {
    return F6Message(R"({"method":"eventManager.pictureData",)" + strMembers + "}", strPicture);
}

CFrames F6EventVideo(const std::string& strMembers, const std::string& strVideo) {
    return F6Message(R"({"method":"eventManager.videoData",)" + strMembers + "}", strVideo);
}

struct CAlarmSource::CState {
    struct CEvent {
        std::string strCode;
        int64_t nTime;
        int nTimeZone;
    };
    struct CF6Subscription {
        int nId;
        bool bSubLink;
    };

    CFrames Subscribe(const CDeviceRequest& request) {
        std::lock_guard lock(mutex);
        const uint8_t nOperation = request.Get8(8), nClass = request.Get8(12);
        if (nOperation == 2) classes[request.m_nSession].insert(nClass);
        if (nOperation == 3) classes[request.m_nSession].erase(nClass);
        return AlarmEvent(nClass, nOperation == 1 ? states[nClass] : "", nOperation).Set8(13, request.Get8(13));
    }

    CFrames Attach(const CDeviceRequest& call) {
        std::lock_guard lock(mutex);
        f6[call.m_nSession] = {++nLastId, call.GetJson()["params"]["subcon"].Or(false)};
        return F6Reply(R"({"result":true,"params":{"SID":)" + std::to_string(nLastId) + "}}")(call);
    }

    CFrames Detach(const CDeviceRequest& call) {
        std::lock_guard lock(mutex);
        const auto it = f6.find(call.m_nSession);
        const bool bKnown = it != f6.end() && it->second.nId == call.GetJson()["params"]["SID"].Or(0);
        if (bKnown) f6.erase(it);
        return F6Reply(bKnown ? R"({"result":true})" : R"({"result":false})")(call);
    }

    CFrames Query(const CDeviceRequest& call) {
        const CJsonView params = call.GetJson()["params"];
        const std::string strCode = params["codes"][0].Or("");
        CJson reply;
        reply["result"] = true;
        const CJsonRef found = reply["params"]["Datas"];
        std::lock_guard lock(mutex);
        for (const CEvent& event : events) {
            if (event.nTime < params["BeginTimeUTC"].Or(int64_t{0}) ||
                event.nTime > params["EndTimeUTC"].Or(int64_t{0}))
                continue;
            if ((strCode != "All" && strCode != event.strCode) ||
                found.View().GetSize() == params["limit"].Or(size_t{0}))
                continue;
            const CJsonRef entry = found.Append();
            entry["code"] = event.strCode;
            entry["Data"]["UTC"] = event.nTime;
            entry["Data"]["TimeZone"] = event.nTimeZone;
            entry["Data"]["EventID"] = &event - events.data();
        }
        return F6Reply(reply.ToText())(call);
    }

    std::mutex mutex;
    // By session, which no later connection has again.
    std::map<uint32_t, std::set<int>> classes;
    std::map<uint32_t, CF6Subscription> f6;
    int nLastId = 40;
    std::map<uint8_t, std::string> states;
    std::vector<CEvent> events;
};

CAlarmSource::CAlarmSource(CSimulatedDevice& device) : m_device(device), m_pState(std::make_shared<CState>()) {
    device.On(0x68, std::bind_front(&CState::Subscribe, m_pState));
    device.On("eventManager.attach", std::bind_front(&CState::Attach, m_pState));
    device.On("eventManager.detach", std::bind_front(&CState::Detach, m_pState));
    device.On("eventManager.queryEventList", std::bind_front(&CState::Query, m_pState));
}

std::vector<int> CAlarmSource::FindLinks(int nClass) const {
    constexpr uint8_t kSecondSubLink = 5;
    const std::vector<CDeviceLink> links = m_device.GetLinks();
    std::vector<int> found;
    std::lock_guard lock(m_pState->mutex);
    for (const CDeviceLink& link : links) {
        const auto f6 = m_pState->f6.find(link.nSession);
        const bool bF6 = nClass == kF6Events && f6 != m_pState->f6.end();
        if (!bF6 && !m_pState->classes[link.nSession].contains(nClass)) continue;
        const bool bMeant = bF6 && f6->second.bSubLink ? link.eKind == CDeviceLink::kSub && link.nType == kSecondSubLink
                                                       : link.eKind == CDeviceLink::kMain;
        if (bMeant) found.push_back(link.nId);
    }
    return found;
}

size_t CAlarmSource::Send(int nClass, const CFrames& frames) {
    const std::vector<int> links = FindLinks(nClass);
    for (const int nLink : links)
        m_device.PushTo(nLink, frames);
    return links.size();
}

void CAlarmSource::WaitForSubscribers(int nClass, size_t nSubscribers) const {
    if (Await([&] { return FindLinks(nClass).size() >= nSubscribers; })) return;
    throw std::runtime_error("nobody subscribes to " + std::to_string(nClass));
}

void CAlarmSource::SetState(uint8_t nClass, std::string strBody) {
    std::lock_guard lock(m_pState->mutex);
    m_pState->states[nClass] = std::move(strBody);
}

void CAlarmSource::StoreEvent(const std::string& strCode, int64_t nTime, int nTimeZone) {
    std::lock_guard lock(m_pState->mutex);
    m_pState->events.push_back({strCode, nTime, nTimeZone});
}
