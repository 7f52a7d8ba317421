#include "simulator/device_recordings.h"

#include <algorithm>
#include <deque>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "simulator/media_frames.h"

namespace {

constexpr size_t kPage = 16;
constexpr uint32_t kAllChannels = 254;  // one less than a search without F6 has it
constexpr int32_t kUtc = 0;

int64_t ToSeconds(const CDateTime& time) {
    const auto count = [](int32_t nYear, uint32_t nMonth, uint32_t nDay, uint32_t nHour, uint32_t nMinute, uint32_t n) {
        return MakeTime64(nYear, int32_t(nMonth), int32_t(nDay), int32_t(nHour), int32_t(nMinute), int32_t(n), kUtc);
    };
    return count(int32_t(time.nYear), time.nMonth, time.nDay, time.nHour, time.nMinute, time.nSecond) -
           count(2024, 3, 5, 0, 0, 0);
}

int64_t ReadTime(CJsonView text) {
    return ToSeconds(ParseDateTimeText(text.Or("")));
}

// Where searches and starts have it.
int64_t ReadTime(const CDeviceRequest& request) {
    return ToSeconds(
        {request.Get16(9), request.Get8(11), request.Get8(12), request.Get8(13), request.Get8(14), request.Get8(15)});
}

size_t GetOffset(const CRecording& recording, int64_t nSecondsInto) {
    const auto nSeconds = static_cast<size_t>(std::clamp<int64_t>(nSecondsInto, 0, recording.nSeconds));
    return recording.strBytes.size() * nSeconds / std::max(recording.nSeconds, 1U);
}

CFrames Reply(const CDeviceRequest& call, const std::string& strJson) {
    return F6Reply(strJson)(call);
}
CFrames ReplyWhether(const CDeviceRequest& call, bool bDone) {
    return Reply(call, bDone ? R"({"result":true})" : R"({"result":false})");
}

}  // namespace

CDateTime GetRecordingTime(uint32_t nSeconds) {
    return Time64ToDateTime(MakeTime64(2024, 3, 5, 0, 0, 0, kUtc) + nSeconds, kUtc);
}

std::string MakeRecordedFrames(uint8_t nSeed, size_t nKiB) {
    using namespace media_test;
    std::string strBytes;
    for (uint32_t i = 0; i < nKiB; ++i) {
        const auto make = [i](const Bytes& payload) {
            return i % 10 == 0  ? KeyPicture(i, payload)
                   : i % 5 == 4 ? Sound(i, 14, 2, payload)
                                : OtherPicture(i, payload);
        };
        Bytes payload{0, 0, 0, 1, 0x41};
        if (i % 10 == 0) payload = {0, 0, 0, 1, 0x67, 66, 0, 30, 0x95, 0, 0, 0, 1, 0x68, 0xCE, 0, 0, 0, 1, 0x65};
        payload.resize(1024 - make({}).size(), static_cast<uint8_t>(0x80 | (nSeed * 31 + i)));
        const Bytes frame = make(payload);
        strBytes.append(frame.begin(), frame.end());
    }
    return strBytes;
}

// Answers run on the device's thread. The test's thread never calls the device while it holds the lock.
class CDeviceRecordings::CStore : public std::enable_shared_from_this<CStore> {
  public:
    struct CStream {
        int nLink = 0;
        const CRecording* pRecording = nullptr;
        size_t nOffset = 0;
        int32_t nId = 0;  // of F6; else these two
        uint8_t nChannel = 0;
        uint8_t nSlot = 0;
        bool bPaused = false;
        bool bWaitsForSeek = false;
        bool bEnded = false;
    };

    explicit CStore(CSimulatedDevice& device) : m_device(device) {}

    void Serve(const CAsked& asked, CFrames (CStore::*pAnswer)(const CDeviceRequest&)) {
        m_device.On(asked, [self = shared_from_this(), pAnswer](const CDeviceRequest& request) {
            std::lock_guard lock(self->m_mutex);
            return (*self.*pAnswer)(request);
        });
    }

    // --- Searches

