#include "player/stream_file.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <algorithm>
#include <new>

namespace {

constexpr size_t kPieceSize = 64 * 1024;
// A saved stream may begin in the middle of a frame. A file without a whole one so far in is something else.
constexpr uint64_t kFirstFrameEnd = 2 * kFrameSplitterCapacity;
constexpr uint32_t kLeastEntryDistance = 10;  // pictures; in Motion JPEG each is a key picture

}  // namespace

bool CStreamFile::Open(const std::string& strPath) {
    m_file = CFileDescriptor(open(strPath.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK));
    struct stat status {};
    if (!m_file || fstat(m_file.Get(), &status) != 0 || !S_ISREG(status.st_mode)) return false;
    m_nSize = static_cast<uint64_t>(status.st_size);
    m_piece.resize(kPieceSize);

    MoveTo(0, CPacketMaker());
    if (FrameInfo first; !ReadFrame(first, std::min(m_nSize, kFirstFrameEnd))) return false;
    m_bHasPictures = MakeIndex(false);
    if (!m_bHasPictures && !MakeIndex(true)) return false;
    MoveTo(m_index.front().nOffset, m_index.front().maker);
    return true;
}

bool CStreamFile::MakeIndex(bool bOfSound) {
    MoveTo(0, CPacketMaker(bOfSound));
    for (FrameInfo frame; ReadFrame(frame, m_nSize);) {
        const CPacketMaker before = m_maker;
        const std::optional<PlayPacket> packet = m_maker.Describe(frame);
        if (!packet || !packet->stamp) continue;
        m_last = *packet->stamp;
        if (packet->bKey && (m_index.empty() || m_last.nNumber - m_index.back().stamp.nNumber >= kLeastEntryDistance)) {
            m_index.push_back(
                {m_last, m_nOffset - FrameSplitter_GetWaiting(*m_pSplitter) - frame.nFrameLength, before});
        }
    }
    return !m_index.empty();
}

std::optional<PlayPacket> CStreamFile::Read() {
    for (FrameInfo frame; ReadFrame(frame, m_nSize);) {
        if (std::optional<PlayPacket> packet = m_maker.Make(frame)) return packet;
    }
    return std::nullopt;
}

void CStreamFile::Seek(const std::function<bool(const PictureStamp&)>& isEarlyEnough, bool bOneEarlier) {
    const auto tooLate = std::ranges::partition_point(m_index, isEarlyEnough, &Entry::stamp);
    const Entry& entry = *(tooLate - std::min<ptrdiff_t>(tooLate - m_index.begin(), bOneEarlier ? 2 : 1));
    MoveTo(entry.nOffset, entry.maker);
}

void CStreamFile::MoveTo(uint64_t nOffset, const CPacketMaker& maker) {
    if (FrameSplitter_Create(m_pSplitter) != FrameSplitter_Ok) throw std::bad_alloc();
    m_nOffset = nOffset;
    m_maker = maker;
}

// The next whole frame before that offset.
bool CStreamFile::ReadFrame(FrameInfo& frame, uint64_t nEnd) {
    for (;;) {
        const uint32_t nResult = FrameSplitter_GetFrame(m_pSplitter.get(), &frame);
        if (nResult == FrameSplitter_Ok) return true;
        const size_t nRoom = kFrameSplitterCapacity - FrameSplitter_GetWaiting(*m_pSplitter);
        const size_t nWanted = std::min<uint64_t>(std::min(kPieceSize, nRoom), nEnd - m_nOffset);
        const ssize_t nRead = pread(m_file.Get(), m_piece.data(), nWanted, static_cast<off_t>(m_nOffset));
        if (nRead > 0) {
            FrameSplitter_InputData(m_pSplitter.get(), m_piece.data(), static_cast<size_t>(nRead));
            m_nOffset += static_cast<uint64_t>(nRead);
        } else if (nResult == FrameSplitter_Incomplete) {
            FrameSplitter_SkipIncomplete(*m_pSplitter);
        } else {
            return false;
        }
    }
}
