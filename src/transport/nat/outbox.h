// Blocks of bytes that wait to be sent on a link, in order.
//
// Anybody may add one. One thread at a time takes them out.
#pragma once

#include <condition_variable>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

// The type says what the bytes are: 0 is plain data. The second word goes with it.
struct CWQBlockType {
    uint16_t nType = 0;
    uint16_t nSecondWord = 0;
    // For a link without a stream, which else just hopes that what it sends arrives, and can't be enciphered.
    bool bAcknowledge = false;
    bool bCipher = false;
};

class CWQOutbox {
  public:
    struct Block {
        CWQBlockType type;
        std::vector<uint8_t> data;
        size_t nSent = 0;  // of the data; for whoever takes the block out

        std::span<const uint8_t> GetLeft() const { return std::span(data).subspan(nSent); }

      private:
        friend class CWQOutbox;
        bool bDone = false;
        int32_t nResult = 0;
    };
    using BlockRef = std::shared_ptr<Block>;
    static constexpr size_t kMaxBlocks = 10000;
    static constexpr int32_t kFull = -4;  // what becomes of a block that finds no place

    // None when too many wait already, or when the link is down.
    BlockRef Add(const CWQBlockType& type, std::span<const uint8_t> data);
    bool IsClosed() const;
    bool HasSentAll() const;  // nothing waits, and the last block has not failed
    // What became of a block: its length, or why it couldn't be sent.
    int32_t Await(const BlockRef& block);

    BlockRef GetFront();  // none when there is none
    void FinishFront(int32_t nResult);
    // The link is down. All blocks get the result, and no more are taken.
    void Close(int32_t nResult);

  private:
    void Finish(Block& block, int32_t nResult);

    mutable std::mutex m_mutex;
    std::condition_variable m_done;
    std::deque<BlockRef> m_blocks;
    bool m_bClosed = false;
    bool m_bFailed = false;  // the last one that is done
};