    // Those that reach into the range.
    std::deque<size_t> Find(uint32_t nChannel, bool bSubStream, int64_t nFrom, int64_t nTo) const {
        std::deque<size_t> found;
        for (size_t i = 0; i < m_recordings.size(); ++i) {
            const CRecording& recording = m_recordings[i];
            const bool bAsked = nChannel == kAllChannels || recording.nChannel == nChannel;
            if (!bAsked || recording.bSubStream != bSubStream) continue;
            // The clock may have been set back in between.
            const uint32_t nLast = std::max(recording.nStart, recording.nStart + recording.nSeconds);
            if (nLast > nFrom && recording.nStart <= nTo) found.push_back(i);
        }
        return found;
    }

    // A recording's cluster is its number. The device doesn't look at the range's end.
    CFrames OnQuery(const CDeviceRequest& request) {
        const auto found = Find(request.Get8(8) - 1U, request.Get8(19) != 0, ReadTime(request), INT64_MAX);
        std::string strEntries(24 * std::min(found.size(), kPage), '\0');
        for (size_t i = 0; i < strEntries.size() / 24; ++i) {
            const CRecording& recording = m_recordings[found[i]];
            CFieldWriter entry(&strEntries[24 * i], 24);
            const uint32_t nOldHead = recording.nChannel | 1 << 4 | recording.nType << 6;
            entry.U32At(0, m_rules.bNewEntries ? recording.nChannel | recording.nType << 16 | 1 << 24 : nOldHead);
            entry.U32At(4, PackDateTime(GetRecordingTime(recording.nStart)));
            entry.U32At(8, PackDateTime(GetRecordingTime(recording.nStart + recording.nSeconds)));
            entry.U32At(12, static_cast<uint32_t>(recording.strBytes.size() / 1024));
            entry.U32At(16, static_cast<uint32_t>(found[i]));
            entry.U32At(20, 0x00161502);  // disk 2, and two bytes of its own
        }
        return CDeviceFrame(0xB6, strEntries);
    }

    CFrames OnFindFile(const CDeviceRequest& call) {
        const CJsonView condition = call.GetJson()["params"]["condition"];
        m_searches[++m_nLastId] = Find(condition["Channel"].Or(0U), condition["VideoStream"].Or("") != "Main",
                                       ReadTime(condition["StartTime"]), ReadTime(condition["EndTime"]));
        return Reply(call, R"({"result":true,"params":{"this":)" + std::to_string(m_nLastId) + "}}");
    }

    CFrames OnFindNext(const CDeviceRequest& call) {
        const auto it = m_searches.find(call.GetJson()["params"]["this"].Or(0));
        if (it == m_searches.end() || it->second.empty()) return ReplyWhether(call, false);
        CJson reply;
        const size_t nCount = std::min(call.GetJson()["params"]["count"].Or(size_t{0}), it->second.size());
        reply["result"] = true;
        reply["params"]["found"] = nCount;
        for (size_t i = 0; i < nCount; ++i, it->second.pop_front()) {
            const CRecording& recording = m_recordings[it->second.front()];
            const CJsonRef info = reply["params"]["infos"].Append();
            info["Channel"] = recording.nChannel;
            info["FilePath"] = "/mnt/dvr/" + std::to_string(it->second.front()) + ".dav";
            info["Length"] = recording.strBytes.size();
            info["StartTime"] = FormatDateTime(GetRecordingTime(recording.nStart));
            info["EndTime"] = FormatDateTime(GetRecordingTime(recording.nStart + recording.nSeconds));
            info["Disk"] = 2;
            info["Cluster"] = it->second.front();
            info["Flags"].Append() = recording.nType != 0 ? "Event" : "Timing";
        }
        return Reply(call, reply.ToText());
    }

    CFrames OnFindClose(const CDeviceRequest& call) {
        return ReplyWhether(call, m_searches.erase(call.GetJson()["params"]["this"].Or(0)) > 0);
    }

    CFrames OnMonth(const CDeviceRequest& call) {
        const CJsonView condition = call.GetJson()["params"]["condition"];
        uint32_t nDays = 0;
        for (const CRecording& recording : m_recordings) {
            const CDateTime time = GetRecordingTime(recording.nStart);
            if (recording.nChannel == condition["Channel"].Or(0U) && time.nYear == condition["Year"].Or(0U) &&
                time.nMonth == condition["Month"].Or(0U)) {
                nDays |= 1U << time.nDay;
            }
        }
        return Reply(call, R"({"result":true,"params":{"bitmap":)" + std::to_string(nDays) + "}}");
    }

    // --- Streams without F6

