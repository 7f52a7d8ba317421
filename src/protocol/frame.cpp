#include "protocol/frame.h"

#include <algorithm>
#include <cstring>

#include "runtime/byte_reader.h"
#include "runtime/byte_writer.h"

namespace {

// Memory for a header and a body. None for a body so long that the sum would wrap.
AX_OS::CRefPtr<CMemeryBlock> AllocFrame(size_t nCapacity) {
    return CMemeryPool::GetInstance().Alloc(std::max(nCapacity, nCapacity + CFrame::kHeaderSize));
}

}  // namespace

CFrame::CFrame(EFrameKind eKind, uint8_t nCommand, int32_t nSubId, uint8_t nVersion, size_t nCapacity)
    : m_nKind(eKind), m_nSubId(nSubId), m_block(AllocFrame(nCapacity)) {
    if (!m_block) {
        m_nKind = kUnknownKind;
        return;
    }
    m_block->GetBuffer()[0] = nCommand;
    m_block->GetBuffer()[3] = static_cast<uint8_t>((nVersion & 0x0F) << 4 | kHeaderSize / sizeof(uint32_t));
}

void CFrame::SetCommand(uint8_t nCommand) {
    if (!IsEmpty()) m_block->GetBuffer()[0] = nCommand;
}

std::span<uint8_t> CFrame::GetHeader() {
    if (IsEmpty()) return {};
    return {m_block->GetBuffer(), kHeaderSize};
}

std::span<const uint8_t> CFrame::GetBody() const {
    return IsEmpty() ? std::span<const uint8_t>() : GetFrameBytes().subspan(kHeaderSize);
}

std::span<const uint8_t> CFrame::GetFrameBytes() const {
    if (IsEmpty()) return {};
    return {m_block->GetBuffer(), kHeaderSize + m_nBodyLength};
}

bool CFrame::ReadBytes(size_t nOffset, std::span<uint8_t> destination, EFramePart ePart) const {
    if (IsEmpty() || destination.data() == nullptr || ePart > kFrameBody) return false;
    const auto part = ePart == kFrameHeader ? GetFrameBytes().first(kHeaderSize) : GetBody();
    CByteReader reader(part);
    const auto source = reader.BytesAt(nOffset, destination.size());
    if (reader.HasFailed()) return false;
    std::copy(source.begin(), source.end(), destination.begin());
    return true;
}

bool CFrame::Cut(std::span<const uint8_t> data, uint64_t nBodyLength) {
    if (data.size() < kHeaderSize || nBodyLength > data.size() - kHeaderSize) return false;
    const size_t nLength = kHeaderSize + static_cast<size_t>(nBodyLength);
    m_block = CMemeryPool::GetInstance().AllocForOverwrite(nLength);
    if (!m_block) return false;
    std::memcpy(m_block->GetBuffer(), data.data(), nLength);
    m_nBodyLength = static_cast<size_t>(nBodyLength);
    return true;
}

bool CFrame::Grow(size_t nCapacity) {
    if (nCapacity <= GetCapacity()) return true;
    const auto block = AllocFrame(nCapacity);
    if (!block) return false;
    const auto bytes = GetFrameBytes();
    std::memcpy(block->GetBuffer(), bytes.data(), bytes.size());
    m_block = block;
    return true;
}

bool CFrame::WriteHeader(size_t nOffset, std::span<const uint8_t> source) {
    CFieldWriter writer(m_block->GetBuffer(), kHeaderSize);
    writer.BytesAt(nOffset, source);
    return !writer.HasFailed();
}

void CFrame::WriteBody(size_t nOffset, std::span<const uint8_t> source) {
    std::memcpy(m_block->GetBuffer() + kHeaderSize + nOffset, source.data(), source.size());
    m_nBodyLength = std::max(m_nBodyLength, nOffset + source.size());
}
