#include "transport/nat/records.h"

#include <algorithm>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"

namespace {

constexpr size_t kRecordHeader = 8;

}  // namespace

void CWQRecords::Flush() {
    std::lock_guard lock(m_flushMutex);
    while (const auto block = m_outbox->GetFront()) {
        uint16_t nPayload = 0;
        const int32_t nFree = GetFreeSpace(nPayload);
        if (nFree <= 0) return;
        WriteRecord(*block, static_cast<size_t>(nFree), nPayload);
        if (block->GetLeft().empty()) m_outbox->FinishFront(static_cast<int32_t>(block->data.size()));
    }
}

// The first packet is a message of its own, the rest another: so the header is never torn apart.
void CWQRecords::WriteRecord(CWQOutbox::Block& block, size_t nFree, size_t nPayload) {
    const auto data = block.GetLeft().first(std::min(block.GetLeft().size(), nFree - kRecordHeader));
    const auto first = data.first(std::min(data.size(), nPayload - kRecordHeader));
    m_record.resize(kRecordHeader + first.size());
    CFieldWriter fields(m_record.data(), m_record.size());
    fields.U16At(0, block.type.nType);
    fields.U16At(2, block.type.nSecondWord);
    fields.U32At(4, static_cast<uint32_t>(data.size()));
    fields.BytesAt(kRecordHeader, first);
    Write(m_record);
    if (first.size() < data.size()) Write(data.subspan(first.size()));
    block.nSent += data.size();
}

bool CWQRecords::Receive(const CWQDeliver& deliver) {
    m_buffer.resize(kBufferSize);
    const int32_t nRead = Read(m_buffer);
    if (nRead < 0) return false;
    std::span<const uint8_t> data(m_buffer.data(), static_cast<size_t>(nRead));
    while (!data.empty()) {
        if (m_nLeft == 0) {
            if (data.size() < kRecordHeader) return false;
            CByteReader header(data.first(kRecordHeader));
            m_type = {.nType = header.U16(), .nSecondWord = header.U16()};
            m_nLeft = header.U32();
            data = data.subspan(kRecordHeader);
        }
        const auto part = data.first(std::min<size_t>(data.size(), m_nLeft));
        m_nLeft -= static_cast<uint32_t>(part.size());
        data = data.subspan(part.size());
        if (!part.empty()) deliver(m_type, part);
    }
    return true;
}
