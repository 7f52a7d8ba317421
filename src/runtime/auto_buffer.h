// The counted byte buffer that transports and codecs pass around.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <memory>
#include <span>

#include "runtime/memory_pool.h"
#include "runtime/ref_ptr.h"

class CAutoBuffer : public AX_OS::IReferable {
  public:
    struct FreeDeleter {
        void operator()(uint8_t* pData) const { std::free(pData); }
    };
    using MallocBytes = std::unique_ptr<uint8_t[], FreeDeleter>;

    // A buffer with a copy of the data, or filled with zeros without any. A zero byte follows the last one. Empty for
    // a length below 1.
    static AX_OS::CRefPtr<CAutoBuffer> CreateCopy(int32_t nLength, const void* pData);
    // A buffer that owns memory from malloc as it is.
    static AX_OS::CRefPtr<CAutoBuffer> Attach(int32_t nLength, MallocBytes pData);

    uint8_t* GetData() const { return m_pAdopted ? m_pAdopted.get() : m_block->GetBuffer(); }
    int32_t GetLength() const { return m_nLength; }
    std::span<const uint8_t> GetBytes() const { return {GetData(), static_cast<size_t>(m_nLength)}; }

    uint32_t m_nTag = 0;  // free for the holder

  private:
    CAutoBuffer() = default;

    MallocBytes m_pAdopted;
    AX_OS::CRefPtr<CMemeryBlock> m_block;
    int32_t m_nLength = 0;
};
