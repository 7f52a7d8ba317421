// The parsers that cut the bytes of connections and datagrams into messages.
#pragma once

#include <atomic>
#include <span>

#include "message/inner_parser.h"

// Tells a developer when a message is longer than all before it.
class CLargestBody {
  public:
    void Note(size_t nLength);

  private:
    std::atomic<size_t> m_nLargest{0};
};

// A stream of frames of the device protocol. A frame that makes no message is dropped, and the next one is parsed.
class CKodvripParser : public IInnerParser {
  public:
    int32_t Parse(const uint8_t* pData, int32_t nLength, IPduReceiver& receiver) override;

  private:
    CLargestBody m_largest;
};

// Datagrams of the search protocol. Each has one frame; the bytes behind it are never kept.
class CKoSearchParser : public IInnerParser {
  public:
    int32_t Parse(const uint8_t* pData, int32_t nLength, IPduReceiver& receiver) override;

  private:
    CLargestBody m_largest;
};
