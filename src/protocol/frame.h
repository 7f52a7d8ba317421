// What the frames of both device protocols share: a header of 32 bytes and a body, in one block of pooled memory.
//
// A received frame is copied once, into a block of its own size. A frame that is built gets room for its body first.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>

#include "runtime/memory_pool.h"

enum EFramePart : int32_t {
    kFrameHeader = 0,
    kFrameBody = 1,   // what follows the header: the extension, or the data part of a search frame
    kFrameExtra = 2,  // what follows the data part of a search frame
};

enum EFrameKind : int32_t {
    kUnknownKind = -1,
    kReply = 0,
    kRequest = 1,  // also what a device sends of its own accord
};

class CFrame {
  public:
    static constexpr size_t kHeaderSize = 32;
    static constexpr size_t kDefaultCapacity = 8224;

    bool IsEmpty() const { return m_block.IsNull(); }
    int32_t GetKind() const { return m_nKind; }
    int32_t GetSubId() const { return m_nSubId; }

    // 0 for an empty frame.
    uint8_t GetCommand() const { return IsEmpty() ? 0 : m_block->GetBuffer()[0]; }
    uint8_t GetVersion() const { return IsEmpty() ? 0 : m_block->GetBuffer()[3] >> 4; }
    void SetCommand(uint8_t nCommand);

    std::span<uint8_t> GetHeader();
    std::span<const uint8_t> GetBody() const;
    std::span<const uint8_t> GetFrameBytes() const;

    // False, and nothing copied, when the part doesn't hold all that is asked for.
    bool ReadBytes(size_t nOffset, std::span<uint8_t> destination, EFramePart ePart) const;

  protected:
    CFrame() = default;
    CFrame(EFrameKind eKind, uint8_t nCommand, int32_t nSubId, uint8_t nVersion, size_t nCapacity);

    // Takes one whole frame from the start of the data. False when it isn't there yet.
    bool Cut(std::span<const uint8_t> data, uint64_t nBodyLength);

    size_t GetCapacity() const { return IsEmpty() ? 0 : m_block->GetSize() - kHeaderSize; }
    bool Grow(size_t nCapacity);

    // Both need a place that the caller has checked. The second one makes the body reach to the end of the source.
    bool WriteHeader(size_t nOffset, std::span<const uint8_t> source);
    void WriteBody(size_t nOffset, std::span<const uint8_t> source);

    int32_t m_nKind = kUnknownKind;
    int32_t m_nSubId = 0;

  private:
    AX_OS::CRefPtr<CMemeryBlock> m_block;
    size_t m_nBodyLength = 0;
};
