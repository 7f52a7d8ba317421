// Pooled memory for frames and received data.
#pragma once

#include <cstddef>
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>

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
    CMemeryBlock(int32_t nClass, size_t nCapacity);

    const int32_t m_nClass;
    const std::unique_ptr<uint8_t[]> m_pData;
    size_t m_nSize = 0;
    size_t m_nDirty = 0;  // the bytes from here on are still zero
};

// Keeps blocks in nine size classes, so that frames of up to 2 MiB are not allocated anew for each message. Larger
// blocks are not kept.
class CMemeryPool {
  public:
    static CMemeryPool& GetInstance();

    // A block for nSize bytes that reads as all zero. Empty for a size that no frame can have (1 GiB and more).
    AX_OS::CRefPtr<CMemeryBlock> Alloc(size_t nSize);
    // The same for a caller who writes all of it: it may hold anything.
    AX_OS::CRefPtr<CMemeryBlock> AllocForOverwrite(size_t nSize);

    // The class of a size: 0 to 8, or 9 for blocks that are not kept.
    static int32_t GetClass(size_t nSize);

  private:
    friend class CMemeryBlock;
    AX_OS::CRefPtr<CMemeryBlock> Take(size_t nSize);
    void GiveBack(std::unique_ptr<CMemeryBlock> pBlock);

    static constexpr int32_t kClasses = 9;
    struct SizeClass {
        std::mutex mutex;
        std::deque<std::unique_ptr<CMemeryBlock>> free;
    };
    SizeClass m_classes[kClasses];
};
