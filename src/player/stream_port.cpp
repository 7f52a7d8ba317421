#include "player/stream_port.h"

#include <algorithm>
#include <new>
#include <utility>

#include "protocol/qvav/codecs.h"

namespace {

constexpr size_t kBufferSize = 0xE1000;
constexpr size_t kLiveBufferSize = 16 * 1024 * 1024;  // a live stream is held up for seconds, and then comes at once
constexpr size_t kMostLivePictures = 750;             // or half a minute of a small stream, which nobody calls live
constexpr size_t kLeastPacketSize = 320;              // what a packet counts for, however little it holds
constexpr size_t kSamplesPerPacket = 320;
constexpr size_t kMostLateSound = 2;  // packets that may always wait in a talk
// Of a live stream, however few pictures that is: six of them may be seconds.
constexpr std::chrono::milliseconds kLongestReserve(400);

size_t GetSize(const PlayPacket& packet) {
    return packet.pData ? std::max(static_cast<size_t>(packet.pData->size), kLeastPacketSize) : 0;
}

}  // namespace

bool CStreamPort::InputData(std::span<const uint8_t> piece) {
    std::lock_guard lock(m_mutex);
    if (IsStopping()) return true;
    if (!HasRoom(piece.size())) {
        m_nRefused = piece.size();
        return false;
    }
    // It is there to be heard, however much of it is given at once. But nobody waits for an answer for ever.
    const bool bTalk = m_eKind == PlayStreamKind::TalkFrames || m_eKind == PlayStreamKind::TalkSamples;
    if (bTalk && m_delay.IsForGood(m_packets.size() > kMostLateSound)) DropPackets();
    AddPiece(piece);
    return true;
}

void CStreamPort::InputLiveData(std::span<const uint8_t> piece) {
    std::lock_guard lock(m_mutex);
    if (IsStopping()) return;
    AddPiece(piece);
    if (m_nBytes > kLiveBufferSize || m_nPictures > kMostLivePictures) SkipToKeyPicture();
}

void CStreamPort::AddPiece(std::span<const uint8_t> piece) {
    const size_t nBefore = m_packets.size();
    if (m_eKind == PlayStreamKind::TalkSamples) {
        AddSamples(piece);
    } else {
        AddFrames(piece);
    }
    if (m_packets.size() != nBefore) Wake();
}

bool CStreamPort::HasRoom(size_t nSize) const {
    return m_nBytes == 0 || m_nBytes + nSize <= kBufferSize;
}

void CStreamPort::AddSamples(std::span<const uint8_t> samples) {
    const StreamFormat format = GetSoundFormat(QvavCodec::kPcm8, QvavCodec::GetSampleRate(QvavCodec::kRate8000));
    for (size_t nAt = 0; nAt < samples.size(); nAt += kSamplesPerPacket) {
        AvPacketPtr pData = MakeAvPacket(samples.subspan(nAt, std::min(kSamplesPerPacket, samples.size() - nAt)));
        if (pData) Add({.eKind = PlayPacket::kSound, .format = format, .pData = std::move(pData)});
    }
}

void CStreamPort::AddFrames(std::span<const uint8_t> piece) {
    if (!m_pSplitter && FrameSplitter_Create(m_pSplitter) != FrameSplitter_Ok) throw std::bad_alloc();
    FrameSplitter_Split(m_pSplitter.get(), piece, [this](const FrameInfo& frame) { AddFrame(frame); });
}

void CStreamPort::AddFrame(const FrameInfo& frame) {
    if (std::optional<PlayPacket> packet = m_maker.Make(frame)) Add(std::move(*packet));
}

// Returns why the splitter has no more.
uint32_t CStreamPort::CutFrames() {
    for (FrameInfo frame;;) {
        const uint32_t nResult = FrameSplitter_GetFrame(m_pSplitter.get(), &frame);
        if (nResult != FrameSplitter_Ok) return nResult;
        AddFrame(frame);
    }
}

void CStreamPort::Add(PlayPacket packet) {
    m_nBytes += GetSize(packet);
    if (packet.eKind == PlayPacket::kPicture) {
        ++m_nPictures;
        m_newest = packet.stamp->time;
    }
    m_packets.push_back(std::move(packet));
}

