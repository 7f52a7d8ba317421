// A stream that has been saved to a file as it came.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "platform/file_descriptor.h"
#include "player/packets.h"

class CStreamFile {
  public:
    // Reads the file through once, to count its pictures and to note where decoding can begin. False when it is no
    // saved stream, or holds nothing that can be played.
    bool Open(const std::string& strPath);

    // These two stay as they are, and any thread may ask.
    bool HasPictures() const { return m_bHasPictures; }
    const PictureStamp& GetLast() const { return m_last; }

    std::optional<PlayPacket> Read();  // nothing at the end
    // Goes to the last key picture that passes the test, or to one before that; to the first when there is none.
    void Seek(const std::function<bool(const PictureStamp&)>& isEarlyEnough, bool bOneEarlier);

  private:
    struct Entry {
        PictureStamp stamp;
        uint64_t nOffset = 0;
        CPacketMaker maker;  // as it stood before
    };

    bool MakeIndex(bool bOfSound);
    void MoveTo(uint64_t nOffset, const CPacketMaker& maker);
    bool ReadFrame(FrameInfo& frame, uint64_t nEnd);

    CFileDescriptor m_file;
    uint64_t m_nSize = 0;
    std::vector<Entry> m_index;
    PictureStamp m_last;
    bool m_bHasPictures = false;

    uint64_t m_nOffset = 0;  // of the next byte for the splitter
    std::vector<uint8_t> m_piece;
    FrameSplitterPtr m_pSplitter;
    CPacketMaker m_maker;
};
