/*
 * Checks who owns memory and how far it may be touched: counted pointers, the pool that reuses
 * blocks, buffers, and the reader and writer for bytes. Ownership is watched through a counter of
 * living objects, reuse through the addresses of blocks, and the return of memory through what the
 * system counts for the process. The pool is one instance shared by the tests, so what one of them
 * frees may serve the next.
 */
#include <gtest/gtest.h>
#include <malloc.h>

#include <algorithm>
#include <cstring>
#include <string>

#include "runtime/auto_buffer.h"
#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"
#include "runtime/memory_pool.h"
#include "runtime/ref_ptr.h"
#include "runtime/resident_memory.h"

// The heap is the application's: to trim it holds up everybody who allocates.
extern "C" int malloc_trim(size_t) noexcept {
    // Defined in the program, this takes the place of the C library's function, so a call to it
    // during any test fails that test.
    ADD_FAILURE() << "the heap is trimmed";
    return 0;
}

namespace {

// Counts itself in an int of the test, which must outlive the object.
struct Counted : AX_OS::IReferable {
    explicit Counted(int& nAlive) : m_nAlive(nAlive) { ++m_nAlive; }
    ~Counted() override { --m_nAlive; }
    int& m_nAlive;
};
struct Special : Counted {
    using Counted::Counted;
};

TEST(RefPtr, KeepsAnObjectAsLongAsAnyPointerHoldsIt) {
    int nAlive = 0;
    AX_OS::CRefPtr<Counted> first(new Special(nAlive));
    {
        AX_OS::CRefPtr<AX_OS::IReferable> second = first;
        // Assigning a pointer to itself, or resetting it to its own object, must not let go of the
        // object before taking it again; with a single holder that would delete it.
        first = first;
        first.Reset(first.Get());
        first.Reset();
        EXPECT_EQ(nAlive, 1);
        // Cast goes by what the object really is and gives null for a type it isn't.
        EXPECT_TRUE(second.Cast<Special>());
        EXPECT_FALSE(second.Cast<CAutoBuffer>());
    }
    EXPECT_EQ(nAlive, 0);
}

TEST(AtomicCount, TellsWhoTookItFromZero) {
    AX_OS::AtomicCount count;
    EXPECT_FALSE(count.Add(0));
    EXPECT_FALSE(count.Add(-1));
    // Of the additions just the one that makes the count positive reports true. Then 2 + 1 take
    // three decrements, and the last reports it.
    EXPECT_TRUE(count.Add(2));
    EXPECT_FALSE(count.Add(1));
    EXPECT_FALSE(count.Decrement());
    EXPECT_FALSE(count.Decrement());
    EXPECT_TRUE(count.Decrement());
}

TEST(MemoryPool, HandsOutZeroedBlocksOfTheRightClass) {
    constexpr size_t kLargest = (512 << 10) + 128;
    EXPECT_EQ(CMemeryPool::GetClass(0), 0);
    EXPECT_EQ(CMemeryPool::GetClass(kLargest), CMemeryPool::kClasses - 1);
    // One byte more than the largest class belongs to no class, which kClasses stands for.
    EXPECT_EQ(CMemeryPool::GetClass(kLargest + 1), CMemeryPool::kClasses);
    EXPECT_EQ(CMemeryPool::GetClass(SIZE_MAX), CMemeryPool::kClasses);
    for (size_t nSize = 257; nSize <= kLargest; ++nSize) {
        const size_t nCapacity = CMemeryPool::GetCapacity(CMemeryPool::GetClass(nSize));
        // Less than an eighth may be wasted: 257 bytes get at most 288. ASSERT ends the loop at
        // the first failure instead of reporting thousands.
        ASSERT_TRUE(nCapacity >= nSize && nCapacity - nSize < nSize / 8) << nSize << " in " << nCapacity;
    }

    uint8_t* pFirst = nullptr;
    {
        const auto block = CMemeryPool::GetInstance().AllocForOverwrite(7000);
        pFirst = block->GetBuffer();
        std::memset(pFirst, 0xAA, 7000);
    }
    // 6900, 7000 and 7100 share a class, so the block freed above comes back each time. The 0xAA
    // in it shows whether Alloc really clears.
    EXPECT_EQ(CMemeryPool::GetInstance().AllocForOverwrite(6900)->GetBuffer(), pFirst);
    const auto again = CMemeryPool::GetInstance().Alloc(7100);
    EXPECT_EQ(again->GetBuffer(), pFirst);
    EXPECT_TRUE(std::all_of(pFirst, pFirst + 7100, [](uint8_t byte) { return byte == 0; }));
    EXPECT_FALSE(CMemeryPool::GetInstance().Alloc(SIZE_MAX));
}

TEST(MemoryPool, GivesTheSystemWhatABacklogLeaves) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "a sanitizer keeps what is freed, or takes memory of its own for it";
#endif
    constexpr size_t kBacklog = 8 << 20;
    const size_t nBefore = GetResidentBytes();
    std::vector<AX_OS::CRefPtr<CMemeryBlock>> used;
    // 700000 is larger than the largest class, so blocks without one are covered too.
    for (const size_t nSize : {3000, 20000, 132000, 700000}) {
        std::vector<AX_OS::CRefPtr<CMemeryBlock>> backlog;
        for (size_t n = 0; n < kBacklog / nSize; ++n) {
            backlog.push_back(CMemeryPool::GetInstance().AllocForOverwrite(nSize));
            // Memory counts as resident only once it has been written to.
            std::memset(backlog.back()->GetBuffer(), 1, nSize);
        }
        EXPECT_GT(GetResidentBytes(), nBefore + kBacklog / 2);
        // One block from the middle of each backlog stays in use, so the memory around it must be
        // given back although its neighbour lives.
        used.push_back(backlog[backlog.size() / 2]);
    }
    CMemeryPool::GetInstance().Clear();
    // The four blocks still held take 855000 bytes, well below the 2 MiB allowed here.
    EXPECT_LT(GetResidentBytes(), nBefore + kBacklog / 4);
}