    static std::string GetName(const CDeviceRequest& request) {
        if (request.GetCommand() == 0xF6) return GetName(request.GetJson()["transaction"].Or(0));
        return "recording " + std::to_string(request.m_nLink) + "." + std::to_string(request.Get8(8)) + "." +
               std::to_string(request.Get8(26));
    }
    static std::string GetName(int32_t nId) { return "recording " + std::to_string(nId); }

    CFrames OnStart(const CDeviceRequest& request) {
        if (request.Get32(17) >= m_recordings.size()) return {};
        m_streams[GetName(request)] = {.nLink = request.m_nLink,
                                       .pRecording = &m_recordings[request.Get32(17)],
                                       .nOffset = CByteReader(request.GetBody().data(), request.GetBody().size()).U32(),
                                       .nChannel = request.Get8(8),
                                       .nSlot = request.Get8(26),
                                       .bWaitsForSeek = m_rules.bWaitsForSeek};
        Pump(GetName(request));
        return {};
    }

    // --- Streams with F6. Only "fileStream.play" sets one going.

    CFrames OnCreate(const CDeviceRequest& call) {
        const CJsonView condition = call.GetJson()["params"]["condition"];
        const int64_t nStart = ReadTime(condition["PlayByTime"]["StartTime"]);
        const auto found = Find(condition["Channel"].Or(0U), condition["VideoStream"].Or("") != "Main", nStart, nStart);
        if (found.empty()) return ReplyWhether(call, false);
        const CRecording& recording = m_recordings[found.front()];
        ++m_nLastId;
        m_streams[GetName(m_nLastId)] = {.nLink = call.m_nLink,
                                         .pRecording = &recording,
                                         .nOffset = GetOffset(recording, nStart - recording.nStart),
                                         .nId = m_nLastId,
                                         .bPaused = true,
                                         .bWaitsForSeek = m_rules.bWaitsForSeek};
        return Reply(call, R"({"result":)" + std::to_string(m_nLastId) + "}");
    }

    // --- Streams of both kinds

    CFrames OnControl(const CDeviceRequest& request) {
        const bool bF6 = request.GetCommand() == 0xF6;
        const std::string strName = GetName(request);
        const auto it = m_streams.find(strName);
        const bool bKnown = it != m_streams.end();
        if (!bKnown) {
            m_nStrayCalls += bF6 ? 1 : 0;
        } else if (request.GetCommand() == 0xC9 || request.m_strName == "fileStream.factory.destroy") {
            m_streams.erase(it);
        } else if (request.GetCommand() == 0xCA || request.m_strName == "fileStream.seekByTime") {
            Seek(it->second, request);
        } else {
            const bool bPause = bF6 ? request.m_strName == "fileStream.pause" : request.Get8(1) == 0;
            it->second.bPaused = bPause && !m_rules.bIgnoresPause;
        }
        Pump(strName);
        return bF6 ? ReplyWhether(request, bKnown) : CFrames();
    }

    // In a stream that has ended it is too late.
    static void Seek(CStream& stream, const CDeviceRequest& request) {
        const CRecording& recording = *stream.pRecording;
        if (request.GetCommand() == 0xF6) {
            stream.nOffset = GetOffset(recording, ReadTime(request.GetJson()["params"]["time"]) - recording.nStart);
        } else if (request.Get32(9) != UINT32_MAX) {
            stream.nOffset = GetOffset(recording, request.Get32(9));
        } else {
            stream.nOffset = size_t{request.Get32(16)} * 1024;
        }
        stream.bWaitsForSeek = false;
    }

    // Has the device send, or cease to, as the stream now says.
    void Pump(const std::string& strName) {
        std::unique_lock lock(m_mutex);
        const auto it = m_streams.find(strName);
        const bool bRuns =
            it != m_streams.end() && !it->second.bPaused && !it->second.bWaitsForSeek && !it->second.bEnded;
        const int nLink = bRuns ? it->second.nLink : 0;
        CStreamPlan plan{.nPerSecond = m_rules.nPerSecond};
        lock.unlock();
        if (!bRuns) return m_device.StopStream(strName);
        plan.append = [self = shared_from_this(), strName](std::string& strBytes) {
            return self->AppendPiece(strName, strBytes);
        };
        m_device.StartStream(nLink, strName, CDeviceFrame(), plan);
    }

