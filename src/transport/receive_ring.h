// The receive ring: turns the bytes of a connection, which arrive in pieces of any size, into messages.
//
// A piece is parsed where it lies. Only the beginning of a frame whose end hasn't come yet is kept, and memory for it
// comes and goes with need. Frames of both protocols start with 32 bytes that tell, at offset 4, how many follow.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "message/inner_parser.h"

class CCommHelper : public IPduReceiver {
  public:
    enum EResult : int32_t {
        kDone = 0,
        kInvalidParameter = -1,  // no data, or no such parser
        kTooLarge = -2,          // a frame that can't be kept; it is skipped, and the next one is parsed again
        kParserError = -5,       // what was at hand is dropped
        kBroken = -6,            // no frame is that large: the stream makes no sense any more
    };
    static constexpr size_t kMaxFrame = 492480;

    explicit CCommHelper(size_t nMaxFrame = kMaxFrame) : m_nMaxFrame(nMaxFrame) {}

    // Hands every message that is complete now to OnRecvPdu, on this thread. One thread at a time.
    int32_t OnRecvData(int32_t nParserId, std::span<const uint8_t> data);
    // What comes next doesn't continue what came before. As OnRecvData.
    void Reset();

  private:
    int32_t ParseInPlace(IInnerParser& parser, std::span<const uint8_t>& data);
    int32_t ParseKept(IInnerParser& parser, std::span<const uint8_t>& data);
    int32_t CheckKept();
    size_t GetMissing() const;
    void Forget();

    const size_t m_nMaxFrame;
    std::vector<uint8_t> m_kept;
    size_t m_nSkip = 0;  // bytes of a frame that is too large, still to come
};