TEST(AutoBuffer, CopiesOrAdopts) {
    EXPECT_FALSE(CAutoBuffer::CreateCopy(0, "abc"));
    EXPECT_FALSE(CAutoBuffer::CreateCopy(-1, "abc"));
    const auto copy = CAutoBuffer::CreateCopy(3, "abcdef");
    EXPECT_EQ(copy->GetLength(), 3);
    // The comparison reads on to a zero, so there is one behind the three bytes, not counted in
    // the length.
    EXPECT_STREQ(reinterpret_cast<char*>(copy->GetData()), "abc");

    auto* const pMemory = static_cast<uint8_t*>(std::malloc(4));
    const auto adopted = CAutoBuffer::Attach(4, CAutoBuffer::MallocBytes(pMemory));
    EXPECT_EQ(adopted->GetData(), pMemory);
}

TEST(ByteReader, NeverReadsBeyondTheEnd) {
    const uint8_t data[] = {1, 2, 3, 4, 5, 'a', 0, 'b'};
    CByteReader reader(data, sizeof(data));
    EXPECT_EQ(reader.U16(), 0x0201);
    EXPECT_EQ(reader.U16BE(), 0x0304);
    // Text ends at its zero even if the field is longer, and reading at an offset leaves the
    // position at 4.
    EXPECT_EQ(reader.TextAt(5, 3), "a");
    EXPECT_EQ(reader.GetPosition(), 4u);
    EXPECT_FALSE(reader.HasFailed());
    // Four bytes are left where eight are needed: the result is 0, and the failure is remembered.
    EXPECT_EQ(reader.U64(), 0u);
    EXPECT_TRUE(reader.HasFailed());
    // The offset plus 4 would wrap around to 2 and look valid, so the check can't simply add. The
    // length below wraps in the same way.
    EXPECT_EQ(reader.U32At(SIZE_MAX - 1), 0u);
    EXPECT_TRUE(reader.BytesAt(2, SIZE_MAX).empty());
}

TEST(ByteWriter, FillsFieldsWithinTheirBlock) {
    CByteWriter writer;
    writer.U16(0x0102);
    writer.U32BE(0x03040506);
    writer.Zeros(4);
    // The text is cut to its four bytes, without a zero at the end.
    writer.Fields().TextAt(6, 4, "abcdef");
    EXPECT_EQ(writer.GetData(), (std::vector<uint8_t>{2, 1, 3, 4, 5, 6, 'a', 'b', 'c', 'd'}));
    CFieldWriter fields = writer.Fields();
    // Needs the bytes 7 to 10 of a block that ends at 9, so nothing is written, not even the part
    // that would fit.
    fields.U32At(7, 0);
    EXPECT_TRUE(fields.HasFailed());
    EXPECT_EQ(writer.GetData()[9], 'd');
}

}  // namespace
