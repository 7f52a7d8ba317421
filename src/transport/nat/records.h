// Blocks of typed bytes on a stream.
//
// A block travels as one record or more: 8 bytes that tell its type and how much data follows, then the data. How long
// a record is depends on the room that the stream has when it is written.
#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

#include "transport/nat/outbox.h"
#include "transport/nat/stream.h"

// What a link hands over: the type of a block, and some or all of its data.
using CWQDeliver = std::function<void(const CWQBlockType& type, std::span<const uint8_t> data)>;

class CWQRecords : public CWQStream {
  public:
    CWQRecords(CFileDescriptor socket, const CNetAddress& peer, std::vector<uint32_t> peerAddresses,
               std::shared_ptr<CWQOutbox> outbox, std::vector<uint8_t> call = {})
        : CWQStream(std::move(socket), peer, std::move(peerAddresses), std::move(call)), m_outbox(std::move(outbox)) {}

    // Writes as much of the outbox as the stream takes now; the rest follows by itself.
    void Flush();
    // Waits for data and hands it over. False when the stream has ended, or makes no sense. One thread at a time.
    bool Receive(const CWQDeliver& deliver);

  private:
    void OnSpace() override { Flush(); }
    void WriteRecord(CWQOutbox::Block& block, size_t nFree, size_t nPayload);

    const std::shared_ptr<CWQOutbox> m_outbox;
    std::mutex m_flushMutex;  // one writer at a time, so that blocks don't mix
    std::vector<uint8_t> m_record;

    std::vector<uint8_t> m_buffer;
    CWQBlockType m_type;   // of the record being received
    uint32_t m_nLeft = 0;  // of its data
};
