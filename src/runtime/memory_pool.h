// Pooled memory for frames and received data.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <mutex>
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
    CMemeryBlock(int32_t nClass, size_t nCapacity) : m_nClass(nClass), m_pData(new uint8_t[nCapacity]) {}

    const int32_t m_nClass;
    const std::unique_ptr<uint8_t[]> m_pData;
    size_t m_nSize = 0;
};

// Keeps blocks in size classes, so that frames are not allocated anew for each message. Blocks that are larger than any
// frame are not kept.
//
// What waits for a slow application waits in such blocks, and its limits count the bytes that were asked for. So the
// classes are close to each other: a block is hardly more than an eighth larger.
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

    void GiveBack(std::unique_ptr<CMemeryBlock> pBlock);
    void Drop(SizeClass& sizeClass, bool bAll);

    std::array<SizeClass, kClasses> m_classes;
    std::atomic<size_t> m_nHeld{0};  // bytes of all blocks, in use or not

    std::mutex m_shrinkMutex;  // guards what follows
    std::chrono::steady_clock::time_point m_lastShrink;
    bool m_bKeepsSome = false;
    size_t m_nMostHeld = 0;  // since the allocator was last told to give back what it keeps
};
