#include "runtime/memory_pool.h"

#include <sys/mman.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <iterator>
#include <new>
#include <utility>

namespace {

constexpr size_t kMaxSize = size_t{1} << 30;

// A payload whose size is a power of two fits with so much for the headers.
constexpr size_t kHeadroom = 128;
// The first class is for all payloads up to this. From there on, eight classes lie between a power of two and the next.
constexpr size_t kSmallest = 128;
constexpr int32_t kSmallestBits = std::bit_width(kSmallest - 1);

constexpr size_t kMappedAtOnce = 64 << 10;

}  // namespace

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
    if (nSize <= kSmallest + kHeadroom) return 0;
    const size_t nLast = nSize - kHeadroom - 1;  // the payload's last byte: its first four bits tell the class
    const int32_t nBits = std::bit_width(nLast);
    const auto nEighth = static_cast<int32_t>(nLast >> (nBits - 4) & 7);
    return std::min((nBits - kSmallestBits - 1) * 8 + nEighth + 1, kClasses);
}

size_t CMemeryPool::GetCapacity(int32_t nClass) {
    if (nClass == 0) return kSmallest + kHeadroom;
    const int32_t nBits = (nClass - 1) / 8 + kSmallestBits + 1;
    const int32_t nEighth = (nClass - 1) % 8;
    return (static_cast<size_t>(nEighth + 9) << (nBits - 4)) + kHeadroom;
}

AX_OS::CRefPtr<CMemeryBlock> CMemeryPool::Alloc(size_t nSize) {
    auto block = AllocForOverwrite(nSize);
    if (block) std::memset(block->GetBuffer(), 0, nSize);
    return block;
}

AX_OS::CRefPtr<CMemeryBlock> CMemeryPool::AllocForOverwrite(size_t nSize) {
    if (nSize >= kMaxSize) return nullptr;
    const int32_t nClass = GetClass(nSize);
    std::unique_ptr<CMemeryBlock> pBlock;
    if (nClass < kClasses) {
        SizeClass& sizeClass = m_classes[static_cast<size_t>(nClass)];
        std::lock_guard lock(sizeClass.mutex);
        if (sizeClass.free.empty()) sizeClass.free = MakeBlocks(nClass, GetCapacity(nClass));
        // The most recent one: its memory is the likeliest to be in a cache.
        pBlock = std::move(sizeClass.free.back());
        sizeClass.free.pop_back();
        sizeClass.nUnneeded = std::min(sizeClass.nUnneeded, sizeClass.free.size());
    } else {
        pBlock = std::move(MakeBlocks(nClass, nSize).front());
    }
    pBlock->m_nSize = nSize;
    return pBlock.release();
}

CMemeryPool::Blocks CMemeryPool::MakeBlocks(int32_t nClass, size_t nCapacity) {
#ifdef __SANITIZE_ADDRESS__
    // Each by itself, or what runs from one block into the next would go unnoticed.
    Blocks single(1);
    single[0].reset(new CMemeryBlock(nClass, {new uint8_t[nCapacity], std::default_delete<uint8_t[]>()}));
    return single;
#else
    Blocks blocks(std::max<size_t>(kMappedAtOnce / nCapacity, 1));
    const size_t nMapped = blocks.size() * nCapacity;
    void* const pMapped = mmap(nullptr, nMapped, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (pMapped == MAP_FAILED) throw std::bad_alloc();
    madvise(pMapped, nMapped, MADV_NOHUGEPAGE);  // a large block of which little is used would take 2 MiB at once
    const std::shared_ptr<uint8_t> pMemory(static_cast<uint8_t*>(pMapped),
                                           [nMapped](uint8_t* p) { munmap(p, nMapped); });
    uint8_t* pData = pMemory.get() + nMapped;
    for (auto& pBlock : blocks)
        pBlock.reset(new CMemeryBlock(nClass, {pMemory, pData -= nCapacity}));
    return blocks;
#endif
}

void CMemeryPool::GiveBack(std::unique_ptr<CMemeryBlock> pBlock) {
    if (pBlock->m_nClass >= kClasses) return;
    SizeClass& sizeClass = m_classes[static_cast<size_t>(pBlock->m_nClass)];
    std::lock_guard lock(sizeClass.mutex);
    sizeClass.free.push_back(std::move(pBlock));
}

// --- Giving it back to the system

bool CMemeryPool::Shrink() {
    constexpr std::chrono::milliseconds kInterval(400);
    std::lock_guard lock(m_shrinkMutex);
    const auto now = std::chrono::steady_clock::now();
    if (now < m_lastShrink + kInterval) return m_bKeepsSome;
    m_lastShrink = now;
    m_bKeepsSome = false;
    for (SizeClass& sizeClass : m_classes)
        Drop(sizeClass, false);
    return m_bKeepsSome;
}

void CMemeryPool::Clear() {
    std::lock_guard lock(m_shrinkMutex);
    for (SizeClass& sizeClass : m_classes)
        Drop(sizeClass, true);
}

// The oldest go: the others are taken first.
void CMemeryPool::Drop(SizeClass& sizeClass, bool bAll) {
    std::unique_lock lock(sizeClass.mutex);
    const auto first = sizeClass.free.begin();
    const auto last = bAll ? sizeClass.free.end() : first + static_cast<ptrdiff_t>(sizeClass.nUnneeded);
    const Blocks dropped(std::make_move_iterator(first), std::make_move_iterator(last));
    sizeClass.free.erase(first, last);
    sizeClass.nUnneeded = sizeClass.free.size();
    m_bKeepsSome |= !sizeClass.free.empty();
    lock.unlock();  // to give them back takes its time
}

CPooledBytes::CPooledBytes(std::span<const uint8_t> bytes) {
    if (bytes.empty()) return;
    m_block = CMemeryPool::GetInstance().AllocForOverwrite(bytes.size());
    if (m_block) std::memcpy(m_block->GetBuffer(), bytes.data(), bytes.size());
}
