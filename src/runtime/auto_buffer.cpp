#include "runtime/auto_buffer.h"

#include <cstring>

AX_OS::CRefPtr<CAutoBuffer> CAutoBuffer::CreateCopy(int32_t nLength, const void* pData) {
    if (nLength < 1) return nullptr;
    AX_OS::CRefPtr<CAutoBuffer> buffer(new CAutoBuffer);
    buffer->m_block = CMemeryPool::GetInstance().Alloc(static_cast<size_t>(nLength) + 4);
    if (!buffer->m_block) return nullptr;
    buffer->m_nLength = nLength;
    if (pData) std::memcpy(buffer->m_block->GetBuffer(), pData, static_cast<size_t>(nLength));
    return buffer;
}

AX_OS::CRefPtr<CAutoBuffer> CAutoBuffer::Attach(int32_t nLength, MallocBytes pData) {
    if (nLength < 1 || !pData) return nullptr;
    AX_OS::CRefPtr<CAutoBuffer> buffer(new CAutoBuffer);
    buffer->m_pAdopted = std::move(pData);
    buffer->m_nLength = nLength;
    return buffer;
}
