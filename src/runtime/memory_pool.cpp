#include "runtime/memory_pool.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr size_t kHeadroom = 128;
constexpr size_t kMaxSize = size_t{1} << 30;

struct ClassLimits {
    size_t nCapacity;
    size_t nMaxFree;
};
constexpr ClassLimits kLimits[] = {
    {1024 + kHeadroom, 10000},      {4096 + kHeadroom, 10000},     {8192 + kHeadroom, 10000},
    {16384 + kHeadroom, 10000},     {32768 + kHeadroom, 10000},    {65536 + kHeadroom, 2000},
    {128 * 1024 + kHeadroom, 2000}, {640 * 1024 + kHeadroom, 128}, {2048 * 1024 + kHeadroom, 64},
};

}  // namespace

CMemeryBlock::CMemeryBlock(int32_t nClass, size_t nCapacity) : m_nClass(nClass), m_pData(new uint8_t[nCapacity]()) {}

int32_t CMemeryBlock::Release() {
    if (!m_count.Decrement()) return 0;
    CMemeryPool::GetInstance().GiveBack(std::unique_ptr<CMemeryBlock>(this));
    return 1;
}

CMemeryPool& CMemeryPool::GetInstance() {
    static auto* const pPool = new CMemeryPool;  // never destroyed: blocks may return at any time
    return *pPool;
}

int32_t CMemeryPool::GetClass(size_t nSize) {
    int32_t nClass = 0;
    while (nClass < kClasses && nSize > kLimits[nClass].nCapacity)
        ++nClass;
    return nClass;
}

AX_OS::CRefPtr<CMemeryBlock> CMemeryPool::Alloc(size_t nSize) {
    auto block = Take(nSize);
    if (!block) return nullptr;
    std::memset(block->GetBuffer(), 0, block->m_nDirty);
    block->m_nDirty = nSize;
    return block;
}

AX_OS::CRefPtr<CMemeryBlock> CMemeryPool::AllocForOverwrite(size_t nSize) {
    auto block = Take(nSize);
    if (block) block->m_nDirty = std::max(block->m_nDirty, nSize);
    return block;
}

AX_OS::CRefPtr<CMemeryBlock> CMemeryPool::Take(size_t nSize) {
    if (nSize >= kMaxSize) return nullptr;
    const int32_t nClass = GetClass(nSize);
    std::unique_ptr<CMemeryBlock> pBlock;
    if (nClass < kClasses) {
        SizeClass& sizeClass = m_classes[nClass];
        std::lock_guard lock(sizeClass.mutex);
        if (!sizeClass.free.empty()) {
            // The most recent one: its memory is the likeliest to be in a cache.
            pBlock = std::move(sizeClass.free.back());
            sizeClass.free.pop_back();
        }
    }
    if (!pBlock) pBlock.reset(new CMemeryBlock(nClass, nClass < kClasses ? kLimits[nClass].nCapacity : nSize));
    pBlock->m_nSize = nSize;
    return pBlock.release();
}

void CMemeryPool::GiveBack(std::unique_ptr<CMemeryBlock> pBlock) {
    if (pBlock->m_nClass >= kClasses) return;
    SizeClass& sizeClass = m_classes[pBlock->m_nClass];
    std::lock_guard lock(sizeClass.mutex);
    if (sizeClass.free.size() <= kLimits[pBlock->m_nClass].nMaxFree) sizeClass.free.push_back(std::move(pBlock));
}