    bool AppendPiece(const std::string& strName, std::string& strBytes) {
        std::lock_guard lock(m_mutex);
        const auto it = m_streams.find(strName);
        if (it == m_streams.end() || it->second.bEnded) return false;
        CStream& stream = it->second;
        const std::string_view strAll = stream.pRecording->strBytes;
        const std::string_view strPiece = strAll.substr(std::min(stream.nOffset, strAll.size()), m_rules.nPiece);
        stream.nOffset += strPiece.size();
        stream.bEnded =
            strPiece.empty() || (stream.nId == 0 && m_rules.bBytesWithEnd && stream.nOffset == strAll.size());
        if (stream.nId != 0) {
            const std::string strJson = R"({"method":"devVideoInput.videoData","realtime":false,"params":{"session":)" +
                                        std::to_string(stream.nId) + "}}";
            strBytes += F6Message(strJson, strPiece, {}, 65536).Encode();
        } else {
            CDeviceFrame frame(0xBB);
            frame.Set8(8, stream.nChannel).Set8(26, stream.nSlot).Set32(15, stream.bEnded ? 21 : 0);
            frame.AppendHeader(strBytes, strPiece.size());
            strBytes += strPiece;
        }
        return !stream.bEnded;
    }

    template <class Match>
    size_t CountStreams(Match match) {
        std::lock_guard lock(m_mutex);
        return static_cast<size_t>(std::ranges::count_if(
            m_streams, [&](const auto& entry) { return !entry.second.bEnded && match(entry.second); }));
    }

    CSimulatedDevice& m_device;
    std::recursive_mutex m_mutex;
    std::deque<CRecording> m_recordings;
    CRecordingRules m_rules;
    std::map<int32_t, std::deque<size_t>> m_searches;
    std::map<std::string, CStream> m_streams;
    int32_t m_nLastId = 0;  // of searches and streams
    size_t m_nStrayCalls = 0;
};

CDeviceRecordings::CDeviceRecordings(CSimulatedDevice& device, bool bF6) : m_pStore(std::make_shared<CStore>(device)) {
    device.SetF6("Global.getCaps", bF6 ? R"({"caps":["fileStream"]})" : R"({"caps":[]})");
    m_pStore->Serve(0xA5, &CStore::OnQuery);
    m_pStore->Serve("mediaFileFind.findFile", &CStore::OnFindFile);
    m_pStore->Serve("mediaFileFind.findNextFile", &CStore::OnFindNext);
    m_pStore->Serve("mediaFileFind.close", &CStore::OnFindClose);
    m_pStore->Serve("workDirectory.getBitmapEx", &CStore::OnMonth);
    m_pStore->Serve(0xC2, &CStore::OnStart);
    m_pStore->Serve(0xCB, &CStore::OnStart);
    m_pStore->Serve("fileStream.factory.create", &CStore::OnCreate);
    for (const CAsked& asked : std::initializer_list<CAsked>{0xC9, 0xCA, 0xCC, "fileStream.play", "fileStream.pause",
                                                             "fileStream.seekByTime", "fileStream.factory.destroy"}) {
        m_pStore->Serve(asked, &CStore::OnControl);
    }
}

void CDeviceRecordings::Add(CRecording recording) {
    std::lock_guard lock(m_pStore->m_mutex);
    m_pStore->m_recordings.push_back(std::move(recording));
}

void CDeviceRecordings::SetRules(const CRecordingRules& rules) {
    std::vector<std::string> waiting;
    std::unique_lock lock(m_pStore->m_mutex);
    m_pStore->m_rules = rules;
    for (auto& [strName, stream] : m_pStore->m_streams) {
        if (std::exchange(stream.bWaitsForSeek, false)) waiting.push_back(strName);
    }
    lock.unlock();
    for (const std::string& strName : waiting)
        m_pStore->Pump(strName);
}

size_t CDeviceRecordings::CountStreams() const {
    return m_pStore->CountStreams([](const CStore::CStream&) { return true; });
}

size_t CDeviceRecordings::CountPausedStreams() const {
    return m_pStore->CountStreams([](const CStore::CStream& stream) { return stream.bPaused; });
}

size_t CDeviceRecordings::CountOpenSearches() const {
    std::lock_guard lock(m_pStore->m_mutex);
    return m_pStore->m_searches.size();
}

size_t CDeviceRecordings::CountStrayCalls() const {
    std::lock_guard lock(m_pStore->m_mutex);
    return m_pStore->m_nStrayCalls;
}
