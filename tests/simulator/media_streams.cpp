/*
 * Keeps a list of named streams and turns them into bytes on their links as they fall due. Start,
 * Stop and Pause only change a stream's entry; the sending and the removal of ended streams happen
 * in Pump, which must be called again at the time it returns. Bodies without a source of their own
 * come from a repeating pattern that CheckStreamBody can rebuild from the number in front.
 */
#include "simulator/media_streams.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t kBatch = 262144;  // bytes that are sent, or waiting to be, before others get their turn
constexpr uint32_t kPeriod = 251;

// Byte i is i modulo the period, so that a content is a piece of this from a place that depends on its number.
std::string_view GetPattern(size_t nBytes) {
    // Grows and is kept, so later calls cost no filling. A view of it holds only until a longer
    // pattern is asked for, which may move the string.
    thread_local std::string strPattern;
    while (strPattern.size() < nBytes)
        strPattern += static_cast<char>(strPattern.size() % kPeriod);
    return strPattern;
}

std::string_view GetContent(uint32_t nNumber, size_t nBytes) {
    // The extra period makes room for any starting place. Number 252 starts at 1, like number 1;
    // only the number before the content tells them apart.
    return GetPattern(nBytes + kPeriod).substr(nNumber % kPeriod, nBytes);
}

// nBytes includes the 4 bytes of the number and must not be less, or the subtraction would wrap
// round.
void AppendBody(std::string& strBytes, uint32_t nNumber, size_t nBytes) {
    strBytes.append(reinterpret_cast<const char*>(&nNumber), sizeof(nNumber));
    strBytes.append(GetContent(nNumber, nBytes - sizeof(nNumber)));
}

}  // namespace

std::string MakeStreamBody(uint32_t nNumber, size_t nBytes) {
    std::string strBody;
    AppendBody(strBody, nNumber, nBytes);
    return strBody;
}

std::optional<uint32_t> CheckStreamBody(std::string_view strBody) {
    uint32_t nNumber = 0;
    if (strBody.size() < sizeof(nNumber)) return {};
    std::memcpy(&nNumber, strBody.data(), sizeof(nNumber));
    strBody.remove_prefix(sizeof(nNumber));
    // Compares at the length it is given, so a caller to whom the size matters must check that
    // too.
    if (strBody != GetContent(nNumber, strBody.size())) return {};
    return nNumber;
}

void CMediaStreams::Start(int nLink, const std::string& strName, CDeviceFrame frame, CStreamPlan plan,
                          std::optional<CDeviceFrame> last) {
    // A stopped stream doesn't count, so its name can be used again even before Pump has removed
    // it.
    if (Find(strName)) return;
    plan.nBytes = std::max(plan.nBytes, sizeof(uint32_t));
    m_streams.push_back({.nLink = nLink,
                         .strName = strName,
                         .frame = std::move(frame),
                         .plan = std::move(plan),
                         .last = std::move(last),
                         .next = Clock::now()});
}

void CMediaStreams::Stop(const std::string& strName) {
    // Only marks the stream, which keeps the list intact while Pump walks it. The closing frame
    // isn't sent.
    if (CStream* const pStream = Find(strName)) pStream->bEnded = true;
}

void CMediaStreams::Pause(const std::string& strName, bool bPause) {
    CStream* const pStream = Find(strName);
    if (!pStream) return;
    pStream->bPaused = bPause;
    // Starts the clock afresh, or a stream resumed after 10 seconds at 25 a second would send 250
    // frames at once.
    pStream->next = Clock::now();
}

void CMediaStreams::StopAll(int nLink) {
    for (CStream& stream : m_streams)
        if (stream.nLink == nLink) stream.bEnded = true;
}

std::optional<Clock::time_point> CMediaStreams::Pump(Clock::time_point now) {
    // Stays empty when no stream waits for a time, such as when all are paused.
    std::optional<Clock::time_point> next;
    for (CStream& stream : m_streams) {
        PumpOne(stream, now);
        // One that waits for its connection goes on when that can send again.
        const bool bWaits = stream.bPaused || stream.bEnded || m_loop.GetBacklog(stream.nLink) >= kBatch;
        if (!bWaits) next = std::min(next.value_or(stream.next), stream.next);
    }
    m_streams.remove_if([](const CStream& stream) { return stream.bEnded; });
    return next;
}

void CMediaStreams::PumpOne(CStream& stream, Clock::time_point now) {
    const CStreamPlan& plan = stream.plan;
    std::string strBatch;
    // The limit is tested before a frame is added, so the last one may go beyond it.
    while (!stream.bPaused && !stream.bEnded && stream.next <= now &&
           m_loop.GetBacklog(stream.nLink) + strBatch.size() < kBatch) {
        // Tested only when another frame would be due, so at 25 a second the closing frame follows
        // 40 ms after the last numbered one.
        if (plan.nFrames != 0 && stream.nNumber == plan.nFrames) {
            if (stream.last) strBatch += stream.last->Encode();
            stream.bEnded = true;
            break;
        }
        if (plan.append) {
            // A plan that ends by returning false gets no closing frame; what it appended is still
            // sent.
            stream.bEnded = !plan.append(strBatch);
        } else if (plan.body) {
            strBatch += stream.frame.SetBody(plan.body(stream.nNumber)).Encode();
        } else {
            stream.frame.AppendHeader(strBatch, plan.nBytes);
            AppendBody(strBatch, stream.nNumber, plan.nBytes);
        }
        ++stream.nNumber;
        // Counts from the due time, not from now, so a late turn catches up: 100 ms late at 25 a
        // second sends the frames for 0, 40 and 80 ms.
        if (plan.nPerSecond != 0) stream.next += std::chrono::nanoseconds(1'000'000'000 / plan.nPerSecond);
    }
    m_loop.Send(stream.nLink, strBatch);
}

CMediaStreams::CStream* CMediaStreams::Find(const std::string& strName) {
    const auto it = std::find_if(m_streams.begin(), m_streams.end(),
                                 [&](const CStream& stream) { return stream.strName == strName && !stream.bEnded; });
    return it == m_streams.end() ? nullptr : &*it;
}