PlayPacket CStreamPort::Pop() {
    PlayPacket packet = std::move(m_packets.front());
    m_packets.pop_front();
    m_nBytes -= GetSize(packet);
    if (packet.eKind == PlayPacket::kPicture) --m_nPictures;
    return packet;
}

void CStreamPort::DropPackets() {
    m_packets.clear();
    m_nBytes = m_nPictures = 0;
}

// To the newest; when that is where the packets begin, to the next that comes.
void CStreamPort::SkipToKeyPicture() {
    const auto isKey = [](const PlayPacket& packet) { return packet.eKind == PlayPacket::kPicture && packet.bKey; };
    auto nSkipped = m_packets.rend() - std::find_if(m_packets.rbegin(), m_packets.rend(), isKey) - 1;
    if (nSkipped <= 0) {
        nSkipped = std::ssize(m_packets);
        m_maker.Interrupt();
    }
    for (; nSkipped > 0; --nSkipped)
        Pop();
}

void CStreamPort::FinishInput() {
    std::lock_guard lock(m_mutex);
    while (m_pSplitter && CutFrames() == FrameSplitter_Incomplete)
        FrameSplitter_SkipIncomplete(*m_pSplitter);
    m_pSplitter.reset();
    m_maker.Interrupt();
    Add({});
    m_bFinishing = true;
    Wake();
}

bool CStreamPort::IsEmpty() const {
    std::lock_guard lock(m_mutex);
    return IsStopping() || (m_packets.empty() && !m_bBusy);
}

bool CStreamPort::ResetBuffer() {
    std::lock_guard lock(m_mutex);
    m_pSplitter.reset();
    m_maker.Interrupt();
    DropPackets();
    m_bBusy = m_bFinishing = false;
    m_wanted.bRestart = true;
    Wake();
    return true;
}

bool CStreamPort::SetFluency(int32_t nLevel) {
    if (nLevel < 0 || nLevel > kMaxFluency) return false;
    std::lock_guard lock(m_mutex);
    m_nReserve = static_cast<size_t>(nLevel);
    Wake();
    return true;
}

std::optional<PlayPacket> CStreamPort::TakePacket() {
    std::unique_lock lock(m_mutex);
    if (m_wanted.bRestart) return std::nullopt;
    std::optional<PlayPacket> packet;
    m_bBusy = !m_packets.empty();
    if (m_bBusy) {
        packet = Pop();
    } else {
        m_wanted.nSteps = std::min(m_wanted.nSteps, 1U);  // steps into the void don't add up
    }
    const bool bNews = TakeRoomNews();
    lock.unlock();
    if (bNews) Tell(&PlayCallbacks::onRoom);
    return packet;
}

void CStreamPort::Restart(const std::optional<Target>&, bool) {
    std::unique_lock lock(m_mutex);
    const bool bNews = TakeRoomNews();
    lock.unlock();
    if (bNews) Tell(&PlayCallbacks::onRoom);
}

// Whether what the owner waits for has come.
bool CStreamPort::TakeRoomNews() {
    const bool bRoom = m_nRefused && HasRoom(*m_nRefused);
    const bool bEnd = m_bFinishing && m_packets.empty() && !m_bBusy;
    if (bRoom) m_nRefused.reset();
    if (bEnd) m_bFinishing = false;
    return bRoom || bEnd;
}

size_t CStreamPort::GetSurplus(size_t nDecoded) const {
    if (m_eKind != PlayStreamKind::Live) return 0;
    std::lock_guard lock(m_mutex);
    const bool bLate = m_position && m_newest - m_position->time > kLongestReserve;
    // A reserve of large pictures would leave no room for the next.
    const size_t nReserve = bLate || m_nBytes > kBufferSize / 2 ? 0 : m_nReserve;
    const size_t nWaiting = m_nPictures + nDecoded;
    return nWaiting - std::min(nWaiting, nReserve);
}

// Blocks of sound count like pictures here, or a stream without pictures would never make up for a delay.
bool CStreamPort::IsBehind() const {
    if (m_eKind != PlayStreamKind::Live) return false;
    std::lock_guard lock(m_mutex);
    return m_packets.size() > m_nReserve || m_nBytes > kBufferSize / 2;
}

// A live picture that comes late delays those behind it: that is how the reserve builds up.
CPlayerTask::Clock::duration CStreamPort::GetTolerance() const {
    return m_eKind == PlayStreamKind::Live ? std::chrono::milliseconds(10) : CPlayPort::GetTolerance();
}
