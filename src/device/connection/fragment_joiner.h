// Messages that a device sends in pieces, until they are whole.
#pragma once

#include <chrono>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <map>
#include <mutex>
#include <vector>

#include "protocol/dvrip_pdu.h"

// One login's. What isn't whole is dropped 15 seconds after its last piece, and all pieces together take no more than
// the setting "fragments.limit" (64 MiB): whoever would exceed it loses its message.
class CFragmentJoiner {
  public:
    struct Key {
        uint32_t nCommand = 0;
        uint64_t nId = 0;  // what the pieces of one message have in common, and those of no other
        uint64_t nDetail = 0;
        auto operator<=>(const Key&) const = default;
    };
    // What a message must have to be whole.
    struct Goal {
        uint64_t nBytes = 0;  // in the extensions
        size_t nPieces = 1;
    };
    using Piece = AX_OS::CRefPtr<CDvripPDU>;

    CFragmentJoiner();

    // Adds a piece. With the last one all are returned, in the order in which they came; until then nothing.
    std::vector<Piece> Add(const Key& key, const Piece& piece, const Goal& goal);

    void Sweep();  // to be called often
    void Clear();

  private:
    using Clock = std::chrono::steady_clock;
    struct Message {
        std::vector<Piece> pieces;
        uint64_t nBytes = 0;
        Clock::time_point last;  // when its last piece came
    };
    static uint64_t GetCost(const Message& message);

    const uint64_t m_nLimit;
    std::mutex m_mutex;
    std::map<Key, Message> m_messages;
    uint64_t m_nCost = 0;  // of all messages
};
