// Pooled memory for frames and received data.
#pragma once

#include <array>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <utility>
#include <vector>

#include "runtime/ref_ptr.h"

class CMemeryPool;

// A block of pooled memory. When its last reference goes it returns to the pool.
class CMemeryBlock : public AX_OS::IReferable {
  public:
    uint8_t* GetBuffer() const { return m_pData.get(); }
    size_t GetSize() const { return m_nSize; }  // what was asked for; nothing may be written beyond it
    int32_t Release() override;

  private:
    friend class CMemeryPool;
    CMemeryBlock(int32_t nClass, std::shared_ptr<uint8_t> pData) : m_nClass(nClass), m_pData(std::move(pData)) {}

    const int32_t m_nClass;
    const std::shared_ptr<uint8_t> m_pData;  // of memory that it may share with others
    size_t m_nSize = 0;
};

// Keeps blocks in size classes, so that frames are not allocated anew for each message. Blocks that are larger than any
// frame are not kept.
//
// What waits for a slow application waits in such blocks, and its limits count the bytes that were asked for. So the
// classes are close to each other: a block is hardly more than an eighth larger.
//
// Their memory is mapped in small parts. What a backlog leaves so goes back to the system at once: the heap, which is
// the application's, would keep it until it is trimmed, and that holds up whoever allocates.
class CMemeryPool {
  public:
    static CMemeryPool& GetInstance();

    // A block for nSize bytes that reads as all zero. Empty for a size that no frame can have (1 GiB and more).
    AX_OS::CRefPtr<CMemeryBlock> Alloc(size_t nSize);
    // The same for a caller who writes all of it: it may hold anything.
    AX_OS::CRefPtr<CMemeryBlock> AllocForOverwrite(size_t nSize);

    // To be called twice a second or so, by any thread: gives the system what has not been needed for so long, as after
    // a backlog. False when nothing is kept.
    bool Shrink();
    // Gives it all that is not in use.
    void Clear();

    static constexpr int32_t kClasses = 97;
    // The class of a size, or kClasses for blocks that are not kept.
    static int32_t GetClass(size_t nSize);
    static size_t GetCapacity(int32_t nClass);

  private:
    friend class CMemeryBlock;
    using Blocks = std::vector<std::unique_ptr<CMemeryBlock>>;
    struct SizeClass {
        std::mutex mutex;
        Blocks free;
        size_t nUnneeded = 0;  // so many of them have been there since the last Shrink
    };

    static Blocks MakeBlocks(int32_t nClass, size_t nCapacity);
    void GiveBack(std::unique_ptr<CMemeryBlock> pBlock);
    void Drop(SizeClass& sizeClass, bool bAll);

    std::array<SizeClass, kClasses> m_classes;

    std::mutex m_shrinkMutex;  // guards what follows
    std::chrono::steady_clock::time_point m_lastShrink;
    bool m_bKeepsSome = false;
};

// Bytes that wait for long, such as pictures behind a slow callback. On the heap their memory would stay when they go.
class CPooledBytes {
  public:
    CPooledBytes() = default;
    explicit CPooledBytes(std::span<const uint8_t> bytes);

    const uint8_t* data() const { return m_block ? m_block->GetBuffer() : nullptr; }
    size_t size() const { return m_block ? m_block->GetSize() : 0; }
    bool empty() const { return size() == 0; }

  private:
    AX_OS::CRefPtr<CMemeryBlock> m_block;
};
