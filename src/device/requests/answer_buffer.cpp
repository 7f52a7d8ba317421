#include "device/requests/answer_buffer.h"

#include <algorithm>

CAnswerBuffer::CAnswerBuffer(void* pBuffer, int32_t nSize, uint32_t* pnLength)
    : m_nSize(static_cast<size_t>(std::max(nSize, 0))) {
    if (!pBuffer || !pnLength) return;
    m_pBuffer = static_cast<uint8_t*>(pBuffer);
    m_pnLength = pnLength;
}

uint32_t CAnswerBuffer::Put(std::span<const uint8_t> data) {
    if (data.size() > m_nSize) return QVNET_ERROR_BUFFER_TOO_SMALL;
    PutWhatFits(data);
    return kSuccess;
}

void CAnswerBuffer::PutWhatFits(std::span<const uint8_t> data) {
    data = data.first(std::min(data.size(), m_nSize));
    if (m_pData) m_pData->assign(data.begin(), data.end());
    if (m_pText) m_pText->assign(data.begin(), data.end());
    if (!m_pBuffer) return;
    std::fill(std::copy(data.begin(), data.end(), m_pBuffer), m_pBuffer + m_nSize, uint8_t{0});
    *m_pnLength = static_cast<uint32_t>(data.size());
}
